// Prints the records in which two dumps of frames differ; see dump.h. Ends with 0 where there are none.
//
//   compare_dumps FIRST SECOND
#include <cstdio>
#include <fstream>
#include <iterator>

#include "platform/lockstep/dump.h"

int main(int argc, char** argv) {
  std::string dumps[2];
  for (int i = 0; i < 2; ++i) {
    std::ifstream file(argc == 3 ? argv[i + 1] : "");
    if (!file) {
      std::fputs("compare_dumps FIRST SECOND: both are files\n", stderr);
      return 2;
    }
    dumps[i].assign(std::istreambuf_iterator<char>(file), {});
  }
  const auto differences = game::lockstep::CompareDumps(dumps[0], dumps[1]);
  std::fputs(differences.c_str(), stdout);
  return differences.empty() ? 0 : 1;
}
