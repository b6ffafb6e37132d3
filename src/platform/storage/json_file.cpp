/*
 * Reads a file and parses its text. A parser's FormatException is raised again with the path in
 * front, while a FileException from reading passes unchanged.
 */
#include "platform/storage/json_file.h"

#include <nlohmann/json.hpp>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/storage/files.h"

namespace game {

nlohmann::ordered_json ReadJsonFile(const std::filesystem::path& file) {
  const auto text = ReadFile(file);
  try {
    return ParseJson(text);
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", file.string(), error.Message()));
  }
}

}  // namespace game
