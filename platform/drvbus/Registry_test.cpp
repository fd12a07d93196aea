#include "platform/drvbus/Registry.h"

#include <gmock/gmock.h>

#include "platform/errors/ErrorNumber.h"
#include "platform/queue/Simulation.h"

namespace platform::drvbus {
namespace {

using testing::ElementsAre;

Service::Description interfaceNamed(std::string name) { return {classes::interface, {{keys::interfaceName, name}}}; }

TEST(Registry, TellsOfChangesLaterInOrderAndOnlyWhileWatched) {
  Simulation simulation;
  Registry registry;
  const auto first = registry.publish(interfaceNamed("a"));
  std::vector<std::string> told;
  const auto note = [&](std::string sign) {
    return
        [&told, sign](const Service& service) { told.push_back(sign + *service.stringProperty(keys::interfaceName)); };
  };
  auto [watch, existing] = registry.watch({.key = keys::interfaceName}, note("+"), note("-"));
  EXPECT_THAT(existing, ElementsAre(first));

  registry.terminate(first);
  registry.terminate(first);
  registry.publish({classes::controller});
  const auto second = registry.publish(interfaceNamed("a"));
  EXPECT_THAT(told, ElementsAre());
  simulation.settle();
  EXPECT_THAT(told, ElementsAre("-a", "+a"));
  EXPECT_EQ(registry.interfaceNamed("a"), second);
  EXPECT_EQ(registry.service(first.id()), std::nullopt);

  registry.terminate(second);
  watch.reset();
  simulation.settle();
  EXPECT_EQ(told.size(), 2U);
}

TEST(Registry, FindsPropertiesByTypeAndThroughParents) {
  Simulation simulation;
  Registry registry;
  const Service::Description parent{classes::controller, {{keys::driverClass, "Parent"}}};
  const auto service = registry.publish({classes::userService,
                                         {{keys::driverClass, ByteString{1}}, {keys::userClass, "Core"}},
                                         std::make_shared<Service::Description>(parent)});
  EXPECT_EQ(service.stringProperty(keys::driverClass), std::nullopt);
  EXPECT_EQ(service.dataProperty(keys::driverClass), ByteString{1});
  EXPECT_EQ(service.inheritedStringProperty(keys::driverClass), "Parent");
  EXPECT_THAT(registry.matchingServices({classes::userService, keys::userClass, "Core"}), ElementsAre(service));
  EXPECT_THAT(registry.matchingServices({classes::userService, keys::userClass, "Other"}), ElementsAre());
  EXPECT_THAT(registry.matchingServices({classes::controller}), ElementsAre());

  Connection connection;
  EXPECT_EQ(service.open(ConnectionType::requests, connection), kernel::unsupported);
  EXPECT_EQ(connection.call(selectors::request).status, kernel::notOpen);
}

}  // namespace
}  // namespace platform::drvbus
