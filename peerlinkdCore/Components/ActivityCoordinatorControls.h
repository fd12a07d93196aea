#pragma once

#include <memory>

#include "frameworks/hopkit/FennelTrafficRegistrationConfiguration.h"
#include "platform/base/UniqueFunction.h"
#include "platform/value/ErrorObject.h"

namespace peerlink {

class MsgportSession;

/// What the Fennel side asks of the activity coordinator, always on the peer-to-peer queue.
class ActivityCoordinatorControls {
 public:
  /// The driver keeps 127 bytes of a service's name, and reads it only up to a zero byte. A name of which it would see
  /// only the beginning could pass for another service.
  static bool isServiceName(std::string_view text) { return text.size() <= 127 && text.find('\0') == text.npos; }

  using Registration = hopkit::FennelTrafficRegistrationConfiguration;
  using Completion = platform::UniqueFunction<void(const std::optional<platform::ErrorObject>&)>;

  virtual ~ActivityCoordinatorControls() = default;

  /// These take and give back the hold of `client` on a registration. The options and channels that others have chosen
  /// for it stay.
  virtual void joinTrafficRegistration(const Registration& registration, const std::shared_ptr<MsgportSession>& client,
                                       Completion completion) = 0;
  virtual void clearTrafficRegistration(const Registration& registration, const std::shared_ptr<MsgportSession>& client,
                                        Completion completion) = 0;
  /// The Fennel link has given up a registration whose peer stayed away, and has withdrawn it from the driver.
  virtual void endActivity(const Registration& registration) = 0;
  /// Lets the UI agent, if there is one, tell the user that the peer has left its Wi-Fi network for this service.
  virtual void showInfrastructureDisconnectOnRetroMode(const hopkit::FennelTrafficRegistrationService& service) = 0;
};

}  // namespace peerlink
