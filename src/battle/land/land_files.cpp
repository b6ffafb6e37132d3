/*
 * Looks up a JSON file by folder and name below the content folder and parses it, turning a
 * missing file into an error that names both.
 */
#include "battle/land/land_files.h"

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/device/application.h"
#include "platform/storage/json_file.h"

namespace game::land {

std::filesystem::path FindLandFile(const std::string& folder, const std::string& name) {
  // A name with a dot or a slash, such as "../x", gets the same empty path as a missing file.
  if (name.empty() || name.find_first_of("/\\.") != std::string::npos) return {};
  auto file = Application::ContentFolder() / folder / (name + ".json");
  return is_regular_file(file) ? file : std::filesystem::path();
}

Json ReadLandFile(const std::string& folder, const std::string& name) {
  const auto file = FindLandFile(folder, name);
  if (file.empty()) throw FormatException(Format("There is no \"{0}\" in {1}.", name, folder));
  return ReadJsonFile(file);
}

}  // namespace game::land
