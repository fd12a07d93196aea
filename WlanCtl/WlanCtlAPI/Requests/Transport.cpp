/*
 * Carries a request to the driver and brings its answer back. Callers inside the library enter
 * through transact, the exported raw calls through sendRaw, and both end in send, which picks the
 * path from the binding: the Fennel bridge, or a Transaction that uses an ioctl or the user
 * client. An ioctl takes the record itself; the user client needs the data copied into a block,
 * normal or large. The answer overwrites the record's data, value or length, and a failure also
 * sets the thread's last error.
 */
#include "WlanCtl/WlanCtlAPI/Requests/Transport.h"

#include "WlanCtl/Morvane80211RawRequests.h"
#include "WlanCtl/WlanCtlAPI/Bridge/FennelBridge.h"
#include "WlanCtl/WlanCtlAPI/Requests/RequestStatus.h"
#include "platform/crypto/SecretBytes.h"
#include "platform/net/Stack.h"

namespace wlanctl {
namespace {

using drvbus::RequestRecord;

// On the user client's path, these travel in the large block and under its own selector. A type
// missing here is held to the normal block's limits.
constexpr Request largeRequests[] = {
    Request::debugInfo,    Request::fennelControl,   Request::fennelPeerDatabase,    Request::unnamedLargeRecord,
    Request::trapMiniDump, Request::linkQualityDump, Request::linkQualityRingBuffer, Request::sensingData,
};

/// With the normal request block, only these sets get an answer back. With the large block all sets do.
constexpr Request answeredSets[] = {Request::virtualInterfaceCreate, Request::peerStatistics,
                                    Request::companionInterface, Request::cardSpecific};

bool isLargeIOCTLNeeded(const RequestRecord& record) {
  if (Request{record.type} != Request::cardSpecific) return std::ranges::count(largeRequests, Request{record.type}) > 0;

  // The array's size counts the closing zero, so five bytes must match: dump followed by a zero is
  // large, but dumps, or dump without the zero, is not.
  constexpr char dumpCommand[] = "dump";
  const bool isLarge = platform::asText(dataOf(record)).starts_with(std::string_view{dumpCommand, sizeof dumpCommand});
  logger.log("_isLargeIOCTLNeeded: large[{0:d}], req_type[{1}] req_val[{2}] req_len[{3:#010x}/{3}] req_data[{4}]",
             isLarge, record.type, record.value, record.length, record.data);
  return isLarge;
}

/// Sends one request. The driver's answer goes into the record and its data.
class Transaction {
 public:
  Transaction(const Handle& handle, const Binding& binding, Direction direction, RequestRecord& record)
      : binding_{binding}, record_{record}, isGet_{direction == Direction::get}, isLogged_{handle.logsRequests} {}

  Reply send() {
    const bool isIoctl = binding_.path == Binding::Path::ioctl;
    const auto error = isIoctl ? sendByIoctl() : sendByUserClient();
    // An ioctl reports failure as -1 and keeps the cause apart, as the C function does with errno.
    // If the driver is busy, the status is -1 here and errors::busy on the user client's path; the
    // error is errors::busy on both.
    return {error != 0 && isIoctl ? -1 : error, error, record_.value, record_.length};
  }

 private:
  std::uint32_t command() const { return isGet_ ? drvbus::getCommand : drvbus::setCommand; }

  std::int32_t sendByIoctl() {
    platform::setFixedFieldText(record_.interfaceName, binding_.interfaceName);
    if (isLogged_) logger.log("{}", summary("IOCTL"));
    const auto error = platform::net::Stack::current().ioctl(command(), record_);
    if (error != 0) logger.log("{} return {}", summary("IOCTL"), LoggedStatus{-1});
    return error;
  }

  std::int32_t sendByUserClient() {
    // On the heap, because this block has room for hundreds of kilobytes.
    if (isLarge_) return sendBlock(*std::make_unique<drvbus::LargeRequestBlock>(), drvbus::selectors::largeRequest);
    drvbus::RequestBlock block{};
    return sendBlock(block, drvbus::selectors::request);
  }

  template <std::size_t capacity>
  std::int32_t sendBlock(drvbus::BasicRequestBlock<capacity>& block, std::uint32_t selector) {
    if (!isLengthAcceptable(capacity)) return errors::invalidArgument;
    block.command = command();
    // Only a normal get can be longer than the block at this point. Its block then keeps length 0,
    // so the driver gets no input, yet the answer may fill the caller's whole buffer.
    if (record_.length <= capacity) block.length = platform::copyPrefix(block.data, dataOf(record_));
    // Replaces the whole request, so the interface name has to be set after it.
    block.request = {.type = record_.type, .value = record_.value};
    platform::setFixedFieldText(block.request.interfaceName, binding_.interfaceName);
    const auto status = call(selector, platform::bytesOf(block));
    platform::crypto::wipe({block.data, block.length});  // Some records hold keys.
    return status;
  }

  /// The data of a normal get may be longer than its block. In that case it is received but not sent.
  bool isLengthAcceptable(std::size_t capacity) const {
    if (isGet_ && isLarge_ && record_.length > capacity) {
      logger.log("{}: Invalid length {}", wrapperName(), record_.length);
    } else if (!isGet_ && record_.length > capacity) {
      logger.log("{}: req_len {} exceeds max input buffer length", wrapperName(), record_.length);
    } else if (!isGet_ && (record_.length == 0) != (record_.data == nullptr)) {
      logger.log("{}: Invalid data or length in req: len {}", wrapperName(), record_.length);
    } else {
      return true;
    }
    return false;
  }

  // Says where the driver may write. A get without data receives its answer in the record's value,
  // which gives it four bytes of room. Sets that expect no answer pass an empty span, so their
  // data stays as sent.
  MutableBytes output() const {
    const auto data = dataOf(record_);
    if (isGet_) return data.empty() ? platform::mutableBytesOf(record_.value) : data;
    return isLarge_ || std::ranges::count(answeredSets, Request{record_.type}) > 0 ? data : MutableBytes{};
  }

  std::int32_t call(std::uint32_t selector, ByteView block) {
    if (!binding_.userClient && !isLarge_) {
      logger.log("{} WiFi is in the middle of recovery, ignore command, {}", origin(), typeText());
      return platform::kernel::noDevice;
    }
    if (isLogged_) logger.log("{}", summary("DrvUC"));
    const auto [status, outputSize] = binding_.userClient.call(selector, block, output());
    if (status == 0) {
      // A set without an answer keeps its length: 8 stays 8, while a one-byte answer makes it 1. A
      // get takes the size even if it is 0.
      if (isGet_ || outputSize != 0) record_.length = static_cast<std::uint32_t>(outputSize);
      return 0;
    }
    // A failed get is logged only at debug level, because a failure is how a list of results ends.
    if (const auto level = isGet_ && !isLarge_ ? LogLevel::debug : LogLevel::normal; logger.isEnabled(level)) {
      logger.write(level, fmt::format("{} return {}", summary("DrvUC"), LoggedStatus{status}));
    }
    return status;
  }

  std::string_view wrapperName() const {
    if (isLarge_) return isGet_ ? "_Morvane80211LargeIOCTLGetWrapper" : "_Morvane80211LargeIOCTLSetWrapper";
    return isGet_ ? "Morvane80211IOCTLGetWrapper" : "Morvane80211IOCTLSetWrapper";
  }
  std::string origin() const {
    return fmt::format("{}: @[{}] ifname['{}']", wrapperName(), LoggedTime{}, binding_.interfaceName);
  }
  std::string typeText() const {
    return fmt::format("type {}/'{}'", record_.type, convertMorvane80211IOCTLToString(record_.type));
  }
  std::string summary(std::string_view path) const {
    return fmt::format("{} {} {}, len[{}]", origin(), path, typeText(), record_.length);
  }

  const Binding& binding_;
  RequestRecord& record_;
  const bool isGet_;
  const bool isLogged_;
  // Has to stay below record_, because members are initialized in the order of their declaration
  // and this one reads the record.
  const bool isLarge_ = isLargeIOCTLNeeded(record_);
};

Reply send(const Handle& handle, const Binding& binding, Direction direction, RequestRecord& record) {
  const auto reply = binding.path == Binding::Path::fennelBridge
                         ? sendToFennelBridge(handle, direction, record)
                         : Transaction{handle, binding, direction, record}.send();
  if (reply.status != 0) platform::setLastError(reply.error);
  return reply;
}

std::int32_t sendRaw(Handle* handle, Direction direction, morvane80211req* request) {
  return exported(handle, [&]() -> std::int32_t {
    if (handle == nullptr || request == nullptr) return kM11ParamErr;
    // Works on a copy of the client's struct; the copy goes back after a failure as well, with
    // whatever was changed in it.
    auto record = std::bit_cast<RequestRecord>(*request);
    const auto reply = send(*handle, *handle->binding(), direction, record);
    *request = std::bit_cast<morvane80211req>(record);
    return reply.status;
  });
}

}  // namespace

Reply transact(const Handle& handle, const Binding& binding, Direction direction, Request type, MutableBytes data,
               std::int32_t value) {
  // Empty data gives length 0 with a null pointer, the pairing that isLengthAcceptable demands of
  // a set without data.
  RequestRecord record{.type = rawValue(type),
                       .value = value,
                       .length = static_cast<std::uint32_t>(data.size()),
                       .data = data.empty() ? nullptr : data.data()};
  return send(handle, binding, direction, record);
}

extern "C" std::int32_t Morvane80211RawGet(Morvane80211Ref handle, morvane80211req* request) {
  return sendRaw(handle, Direction::get, request);
}

extern "C" std::int32_t Morvane80211RawSet(Morvane80211Ref handle, morvane80211req* request) {
  return sendRaw(handle, Direction::set, request);
}

}  // namespace wlanctl
