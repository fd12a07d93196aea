#pragma once

#include "PeerFabric/Channels/ChannelInformation.h"
#include "PeerFabric/Channels/CountryCode.h"

namespace peerlink {

class Preferences;
class WiFiInterface;

/// Lets the regulatory country that peers announce override that of one interface, and keeps the channels that the
/// driver supports there. It changes nothing unless both the preferences and the driver's capabilities enable it. The
/// NAN and the Fennel interface own one each, on their own queue.
class LocaleManager {
 public:
  enum class State {
    unknown,              ///< The driver has refused a peer's country.
    valid,                ///< The host has a country of its own.
    requestFromPeer,      ///< The host knows no country.
    requestChangeToHost,  ///< A peer's country is being written to the driver.
    changedByPeer,        ///< The host uses a peer's country.
  };
  BOOST_DESCRIBE_NESTED_ENUM(State, unknown, valid, requestFromPeer, requestChangeToHost, changedByPeer)

  LocaleManager(WiFiInterface& interface, const Preferences& preferences);

  /// The code comes from an unauthenticated frame, so anything but the two letters of a country is ignored.
  void receivedPeerCountryCode(CountryCode code);
  /// Takes the driver's new country into the interface's cache, also while the manager is not enabled.
  void handleCountryCodeChanged();

  State state() const { return state_; }
  const std::vector<ChannelInformation>& supportedChannelsInformation() const { return supportedChannelsInformation_; }

 private:
  bool isEnabled() const;
  void enter(State state);
  void updateState();
  void updateSupportedChannels();

  WiFiInterface& interface_;
  const Preferences& preferences_;
  State state_ = State::unknown;
  std::vector<ChannelInformation> supportedChannelsInformation_;
};

}  // namespace peerlink
