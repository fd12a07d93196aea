# Records are built with braces that name only some members, hence no warning for the others.
add_compile_options(-Wall -Wextra -Werror -Wno-missing-field-initializers)
# Log entries name their source file from the project's root.
add_compile_options(-fmacro-prefix-map=${PROJECT_SOURCE_DIR}/=)

if(CMAKE_CXX_COMPILER_ID STREQUAL GNU)
  # GCC 12 raises these inside std::string, std::vector, std::optional and Asio when it optimises correct code.
  add_compile_options(-Wno-restrict -Wno-maybe-uninitialized -Wno-array-bounds -Wno-stringop-overflow
                      -Wno-stringop-overread -Wno-tsan)
endif()

if(SANITIZE)
  add_compile_options(-fsanitize=${SANITIZE} -fno-sanitize-recover=all -fno-omit-frame-pointer)
  add_compile_definitions(_GLIBCXX_ASSERTIONS)
  add_link_options(-fsanitize=${SANITIZE})
endif()

if(FUZZ)
  add_compile_options(-fsanitize=fuzzer-no-link)
endif()
