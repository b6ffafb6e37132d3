// How things are drawn: a shader and the values that it gets. Whoever draws reads them when the version has changed.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <variant>

#include "platform/graphics/texture.h"

namespace game {

// One property of shaders. Made once for a name, it spares every use the look-up.
class PropertyId {
 public:
  explicit PropertyId(std::string_view name);
  const std::string& Name() const { return *_name; }
  auto operator<=>(const PropertyId&) const = default;

 private:
  const std::string* _name;
};

using PropertyValue = std::variant<float, int, Color, Vector3, Matrix4, Ref<Texture>>;

class Material final : public Asset {
 public:
  explicit Material(std::string shader);
  static std::shared_ptr<Material> CopyOf(const Material& original);

  const std::string& Shader() const { return Name(); }

  void Set(PropertyId property, const PropertyValue& value);
  // The type's default when it was never set.
  template <class T>
  T Get(PropertyId property) const {
    const auto found = _values.find(property);
    const auto* const value = found == _values.end() ? nullptr : std::get_if<T>(&found->second);
    return value ? *value : T();
  }
  const std::map<PropertyId, PropertyValue>& Values() const { return _values; }

  void SetKeyword(const std::string& keyword, bool isEnabled);
  bool HasKeyword(const std::string& keyword) const { return _keywords.contains(keyword); }
  const std::set<std::string>& Keywords() const { return _keywords; }

  std::uint32_t Version() const { return _version; }

  // What every shader sees.
  static void SetGlobal(PropertyId property, const PropertyValue& value);
  static const std::map<PropertyId, PropertyValue>& Globals();

 private:
  std::map<PropertyId, PropertyValue> _values;
  std::set<std::string> _keywords;
  std::uint32_t _version = 1;
};

}  // namespace game
