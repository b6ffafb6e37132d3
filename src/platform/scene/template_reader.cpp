/*
 * Builds a tree of game objects from a JSON document. The first Read makes the objects and
 * components through ReadObject and notes for each component the piece of the document that holds
 * its fields; then it fills those fields, and it can be called again for components whose assets
 * weren't there yet. Finish validates the components, records fields left empty in TemplateGaps
 * and gives the tree to the caller. Until then the reader owns the tree, and the document has to
 * stay where it is, since the notes point into it.
 */
#include "platform/scene/template_reader.h"

#include <algorithm>
#include <cctype>
#include <nlohmann/json.hpp>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/field_binding.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/template.h"
#include "platform/scene/template_gaps.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;
using detail::LifeCycle;

// Fields of an object beside its components.
struct ObjectFields {
  bool isActive = true;
  std::string tag = "Untagged";
  int layer = 0;
  Vector3 position;
  // In degrees; ReadParts turns them into a quaternion.
  Vector3 rotation;
  Vector3 scale{1, 1, 1};
  // Only whether it is empty counts here: any text marks the object as the top of an inner
  // template.
  std::string source;

  void Visit(Fields& fields) {
    fields("active", isActive);
    fields("tag", tag);
    fields("layer", layer);
    fields("position", position);
    fields("rotation", rotation);
    fields("scale", scale);
    fields("template", source);
  }
};

// A capital tells a component from a field of the object: "Label" is a class, "layer" a field. The
// cast is needed because isupper is undefined for negative chars, which bytes beyond ASCII can be.
bool IsClassName(const std::string& name) { return !name.empty() && std::isupper(static_cast<unsigned char>(name[0])); }

const ComponentClass& ClassOf(const std::string& name) {
  const auto* const found = ComponentClasses::Find(name);
  if (!found) throw FormatException(Format("There is no component class {0}.", name));
  return *found;
}

// Names the object in whatever is wrong there.
template <class Function>
void At(Ref<GameObject> object, Function read) {
  // Gives messages such as "Screen/Panel/Title: ...". Only a FormatException gets the path; other
  // exceptions pass through as they are.
  try {
    read();
  } catch (const FormatException& error) {
    auto path = object->Name();
    for (auto above = object->GetTransform()->Parent(); above; above = above->Parent())
      path.insert(0, above->Name() + "/");
    throw FormatException(Format("{0}: {1}", path, error.Message()));
  }
}

constexpr std::string_view kAsset = "asset:";

AnyRef FindPart(GameObject& object, const ComponentClass& wanted, std::string_view place) {
  const auto part = LifeCycle::FindPart(object, wanted);
  if (!part) throw FormatException(Format("There is no {0} at \"{1}\".", wanted.type.Name(), place));
  return part;
}

// Made at the first gap, so an object without gaps carries no such component.
TemplateGaps& GapsOf(GameObject& object) {
  const auto gaps = object.GetComponent<TemplateGaps>();
  return *(gaps ? gaps : object.AddComponent<TemplateGaps>());
}

}  // namespace

void ReadAssetReference(const Json& json, void* reference, const FieldType& type, const AssetFinder& assets) {
  if (json.is_null()) return;
  // The handle has to be an AnyRef because the last line writes one through the untyped pointer;
  // with another kind of handle that would overwrite foreign memory.
  if (type.reference.handle != Type::Of<AnyRef>() || !json.is_string())
    throw FormatException(Format("A {0} isn't set by {1}.", type.reference.target.Name(), json.dump()));
  auto address = json.get<std::string>();
  if (address.starts_with(kAsset)) address.erase(0, kAsset.size());
  const auto* const part = ComponentClasses::Find(type.reference.target);
  // A component isn't an asset of its own: the template that holds it is asked for, and the
  // component is then sought on it. While the template isn't loaded, the reference is set to null.
  auto asset = assets(part ? Type::Of<GameObject>() : type.reference.target, address);
  if (part && asset) asset = FindPart(*static_cast<GameObject*>(asset.Pointer()), *part, address);
  *static_cast<AnyRef*>(reference) = asset;
}

// Only keeps the name and the document. Objects are made by the first Read.
TemplateReader::TemplateReader(std::string name, Json document)
    : _name(std::move(name)), _document(std::make_unique<Json>(std::move(document))) {}

TemplateReader::~TemplateReader() {
  // ReadObject sets the top before it reads any parts, so a tree left half built by an exception
  // goes too.
  if (!_isFinished) Destroy(_top);
}

// First all objects and components, then their fields: a reference may lead to any of them.
void TemplateReader::Read(const AssetFinder& assets) {
  // The top also serves as the sign that the objects exist already, so later calls go straight to
  // the fields.
  if (!_top) ReadObject(_name, *_document, nullptr);
  for (auto& one : _components) {
    if (!one.fields) continue;  // It has had all of its assets.
    At(one.component->GetGameObject(), [&] {
      // A missing asset doesn't stop the reading: the finder is asked for the component's other
      // assets in the same round, and next time the component is read as a whole again.
      bool isComplete = true;
      ReadComponent(*one.component, *one.fields, [&](Type type, const std::string& address) {
        auto asset = assets(type, address);
        isComplete = isComplete && asset;
        return asset;
      });
      // Replaces the list of the round before, so Finish sees only what is still empty after the
      // last one.
      one.emptyFields = detail::BindFields(*one.component, *one.fields);
      if (isComplete) one.fields = nullptr;
    });
  }
}

Ref<GameObject> TemplateReader::Finish() {
  // From here on the destructor leaves the tree to the caller. Nothing below waits for assets, so
  // whoever needs them all has to repeat Read before this.
  _isFinished = true;
  for (const auto& one : _components) {
    LifeCycle::Get().Validate(*one.component);
    for (const auto& field : one.emptyFields)
      GapsOf(*one.component->GetGameObject())
          .EmptyFields.push_back(Format("{0}.{1}", LifeCycle::ClassOf(*one.component).type.Name(), field));
  }
  return _top;
}

void TemplateReader::ReadObject(std::string name, const Json& json, Ref<Transform> parent) {
  // Like its parent's, unless it says otherwise.
  const auto* transformClass = parent ? &LifeCycle::ClassOf(*parent) : &detail::kComponentClass<Transform>;
  // The class has to be known before the object is made, for the object is created with its
  // transform. AddComponents later only notes that transform's fields.
  for (const auto& [key, value] : json.items())
    if (const auto* const one = ComponentClasses::Find(key); one && one->isTransform) transformClass = one;
  auto& object = LifeCycle::Get().NewObject(std::move(name), *transformClass);
  // A new object has no world placement worth keeping; ReadParts sets its local one afterwards.
  if (parent)
    object.GetTransform()->SetParent(parent, Placement::Local);
  else
    _top = &object;

  // The children are read outside of this At. Within it, each level would put its own path before
  // the message once more.
  At(&object, [&] { ReadParts(object, json); });
  if (const auto children = json.find("children"); children != json.end())
    for (const auto& [childName, child] : children->items()) ReadObject(childName, child, object.GetTransform());
}

void TemplateReader::ReadParts(GameObject& object, const Json& json) {
  if (!json.is_object()) throw FormatException("An object is written in braces.");
  // Takes what is left when classes and children are gone, so that ReadFields meets only the
  // object's own fields.
  auto own = Json::object();
  for (const auto& [key, value] : json.items()) {
    if (IsClassName(key))
      AddComponents(object, ClassOf(key), value);
    else if (key != "children")
      own[key] = value;
    else if (!value.is_object())
      throw FormatException("Children are written by their names, in braces.");
  }
  // A second pass, when all components written here exist, so that one written further down isn't
  // taken for a missing one.
  for (const auto& [key, value] : json.items())
    if (IsClassName(key)) LifeCycle::Get().AddMissing(object, ClassOf(key));
  ObjectFields fields;
  // No field of ObjectFields is a reference, so there is nothing for the callback to do.
  ReadFields(own, &fields, FieldTypeOf<ObjectFields>(), [](const Json&, void*, const FieldType&) {});
  object.SetActive(fields.isActive);
  object.Tag = fields.tag;
  object.Layer = fields.layer;
  auto& transform = *object.GetTransform();
  // Remembered for Find, where a path with a leading slash may begin at such a top.
  if (!fields.source.empty()) _innerTops.emplace_back(&transform);
  transform.SetLocalPosition(fields.position);
  transform.SetLocalRotation(Quaternion::FromAngles(fields.rotation));
  transform.SetLocalScale(fields.scale);
}

void TemplateReader::AddComponents(GameObject& object, const ComponentClass& componentClass, const Json& json) {
  if (json.is_array()) {
    // Several components of one class stand in an array: two entries under "Image" make two
    // images, each with its own fields.
    for (const auto& one : json) AddComponents(object, componentClass, one);
  } else if (componentClass.isTransform) {
    _components.push_back({object.GetTransform().Get(), &json});
  } else {
    // The pointer outlives this call, so the JSON passed in must be part of the reader's document,
    // never a copy.
    _components.push_back({&LifeCycle::Get().NewComponent(object, componentClass), &json});
  }
}

void TemplateReader::ReadComponent(Component& component, const Json& json, const AssetFinder& assets) const {
  // For a component's class, "Panel/Title" is a path within this template, while "asset:Panel" is
  // an address for the finder. For other types a text without the prefix is an address too.
  ReadFields(json, &component, detail::ComponentFields(), [&](const Json& path, void* field, const FieldType& type) {
    const auto* const wanted = ComponentClasses::Find(type.reference.target);
    const auto* const text = path.is_string() ? &path.get_ref<const std::string&>() : nullptr;
    if (wanted && text && !text->starts_with(kAsset))
      *static_cast<AnyRef*>(field) = Find(component, *text, *wanted);
    else
      ReadAssetReference(path, field, type, assets);
  });
}

// A path from the top begins at the innermost template that has what it names.
AnyRef TemplateReader::Find(const Component& from, const std::string& path, const ComponentClass& wanted) const {
  AnyRef part;
  if (!path.starts_with('/')) {
    part = detail::FindByPath(*from.GetTransform(), path, wanted);
  } else {
    // From an object in an inner template, "/Title" is tried at the top of that template, then at
    // the one around it, and last at the top of the tree, where Parent() is null. The first match
    // ends the walk.
    for (auto above = from.GetTransform(); above && !part; above = above->Parent())
      if (!above->Parent() || std::ranges::find(_innerTops, above) != _innerTops.end())
        part = detail::FindByPath(*above, std::string_view(path).substr(1), wanted);
  }
  if (!part) throw FormatException(Format("There is no {0} at \"{1}\".", wanted.type.Name(), path));
  return part;
}

Ref<GameObject> LoadTemplate(std::string name, std::string_view json) {
  TemplateReader reader(std::move(name), ParseJson(json));
  // This finder throws instead of returning null, so no component is left waiting and one Read is
  // enough.
  reader.Read([](Type type, const std::string&) -> AnyRef {
    throw FormatException(Format("The class {0} isn't registered.", type.Name()));
  });
  return reader.Finish();
}

}  // namespace game
