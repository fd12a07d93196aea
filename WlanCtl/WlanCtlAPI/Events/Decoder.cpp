#include "WlanCtl/WlanCtlAPI/Events/Decoder.h"

#include "WlanCtl/WlanCtlAPI/ANQP/DriverQuery.h"
#include "WlanCtl/WlanCtlAPI/Ranging/ResultEvents.h"
#include "WlanCtl/WlanCtlAPI/Scan/ColocatedNetworks.h"
#include "WlanCtl/WlanCtlAPI/Scan/Scan.h"
#include "WlanCtl/WlanCtlAPI/Status/AssociationResult.h"
#include "platform/drvbus/AssociationRecords.h"

namespace wlanctl {
namespace {

void dispatchAssociationDone(const Event& event) {
  const auto reply = event.get(Request::associateResult);
  if (reply.error == errors::busy) event.repeat();
  // Once the next join has begun, the driver has no result until that one ends, with an event of its own.
  const bool isPending = reply.value == rawValue(drvbus::AssociationResult::pending);
  if (reply.status == 0 && !isPending) event.deliverPayload(errorForAssociateResult(reply.value));
}

/// These events announce results. For most of them the decoder has to fetch the results from the driver.
constexpr Decoder resultDecoders[] = {
    {drvbus::Event::associationDone, dispatchAssociationDone},
    {drvbus::Event::scanDone, dispatchScanDone},
    {drvbus::Event::gasDone, dispatchGASResults},
    {drvbus::Event::rangingDone, dispatchRangingResults},
    {drvbus::Event::sensingDone, dispatchSensingResults},
    {drvbus::Event::colocatedNetworks, dispatchColocatedNetworks},
};

const Decoder* findDecoder(drvbus::Event code) {
  for (const auto table : {std::span<const Decoder>{resultDecoders}, connectionDecoders(), diagnosticDecoders()}) {
    if (const auto found = std::ranges::find(table, code, &Decoder::code); found != table.end()) return &*found;
  }
  return nullptr;
}

}  // namespace

void decodeAndDeliver(const Event& event) {
  const auto* decoder = findDecoder(static_cast<drvbus::Event>(event.code));
  if (decoder == nullptr) return event.deliverPayload();
  const auto length = event.payload.size();
  const auto& record = decoder->record;
  if (length < decoder->shortest || (record.length != 0 && length != record.length)) {
    if (decoder->subject != nullptr) logger.log("{} with insufficient DataLen:{}", decoder->subject, length);
    return;
  }
  decoder->dispatch != nullptr ? decoder->dispatch(event) : event.deliver(0, readFields(event.payload, record.fields));
}

}  // namespace wlanctl
