// Opens and closes the game's windows, which lie on one another like a stack of cards.
//
//   const auto shop = co_await UIService::OpenWindow<ShopWindow>(true, "MainMenu");
//   co_await UIService::CloseCurrentWindow(true);
//
// What can be seen are the windows from the top of the stack down to the first that isn't a popup; the uppermost popup
// has the dimming background behind it. One operation runs at a time: others wait for it in the order of their coming,
// and the player can't touch anything meanwhile. A window's hook may be waiting for the code that asks for an
// operation, so while a hook runs the operation takes its place in the line and its task ends at once, an opening with
// the window that will be shown.
//
// A window that no state uses belongs to the state whose window had the keys when it was asked for: it closes when that
// state is left. What such a window runs through the IStateRunner goes with UntilLeft().
//
// Everything here works on the one service, which exists from start-up on.
#pragma once

#include <algorithm>
#include <concepts>
#include <exception>
#include <functional>
#include <memory>
#include <string>
#include <unordered_map>
#include <utility>
#include <vector>

#include "framework/events/dispatcher.h"
#include "platform/core/cancellation.h"
#include "platform/core/errors.h"
#include "platform/tasks/task.h"
#include "ui/windows/ui_elements.h"
#include "ui/windows/ui_events.h"
#include "ui/windows/ui_window.h"
#include "ui/windows/window_catalogue.h"

namespace game {

class IFadeScreen;
class LoadedWindows;
class WindowTurns;

class UIService final : public Object, public UIElementsCollector, public UIHideController {
 public:
  // The window of the class on top of all others. Null when it isn't a window's class.
  static Task<Ref<UIWindow>> OpenWindow(Type windowType, bool isAnimated, std::string source = {});
  template <std::derived_from<UIWindow> T>
  static Task<Ref<T>> OpenWindow(bool isAnimated, std::string source = {}) {
    return Typed<T>(Get().RequestOpen(Type::Of<T>(), isAnimated, std::move(source)));
  }
  // A window that the caller has made, above all others but beside the stack.
  static Task<> OpenSpawnedWindowRaw(Type windowType, Ref<UIWindow> window, bool isAnimated, std::string source = {});

  // Cancelled once the state is left whose window has the keys now.
  static CancellationToken UntilLeft();

  // Closes the current window; does nothing while another operation runs.
  static Task<> CloseCurrentWindow(bool isAnimated);
  // Closes the window of the class wherever it stands.
  static Task<> CloseWindow(Type windowType, bool isAnimated);
  template <std::derived_from<UIWindow> T>
  static Task<> CloseWindow(bool isAnimated) {
    return CloseWindow(Type::Of<T>(), isAnimated);
  }
  // The same, and what lies below is seen again whatever the window's OpenPreviousWindow says.
  static Task<> CloseLightWindow(Type windowType, bool isAnimated);
  static Task<> CloseWindowSpawnedRaw(Type windowType, Ref<UIWindow> window, bool isAnimated);
  // Closes the current window and opens another one.
  static Task<> Switch(Type windowType, bool isAnimated, std::string source = {});
  template <std::derived_from<UIWindow> T>
  static Task<> Switch(bool isAnimated, std::string source = {}) {
    return Switch(Type::Of<T>(), isAnimated, std::move(source));
  }

  // The window, loaded but not shown. It stays at least until it has been shown and closed.
  template <std::derived_from<UIWindow> T>
  static Task<Ref<T>> PreloadWindow() {
    return Typed<T>(Get().Fetch(Type::Of<T>()));
  }
  template <std::derived_from<UIWindow> T>
  static Task<> PreloadWindowWithoutInstantiating(CancellationToken token = {}) {
    return PreloadTemplate(Type::Of<T>(), std::move(token));
  }
  template <std::derived_from<UIWindow> T>
  static Ref<T> TryGetLoadedWindow() {
    const auto window = TryGetLoadedWindow(Type::Of<T>());
    return window ? window->template As<T>() : nullptr;
  }
  static Ref<UIWindow> TryGetLoadedWindow(Type windowType);  // null without a service, too

  // Lets go of a window that isn't open, with the next opening or closing.
  static void UnloadWindow(Type windowType);
  // Closes and destroys all, when the whole interface gives way to another one.
  static Task<> UnloadAllWindows();

  static Type GetCurrentWindowType();
  static Ref<UIWindow> GetCurrentWindow();  // or a key-not-found error
  static Ref<UIWindow> TryGetCurrentWindow();
  // The uppermost window on the stack or beside it, from when it begins to appear until it is closed. It has the keys.
  static Ref<UIWindow> TryGetTopWindow();
  // Whether one beside the stack keeps the window hidden, and brings it back when it goes.
  static bool IsCoveredFromBeside(const UIWindow& window);
  template <class T>
  static bool IsWindowCurrent() {
    return GetCurrentWindowType() == Type::Of<T>();
  }
  static int CurrentSortingOrder();  // the highest that is taken; 0 without a service
  static bool IsBusy();
  static Ref<Transform> SpawnedWindowsContainer();                    // for windows that others make
  static const AssetReferenceUIWindow& ReferenceOf(Type windowType);  // or a key-not-found error

  // Places the dimming background behind whatever else is in the parent, or behind the window's content as its own.
  static Task<Ref<UIBlackBackground>> ProcessBlackBackground(Ref<Transform> parent);
  static Task<Ref<UIBlackBackground>> ProcessBlackBackground(Ref<UIWindow> window);

  // Hears of each opening before it begins.
  static Event<Type>& Openings();

  // The interface's event bus. An event belongs to the bus once it is raised. Without a service nothing is raised or
  // heard.
  template <std::derived_from<IUIControllerEvent> T>
  static T& GetEvent() {
    return Get()._dispatcher->Get<T>();
  }
  template <std::derived_from<IUIControllerEvent> T>
  static void RaiseEvent(T& uiEvent) {
    RaiseEventAsync(uiEvent).Forget();
  }
  template <std::derived_from<IUIControllerEvent> T>
  static Task<> RaiseEventAsync(T& uiEvent) {  // ends with the handlers
    return s_instance ? s_instance->_dispatcher->Invoke(uiEvent) : CompletedTask();
  }
  template <std::derived_from<IUIControllerEvent> T, class Fill = void (*)(T&)>
  static void RaiseNew(Fill fill = [](T&) {}) {
    if (!s_instance) return;
    auto& uiEvent = GetEvent<T>();
    fill(uiEvent);
    RaiseEvent(uiEvent);
  }
  template <std::derived_from<IUIControllerEvent> T, class Listener, class Method>
  static void Subscribe(Listener* listener, Method method) {
    if (s_instance) s_instance->_dispatcher->Subscribe<T>(listener, method);
  }
  template <std::derived_from<IUIControllerEvent> T>
  static void Unsubscribe(const Object* listener) {
    if (s_instance) s_instance->_dispatcher->UnsubscribeListener<T>(listener);
  }
  static void UnsubscribeListener(const Object* listener) {
    if (s_instance) s_instance->_dispatcher->UnsubscribeListener(listener);
  }

  // Made once, by UIServiceStarter. All windows stand in the container; the canvas keeps pointers from everything.
  // A window is unloaded when more than `generationsToKeep` others were opened since.
  UIService(Ref<Transform> container, Ref<Canvas> raycastBlocker,
            std::shared_ptr<Dispatcher<IUIControllerEvent>> dispatcher, std::function<int()> generationsToKeep);
  ~UIService() override;
  Task<> InitWindows(std::vector<UIWindows::WindowSettings> windows);

 private:
  // One visit of a state to its window; empty for windows that stay until they are closed.
  struct Owner {
    Ref<UIWindow> window;
    int visit = 0;
    bool HasLeft() const { return visit > 0 && !(window && window->_isUsedInState && window->_visits == visit); }
  };
  // A class may stand there more than once, and is seen at its highest place.
  struct Stacked {
    Type type;
    int order;
    Owner owner;
  };
  // Open beside the stack, or not on it yet.
  struct Unstacked {
    Ref<UIWindow> window;
    int order;
  };

  static UIService& Get();
  template <class T>
  static Task<Ref<T>> Typed(Task<Ref<UIWindow>> loading) {
    const auto window = co_await std::move(loading);
    const auto typed = window ? window->template As<T>() : nullptr;
    if (window && !typed) throw InvalidCastException("The template holds another window than " + Type::Of<T>().Name());
    co_return typed;
  }

  Task<Ref<UIWindow>> Fetch(Type windowType);
  static Task<> PreloadTemplate(Type windowType, CancellationToken token);

  Task<> Request(std::function<Task<>()> operation);
  Task<Ref<UIWindow>> RequestOpen(Type windowType, bool isAnimated, std::string source);

  Task<Ref<UIWindow>> Open(Type windowType, bool isAnimated, std::string source, Owner owner);
  Task<Ref<UIWindow>> OpenOnTop(Type windowType, bool isAnimated, std::string source, Owner owner);
  Task<> PlaceOnTop(Type windowType, Ref<UIWindow> window, bool isAnimated, Owner owner);
  Task<> ShowOver(Ref<UIWindow> previous, Ref<UIWindow> window, bool isAnimated);
  Task<> OpenBeside(Type windowType, Ref<UIWindow> window, bool isAnimated);

  Task<> CloseClass(Type windowType, bool isAnimated, bool isLight);
  Task<> Close(Type windowType, bool isAnimated, bool isByClass);
  Task<> TakeAway(Type windowType, Ref<UIWindow> window, bool isAnimated, bool isByClass);
  Task<> CloseBeside(Type windowType, Ref<UIWindow> window, bool isAnimated);
  Task<> UnloadAll();

  // No state uses the questions and notices beside the stack. What they open belongs to the state below them.
  Ref<UIWindow> TopWindow(bool withOwnerless) const;
  Owner OwnerOfNext() const;
  void CloseOwnedByLeft();

  Type CurrentType() const { return _stack.empty() ? Type() : _stack.back().type; }
  bool IsOnStack(Type windowType) const;
  void RemoveFromStack(Type windowType);
  Task<std::vector<Ref<UIWindow>>> SeenWindows();
  Task<> ShowStack();
  int HighestOrder();
  void NumberStack();

  Task<Ref<UIBlackBackground>> GetBackground();
  Task<> PutAwayBackground(bool isAnimated);
  Task<> Fade(Task<> (IFadeScreen::*fade)());

  static UIService* s_instance;

  Ref<Transform> _container;
  std::shared_ptr<WindowTurns> _turns;
  std::shared_ptr<Dispatcher<IUIControllerEvent>> _dispatcher;
  std::shared_ptr<LoadedWindows> _windows;
  std::vector<Stacked> _stack;
  std::vector<Unstacked> _unstacked;
  std::vector<std::pair<Owner, CancellationTokenSource>> _visits;  // that somebody wants to hear the end of
};

}  // namespace game
