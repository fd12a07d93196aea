#include "WlanCtl/WlanCtlAPI/Events/Event.h"

#include "WlanCtl/WlanCtlAPI/ANQP/DriverQuery.h"
#include "WlanCtl/WlanCtlAPI/Ranging/ResultEvents.h"
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"
#include "WlanCtl/WlanCtlAPI/Scan/ColocatedNetworks.h"
#include "WlanCtl/WlanCtlAPI/Status/AssociationResult.h"
#include "platform/value/ValueRef.h"

namespace wlanctl {
namespace {

void dispatchAssociationDone(const Event& event) {
  const auto reply = transact(event.handle, Direction::get, Request::associateResult);
  if (reply.status == 0) event.deliverPayload(errorForAssociateResult(reply.value));
}

struct Decoder {
  drvbus::Event code;
  void (*dispatch)(const Event&);
  // An event whose payload is not within these is dropped.
  std::size_t shortest = 0;
  std::size_t longest = drvbus::largestEventPayload;
};

constexpr Decoder decoders[] = {
    {drvbus::Event::associationDone, dispatchAssociationDone},
    {drvbus::Event::scanDone, dispatchScanDone},
    {drvbus::Event::gasDone, dispatchGASResults},
    {drvbus::Event::rangingDone, dispatchRangingResults},
    {drvbus::Event::sensingDone, dispatchSensingResults},
    {drvbus::Event::colocatedNetworks, dispatchColocatedNetworks},
};

}  // namespace

void Event::deliverPayload(std::int32_t status) const {
  // The bytes are the reader's own copy, so a callback that writes to them does no harm.
  listener(status, code, payload.empty() ? nullptr : const_cast<std::uint8_t*>(payload.data()),
           static_cast<std::uint32_t>(payload.size()));
}

void Event::deliver(std::int32_t status, std::optional<platform::Value> object) const {
  listener(status, code, object ? platform::borrowedRef(*object) : nullptr, sizeof(MorvaneValueRef));
}

void decodeAndDeliver(const Event& event) {
  const auto* decoder = std::ranges::find(decoders, static_cast<drvbus::Event>(event.code), &Decoder::code);
  if (decoder == std::end(decoders)) return event.deliverPayload();
  if (event.payload.size() >= decoder->shortest && event.payload.size() <= decoder->longest) decoder->dispatch(event);
}

}  // namespace wlanctl
