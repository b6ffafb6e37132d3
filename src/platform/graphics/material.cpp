#include "platform/graphics/material.h"

#include <utility>

namespace game {
namespace {

std::map<PropertyId, PropertyValue>& GlobalValues() {
  static std::map<PropertyId, PropertyValue> values;
  return values;
}

}  // namespace

PropertyId::PropertyId(std::string_view name) {
  static std::set<std::string, std::less<>> names;
  const auto found = names.find(name);
  _name = &*(found == names.end() ? names.emplace(name).first : found);
}

Material::Material(std::string shader) : Asset(std::move(shader)) {}

std::shared_ptr<Material> Material::CopyOf(const Material& original) {
  auto copy = New<Material>(original.Shader());
  copy->_values = original._values;
  copy->_keywords = original._keywords;
  return copy;
}

void Material::Set(PropertyId property, const PropertyValue& value) {
  _values.insert_or_assign(property, value);
  ++_version;
}

void Material::SetKeyword(const std::string& keyword, bool isEnabled) {
  if (isEnabled ? _keywords.insert(keyword).second : _keywords.erase(keyword) > 0) ++_version;
}

void Material::SetGlobal(PropertyId property, const PropertyValue& value) {
  GlobalValues().insert_or_assign(property, value);
}

const std::map<PropertyId, PropertyValue>& Material::Globals() { return GlobalValues(); }

}  // namespace game
