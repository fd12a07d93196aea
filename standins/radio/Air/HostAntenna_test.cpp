/*
 * Runs the antenna against real folders and sockets on a test machine that is not simulated. The
 * tests cover the permissions that a new socket gets, links planted in the air folder, and the log
 * lines of an antenna that cannot work.
 */
#include "standins/radio/Air/HostAntenna.h"

#include <gtest/gtest.h>

#include "platform/log/Log.h"
#include "standins/radio/Air/AirFolder.h"
#include "testing/BothWorlds.h"

namespace standins::radio {
namespace {

TEST(HostAntenna, LetsThoseSendToItWhoMayWriteToTheAirFolder) {
  namespace fs = std::filesystem;
  // Sending to a socket takes write permission on it, so the socket copies the folder's write
  // bits: group write in 0775 gives 0620, and write for everyone in 01777 gives 0622.
  for (const auto& [folderMode, socketMode] : {std::pair{0755, 0600}, {0775, 0620}, {01777, 0622}}) {
    TestMachine machine{/*isSimulated=*/false};
    const auto air = runtimeDirectory() / "air";
    fs::create_directories(air);
    fs::permissions(air, static_cast<fs::perms>(folderMode));
    machine.process.keep(Antenna::raise(SerialQueue{"air"}, [](const Frame&) {}));
    const fs::directory_iterator socket{air};
    EXPECT_EQ(socket->status().permissions(), static_cast<fs::perms>(socketMode));
  }
}

TEST(HostAntenna, AWriterOfTheAirFolderCannotOpenAFileUpWithALink) {
  namespace fs = std::filesystem;
  const TestMachine machine{/*isSimulated=*/false};
  const auto secret = machine.root / "secret", air = machine.root / "air";
  Files::current().replace(secret, {}, Files::privateFile);
  fs::create_directory(air);
  fs::permissions(air, fs::perms{01777});
  fs::create_symlink(secret, air / "1.radio");
  // Following the link would open the private file to all who may write to the folder, so the call
  // must throw and leave the file's mode alone.
  EXPECT_THROW(shareLikeDirectory(air / "1.radio"), FileError);
  EXPECT_EQ(Files::current().status(secret)->mode, Files::privateFile);
}

TEST(HostAntenna, SaysWhyItIsOffTheAir) {
  const LogCapture log;
  const TestMachine machine{/*isSimulated=*/false};
  // A plain file where the folder belongs makes both the bind and the later listing fail.
  Files::current().replace(runtimeDirectory() / "air", {});
  Antenna::raise(SerialQueue{"air"}, [](const Frame&) {})->transmit({});
  EXPECT_TRUE(log.contains("The radio will hear no other"));
  EXPECT_TRUE(log.contains("No other radio can hear this one: " + (runtimeDirectory() / "air").string()));
}

}  // namespace
}  // namespace standins::radio
