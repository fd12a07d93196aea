#include <cstdio>

#include "frameworks/radiostat/Templates.h"
#include "platform/files/Files.h"

/// Writes the model files of the metric templates below the resource directory that the argument names.
int main(int count, char** arguments) {
  if (count != 2) return 2;
  try {
    radiostat::writeModels(arguments[1]);
    return 0;
  } catch (const platform::FileError& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
  }
}
