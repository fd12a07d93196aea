# An installation finds its own parts by relative paths, so it works under any prefix and can be moved.
include(CMakePackageConfigHelpers)
include(GNUInstallDirs)

set(headerDirectory ${CMAKE_INSTALL_INCLUDEDIR}/morvanesys)

# What `./run` and `cmake --install` need, without the tests.
add_custom_target(programs)

# install_program(<target> <folder below the prefix>)
function(install_program target destination)
  file(RELATIVE_PATH libraries ${CMAKE_INSTALL_PREFIX}/${destination} ${CMAKE_INSTALL_FULL_LIBDIR})
  set_target_properties(${target} PROPERTIES INSTALL_RPATH $ORIGIN/${libraries})
  install(TARGETS ${target} DESTINATION ${destination})
  add_dependencies(programs ${target})
endfunction()

# Installs a shared library with a version, as `Peerlink::<target>` of the CMake package. It stays loaded when a program
# unloads it, because the threads of its queues may still run its code.
function(install_library target)
  target_link_options(${target} PRIVATE LINKER:-z,nodelete)
  set_target_properties(${target} PROPERTIES VERSION ${PROJECT_VERSION} SOVERSION ${PROJECT_VERSION_MAJOR}
                                             INSTALL_RPATH $ORIGIN)
  install(TARGETS ${target} EXPORT Peerlink INCLUDES DESTINATION ${headerDirectory})
  add_library(Peerlink::${target} ALIAS ${target})
  add_dependencies(programs ${target})
endfunction()

# Installs the headers that match the patterns, and every header of the platform or a framework that they include.
function(install_headers)
  file(GLOB headers RELATIVE ${PROJECT_SOURCE_DIR} CONFIGURE_DEPENDS ${ARGN})
  set(installed)
  while(headers)
    list(POP_FRONT headers header)
    if(NOT header IN_LIST installed)
      list(APPEND installed ${header})
      cmake_path(GET header PARENT_PATH folder)
      string(REGEX REPLACE ".*/include/" "" folder ${folder})
      install(FILES ${PROJECT_SOURCE_DIR}/${header} DESTINATION ${headerDirectory}/${folder})
      file(STRINGS ${PROJECT_SOURCE_DIR}/${header} includes REGEX "^#include \"(platform|frameworks)/")
      list(TRANSFORM includes REPLACE "^#include \"(.*)\".*" "\\1")
      list(APPEND headers ${includes})
    endif()
  endwhile()
endfunction()

# Installs templates `<name>.in` as `<name>`. They are filled in while installing, since only then is the prefix known:
# @BINDIR@, @LIBEXECDIR@ and @DATADIR@ become absolute paths.
function(install_configured destination)
  foreach(template IN LISTS ARGN)
    cmake_path(ABSOLUTE_PATH template)
    cmake_path(GET template STEM LAST_ONLY name)
    install(CODE "
      cmake_path(APPEND CMAKE_INSTALL_PREFIX ${CMAKE_INSTALL_BINDIR} OUTPUT_VARIABLE BINDIR)
      cmake_path(APPEND CMAKE_INSTALL_PREFIX ${CMAKE_INSTALL_LIBEXECDIR} OUTPUT_VARIABLE LIBEXECDIR)
      cmake_path(APPEND CMAKE_INSTALL_PREFIX ${CMAKE_INSTALL_DATADIR} OUTPUT_VARIABLE DATADIR)
      configure_file(\"${template}\" \"${CMAKE_CURRENT_BINARY_DIR}/${name}\" @ONLY)")
    install(FILES ${CMAKE_CURRENT_BINARY_DIR}/${name} DESTINATION ${destination})
  endforeach()
endfunction()
