# find_package(Peerlink) gives Peerlink::WlanCtl and one target for each client framework, such as Peerlink::hopkit.
include(CMakeFindDependencyMacro)
find_dependency(Threads)
find_dependency(Boost 1.81 CONFIG)
find_dependency(fmt)

include(${CMAKE_CURRENT_LIST_DIR}/PeerlinkTargets.cmake)
