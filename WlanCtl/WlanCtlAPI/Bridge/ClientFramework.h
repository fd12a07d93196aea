#pragma once

#include "frameworks/hopkit/ClassTables.h"
#include "platform/queue/Process.h"
#include "platform/system/SharedLibrary.h"

namespace wlanctl {

/// The classes of the peer-to-peer daemon's client framework. The library does not link it: a process loads it the
/// first time that it binds to the Fennel interface, and a machine need not have it.
class ClientFramework {
 public:
  static const ClientFramework& current() { return platform::Process::current().the<ClientFramework>(); }

  explicit ClientFramework(const platform::SharedLibrary& library = platform::SharedLibrary{"hopkit"}) {
    lookUp(library, connection);
    lookUp(library, state);
    lookUp(library, monitor);
    lookUp(library, discoveryManager);
    lookUp(library, requestor);
  }

  hopkit::MsgportConnectionClass connection;
  hopkit::FennelStateClass state;
  hopkit::FennelStateMonitorClass monitor;
  hopkit::FennelServiceDiscoveryManagerClass discoveryManager;
  hopkit::TransactionRequestorClass requestor;

 private:
  template <class Table>
  static void lookUp(const platform::SharedLibrary& library, Table& table) {
    if (const auto* found = library.find(Table::symbol)) table = *static_cast<const Table*>(found);
  }
};

}  // namespace wlanctl
