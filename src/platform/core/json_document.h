// Fields from parts of a JSON document, for loaders that look into the document themselves.
#pragma once

#include <functional>
#include <nlohmann/json_fwd.hpp>
#include <string_view>

#include "platform/core/fields.h"

namespace game {

// Raises a FormatException when the text isn't JSON.
nlohmann::ordered_json ParseJson(std::string_view text);

// Sets the reference in a field from what the document says there.
using ReferenceReader = std::function<void(const nlohmann::ordered_json& json, void* reference, const FieldType& type)>;

// Sets the value as FromJson does, and the references in it. A record may also stand there as the array of its values,
// and a name that it doesn't have is an error.
void ReadFields(const nlohmann::ordered_json& json, void* value, const FieldType& type,
                const ReferenceReader& references);

}  // namespace game
