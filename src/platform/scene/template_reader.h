// Templates that refer to assets, which may have to be loaded first. Without such references, use LoadTemplate.
#pragma once

#include <functional>
#include <memory>
#include <nlohmann/json_fwd.hpp>
#include <string>
#include <string_view>
#include <vector>

#include "platform/scene/game_object.h"

namespace game {

// The asset of that type at the address, for parts of templates the GameObject; null while it isn't loaded. Raises a
// FormatException when there can't be one.
using AssetFinder = std::function<AnyRef(Type type, const std::string& address)>;

// Sets a reference in data to the asset, or the part of the template, that stands at the address there.
void ReadAssetReference(const nlohmann::ordered_json& json, void* reference, const FieldType& type,
                        const AssetFinder& assets);

// A template in the making. It is begun on any thread; the rest happens on the main one.
class TemplateReader {
 public:
  TemplateReader(std::string name, nlohmann::ordered_json document);
  TemplateReader(const TemplateReader&) = delete;
  ~TemplateReader();  // a template that isn't finished goes with it

  // Makes the objects and sets their fields. Called again, it reads only the components that still lacked an asset.
  void Read(const AssetFinder& assets);
  Ref<GameObject> Finish();

 private:
  using Json = nlohmann::ordered_json;

  struct WrittenComponent {
    Component* component;
    const Json* fields;
    std::vector<std::string> emptyFields;
  };

  void ReadObject(std::string name, const Json& json, Ref<Transform> parent);
  void ReadParts(GameObject& object, const Json& json);
  void AddComponents(GameObject& object, const ComponentClass& componentClass, const Json& json);
  void ReadComponent(Component& component, const Json& json, const AssetFinder& assets) const;
  AnyRef Find(const Component& from, const std::string& path, const ComponentClass& wanted) const;

  const std::string _name;
  const std::unique_ptr<const Json> _document;
  Ref<GameObject> _top;
  std::vector<Ref<Transform>> _innerTops;  // of the other templates in this one
  std::vector<WrittenComponent> _components;
  bool _isFinished = false;
};

}  // namespace game
