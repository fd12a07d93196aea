# Records are built with braces that name only some members, hence no warning for the others.
add_compile_options(-Wall -Wextra -Wno-missing-field-initializers)
# Log entries name their source file from the project's root.
add_compile_options(-fmacro-prefix-map=${PROJECT_SOURCE_DIR}/=)

if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND CMAKE_UNITY_BUILD)
  # A unity build includes each source file, and GCC then warns about its file-local types as it would in a header.
  add_compile_options($<$<COMPILE_LANGUAGE:CXX>:-Wno-subobject-linkage>)
endif()

if(CMAKE_CXX_COMPILER_ID STREQUAL GNU AND SANITIZE STREQUAL thread)
  # Asio uses atomic fences, which the thread sanitizer does not model.
  add_compile_options(-Wno-tsan)
endif()

if(HARDEN)
  add_compile_options(-fstack-protector-strong -fstack-clash-protection)
  add_compile_definitions(_FORTIFY_SOURCE=2)
  add_link_options(LINKER:-z,relro,-z,now)
endif()

if(SANITIZE)
  add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_compile_definitions(_GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=${SANITIZE})
endif()

# A compiler takes up to 1 GB of memory, or 2.1 GB with sanitizers. Ninja runs only as many at a time as there is room
# for.
set(compilerMemory 1250)
if(SANITIZE)
  set(compilerMemory 2500)
endif()
cmake_host_system_information(RESULT memory QUERY TOTAL_PHYSICAL_MEMORY)
math(EXPR compilers "1 + (${memory} - ${compilerMemory}) / ${compilerMemory}")
set_property(GLOBAL PROPERTY JOB_POOLS compile=${compilers})
set(CMAKE_JOB_POOL_COMPILE compile)

if(FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()
