// Makes one message of the game's configuration from data that people edit.
//
//   ConfigParser [-i] -f SOURCE.json RESULT      one file; with -i names that the schema doesn't know are passed over
//   ConfigParser -k FOLDER RESULT                all files of a folder
#include <exception>
#include <iostream>
#include <string>
#include <vector>

#include "backend/game_content.h"
#include "platform/core/errors.h"
#include "platform/storage/files.h"
#include "protomodel/runtime/json.h"

int main(int count, char** texts) {
  std::vector<std::string> arguments(texts + 1, texts + count);
  const bool isLenient = !arguments.empty() && arguments[0] == "-i";
  if (isLenient) arguments.erase(arguments.begin());
  if (arguments.size() != 3 || (arguments[0] != "-f" && arguments[0] != "-k")) {
    std::cerr << "ConfigParser [-i] -f SOURCE.json RESULT | ConfigParser -k FOLDER RESULT\n";
    return 2;
  }
  try {
    const auto config = arguments[0] == "-k"
                            ? game::LoadGameContent(arguments[1])
                            : protomodel::FromJson<game::Config>(game::ReadFile(arguments[1]), isLenient);
    game::ReplaceFile(arguments[2], protomodel::Serialize(config));
    return 0;
  } catch (...) {
    std::cerr << game::Describe(std::current_exception()) << '\n';
    return 1;
  }
}
