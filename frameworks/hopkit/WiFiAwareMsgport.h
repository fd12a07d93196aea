/*
 * Declares three pairs of interfaces, for a subscriber, a publisher and a datapath: the client
 * calls the first of each pair, and the daemon calls the delegate. A method that can report an
 * outcome takes a `Reply` as its last parameter, while one without it is a one-way call whose
 * sender learns nothing from the call itself. Later events, such as a start, a message or a
 * termination, come through the delegate. The remote methods are pure virtual, but the delegates'
 * have empty bodies, so a receiver overrides just the events it needs.
 */
#pragma once

#include "frameworks/hopkit/PeerlinkError.h"
#include "frameworks/hopkit/PeerlinkInternetSharingPolicy.h"
#include "frameworks/hopkit/WiFiAwareDataSession.h"
#include "frameworks/hopkit/WiFiAwareDataSessionLinkStatus.h"
#include "frameworks/hopkit/WiFiAwareDataSessionStatisticsReport.h"
#include "frameworks/hopkit/WiFiAwareDiscoveryResult.h"
#include "frameworks/hopkit/WiFiAwareTerminationReason.h"
#include "platform/msgport/Reply.h"
#include "platform/value/Value.h"

/// These are the calls between a client and its subscribe, publish or datapath in the daemon. A delegate may be called
/// before the request that creates the service is answered. A service that cannot start fails that request, so the
/// daemon never sends the `...FailedToStart` calls.
namespace hopkit {

using platform::msgport::Reply;

/// A code and, with `success`, a value.
template <class T>
using CodeAnd = std::pair<PeerlinkError, std::optional<T>>;

// The calls that a client makes on its running subscribe. The address and the ID in `sendMessage`
// are the `publisherAddress` and `publishID` of a discovery result, and both are needed to name a
// publisher.
struct WiFiAwareSubscriberMsgport {
  static constexpr std::string_view protocolName = "WiFiAwareSubscriberMsgport";
  virtual ~WiFiAwareSubscriberMsgport() = default;

  // There is no reply, so a caller cannot take the return of this call as the end of the
  // subscribe; `subscribeTerminated` is the call that tells of an end.
  virtual void cancel() = 0;
  /// `success` means that the daemon has accepted the message, not that it has arrived.
  virtual void sendMessage(const platform::ByteString& message, const WiFiMACAddress& publisherAddress,
                           std::uint8_t publishID, Reply<PeerlinkError> reply) = 0;
};
// A method added to the interface must be named here as well, or code that walks the description
// will not see it. The same holds for the other lists below.
BOOST_DESCRIBE_STRUCT(WiFiAwareSubscriberMsgport, (), (cancel, sendMessage))

struct WiFiAwareSubscriberMsgportDelegate {
  static constexpr std::string_view protocolName = "WiFiAwareSubscriberMsgportDelegate";
  virtual ~WiFiAwareSubscriberMsgportDelegate() = default;

  // An event that a receiver does not override is dropped silently. Mark overrides with
  // `override`: if a signature here changes, a method without it still compiles but is no longer
  // called.
  virtual void subscribeStarted(std::uint8_t /*instanceID*/) {}
  virtual void subscribeTerminated(WiFiAwareTerminationReason) {}
  virtual void subscribeReceivedDiscoveryResult(const WiFiAwareDiscoveryResult&) {}
  // The pair matches the `publishID` and `publisherAddress` of an earlier discovery result.
  // Compare both, as two machines can use the same ID.
  virtual void subscribeLostDiscoveryResult(std::uint8_t /*publishID*/, const WiFiMACAddress& /*publisher*/) {}
  virtual void subscribeFailedToStart(PeerlinkError) {}
  // The ID comes before the address here, the reverse of `sendMessage`; a reply to the sender has
  // to swap the two.
  virtual void subscribeReceivedMessage(const platform::ByteString& /*message*/, std::uint8_t /*publishID*/,
                                        const WiFiMACAddress& /*publisher*/) {}
};
BOOST_DESCRIBE_STRUCT(WiFiAwareSubscriberMsgportDelegate, (),
                      (subscribeStarted, subscribeTerminated, subscribeReceivedDiscoveryResult,
                       subscribeLostDiscoveryResult, subscribeFailedToStart, subscribeReceivedMessage))

struct WiFiAwarePublisherMsgport {
  static constexpr std::string_view protocolName = "WiFiAwarePublisherMsgport";
  virtual ~WiFiAwarePublisherMsgport() = default;

  // This ends the publish itself, whereas `terminateDataSession` names a single datapath by its
  // handle.
  virtual void cancel() = 0;
  /// `success` means that the daemon has accepted the message, not that it has arrived.
  virtual void sendMessage(const platform::ByteString& message, const WiFiMACAddress& subscriberAddress,
                           std::uint8_t subscriberID, Reply<PeerlinkError> reply) = 0;
  // A publish can have several datapaths at once, so each call about one of them carries the
  // handle that `publishDataConfirmed` delivered.
  virtual void terminateDataSession(const WiFiAwarePublisherDataSessionHandle& handle, Reply<PeerlinkError> reply) = 0;
  // This is the information for datapaths, of a different type from the service's own information
  // in `updateServiceSpecificInfo`; changing one does not pass the other along.
  virtual void updateDatapathServiceSpecificInfo(const std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>& info,
                                                 Reply<PeerlinkError> reply) = 0;
  virtual void updateServiceSpecificInfo(const std::optional<WiFiAwarePublishServiceSpecificInfo>& info,
                                         Reply<PeerlinkError> reply) = 0;
  // Like `updateLinkStatus`, this is one-way: a handle whose datapath has already ended yields no
  // error to the caller.
  virtual void reportIssue(const WiFiAwareDataSessionIssueReport& report,
                           const WiFiAwarePublisherDataSessionHandle& handle) = 0;
  virtual void updateLinkStatus(WiFiAwareDataSessionLinkStatus status,
                                const WiFiAwarePublisherDataSessionHandle& handle) = 0;
  // The reply pairs a code with an optional report. Check the code first: with `success` the
  // report is there, and with another code there is none to read.
  virtual void generateStatisticsReport(const WiFiAwarePublisherDataSessionHandle& handle,
                                        Reply<CodeAnd<WiFiAwareDataSessionStatisticsReport>> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublisherMsgport, (),
                      (cancel, sendMessage, terminateDataSession, updateDatapathServiceSpecificInfo,
                       updateServiceSpecificInfo, reportIssue, updateLinkStatus, generateStatisticsReport))

struct WiFiAwarePublisherMsgportDelegate {
  static constexpr std::string_view protocolName = "WiFiAwarePublisherMsgportDelegate";
  virtual ~WiFiAwarePublisherMsgportDelegate() = default;

  virtual void publishStarted(std::uint8_t /*instanceID*/) {}
  virtual void publishFailedToStart(PeerlinkError) {}
  virtual void publishTerminated(WiFiAwareTerminationReason) {}
  virtual void publishReceivedMessage(const platform::ByteString& /*message*/, std::uint8_t /*subscriberID*/,
                                      const WiFiMACAddress& /*subscriber*/) {}
  // From here on the handle names this datapath. Keep it whole, since its equality covers both the
  // datapath ID and the initiator's address.
  virtual void publishDataConfirmed(const WiFiAwarePublisherDataSessionHandle&, std::uint32_t /*localInterfaceIndex*/,
                                    const std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>&) {}
  // This ends one datapath and makes its handle stale; the end of the publish itself comes as
  // `publishTerminated`.
  virtual void publishDataTerminated(const WiFiAwarePublisherDataSessionHandle&, WiFiAwareTerminationReason) {}
};
BOOST_DESCRIBE_STRUCT(WiFiAwarePublisherMsgportDelegate, (),
                      (publishStarted, publishFailedToStart, publishTerminated, publishReceivedMessage,
                       publishDataConfirmed, publishDataTerminated))

struct WiFiAwareDatapathMsgport {
  static constexpr std::string_view protocolName = "WiFiAwareDatapathMsgport";
  virtual ~WiFiAwareDatapathMsgport() = default;

  virtual void cancel() = 0;
  virtual void reportIssue(const WiFiAwareDataSessionIssueReport& report) = 0;
  virtual void updateLinkStatus(WiFiAwareDataSessionLinkStatus status) = 0;
  virtual void generateStatisticsReport(Reply<CodeAnd<WiFiAwareDataSessionStatisticsReport>> reply) = 0;
  // The value is a dictionary rather than a described record, so a reader must look up its keys
  // and allow for a missing one.
  virtual void generateCurrentNetworkRecord(Reply<CodeAnd<platform::Dictionary>> reply) = 0;
  virtual void setWantsPeerRSSIUpdates(bool wantsUpdates, Reply<PeerlinkError> reply) = 0;
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDatapathMsgport, (),
                      (cancel, reportIssue, updateLinkStatus, generateStatisticsReport, generateCurrentNetworkRecord,
                       setWantsPeerRSSIUpdates))

struct WiFiAwareDatapathMsgportDelegate {
  static constexpr std::string_view protocolName = "WiFiAwareDatapathMsgportDelegate";
  virtual ~WiFiAwareDatapathMsgportDelegate() = default;

  // The address is the initiator's, which is this client's own end of the link; the peer's address
  // comes with `datapathConfirmed`.
  virtual void datapathStarted(std::uint8_t /*instanceID*/, const WiFiMACAddress& /*initiatorDataAddress*/,
                               std::uint32_t /*localInterfaceIndex*/) {}
  virtual void datapathUpdatedInternetSharingPolicy(PeerlinkInternetSharingPolicy) {}
  virtual void datapathUpdatedPeerRSSI(std::int32_t /*dBm*/) {}
  // `DatapathSession` does not override this, so there the call ends in this empty body and no
  // handler hears of it.
  virtual void datapathUpdatedServiceSpecificInfo(const WiFiAwarePublishDatapathServiceSpecificInfo&) {}
  virtual void datapathFailedToStart(PeerlinkError) {}
  virtual void datapathConfirmed(const WiFiMACAddress& /*peerDataAddress*/,
                                 const std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>&) {}
  /// This is called only for a low-latency datapath, before it is confirmed.
  virtual void datapathReceivedControlDataAddress(const WiFiMACAddress&,
                                                  const std::optional<WiFiAwarePublishDatapathServiceSpecificInfo>&,
                                                  std::uint32_t /*interfaceIndex*/) {}
  // The reason is of another type than the code in `datapathFailedToStart`, yet `DatapathSession`
  // hands both to `end`, so a client hears of either through `ended`.
  virtual void datapathTerminated(WiFiAwareTerminationReason) {}
};
BOOST_DESCRIBE_STRUCT(WiFiAwareDatapathMsgportDelegate, (),
                      (datapathStarted, datapathUpdatedInternetSharingPolicy, datapathUpdatedPeerRSSI,
                       datapathUpdatedServiceSpecificInfo, datapathFailedToStart, datapathConfirmed,
                       datapathReceivedControlDataAddress, datapathTerminated))

}  // namespace hopkit
