/*
 * Turns a `WiFiError` into both forms that clients take, the code and the object, when an
 * `ActivityError` is built.
 */
#include "peerlinkdCore/Activities/ActivityError.h"

#include "PeerFabric/Errors/ErrorBridging.h"
#include "PeerFabric/Errors/ExplainedError.h"
#include "frameworks/hopkit/PeerlinkMsgportConnection.h"
#include "frameworks/hopkit/ResponderMsgport.h"

namespace peerlink {
namespace {

// An explained error is asked first because it brings its own object, which the payload alone
// would not give.
platform::ErrorObject objectForClient(const WiFiError& error) {
  if (const auto* explained = dynamic_cast<const ExplainedError*>(&error)) return explained->object();
  if (const auto* code = std::get_if<PeerlinkError>(&error.payload()))
    return hopkit::PeerlinkMsgportConnection::convertError(*code);
  // A driver status of 16 becomes code 16 in the POSIX domain.
  if (const auto* status = std::get_if<Morvane80211Status>(&error.payload()))
    return {std::string{hopkit::posixErrorDomain}, rawValue(*status)};
  return errorObject(error);
}

}  // namespace

ActivityError::ActivityError(PeerlinkError code) : ActivityError{WiFiError{code}} {}

ActivityError::ActivityError(const WiFiError& error) : code{clientErrorCode(error)}, object{objectForClient(error)} {}

}  // namespace peerlink
