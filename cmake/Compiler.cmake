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

if(FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()
