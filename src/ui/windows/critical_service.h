// Windows that work before, beside and outside the window service: loading screens, reconnecting, maintenance.
//
//   const auto popup = co_await UIServiceCritical::Show<WidgetPopupInfo>(true);
//
// There is one window of each class, which stays in memory once it is there. Each has a place of its own above all
// normal windows.
#pragma once

#include <exception>
#include <functional>
#include <optional>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/core/errors.h"
#include "platform/core/event.h"
#include "ui/windows/light_window.h"
#include "ui/windows/window_animation.h"
#include "ui/windows/window_catalogue.h"

namespace game {

class UIWindowCritical : public Component {
 public:
  using Needs = Components<Canvas>;

  // Nullopt before it is shown or hidden for the first time.
  virtual std::optional<bool> Shown() const { return _shown; }
  virtual bool CanCloseByEsc() const { return false; }
  virtual bool TakesKeys() const { return true; }  // while it is shown, from all that lies below
  int SortingOrder() const { return GetCanvas()->SortingOrder(); }
  void SetSortingOrder(int order) { GetCanvas()->SetSortingOrder(order); }

  Task<> Show(bool isAnimated);
  Task<> Hide(bool isAnimated);

  void Visit(Fields& fields) override;

 protected:
  virtual void OnAwake() {}
  virtual void OnShow() {}
  virtual void OnHide() {}
  void OnWake() final { OnAwake(); }
  Ref<Canvas> GetCanvas() const { return GetComponent<Canvas>(); }

 private:
  Ref<UIWindowAnimationBase> _animation;
  std::optional<bool> _shown;
  Subscription _closeKey;
};

// Stands in the first scene.
class UIServiceCritical final : public Component {
 public:
  struct ContainerEntry {
    UIWindowsContainerType Type{};
    Ref<CriticalUIWindows> Container;
    void Visit(Fields& fields);
  };
  // A window that the scene holds already.
  struct PrewarmedWindow {
    ClassReference TypeReference;
    Ref<UIWindowCritical> Instance;
    void Visit(Fields& fields);
  };

  static bool Initialized();
  // Before Initialize these do nothing but log an error.
  static Task<> Show(Type type, bool isAnimated);
  static Task<> Hide(Type type, bool isAnimated);
  template <class T>
  static Task<Ref<T>> Show(bool isAnimated) {
    co_await Show(Type::Of<T>(), isAnimated);
    co_return Get<T>();
  }
  template <class T>
  static Task<> Hide(bool isAnimated) {
    return Hide(Type::Of<T>(), isAnimated);
  }
  template <class T>
  static Ref<T> Get() {
    const auto window = Get(Type::Of<T>());
    return window ? window->template As<T>() : nullptr;
  }
  // The uppermost of those that the predicate accepts.
  static Ref<UIWindowCritical> FindTopWindow(const std::function<bool(const UIWindowCritical&)>& predicate);

  void Initialize(UIWindowsContainerType uiType);
  Task<Ref<UIWindowCritical>> GetOrSpawnWindow(Type type);
  template <class T>
  Task<Ref<T>> GetOrSpawnWindow() {
    const auto window = co_await GetOrSpawnWindow(Type::Of<T>());
    co_return window->template As<T>();
  }
  // Loads all that are left, hidden.
  Task<> PrewarmAllNotSpawnedWindows();

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override;

 private:
  static Ref<UIWindowCritical> Get(Type type);
  Ref<UIWindowCritical> Find(Type type) const;
  Task<Ref<UIWindowCritical>> SpawnWindow(Type type);
  Task<> PrewarmWindow(Type type);

  std::vector<ContainerEntry> _containersByType;
  std::vector<PrewarmedWindow> _prewarmedWindows;
  Ref<CriticalUIWindows> _selectedContainer;
  std::vector<std::pair<Type, Ref<UIWindowCritical>>> _windows;  // in the order of their coming
  std::unordered_map<Type, Task<Ref<UIWindowCritical>>> _loading;
};

// For controllers that drive light windows. T is the window's own class.
template <class T>
class LightUIWindowCritical : public UIWindowCritical, public Implements<IUISystem> {
 public:
  bool IsUsedInState() const override { return false; }
  void SetUsedInState(bool /*isUsed*/) override {}
  Task<> ShowView(CancellationToken /*token*/, bool isAnimated) override {
    return UIServiceCritical::Show(Type::Of<T>(), isAnimated);
  }
  Task<> HideView(CancellationToken /*token*/, bool isAnimated) override {
    if (!std::exchange(_isClosing, true)) {  // a handler may hide it too
      const Subscription end([this] { _isClosing = false; });
      OnCloseClick.Raise();
    }
    return UIServiceCritical::Hide(Type::Of<T>(), isAnimated);
  }

 private:
  bool _isClosing = false;
};

}  // namespace game
