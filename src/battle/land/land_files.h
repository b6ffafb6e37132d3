// The files that describe maps and how they look. Only for this folder's files.
#pragma once

#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>

#include "platform/core/errors.h"
#include "platform/core/format.h"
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
  const auto json = ReadLandFile(folder, name);
  try {
    ReadFields(json, &look, FieldTypeOf<T>(), [](const Json&, void*, const FieldType&) {});
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}/{1}: {2}", folder, name, error.Message()));
  }
  return look;
}

}  // namespace game::land
