/*
 * Keeps windows in memory between openings and unloads those that haven't been opened for long.
 * Get returns a loaded window, joins a load under way or starts one. CountOpening ages the other
 * windows; UnloadOld marks those past the limit, and UnloadMarked destroys them and releases their
 * templates. A Get between marking and unloading takes the mark away.
 */
#include "ui/windows/loaded_windows.h"

#include <algorithm>
#include <exception>
#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/assets/assets.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/tasks/combine.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

const LoggerOf<UIService> s_log;

}  // namespace

LoadedWindows::LoadedWindows(Ref<Transform> container, std::function<int()> generationsToKeep,
                             std::function<bool(Type)> isOpen)
    : _container(container), _generationsToKeep(std::move(generationsToKeep)), _isOpen(std::move(isOpen)) {}

bool LoadedWindows::AddTemplate(Type window, AssetReferenceUIWindow reference) {
  return _templates.emplace(window, std::move(reference)).second;
}

// A class that the catalogues don't list has the template of its own name, in whatever folder.
AssetReferenceUIWindow* LoadedWindows::FindTemplate(Type window) {
  if (const auto known = _templates.find(window); known != _templates.end()) return &known->second;
  const auto keys = Assets::Keys();
  const auto name = window.Name();
  const auto own = std::ranges::find_if(keys, [&](const std::string& key) {
    // For "Shop", the keys "Shop" and "Windows/Shop" fit, but "BigShop" doesn't, as a "g" stands
    // before the name. Sizes are compared first because a key of equal length has no character
    // before the name.
    return key.ends_with(name) && (key.size() == name.size() || key[key.size() - name.size() - 1] == '/');
  });
  // The match is stored, so the next call finds it without a search. The pointer stays valid when
  // more templates are added, as an unordered_map doesn't move its elements.
  return own == keys.end() ? nullptr : &_templates.emplace(window, AssetReferenceUIWindow(*own)).first->second;
}

AssetReferenceUIWindow& LoadedWindows::TemplateOf(Type window) {
  auto* const found = FindTemplate(window);
  if (!found) throw KeyNotFoundException(Format("There is no template for the window {0}.", window.Name()));
  return *found;
}

Task<> LoadedWindows::PreloadTemplate(Type window, CancellationToken token) {
  auto* const found = FindTemplate(window);
  if (!found || std::ranges::count(_preloadedTemplates, window)) co_return;
  // Noted before the wait, so that a second call during the load returns at once.
  _preloadedTemplates.push_back(window);
  co_await WithCancellation(found->Load().End(), std::move(token));
}

Ref<UIWindow> LoadedWindows::Find(Type window) const {
  const auto found = std::ranges::find(_loaded, window, &Loaded::type);
  return found == _loaded.end() ? nullptr : found->window;
}

std::vector<std::pair<Type, Ref<UIWindow>>> LoadedWindows::All() const {
  std::vector<std::pair<Type, Ref<UIWindow>>> all;
  for (const auto& one : _loaded)
    if (one.window) all.emplace_back(one.type, one.window);
  return all;
}

Task<Ref<UIWindow>> LoadedWindows::Get(Type window) {
  if (!window) return FromResult(Ref<UIWindow>());
  std::erase(_marked, window);  // it is wanted again
  if (const auto loaded = Find(window)) return FromResult(loaded);
  // Callers that come during a load share its task, so one window is made, not two. A task that is
  // done is replaced: no window was found above, so its result is of no use any more.
  auto& loading = _loading[window];
  if (!loading || loading.IsDone()) loading = Load(window);
  return loading;
}

Task<Ref<UIWindow>> LoadedWindows::Load(Type type) {
  const auto window = co_await TemplateOf(type).Instantiate(_container);
  try {
    window->Init();
  } catch (...) {
    // The object isn't in _loaded yet, so UnloadMarked would never find it.
    Destroy(window->GetGameObject());
    throw;
  }
  window->HideNow();
  std::erase_if(_loaded, [&](const Loaded& one) { return one.type == type; });
  _loaded.push_back({type, window});
  co_return window;
}

void LoadedWindows::KeepUntilOpened(Type window) {
  // At -1 a window doesn't age in CountOpening, and UnloadOld passes it over with any limit from 0
  // up.
  for (auto& one : _loaded)
    if (one.type == window) one.generation = -1;
}

void LoadedWindows::CountOpening(Type window) {
  // If A and then B is opened, A stands at 1 and B at 0; opening A again makes it 0 and B 1. With
  // a limit of 2, a window is old after three openings of others.
  for (auto& one : _loaded) {
    if (one.type == window)
      one.generation = 0;
    else if (one.generation >= 0)
      ++one.generation;
  }
}

void LoadedWindows::Mark(Type type) {
  const auto window = Find(type);
  if (!window || std::ranges::count(_marked, type)) return;
  const auto name = type.Name();
  UIElementsCollector::UnmapUIObjects(window->GetTransform());
  // Marked before OnUnload runs, so that a call of Mark from there returns at once.
  _marked.push_back(type);
  try {
    window->OnUnload();
  } catch (...) {
    s_log.Error(std::current_exception(), "[{0}] failed", name);
  }
  s_log.Information("[{0}] was unloaded", name);
}

void LoadedWindows::UnloadMarked() {
  // The list is emptied first, so a mark made during the loop waits for the next call and doesn't
  // disturb this one.
  for (const auto type : std::exchange(_marked, {})) {
    if (const auto window = Find(type)) Destroy(window->GetGameObject());
    if (const auto found = _templates.find(type); found != _templates.end()) found->second.Release();
    std::erase_if(_loaded, [&](const Loaded& one) { return one.type == type; });
  }
}

void LoadedWindows::UnloadOld() {
  const auto generations = _generationsToKeep();
  // Loops over a copy, since Mark calls OnUnload, the window's own code, and a change of _loaded
  // from there would break the loop.
  for (const auto& one : std::vector(_loaded))
    if (one.window && !one.window->kept && one.generation > generations && !_isOpen(one.type) &&
        !one.window->IsUsedInState())
      Mark(one.type);
  UnloadMarked();
}

}  // namespace game
