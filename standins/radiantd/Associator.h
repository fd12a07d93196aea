#pragma once

#include <atomic>

#include "standins/radiantd/RadioHandle.h"
#include "standins/radiantd/Worker.h"

namespace standins::radiantd {

/// Makes the radio join and leave networks, in the order of the calls. Statuses are those of the radio library.
class Associator {
 public:
  using Done = UniqueFunction<void(std::int32_t status)>;

  /// One try to join one access point. Its owner fills the public part in before `associate`, and reads it afterwards.
  class Attempt {
   public:
    Dictionary record;                 ///< The radio library's scan result.
    std::optional<Password> password;  ///< After WPS this holds the password that it has won.
    std::optional<authentication::WPS> wps;
    bool uses8021X = false;
    std::optional<Credentials> account;  ///< Without it, an 802.1X link stays up for `authenticate`.

   private:
    friend class Associator;
    std::atomic<bool> isWithdrawn_ = false;
    std::atomic<bool> isRunning_ = false;
  };

  explicit Associator(const SerialQueue& queue) : worker_{"join", queue} {}

  /// The radio goes on with a join whose daemon was killed, although its client has been told that it failed.
  void endLeftoverAttempt(Done done);
  /// A failure leaves no link, unless the radio has refused the attempt before it left the old network.
  void associate(std::shared_ptr<Attempt> attempt, Done done);
  /// The join has succeeded, so the next daemon leaves its link alone.
  void keepLink();
  void authenticate(std::shared_ptr<Attempt> attempt, Credentials account, Done done);
  /// Stops the attempt, and ends its link unless a later attempt has replaced that.
  void withdraw(std::shared_ptr<Attempt> attempt, Done done);

  void leave(Done done);
  void startIBSS(SSID ssid, std::uint8_t channel, Done done);

 private:
  // These run on the worker.
  std::int32_t perform(Attempt& attempt);
  std::int32_t winPassword(Attempt& attempt);
  std::int32_t joinAccessPoint(const Attempt& attempt, Dictionary record, const std::optional<Password>& password);
  std::int32_t disassociate();

  Worker worker_;
  RadioHandle handle_;                  ///< It belongs to the worker.
  std::shared_ptr<Attempt> linkOwner_;  ///< It belongs to the worker, and names the attempt that has made the link.

  /// Only a disassociation through another handle ends a blocking join.
  const SerialQueue interrupter_{"morvanesys.radiantd.interrupter"};
  RadioHandle interrupterHandle_;
};

}  // namespace standins::radiantd
