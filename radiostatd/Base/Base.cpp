#include "radiostatd/Base/Base.h"

#include "platform/queue/Process.h"
#include "platform/settings/UserDefaults.h"

namespace radiostatd {

UserDefaults& standardUserDefaults() { return Process::current().the<UserDefaults>(std::string{daemonIdentifier}); }

}  // namespace radiostatd
