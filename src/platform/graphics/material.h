// Materials, each of which is a shader with its values. The renderer reads them when the version has changed.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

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

using PropertyValue = std::variant<float, int, Color, Vector2, Vector3, Vector4, Matrix4, Ref<Texture>>;

// Values that one renderer has in place of its material's, which stays shared.
class PropertyBlock {
 public:
  void Set(PropertyId property, const PropertyValue& value);
  const PropertyValue* Find(PropertyId property) const;  // null when it was never set
  // The type's default when it was never set.
  template <class T>
  T Get(PropertyId property) const {
    const auto* const value = std::get_if<T>(Find(property));
    return value ? *value : T();
  }
  void Clear() { _values.clear(); }

 private:
  std::vector<std::pair<PropertyId, PropertyValue>> _values;
};

class Material final : public Asset {
 public:
  explicit Material(std::string shader);
  static std::shared_ptr<Material> CopyOf(const Material& original);

  const std::string& Shader() const { return Name(); }

  void Set(PropertyId property, const PropertyValue& value);
  // The type's default when it was never set.
  template <class T>
  T Get(PropertyId property) const {
    const auto* const value = std::get_if<T>(Find(property));
    return value ? *value : T();
  }
  const PropertyValue* Find(PropertyId property) const;  // null when it was never set
  const std::map<PropertyId, PropertyValue>& Values() const { return _values; }

  // How the texture of that property is moved and repeated.
  Vector2 TextureOffset(PropertyId texture) const;
  Vector2 TextureScale(PropertyId texture) const;
  void SetTextureOffset(PropertyId texture, Vector2 offset);
  void SetTextureScale(PropertyId texture, Vector2 scale);

  void SetKeyword(const std::string& keyword, bool isEnabled);
  bool HasKeyword(const std::string& keyword) const { return _keywords.contains(keyword); }
  const std::set<std::string>& Keywords() const { return _keywords; }

  std::uint32_t Version() const { return _version; }

  // A property that every shader sees.
  static void SetGlobal(PropertyId property, const PropertyValue& value);
  static const std::map<PropertyId, PropertyValue>& Globals();

 private:
  struct Tiling {
    Vector2 offset;
    Vector2 scale{1, 1};
  };

  std::map<PropertyId, PropertyValue> _values;
  std::map<PropertyId, Tiling> _tilings;
  std::set<std::string> _keywords;
  std::uint32_t _version = 1;
};

}  // namespace game
