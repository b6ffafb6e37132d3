// The files that describe maps and how they look. Only for this folder's files.
#pragma once

#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>

#include "platform/core/json_document.h"

namespace game::land {

using Json = nlohmann::ordered_json;

// Empty when there is no such file. The names of maps and seasons come from the backend's configuration, so they
// mustn't lead out of the folder.
std::filesystem::path FindLandFile(const std::string& folder, const std::string& name);
// Raises a FormatException when there is no such file.
Json ReadLandFile(const std::string& folder, const std::string& name);

template <class T>
T ReadLook(const std::string& name, const std::string& folder = "Lands") {
  T look;
  ReadFields(ReadLandFile(folder, name), &look, FieldTypeOf<T>(), [](const Json&, void*, const FieldType&) {});
  return look;
}

}  // namespace game::land
