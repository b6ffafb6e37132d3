/*
 * Builds JSON by recursion over field descriptions. Write picks a form by type, and for a record
 * it lets OrderedMembers visit the fields, whose Field hands each member back to Write. The name
 * of the leading field travels down unchanged, so nested records are sorted by the same rule.
 */
#include "battle/content/log_json.h"

#include <map>
#include <nlohmann/json.hpp>
#include <tuple>

#include "platform/core/format.h"
#include "platform/core/json.h"
#include "platform/core/text.h"
#include "platform/lockstep/math/floating.h"
#include "simulation/skills/modifiers.h"

namespace game::battle {
namespace {

using Json = nlohmann::ordered_json;
using lockstep::FP;
using simulation::ParamModifier;

Json Write(const void* value, const FieldType& type, std::string_view topFieldName);

std::string TextOf(FP number) { return Format("{0}", lockstep::ToFloat(number)); }

class OrderedMembers final : public Fields {
 public:
  explicit OrderedMembers(std::string_view topFieldName) : _topFieldName(topFieldName) {}

  Json ToObject() const {
    auto object = Json::object();
    // The map's order survives here because ordered_json keeps members as they were inserted.
    for (const auto& [place, value] : _members) object[std::get<2>(place)] = value;
    return object;
  }

 private:
  void Field(const char* name, void* value, const FieldType& type) override {
    // The key sorts false before true, then by lowercase name; the exact name keeps apart members
    // that differ only in case. With "unitId" on top, "cards" precedes "Level".
    _members[{name != _topFieldName, ToLower(name), name}] = Write(value, type, _topFieldName);
  }

  std::string_view _topFieldName;
  std::map<std::tuple<bool, std::string, std::string>, Json> _members;
};

Json Write(const void* value, const FieldType& type, std::string_view topFieldName) {
  // Descriptions are compared by address, and before the kind is looked at, so these two types get
  // their own short forms.
  if (&type == &FieldTypeOf<FP>()) return {{"value", TextOf(*static_cast<const FP*>(value))}};
  if (&type == &FieldTypeOf<ParamModifier>()) {
    const auto& modifier = *static_cast<const ParamModifier*>(value);
    return {{"mult", TextOf(modifier.Multiplier)}, {"add", TextOf(modifier.Additive)}};
  }
  if (type.kind == FieldKind::Record) {
    OrderedMembers members(topFieldName);
    type.Visit(value, members);
    return members.ToObject();
  }
  // Anything else takes the form that ToJson gives it.
  if (type.kind != FieldKind::List) return Json::parse(ToJson(value, type));
  auto list = Json::array();
  for (std::size_t i = 0; i < type.count(value); ++i)
    list.push_back(Write(type.At(value, i), type.element(), topFieldName));
  return list;
}

}  // namespace

std::string ToLogJson(const void* value, const FieldType& type, std::string_view topFieldName) {
  return Write(value, type, topFieldName).dump(2);
}

}  // namespace game::battle
