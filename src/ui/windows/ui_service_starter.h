// The starter of the window service.
#pragma once

#include <memory>
#include <vector>

#include "framework/assets/asset_provider.h"
#include "platform/core/container.h"
#include "protomodel/config/config.h"
#include "ui/windows/ui_service.h"

namespace game {

// The parent of all windows.
class IUIContainer : public virtual Object {
 public:
  virtual Ref<Transform> GetTransform() const = 0;
};

class UIContainer final : public Component, public Implements<IUIContainer> {
 public:
  Ref<Transform> GetTransform() const override { return Component::GetTransform(); }
};

// On the template "UIServiceStarter", with the catalogues and the canvas that blocks pointers.
class UIServiceStarter final : public Component {
 public:
  struct ContainerEntry {
    UIWindowsContainerType Type{};
    std::string catalogues;  // The folder in which each feature has its file.
    void Visit(Fields& fields);
  };

  void InitializeUIService(std::shared_ptr<Dispatcher<IUIControllerEvent>> dispatcher, const IUIContainer& container,
                           std::function<int()> generationsToKeep);
  // A window that the platform's own catalogues lack is taken from the default ones.
  Task<> InitializeWindowPool(UIWindowsContainerType type);

  void Visit(Fields& fields) override;

 private:
  Task<std::vector<UIWindows::WindowSettings>> LoadCatalogues(std::string folder);

  std::vector<ContainerEntry> _containersByType;
  std::string _windowsDefault;
  std::vector<AssetHandle<UIWindows>> _catalogues;
  Ref<Canvas> _raycastBlocker;
  std::shared_ptr<UIService> _uiService;
};

class UIServiceStarterInitializer final : public Object {
 public:
  UIServiceStarterInitializer(std::shared_ptr<IAssetProvider> assetProvider,
                              std::shared_ptr<Dispatcher<IUIControllerEvent>> dispatcher,
                              std::shared_ptr<IUIContainer> uiContainer, protomodel::config::GetConfig getConfig)
      : _assetProvider(std::move(assetProvider)),
        _dispatcher(std::move(dispatcher)),
        _uiContainer(std::move(uiContainer)),
        _getConfig(std::move(getConfig)) {}

  Task<> Initialize();                                                       // then events can be heard
  Task<> InitializeWindowPool(UIWindowsContainerType windowsContainerType);  // and then windows opened

 private:
  const std::shared_ptr<IAssetProvider> _assetProvider;
  const std::shared_ptr<Dispatcher<IUIControllerEvent>> _dispatcher;
  const std::shared_ptr<IUIContainer> _uiContainer;
  const protomodel::config::GetConfig _getConfig;
  Ref<UIServiceStarter> _instance;
};

// The services above, the event bus with the windows' own events, and what templates need to know.
void RegisterWindows(ContainerBuilder& builder);
void RegisterWindowClasses();

}  // namespace game
