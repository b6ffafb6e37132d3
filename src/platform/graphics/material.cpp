/*
 * Keeps the values, texture tilings and keywords of materials, and the values shared by all
 * shaders. Property names become PropertyId pointers, by which the containers here are searched.
 * Changes to a material raise its version, from which a reader can tell that it has to read again.
 */
#include "platform/graphics/material.h"

#include <utility>

namespace game {
namespace {

// Made at the first call, so it is ready even for other static objects that use it while starting
// up.
std::map<PropertyId, PropertyValue>& GlobalValues() {
  static std::map<PropertyId, PropertyValue> values;
  return values;
}

}  // namespace

// Equal names share one string, and a set never moves its elements, so comparing pointers compares
// names. The order of ids is that of addresses, not of the alphabet.
PropertyId::PropertyId(std::string_view name) {
  static std::set<std::string, std::less<>> names;
  const auto found = names.find(name);
  _name = &*(found == names.end() ? names.emplace(name).first : found);
}

void PropertyBlock::Set(PropertyId property, const PropertyValue& value) {
  for (auto& [known, old] : _values) {
    if (known != property) continue;
    old = value;
    return;
  }
  _values.emplace_back(property, value);
}

// The pointer leads into the vector: adding a property or clearing the block can make it invalid.
const PropertyValue* PropertyBlock::Find(PropertyId property) const {
  for (const auto& [known, value] : _values)
    if (known == property) return &value;
  return nullptr;
}

Material::Material(std::string shader) : Asset(std::move(shader)) {}

// The copy's version starts at 1 again, so versions compare only within one material.
std::shared_ptr<Material> Material::CopyOf(const Material& original) {
  auto copy = New<Material>(original.Shader());
  copy->_values = original._values;
  copy->_tilings = original._tilings;
  copy->_keywords = original._keywords;
  return copy;
}

void Material::Set(PropertyId property, const PropertyValue& value) {
  _values.insert_or_assign(property, value);
  ++_version;
}

const PropertyValue* Material::Find(PropertyId property) const {
  const auto found = _values.find(property);
  return found == _values.end() ? nullptr : &found->second;
}

Vector2 Material::TextureOffset(PropertyId texture) const {
  const auto found = _tilings.find(texture);
  return (found == _tilings.end() ? Tiling() : found->second).offset;
}

Vector2 Material::TextureScale(PropertyId texture) const {
  const auto found = _tilings.find(texture);
  return (found == _tilings.end() ? Tiling() : found->second).scale;
}

void Material::SetTextureOffset(PropertyId texture, Vector2 offset) {
  // A missing entry is made here with scale 1, 1, so an offset alone doesn't change the size.
  _tilings[texture].offset = offset;
  ++_version;
}

void Material::SetTextureScale(PropertyId texture, Vector2 scale) {
  _tilings[texture].scale = scale;
  ++_version;
}

void Material::SetKeyword(const std::string& keyword, bool isEnabled) {
  // Only a real change counts: enabling a new keyword twice raises the version once.
  if (isEnabled ? _keywords.insert(keyword).second : _keywords.erase(keyword) > 0) ++_version;
}

void Material::SetGlobal(PropertyId property, const PropertyValue& value) {
  // No material's version changes here, so a reader has to look at Globals() apart from versions.
  GlobalValues().insert_or_assign(property, value);
}

const std::map<PropertyId, PropertyValue>& Material::Globals() { return GlobalValues(); }

}  // namespace game
