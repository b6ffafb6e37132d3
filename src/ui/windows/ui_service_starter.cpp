/*
 * Brings the window service to life and tells it which windows it can open. RegisterWindows
 * prepares the dependency container; Initialize then instantiates the starter's template, and the
 * starter makes the UIService; last, InitializeWindowPool reads the catalogues and hands one
 * merged list to it. That order is needed, as the pool is reached through the instance and the
 * service that the step before has made. The starter owns the service and keeps the handles of the
 * catalogues as long as it lives.
 */
#include "ui/windows/ui_service_starter.h"

#include <algorithm>

#include "framework/utils/register_each.h"
#include "platform/animation/animation_classes.h"
#include "platform/assets/asset_types.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "protomodel/performance/performanceConfig.proto.h"
#include "ui/windows/blur_screenshot.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/language_fonts.h"
#include "ui/windows/ui_object.h"

namespace game {
namespace {

// Stands in when the config function is empty, returns null or has no performance part.
constexpr int kGenerationsToKeep = 5;

}  // namespace

void UIServiceStarter::ContainerEntry::Visit(Fields& fields) {
  fields("Type", Type);
  fields("catalogues", catalogues);
}

void UIServiceStarter::Visit(Fields& fields) {
  fields("_containersByType", _containersByType);
  fields("_windowsDefault", _windowsDefault);
  fields("_raycastBlocker", _raycastBlocker);
}

void UIServiceStarter::InitializeUIService(std::shared_ptr<Dispatcher<IUIControllerEvent>> dispatcher,
                                           const IUIContainer& container, std::function<int()> generationsToKeep) {
  _uiService =
      New<UIService>(container.GetTransform(), _raycastBlocker, std::move(dispatcher), std::move(generationsToKeep));
  Scenes::Keep(container.GetTransform());
  Scenes::Keep(this);
}

Task<> UIServiceStarter::InitializeWindowPool(UIWindowsContainerType type) {
  const auto entry = std::ranges::find(_containersByType, type, &ContainerEntry::Type);
  if (entry == _containersByType.end())
    throw KeyNotFoundException(Format("There are no windows for {0}.", ToString(type)));
  auto windows = co_await LoadCatalogues(entry->catalogues);
  const auto defaults = co_await LoadCatalogues(_windowsDefault);
  // Counted before the defaults are added, so each default is compared with the platform's own
  // windows alone. Three own windows and five defaults, two of which share a name with an own one,
  // make six; two defaults of one name would both stay.
  const auto own = std::ssize(windows);
  for (const auto& window : defaults) {
    const auto isSame = [&](const auto& other) { return other.type.Name() == window.type.Name(); };
    if (std::none_of(windows.begin(), windows.begin() + own, isSame)) windows.push_back(window);
  }
  co_await _uiService->InitWindows(std::move(windows));
}

Task<std::vector<UIWindows::WindowSettings>> UIServiceStarter::LoadCatalogues(std::string folder) {
  std::vector<AssetHandle<UIWindows>> handles;
  for (const auto& address : Assets::Find(folder)) handles.push_back(Assets::Load<UIWindows>(address));
  std::vector<UIWindows::WindowSettings> windows;
  // All loads are asked for above before the first is awaited here; the windows still come in the
  // order in which Find gave the addresses.
  for (const auto& handle : handles) {
    const auto catalogue = co_await handle;
    windows.insert(windows.end(), catalogue->Windows.begin(), catalogue->Windows.end());
    // The settings are copied out, but the handle outlives this call in the starter.
    _catalogues.push_back(handle);
  }
  co_return windows;
}

Task<> UIServiceStarterInitializer::Initialize() {
  const auto original = co_await _assetProvider->LoadAsync<UIServiceStarter>("UIServiceStarter");
  _instance = Instantiate(original);
  // The config is asked for at each call, so a value that arrives or changes later counts. The
  // lambda has its own copy of the function and doesn't depend on this object's life.
  _instance->InitializeUIService(_dispatcher, *_uiContainer, [getConfig = _getConfig] {
    const auto config = getConfig ? getConfig() : nullptr;
    return config && config->performance ? config->performance->uiServiceGenerationsToHoldInMemory : kGenerationsToKeep;
  });
}

Task<> UIServiceStarterInitializer::InitializeWindowPool(UIWindowsContainerType windowsContainerType) {
  return _instance->InitializeWindowPool(windowsContainerType);
}

void RegisterWindows(ContainerBuilder& builder) {
  RegisterWindowClasses();
  RegisterEach<IUIControllerEvent, OnWindowOpened, OnWindowClosed, UIElementHiddenStateChanged,
               UIElementInteractiveStateChanged, UIElementAdded, UIElementActivityChanged>(builder);
  builder.Register<Dispatcher<IUIControllerEvent>>(Lifetime::Singleton);
  builder
      .RegisterFactory<UIContainer>(
          Lifetime::Singleton,
          [](Resolver&) { return SharedOf(&*GameObject::Create("UIContainerInjected")->AddComponent<UIContainer>()); })
      .As<IUIContainer>();
  builder.Register<UIServiceStarterInitializer>(Lifetime::Singleton);
  builder.Register<UpdateFontsOnLanguageChangeFacade>(Lifetime::Singleton).AsImplementedInterfaces();
}

// Names the classes that templates and catalogues may hold. Tests that build no container call it
// directly.
void RegisterWindowClasses() {
  RegisterAnimationClasses();
  ComponentClasses::Register<UIWindow, UIBlackBackground, UIBackButton, UIObject, UIWindowAnimationBase,
                             UIWindowAnimator, UIWindowCanvasDeactivate, UIWindowFade, UIWindowSubAnimationDelayer,
                             UIFadeScreen, OnShowFadeCallComponent, OnCloseFadeCallComponent, UIBlurScreenshot,
                             UIWindowCritical, UIServiceCritical, UIServiceStarter>();
  AssetTypes::Register<UIWindows, CriticalUIWindows, UIWindowFadeSettings, UpdateFontsOnLanguageChangeConfig>();
}

}  // namespace game
