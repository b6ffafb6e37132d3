/*
 * Turns values into JSON text by walking their field descriptions. ToMetricJson handles fractions,
 * enumerations and containers itself and leaves other kinds to ToJson. For a record it goes
 * through JsonObjectText and MemberWriter, which call it again for each field, so nesting of any
 * depth follows the same rules.
 */
#include "telemetry/metrics/metric_json.h"

#include <cmath>
#include <vector>

#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/text.h"

namespace game {
namespace {

// Receives the fields that a record's Visit reports and appends each to the caller's object, after
// the members already there.
class MemberWriter final : public Fields {
 public:
  explicit MemberWriter(JsonObjectText& object) : _object(object) {}

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    _object.AddJson(name, ToMetricJson(value, type));
  }

  JsonObjectText& _object;
};

// T has to be the stored type: 0.1f is written as 0.1, but widened to double it would be
// 0.10000000149011612. A whole 3 becomes 3.0, while text with a point or an exponent stays. JSON
// knows no infinity or NaN, so these become null.
template <class T>
std::string Fraction(const void* value) {
  const T number = *static_cast<const T*>(value);
  if (!std::isfinite(number)) return "null";
  const auto text = Format("{0}", number);
  return text.find_first_of(".eE") == std::string::npos ? text + ".0" : text;
}

// The number serves as index into the names. A value beyond them or without a name is written as
// its number; so is a negative one, as -1 turns into the largest index.
std::string Enumeration(const void* value, const FieldType& type) {
  const auto number = ToJson(value, type);
  const auto index = static_cast<std::size_t>(std::stoll(number));
  return index < type.nameCount && !type.names[index].empty() ? ToJson(std::string(type.names[index])) : number;
}

}  // namespace

std::string ToMetricJson(const void* value, const FieldType& type) {
  const auto element = [&](std::size_t index) { return ToMetricJson(type.At(value, index), type.element()); };
  switch (type.kind) {
    case FieldKind::Single: return Fraction<float>(value);
    case FieldKind::Double: return Fraction<double>(value);
    case FieldKind::Enum: return Enumeration(value, type);
    case FieldKind::Optional: return type.count(value) > 0 ? element(0) : "null";
    case FieldKind::Record: return JsonObjectText().AddFieldsOf(value, type).Text();
    case FieldKind::List: {
      std::vector<std::string> elements;
      for (std::size_t i = 0; i < type.count(value); ++i) elements.push_back(element(i));
      return '[' + Join(elements, ",") + ']';
    }
    case FieldKind::Map: {
      JsonObjectText object;
      for (std::size_t i = 0; i < type.count(value); ++i) object.AddJson(type.keyAt(value, i), element(i));
      return object.Text();
    }
    default: return ToJson(value, type);
  }
}

// The json is inserted as it is and has to be a complete value; the key is quoted here. Keys
// aren't compared, so adding one twice writes it twice.
JsonObjectText& JsonObjectText::AddJson(std::string_view key, std::string_view json) {
  if (!_members.empty()) _members += ',';
  _members.append(ToJson(std::string(key))).append(":").append(json);
  return *this;
}

JsonObjectText& JsonObjectText::AddFieldsOf(const void* record, const FieldType& type) {
  MemberWriter writer(*this);
  type.Visit(record, writer);
  return *this;
}

}  // namespace game
