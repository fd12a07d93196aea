#pragma once

#include <atomic>
#include <cstddef>
#include <cstdint>
#include <memory>

#include "platform/base/Bytes.h"

// These layouts carry requests to the driver and events back. Their contents are described in DriverRecords.h.
namespace platform::drvbus {

inline constexpr std::size_t interfaceNameSize = 16;  ///< This includes the closing zero.

/// The two 802.11 ioctls, which are also the command word of a request block.
inline constexpr std::uint32_t getCommand = 0xC02869C9;
inline constexpr std::uint32_t setCommand = 0x802869C8;

/// The argument of an 802.11 ioctl.
struct RequestRecord {
  char interfaceName[interfaceNameSize];
  std::int32_t type;
  std::int32_t value;
  std::uint32_t length;
  void* data;
};
static_assert(sizeof(RequestRecord) == 40 && offsetof(RequestRecord, data) == 32);

/// A request as it is passed to a user client. The answer comes back as the call's output. For a get without data, the
/// output is the four bytes of the value.
template <std::size_t capacity>
struct BasicRequestBlock {
  std::uint32_t command;
  std::uint32_t length;  ///< The number of valid bytes in `data`.
  std::uint8_t data[capacity];
  RequestRecord request;  ///< Its own `length` and `data` stay zero.
};
using RequestBlock = BasicRequestBlock<15'360>;
using LargeRequestBlock = BasicRequestBlock<245'760>;
static_assert(sizeof(RequestBlock) == 15'408 && sizeof(LargeRequestBlock) == 245'808);

enum class ConnectionType : std::uint32_t { requests = 0, nanRing = 3, fennelRing = 4 };

/// The methods of a connection of type `requests`.
namespace selectors {
enum : std::uint32_t {
  request = 0,            ///< In: a `RequestBlock`.
  prefersUserClient = 1,  ///< Out: one byte.
  registerEventPipe = 2,  ///< Asynchronous; completes, without arguments, whenever the event ring has new entries.
  startEventPipe = 3,
  stopEventPipe = 4,
  offersEventPipe = 5,  ///< Out: one byte.
  largeRequest = 6,     ///< In: a `LargeRequestBlock`.
};
}  // namespace selectors

/// The methods of the two ring connections, both asynchronous.
namespace ringSelectors {
enum : std::uint32_t {
  registerSlots = 0,  ///< In: `DeviceRingSlots`. Completes for each event with its code, length and slot index.
  releaseSlot = 1,    ///< In: the slot index, 32 bits. Never completes.
};
}  // namespace ringSelectors

inline constexpr std::size_t deviceRingSlotSize = 4096;

/// Memory of the client, into which the driver writes payloads until the connection is closed.
struct DeviceRingSlots {
  std::uint8_t* first;
  std::uint32_t count;
};
static_assert(sizeof(DeviceRingSlots) == 16);

/// The header that precedes each payload on the kernel event socket.
struct KernelEventHeader {
  std::uint32_t totalSize;  ///< Header included.
  std::uint32_t vendorCode;
  std::uint32_t eventClass;
  std::uint32_t subclass;
  std::uint32_t eventID;
  std::uint32_t code;
  char interfaceName[interfaceNameSize];
};
static_assert(sizeof(KernelEventHeader) == 40);

inline constexpr std::size_t largestEventPayload = 4080;
inline constexpr std::size_t largestKernelEvent = sizeof(KernelEventHeader) + largestEventPayload;

/// The header that precedes each payload in the event ring. A header never wraps around the ring's end; a payload may.
struct RingEntryHeader {
  static constexpr std::uint32_t written = 0x57;
  static constexpr std::uint32_t padding = 0x50;  ///< This state marks a single word of filler.
  static constexpr std::size_t alignment = 4;

  std::uint32_t state;
  std::uint16_t reserved1;
  std::uint16_t sequenceNumber;
  std::uint8_t reserved2[16];
  std::uint16_t payloadLength;
  std::uint16_t paddingLength;
  std::uint32_t code;
  char interfaceName[interfaceNameSize];
};
static_assert(sizeof(RingEntryHeader) == 48 && offsetof(RingEntryHeader, payloadLength) == 24);

/// The memory of the event pipe, which driver and client share without a lock. The driver writes the bytes from
/// `writeOffset` up to `readOffset` and then moves the former; the client only reads, and moves the latter.
struct EventRing {
  explicit EventRing(std::size_t size) : size{size}, memory{std::make_unique_for_overwrite<std::uint8_t[]>(size)} {}

  MutableBytes bytes() const { return {memory.get(), size}; }

  const std::size_t size;
  const std::unique_ptr<std::uint8_t[]> memory;
  std::atomic<std::uint32_t> readOffset = 0;
  std::atomic<std::uint32_t> writeOffset = 0;
};

}  // namespace platform::drvbus
