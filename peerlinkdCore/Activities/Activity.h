#pragma once

#include <functional>
#include <variant>

#include "peerlinkdCore/Activities/ActivityKey.h"
#include "peerlinkdCore/Activities/P2PActivityState.h"
#include "platform/log/LogHandle.h"

namespace peerlink {

class FennelActivityControls;
class NANActivities;

struct ActivityLinks {
  NANActivities& nan;
  /// This is called on the Fennel queue, and gives null if the daemon does not have that link. It throws `WiFiError` if
  /// the link is only missing for the moment.
  std::function<FennelActivityControls*()> fennel;
};

/// A call on the link that carries an activity, and how the log tells of it.
struct LinkOperation {
  using OnFennel = std::function<void(FennelActivityControls&)>;
  using OnNAN = std::function<void(NANActivities&)>;

  std::variant<OnFennel, OnNAN> run;  ///< It throws `WiFiError` on failure.
  std::string done;                   ///< This text follows "Successfully".
  std::string attempt;                ///< This text follows "Failed to".
  platform::LogLevel failureLevel = platform::LogLevel::error;
};

/// Something that clients hold on the links. This class carries out what the activity's state asks for: it answers
/// clients, and has the activity's link switch it. Each kind of activity says which operation does that. It belongs to
/// the peer-to-peer queue.
class Activity : public std::enable_shared_from_this<Activity> {
 public:
  struct Context {
    ActivityLinks links;
    std::function<void(const Activity&)> changed;  ///< This is called after every transition.
  };

  Activity(ActivityKey key, const Context& context) : key_{std::move(key)}, context_{context} {}
  virtual ~Activity() = default;

  const ActivityKey& key() const { return key_; }
  const P2PActivityState& state() const { return state_; }
  virtual std::string description() const = 0;

  void activate(ActivityRequest request) { apply(state_.activate(std::move(request))); }
  void deactivate(ActivityRequest request) { apply(state_.deactivate(std::move(request))); }
  void deactivateAll(const ActivityClient& client);
  void forceDeactivate() { apply(state_.forceDeactivate()); }

 protected:
  void end() { apply(state_.end()); }

  /// Runs the operation on the link's queue. The state takes the answer if the activity still exists by then.
  void runLinkOperation(bool isOn);

 private:
  /// Gives the operation that switches the activity on or off.
  virtual LinkOperation linkOperation(bool isOn) = 0;

  void apply(P2PActivityState::Effects effects);

  const ActivityKey key_;
  const Context& context_;
  P2PActivityState state_;
};

}  // namespace peerlink
