/*
 * Keeps the open scenes in a list, with the active one and the holder of kept objects beside it.
 * Create and Load both go through Open, which lists the scene before MakeScene runs, so that it
 * can already be found by then. The holder is never listed, so only Tops, and the component
 * searches built on it, reach what is kept.
 */
#include "platform/scene/scenes.h"

#include <algorithm>

#include "platform/scene/life_cycle.h"
#include "platform/scene/template.h"

namespace game {
namespace {

std::vector<Ref<GameObject>> s_scenes;
Ref<GameObject> s_active;
Ref<GameObject> s_kept;

GameObject& NewScene(std::string name) {
  return detail::LifeCycle::Get().NewObject(std::move(name), detail::kComponentClass<Transform>);
}

Ref<GameObject> Open(GameObject& scene) {
  s_scenes.emplace_back(&scene);
  detail::LifeCycle::Get().MakeScene(scene);
  return &scene;
}

}  // namespace

Ref<GameObject> Scenes::Create(std::string name) { return Open(NewScene(std::move(name))); }

Ref<GameObject> Scenes::Load(Ref<GameObject> original) { return Open(detail::CopyTree(*original)); }

void Scenes::Unload(Ref<GameObject> scene) {
  // The scene leaves the list and the active place before Destroy, so the next Active picks
  // another one.
  std::erase(s_scenes, scene);
  if (s_active == scene) s_active = nullptr;
  Destroy(scene);
}

std::vector<Ref<GameObject>> Scenes::All() {
  std::erase(s_scenes, nullptr);
  return s_scenes;
}

std::vector<Ref<GameObject>> Scenes::Tops() {
  auto tops = All();
  if (s_kept) tops.push_back(s_kept);
  return tops;
}

Ref<GameObject> Scenes::Find(std::string_view name) {
  // Null entries stay in the list until All drops them, so each is tested before its name is read.
  const auto scene = std::ranges::find_if(s_scenes, [name](const auto& one) { return one && one->Name() == name; });
  return scene == s_scenes.end() ? nullptr : *scene;
}

Ref<GameObject> Scenes::Active() {
  if (!s_active) {
    const auto all = All();
    // With A and B listed and none active this picks A; the choice is stored, so later calls
    // agree.
    s_active = all.empty() ? Create("Main") : all.front();
  }
  return s_active;
}

void Scenes::SetActive(Ref<GameObject> scene) { s_active = scene; }

void Scenes::Keep(Ref<SceneObject> object) {
  if (!s_kept) {
    auto& scene = NewScene("Kept");
    detail::LifeCycle::Get().MakeScene(scene);
    s_kept = &scene;
  }
  object->GetTransform()->SetParent(s_kept->GetTransform());
}

void Scenes::TellPause(bool isPaused) { detail::LifeCycle::Get().TellPause(isPaused); }
void Scenes::TellFocus(bool hasFocus) { detail::LifeCycle::Get().TellFocus(hasFocus); }
void Scenes::Clear() { detail::LifeCycle::Get().DestroyAll(); }

}  // namespace game
