/*
 * Shows and hides critical windows by type through a single registered service. Initialize
 * registers the service, lists the prewarmed windows and picks the container for the UI type; it
 * has to come before the calls by type, which otherwise log an error and return empty-handed. Show
 * finds a window or spawns it from the container, while Hide and Get only look among those already
 * listed. Each window tracks its own state, which may change while an animation is still playing.
 */
#include "ui/windows/critical_service.h"

#include <algorithm>

#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/combine.h"
#include "ui/windows/ui_elements.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
namespace {

const LoggerOf<UIServiceCritical> s_log;

Ref<UIServiceCritical> s_criticalService;

// Null before the service is there, with an error in the log.
Ref<UIServiceCritical> Service() {
  if (!s_criticalService) s_log.Error("Service uninitialized");
  return s_criticalService;
}

}  // namespace

void UIWindowCritical::Visit(Fields& fields) { fields("_animation", _animation, ""); }

Task<> UIWindowCritical::Show(bool isAnimated) {
  // An unset state counts as not shown here and as shown in Hide, so either call takes effect on a
  // window that has had neither.
  if (Shown().value_or(false)) co_return;
  OnShow();
  // Set before the animation, so a second Show during it returns at once and a Hide during it goes
  // ahead.
  _shown = true;
  // A list that is open below it would take the key.
  if (const auto keys = TakesKeys() ? FindService<IUIInputActions>() : nullptr)
    _closeKey = keys->OnCloseWindow(&PressCloseKeyOfTopWindow);
  if (_animation) {
    co_await _animation->PlayShowAnimation(isAnimated);
  } else {
    GetCanvas()->SetEnabled(true);
    GetGameObject()->SetActive(true);
  }
  // Hide may have run during the wait. If Show starts, Hide sets _shown to false and the show
  // animation then ends, nothing is mapped.
  if (_shown.value_or(false)) UIElementsCollector::FindAndMapUIObjects(GetTransform());
}

Task<> UIWindowCritical::Hide(bool isAnimated) {
  if (!Shown().value_or(true)) co_return;
  OnHide();
  _shown = false;
  // Gives the key back before the animation, so a window on its way out no longer takes it.
  _closeKey.End();
  if (_animation) {
    co_await _animation->PlayHideAnimation(isAnimated);
  } else {
    GetCanvas()->SetEnabled(false);
    GetGameObject()->SetActive(false);
  }
  if (!_shown.value_or(false)) UIElementsCollector::UnmapUIObjects(GetTransform());
}

void UIServiceCritical::ContainerEntry::Visit(Fields& fields) {
  fields("Type", Type);
  fields("Container", Container);
}

void UIServiceCritical::PrewarmedWindow::Visit(Fields& fields) {
  fields("TypeReference", TypeReference);
  fields("Instance", Instance);
}

void UIServiceCritical::Visit(Fields& fields) {
  fields("_containersByType", _containersByType);
  fields("_prewarmedWindows", _prewarmedWindows);
}

bool UIServiceCritical::Initialized() { return static_cast<bool>(s_criticalService); }

void UIServiceCritical::Initialize(UIWindowsContainerType uiType) {
  // The first service stays registered; a later one leaves here without being kept across scenes
  // or filling its lists.
  if (s_criticalService) return;
  s_criticalService = this;
  Scenes::Keep(this);
  for (const auto& window : _prewarmedWindows) _windows.emplace_back(window.TypeReference.Get(), window.Instance);
  const auto container = std::ranges::find(_containersByType, uiType, &ContainerEntry::Type);
  // With no entry for the type the selection is left alone, and without a container only listed
  // windows can be had.
  if (container != _containersByType.end()) _selectedContainer = container->Container;
}

void UIServiceCritical::OnDestroy() {
  // A duplicate that never registered must not clear the registration of the one in use.
  if (s_criticalService == Ref(this)) s_criticalService = nullptr;
}

Task<> UIServiceCritical::Show(Type type, bool isAnimated) {
  const auto service = Service();
  if (!service) co_return;
  const auto window = co_await service->GetOrSpawnWindow(type);
  co_await window->Show(isAnimated);
  s_log.Information("[{0}] showed", type.Name());
}

Task<> UIServiceCritical::Hide(Type type, bool isAnimated) {
  const auto service = Service();
  if (!service) co_return;
  const auto window = service->Find(type);
  if (!window) {
    s_log.Error("Window of type {0} is not added to settings", type.Name());
    co_return;
  }
  co_await window->Hide(isAnimated);
  s_log.Information("[{0}] hided", type.Name());
}

Ref<UIWindowCritical> UIServiceCritical::Get(Type type) {
  const auto service = Service();
  if (!service) return {};
  const auto window = service->Find(type);
  // Unlike Hide, which logs a missing window, this throws; an empty result means there is no
  // service.
  if (!window) throw KeyNotFoundException(Format("The critical window {0} isn't there.", type.Name()));
  return window;
}

Ref<UIWindowCritical> UIServiceCritical::FindTopWindow(const std::function<bool(const UIWindowCritical&)>& predicate) {
  Ref<UIWindowCritical> top;
  if (const auto service = Service())
    for (const auto& [type, window] : service->_windows)
      if (window && predicate(*window) && (!top || window->SortingOrder() > top->SortingOrder())) top = window;
  return top;
}

Ref<UIWindowCritical> UIServiceCritical::Find(Type type) const {
  for (const auto& [one, window] : _windows)
    if (one == type) return window;
  return {};
}

Task<Ref<UIWindowCritical>> UIServiceCritical::GetOrSpawnWindow(Type type) {
  if (const auto window = Find(type)) return FromResult(window);
  // Callers asking for the same type during a load share one task, so only one window is spawned.
  // A finished task is replaced, as reaching this point means no live window is listed, for
  // example after a failed load.
  auto& loading = _loading[type];
  if (!loading || loading.IsDone()) loading = SpawnWindow(type);
  return loading;
}

Task<Ref<UIWindowCritical>> UIServiceCritical::SpawnWindow(Type type) {
  const std::vector<CriticalUIWindows::WindowSettings> none;
  const auto& all = _selectedContainer ? _selectedContainer->Windows : none;
  const auto found = std::ranges::find_if(all, [&](const auto& one) { return one.type.Get() == type; });
  if (found == all.end())
    throw InvalidOperationException(Format("The critical windows have no matching element for {0}.", type.Name()));
  // Copied before the wait, so the iterator isn't needed after it.
  const auto sortingOrder = found->sortingOrder;
  const auto window = co_await found->reference.Instantiate(GetTransform());
  window->SetSortingOrder(sortingOrder);
  _windows.emplace_back(type, window);
  // The others follow soon, and some have large pictures, which are drawn meanwhile.
  for (auto& other : _selectedContainer->Windows) other.reference.Load();
  co_return window;
}

// Other code may have shown it as soon as it was there.
Task<> UIServiceCritical::PrewarmWindow(Type type) {
  const auto window = co_await GetOrSpawnWindow(type);
  // No state at all means neither Show nor Hide has run. Hide(false) then puts the new window
  // away, while one already shown stays open.
  if (!window->Shown()) co_await window->Hide(false);
}

Task<> UIServiceCritical::PrewarmAllNotSpawnedWindows() {
  std::vector<Task<>> loading;
  // Windows already listed are skipped; the rest load side by side, and the returned task ends
  // when all of them are done.
  for (const auto& window : _selectedContainer->Windows)
    if (const auto type = window.type.Get(); !Find(type)) loading.push_back(PrewarmWindow(type));
  return WhenAll(std::move(loading));
}

}  // namespace game
