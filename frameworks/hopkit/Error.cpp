#include "frameworks/hopkit/Error.h"

#include "frameworks/hopkit/PeerlinkMsgportProtocol.h"
#include "platform/base/TextForm.h"
#include "platform/msgport/Entitlements.h"
#include "platform/queue/Process.h"

namespace hopkit {
namespace {

using platform::msgport::Failure;

std::string_view adviceFor(PeerlinkError code) {
  switch (code) {
    case PeerlinkError::invalidRequest:
      return "check the service name and the rest of the request, which may be too long";
    case PeerlinkError::invalidHandle:
      return "the service, peer or data session that it names is not there, or not any more";
    case PeerlinkError::noInstanceIDsAvailable:
    case PeerlinkError::insufficientResources:
      return "the radio is at its limit; end another service first";
    case PeerlinkError::invalidSecurityParameters:
      return "give a key or passphrase that suits the radio and the peer; for a paired service, the daemon's log tells "
             "more";
    case PeerlinkError::unavailable:
      return "the link is switched off, missing or being reset; try again later";
    default:
      return "the daemon's log tells more";
  }
}

std::string describe(PeerlinkError code) { return fmt::format("peerlinkd answered \"{}\": {}", code, adviceFor(code)); }

std::string describe(Failure failure) {
  switch (failure) {
    case Failure::noSuchService:
      return "peerlinkd is not running, or still waits for the radio: start it and try again";
    case Failure::refused:
      return fmt::format(
          "peerlinkd does not admit {} of user {}: give it the entitlement \"{}\" in {}. If it has that, "
          "restart it, because its file was replaced while it ran",
          platform::Process::current().identity().executable, platform::Process::current().identity().userID,
          peerlinkEntitlement, platform::msgport::entitlementTablePath().string());
    case Failure::unidentified:
      return "peerlinkd cannot see which program this is: run both as one user and in one user namespace, or the "
             "daemon as root";
    case Failure::peerGone:
      return "peerlinkd has gone, and its services with it: create them anew when it is back";
    case Failure::unresponsive:
      return "peerlinkd hangs: restart it";
    case Failure::invalidated:
    case Failure::unanswered:
      return "the service has ended: create a new one";
    case Failure::tooLong:
      return "the request is too long: send less";
    case Failure::overrun:
      return "peerlinkd does not keep up with the requests: send fewer at a time";
    case Failure::busy:
      return "peerlinkd has too many connections, or one side too many open files: end some services, or try again "
             "later";
    case Failure::malformed:
      break;
  }
  return "peerlinkd and this program do not understand each other: check that all texts are UTF-8 and that both are "
         "of one version";
}

std::string_view adviceFor(WiFiAwareTerminationReason reason) {
  switch (reason) {
    case WiFiAwareTerminationReason::userRequested:
      return "";
    case WiFiAwareTerminationReason::chipFailure:  // Also the reason of a datapath that the peer has refused.
      return ": compare the passphrases of both sides if it was a secured datapath, and create a new one to go on";
    default:
      return ": create a new one to go on";
  }
}

std::string describe(WiFiAwareTerminationReason reason) {
  return fmt::format("the service has ended with \"{}\"{}", reason, adviceFor(reason));
}

}  // namespace

std::string Error::description() const {
  return std::visit([](auto known) { return describe(known); }, cause);
}

void throw_exception_from_error(const Error& error, const boost::source_location&) {
  throw std::runtime_error{error.description()};
}

}  // namespace hopkit
