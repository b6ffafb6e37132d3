#include "platform/core/json.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <nlohmann/json.hpp>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

Json Write(const void* value, const FieldType& type);

class Writer final : public Fields {
 public:
  Json json = Json::object();

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    if (type.kind != FieldKind::Reference) json[name] = Write(value, type);
  }
};

// With a reader of references every name must be known.
void Read(const Json& json, void* value, const FieldType& type, const ReferenceReader& references);

// Says where in the document an error is.
template <class Place>
void ReadAt(const Place& place, const Json& json, void* value, const FieldType& type,
            const ReferenceReader& references) {
  try {
    Read(json, value, type, references);
  } catch (const FormatException& error) {
    throw FormatException(Format("{0}: {1}", place, error.Message()));
  }
}

// Sets a record's fields: by their names from an object, in their order from an array.
class Reader final : public Fields {
 public:
  Reader(const Json& json, const ReferenceReader& references) : _json(json), _references(references) {}

  std::size_t Count() const { return _count; }

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    const auto found = _json.is_array() ? _json.begin() + static_cast<std::ptrdiff_t>(std::min(_count, _json.size()))
                                        : _json.find(name);
    if (found == _json.end()) return;
    ++_count;
    ReadAt(name, *found, value, type, _references);
  }

  const Json& _json;
  const ReferenceReader& _references;
  std::size_t _count = 0;
};

class NameList final : public Fields {
 public:
  std::vector<std::string> all;

 private:
  void Field(const char* name, void*, const FieldType&) override { all.emplace_back(name); }
};

void RequireKnownFields(const Json& json, void* record, const FieldType& type) {
  NameList names;
  type.visit(record, names);
  if (json.is_array())
    throw FormatException(Format("Expected {0} values, but found {1}.", names.all.size(), json.size()));
  for (const auto& [name, value] : json.items())
    if (std::ranges::find(names.all, name) == names.all.end())
      throw FormatException(Format("There is no field {0}.", name));
}

long long LoadSigned(const void* value, std::size_t size) {
  std::int64_t number = 0;
  switch (size) {
    case 1: return *static_cast<const std::int8_t*>(value);
    case 2: return *static_cast<const std::int16_t*>(value);
    case 4: return *static_cast<const std::int32_t*>(value);
    default: std::memcpy(&number, value, sizeof(number)); return number;
  }
}

unsigned long long LoadUnsigned(const void* value, std::size_t size) {
  std::uint64_t number = 0;
  std::memcpy(&number, value, size);  // the machines that this runs on are little-endian
  return number;
}

[[noreturn]] void DoesNotFit(const Json& json, std::string_view wanted) {
  throw FormatException(Format("Expected {0}, but found {1}.", wanted, json.type_name()));
}

void StoreWhole(const Json& json, void* value, const FieldType& type) {
  if (!json.is_number()) DoesNotFit(json, "a number");
  const bool isSigned = type.kind != FieldKind::Unsigned;
  const auto bits = type.size * 8;
  bool fits = false;
  std::uint64_t number = 0;
  if (json.is_number_unsigned()) {
    number = json.get<std::uint64_t>();
    fits = number <= (~std::uint64_t{0} >> (64 - bits + (isSigned ? 1 : 0)));
  } else if (json.is_number_integer()) {
    const auto negative = json.get<std::int64_t>();
    number = static_cast<std::uint64_t>(negative);
    fits = isSigned && negative >= -(std::int64_t{1} << (bits - 2)) * 2;
  }
  if (!fits) throw FormatException(Format("The number {0} doesn't fit its field.", json.dump()));
  std::memcpy(value, &number, type.size);
}

Json Write(const void* value, const FieldType& type) {
  switch (type.kind) {
    case FieldKind::Bool: return *static_cast<const bool*>(value);
    case FieldKind::Signed:
    case FieldKind::Enum: return LoadSigned(value, type.size);
    case FieldKind::Unsigned: return LoadUnsigned(value, type.size);
    case FieldKind::Single: return *static_cast<const float*>(value);
    case FieldKind::Double: return *static_cast<const double*>(value);
    case FieldKind::Text: return *static_cast<const std::string*>(value);
    case FieldKind::Value: return type.toText(value);
    case FieldKind::Record: {
      Writer writer;
      type.Visit(value, writer);
      return std::move(writer.json);
    }
    case FieldKind::List: {
      auto json = Json::array();
      for (std::size_t i = 0; i < type.count(value); ++i) json.push_back(Write(type.At(value, i), type.element()));
      return json;
    }
    case FieldKind::Map: {
      auto json = Json::object();
      for (std::size_t i = 0; i < type.count(value); ++i)
        json[type.keyAt(value, i)] = Write(type.At(value, i), type.element());
      return json;
    }
    case FieldKind::Optional: return type.count(value) ? Write(type.At(value, 0), type.element()) : Json();
    case FieldKind::Reference: break;
  }
  return {};
}

void Read(const Json& json, void* value, const FieldType& type, const ReferenceReader& references) {
  switch (type.kind) {
    case FieldKind::Bool:
      if (!json.is_boolean()) DoesNotFit(json, "a boolean");
      *static_cast<bool*>(value) = json.get<bool>();
      break;
    case FieldKind::Signed:
    case FieldKind::Unsigned: StoreWhole(json, value, type); break;
    case FieldKind::Enum:
      if (!json.is_string()) return StoreWhole(json, value, type);
      type.fromText(value, json.get_ref<const std::string&>());
      break;
    case FieldKind::Single:
      if (!json.is_number()) DoesNotFit(json, "a number");
      *static_cast<float*>(value) = json.get<float>();
      break;
    case FieldKind::Double:
      if (!json.is_number()) DoesNotFit(json, "a number");
      *static_cast<double*>(value) = json.get<double>();
      break;
    case FieldKind::Text:
      if (json.is_null()) return static_cast<std::string*>(value)->clear();
      if (!json.is_string()) DoesNotFit(json, "a text");
      *static_cast<std::string*>(value) = json.get<std::string>();
      break;
    case FieldKind::Value:
      if (json.is_structured() || json.is_null()) DoesNotFit(json, "a text or a number");
      type.fromText(value, json.is_string()         ? json.get<std::string>()
                           : json.is_number_float() ? Format("{0:F9}", json.get<double>())
                                                    : json.dump());
      break;
    case FieldKind::Record: {
      if (!json.is_object() && !(references && json.is_array())) DoesNotFit(json, "an object");
      Reader reader(json, references);
      type.visit(value, reader);
      if (references && reader.Count() != json.size()) RequireKnownFields(json, value, type);
      break;
    }
    case FieldKind::List:
      if (!json.is_array() && !json.is_null()) DoesNotFit(json, "an array");
      if (references && !type.add && json.size() > type.count(value))
        throw FormatException(Format("There is room for {0} values, but found {1}.", type.count(value), json.size()));
      type.clear(value);
      for (std::size_t i = 0; i < json.size() && (type.add || i < type.count(value)); ++i)
        ReadAt(i, json[i], type.add ? type.add(value, {}) : type.at(value, i), type.element(), references);
      break;
    case FieldKind::Map:
      if (!json.is_object() && !json.is_null()) DoesNotFit(json, "an object");
      type.clear(value);
      for (const auto& [key, element] : json.items())
        ReadAt(key, element, type.add(value, key), type.element(), references);
      break;
    case FieldKind::Optional:
      type.clear(value);
      if (!json.is_null()) Read(json, type.add(value, {}), type.element(), references);
      break;
    case FieldKind::Reference:
      if (references) references(json, value, type);
      break;
  }
}

// Documents are copied and read by recursion: one from outside must not be able to use up the stack.
void RequireShallow(std::string_view text) {
  constexpr int kDeepest = 256;
  std::ptrdiff_t depth = 0;
  bool isInString = false;
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    if (c == '"') {
      isInString = !isInString;
    } else if (isInString) {
      if (c == '\\') ++i;
    } else if (c == ']' || c == '}') {
      --depth;
    } else if ((c == '[' || c == '{') && ++depth > kDeepest) {
      throw FormatException(Format("The document is more than {0} levels deep.", kDeepest));
    }
  }
}

}  // namespace

std::string ToJson(const void* value, const FieldType& type) {
  // A text that isn't UTF-8 is written with replacement characters rather than not at all.
  return Write(value, type).dump(-1, ' ', false, Json::error_handler_t::replace);
}

void FromJson(std::string_view text, void* value, const FieldType& type) {
  Read(ParseJson(text), value, type, nullptr);
}

Json ParseJson(std::string_view text) {
  RequireShallow(text);
  try {
    return Json::parse(text);
  } catch (const Json::exception& error) {
    throw FormatException(error.what());
  }
}

void ReadFields(const Json& json, void* value, const FieldType& type, const ReferenceReader& references) {
  Read(json, value, type, references);
}

}  // namespace game
