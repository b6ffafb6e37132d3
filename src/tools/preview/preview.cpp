/*
 * Builds one live object from a template or picture address. The document is wrapped in a window
 * if it has none, stripped of component classes that are not registered, read into an object,
 * filled with sample texts and copied. The assets it loads are held by the Preview beside the
 * copy.
 */
#include "tools/preview/preview.h"

#include <cctype>
#include <filesystem>

#include "platform/animation/animation_classes.h"
#include "platform/animation/animator.h"
#include "platform/assets/assets.h"
#include "platform/assets/content_theme.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/core/format.h"
#include "platform/core/json_document.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/ui_classes.h"
#include "platform/world/world_classes.h"

namespace game {
namespace {

using Json = nlohmann::ordered_json;

void RemoveUnknownComponents(Json& object) {
  auto known = Json::object();
  for (auto& [key, value] : object.items()) {
    // Children are cleaned first. Their own key begins with a small letter, so the next line keeps
    // it.
    if (key == "children")
      for (auto& child : value) RemoveUnknownComponents(child);
    // A capital marks a component, which stays only if its class is registered. Keys such as
    // "color" stay in any case.
    if (!std::isupper(static_cast<unsigned char>(key[0])) || ComponentClasses::Find(key)) known[key] = std::move(value);
  }
  object = std::move(known);
}

// Pictures, and templates that are no windows, stand in the middle of one.
Json AsWindow(const std::string& address) {
  auto frame = ParseJson(R"({ "Canvas": {}, "color": "$panel", "row": 0, "align": "center" })");
  auto& content = frame["children"][std::filesystem::path(address).stem().string()];
  if (PictureSchemes::Has(address)) {
    content = {{"base", "art"}, {"size", 900}, {"picture", address}};
    return ContentTheme().Expand(std::move(frame));
  }
  auto window = ContentTheme().Expand(address);
  if (window.contains("Canvas")) return window;
  content = address;
  return ContentTheme().Expand(std::move(frame));
}

}  // namespace

Preview::Preview(const std::string& address) {
  // Registration must come before RemoveUnknownComponents, which would drop the components of
  // these classes too.
  RegisterUIClasses();
  RegisterAnimationClasses();
  RegisterWorldClasses();
  LocalizedText::Register();
  auto document = AsWindow(address);
  RemoveUnknownComponents(document);
  const auto original = Read(std::filesystem::path(address).stem().string(), std::move(document));
  // Samples are written before the copy is made, so the copy starts out with them.
  for (const auto& label : original->GetComponentsInChildren<Label>(true))
    if (!label->Sample().empty()) label->SetText(label->Sample());
  original->SetActive(true);
  _top = Instantiate(original);
  Destroy(original);
}

Preview::~Preview() {
  Destroy(_top);
  // The members are released after this body, so this last frame still runs with the loaded assets
  // held.
  FrameLoop::RunFrame({});
}

Ref<GameObject> Preview::Read(const std::string& name, Json document) {
  TemplateReader reader(name, std::move(document));
  reader.Read([this](Type type, const std::string& address) {
    // The operation is stored in _assets before the wait, and so lasts as long as the preview.
    const AssetHandle<Object> asset(_assets.emplace_back(Assets::Load(AssetTypes::Get(type), address)));
    asset.Wait();
    return AnyRef(asset.Result());  // a handle is passed on without looking at its object
  });
  return reader.Finish();
}

void Preview::SetActive(const std::string& name, bool isActive) const {
  bool isFound = false;
  for (const auto& one : _top->GetComponentsInChildren<Transform>(true)) {
    if (one->Name() != name) continue;
    one->GetGameObject()->SetActive(isActive);
    isFound = true;
  }
  if (!isFound) throw KeyNotFoundException(Format("There is no object {0}.", name));
}

void Preview::Play(const std::string& state) const {
  for (const auto& animator : _top->GetComponentsInChildren<Animator>()) animator->Play(AnimationId(state));
}

void Preview::Settle() {
  // Twenty frames of 200 ms come to 4 seconds of frame time.
  for (int frame = 0; frame < 20; ++frame) FrameLoop::RunFrame(std::chrono::milliseconds(200));
}

}  // namespace game
