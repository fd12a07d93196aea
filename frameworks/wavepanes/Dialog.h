#pragma once

#include "frameworks/wavekit/UIProxy.h"

/// The dialogs that the user's agent shows itself, and what the user can do in them.
namespace wavepanes {

/// Lets the user pick a network from the list, or name a hidden one.
struct RdManualJoinDialog {
  wavekit::DisplayedScanResults scanResults;
  bool remember = false;
  bool isAutoJoinPrompt = false;  ///< The user has not asked for it: no known network could be joined.
};
BOOST_DESCRIBE_STRUCT(RdManualJoinDialog, (), (scanResults, remember, isAutoJoinPrompt))

using RdJoinDialog = wavekit::JoinPrompt;

/// Asks whether to join a known network that now has another security.
struct RdSecurityMismatchDialog {
  wavekit::RdDisplayedScanResult scanResult;
};
BOOST_DESCRIBE_STRUCT(RdSecurityMismatchDialog, (), (scanResult))

/// Offers the other bands of a network that was joined on 6 GHz alone.
struct RdLimitedNetworkOptionDialog {
  wavekit::RdDisplayedScanResult scanResult;
  wavekit::DisplayedScanResults candidates;
};
BOOST_DESCRIBE_STRUCT(RdLimitedNetworkOptionDialog, (), (scanResult, candidates))

/// Shows the PIN that the user must enter at the access point.
struct RdWPSDialog {
  wavekit::RdDisplayedScanResult scanResult;
  std::string pin;
};
BOOST_DESCRIBE_STRUCT(RdWPSDialog, (), (scanResult, pin))

/// Tells that a join has failed. To accept it is to ask for diagnostics.
struct RdErrorDialog {
  wavekit::RdDisplayedScanResult scanResult;
};
BOOST_DESCRIBE_STRUCT(RdErrorDialog, (), (scanResult))

struct RdInfoDialog {
  std::string title;
  std::string description;
};
BOOST_DESCRIBE_STRUCT(RdInfoDialog, (), (title, description))

struct RdAssistantDialog {
  wavekit::RecommendationItems items;
};
BOOST_DESCRIBE_STRUCT(RdAssistantDialog, (), (items))

using Dialog = std::variant<RdManualJoinDialog, RdJoinDialog, RdSecurityMismatchDialog, RdLimitedNetworkOptionDialog,
                            RdWPSDialog, RdErrorDialog, RdInfoDialog, RdAssistantDialog>;

/// Something that the user has done in a dialog.
struct Action {
  static constexpr bool isSecret = true;

  enum class Kind : std::uint8_t {
    // Each of these four closes the dialog.
    cancel,
    accept,      ///< OK or Join. The join dialog gives `credentials` and `remember`.
    select,      ///< The list gives the chosen `scanResult`.
    joinHidden,  ///< The list gives a `scanResult` that has only a profile, with `credentials` and `remember`.
    // The dialog stays open after these.
    startScanning,
    stopScanning,
    displayItem,  ///< The assistant gives `issueType` with this and the next.
    selectLink,
  };

  Kind kind = Kind::cancel;
  std::optional<wavekit::RdDisplayedScanResult> scanResult;
  wavekit::Credentials credentials;
  bool remember = false;
  wavekit::IssueType issueType = wavekit::IssueType::none;

  bool closesDialog() const { return kind <= Kind::joinHidden; }
};
BOOST_DESCRIBE_STRUCT(Action, (), (kind, scanResult, credentials, remember, issueType))

/// Asks whether a program may use the stored password of a network.
struct AccessQuestion {
  std::string itemName;
  std::string clientPath;
};
BOOST_DESCRIBE_STRUCT(AccessQuestion, (), (itemName, clientPath))

/// Asks for the user's 802.1X account.
struct AccountQuestion {
  std::string networkName;
};
BOOST_DESCRIBE_STRUCT(AccountQuestion, (), (networkName))

/// A question stands beside the dialog and does not replace it. Its only actions are `accept` and `cancel`.
using Question = std::variant<AccessQuestion, AccountQuestion>;

/// Names one showing of a dialog or question. The agent never uses a number again.
enum class PaneID : std::uint64_t {};

}  // namespace wavepanes
