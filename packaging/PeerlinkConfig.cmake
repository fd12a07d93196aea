# find_package(Peerlink) gives Peerlink::WlanCtl and one target for each client framework, such as Peerlink::hopkit.
include(CMakeFindDependencyMacro)
find_dependency(Threads)
# Peerlink was built with the system's libraries. Others may lie beside the folders of PATH, as those of Conda do.
find_dependency(Boost 1.81 CONFIG NO_SYSTEM_ENVIRONMENT_PATH)
find_dependency(fmt CONFIG NO_SYSTEM_ENVIRONMENT_PATH)

include(${CMAKE_CURRENT_LIST_DIR}/PeerlinkTargets.cmake)
