/*
 * Opens and closes windows and works out which of them are to be seen. Windows opened by class
 * stand on _stack; spawned ones stand in _unstacked, and so does a class window while it is still
 * appearing. An operation takes a turn from _turns, changes these lists, shows or hides what
 * follows from them, and ends its turn. Only then does CloseOwnedByLeft close windows whose owner
 * has gone, since each such closing needs a turn of its own. One class may stand on the stack
 * several times, though its entries share one window.
 */
#include "ui/windows/ui_service.h"

#include <algorithm>

#include "framework/locators/find_service.h"
#include "framework/logging/log_manager.h"
#include "platform/core/format.h"
#include "platform/scene/component_classes.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "ui/tooltips/tooltips.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/hooks.h"
#include "ui/windows/light_window.h"
#include "ui/windows/loaded_windows.h"
#include "ui/windows/window_turns.h"

namespace game {
namespace {

const LoggerOf<UIService> s_log;

constexpr int kSortingOrderIncrement = 10;

bool IsWindowClass(Type type) {
  const auto* const known = ComponentClasses::Find(type);
  // The test is made on a new instance of the class, so a class that can't be made counts as no
  // window.
  if (known && known->make && detail::kSceneType<UIWindow>.see(*known->make())) return true;
  s_log.Error("Can't open this type of window. It's not inherited from UIWindow.");
  return false;
}

// A hook that throws is logged and passed over, so that the operation around it can still finish.
template <class Function>
void Try(const std::string& window, Function step) {
  try {
    step();
  } catch (...) {
    s_log.Error(std::current_exception(), "[{0}] failed", window);
  }
}

}  // namespace

UIService* UIService::s_instance = nullptr;

UIService::UIService(Ref<Transform> container, Ref<Canvas> raycastBlocker,
                     std::shared_ptr<Dispatcher<IUIControllerEvent>> dispatcher, std::function<int()> generationsToKeep)
    : _container(container),
      _turns(New<WindowTurns>(raycastBlocker)),
      _dispatcher(std::move(dispatcher)),
      _windows(New<LoadedWindows>(container, std::move(generationsToKeep),
                                  [this](Type windowType) { return IsOnStack(windowType); })) {
  // The first service stays the current one. A second neither replaces it nor clears it when
  // destroyed.
  if (!s_instance) s_instance = this;
}

UIService::~UIService() {
  if (s_instance == this) s_instance = nullptr;
}

UIService& UIService::Get() {
  if (!s_instance) throw InvalidOperationException("The window service hasn't been created.");
  return *s_instance;
}

Task<> UIService::InitWindows(std::vector<UIWindows::WindowSettings> windows) {
  for (const auto& window : windows) {
    const auto type = window.type.Get();
    if (!type)
      s_log.Error("{0} window is broken", window.type.Name());
    else if (!_windows->AddTemplate(type, window.Reference()))
      s_log.Warning("{0} windows have already added", type.Name());
  }
  // The background is loaded like any other window, so its template has to be added by the loop
  // first.
  const auto background = co_await GetBackground();
  co_await background->Hide(false);
}

// The public functions

Task<Ref<UIWindow>> UIService::OpenWindow(Type windowType, bool isAnimated, std::string source) {
  if (!IsWindowClass(windowType)) return FromResult(Ref<UIWindow>());
  return Get().RequestOpen(windowType, isAnimated, std::move(source));
}

Task<> UIService::OpenSpawnedWindowRaw(Type windowType, Ref<UIWindow> window, bool isAnimated, std::string source) {
  window->_source = std::move(source);
  return Get().OpenBeside(windowType, window, isAnimated);
}

Task<> UIService::CloseCurrentWindow(bool isAnimated) {
  auto& service = Get();
  s_log.Information("[CloseWindowInternal] start");
  // This gives up while another operation runs, where CloseWindow waits for its turn. A second
  // request during a closing therefore doesn't take away the next window as well.
  if (IsBusy()) {
    s_log.Information("[CloseWindowInternal] service is busy");
    return CompletedTask();
  }
  if (service._stack.empty()) {
    s_log.Warning("[CloseWindowInternal] there is no window");
    return CompletedTask();
  }
  return service.Close(service.CurrentType(), isAnimated, false);
}

Task<> UIService::CloseWindow(Type windowType, bool isAnimated) {
  auto& service = Get();
  return service.Request([&] { return service.CloseClass(windowType, isAnimated, false); });
}

Task<> UIService::CloseLightWindow(Type windowType, bool isAnimated) {
  auto& service = Get();
  return service.Request([&] { return service.CloseClass(windowType, isAnimated, true); });
}

Task<> UIService::CloseWindowSpawnedRaw(Type windowType, Ref<UIWindow> window, bool isAnimated) {
  return Get().CloseBeside(windowType, window, isAnimated);
}

Task<> UIService::Switch(Type windowType, bool isAnimated, std::string source) {
  // If the service is busy, nothing is closed here, yet the new window is still opened once its
  // turn comes.
  co_await CloseCurrentWindow(false);
  co_await OpenWindow(windowType, isAnimated, std::move(source));
}

Task<Ref<UIWindow>> UIService::Fetch(Type windowType) {
  const auto window = co_await _windows->Get(windowType);
  if (!IsOnStack(windowType)) _windows->KeepUntilOpened(windowType);
  co_return window;
}

Task<> UIService::PreloadTemplate(Type windowType, CancellationToken token) {
  return Get()._windows->PreloadTemplate(windowType, std::move(token));
}

Ref<UIWindow> UIService::TryGetLoadedWindow(Type windowType) {
  return s_instance ? s_instance->_windows->Find(windowType) : nullptr;
}

void UIService::UnloadWindow(Type windowType) {
  auto& service = Get();
  const auto window = TryGetLoadedWindow(windowType);
  // A window that is open, or that a state uses, is left alone without a message, and so is every
  // window while an operation runs.
  if (window && !IsBusy() && !service.IsOnStack(windowType) && !window->IsUsedInState())
    service._windows->Mark(windowType);
}

Task<> UIService::UnloadAllWindows() {
  auto& service = Get();
  s_log.Warning(
      "UnloadAllWindows was invoked. It's bad practice because leads to broken view that may be used in States. "
      "Prefer to close windows by CloseWindow<>");
  return service.Request([&] { return service.UnloadAll(); });
}

Type UIService::GetCurrentWindowType() { return Get().CurrentType(); }

Ref<UIWindow> UIService::GetCurrentWindow() {
  const auto window = TryGetCurrentWindow();
  if (!window) throw KeyNotFoundException("No window is open.");
  return window;
}

Ref<UIWindow> UIService::TryGetCurrentWindow() { return TryGetLoadedWindow(GetCurrentWindowType()); }

Ref<UIWindow> UIService::TryGetTopWindow() { return s_instance ? s_instance->TopWindow(true) : nullptr; }

Ref<UIWindow> UIService::TopWindow(bool withOwnerless) const {
  auto top = TryGetCurrentWindow();
  for (const auto& [window, order] : _unstacked) {
    // At equal orders the window beside the stack wins. With the current window at 20 and others
    // at 30 and 40, of which the last is leaving, the one at 30 is the top.
    if (!window || window->_isLeaving || (top && window->SortingOrder() < top->SortingOrder())) continue;
    if (withOwnerless || window->_visits > 0 || !window->As<RawLightWindow>()) top = window;
  }
  return top;
}

int UIService::CurrentSortingOrder() { return s_instance ? s_instance->HighestOrder() : 0; }
bool UIService::IsBusy() { return Get()._turns->IsBusy(); }
Ref<Transform> UIService::SpawnedWindowsContainer() { return Get()._container; }

const AssetReferenceUIWindow& UIService::ReferenceOf(Type windowType) { return Get()._windows->TemplateOf(windowType); }

Event<Type>& UIService::Openings() {
  static Event<Type> event;
  return event;
}

// Requests

Task<> UIService::Request(std::function<Task<>()> operation) {
  // A hook runs inside an operation, so waiting there for a request that itself waits for a turn
  // would never end. It gets a completed task while the request goes on. The question is put
  // before the request starts, while the answer still concerns the caller.
  const bool isAskedByHook = _turns->IsAskedByHook();
  auto running = operation();
  return isAskedByHook ? CompletedTask() : running;
}

Task<Ref<UIWindow>> UIService::RequestOpen(Type windowType, bool isAnimated, std::string source) {
  const bool isAskedByHook = _turns->IsAskedByHook();
  // The owner is settled when the window is asked for. By the time its turn comes, another window
  // may be on top.
  auto opening = Open(windowType, isAnimated, std::move(source), OwnerOfNext());
  // A hook gets the loaded window without waiting for it to be opened.
  return isAskedByHook ? _windows->Get(windowType) : opening;
}

// Opening

Task<Ref<UIWindow>> UIService::Open(Type windowType, bool isAnimated, std::string source, Owner owner) {
  const auto name = windowType.Name();
  s_log.Information("[{0}:{1}] start opening {2}, animated: {3}", "UIService", "OpenWindowInternal", name, isAnimated);
  if (_turns->IsBusy())
    s_log.Information("[{0}:{1}] failed to open {2}, isBusy: {3}. Waiting for until is busy would be false",
                      "UIService", "OpenWindowInternal", name, true);
  co_await _turns->Wait();
  // Compared after the wait, since the operation before may have opened this very class. It is
  // then shown again without a second entry. Only the top counts: opening A over A, B gives A, B,
  // A.
  if (CurrentType() != windowType) co_return co_await OpenOnTop(windowType, isAnimated, std::move(source), owner);
  s_log.Information("[{0}:{1}] current window is already what we want open", "UIService", "OpenWindowInternal");
  const auto window = co_await _windows->Get(windowType);
  co_await window->Show(isAnimated);
  co_return window;
}

Task<Ref<UIWindow>> UIService::OpenOnTop(Type windowType, bool isAnimated, std::string source, Owner owner) {
  auto operation = _turns->Begin(true);
  // Raised before the window is loaded, so listeners get its class alone.
  Openings().Raise(windowType);
  const auto window = co_await _windows->Get(windowType);
  if (window->_fadesOnShow) co_await Fade(&IFadeScreen::Show);
  window->_source = std::move(source);
  const auto placing = PlaceOnTop(windowType, window, isAnimated, owner);
  // Waits for the end without throwing. Even after a failure the turn is given back and the fade
  // screen is hidden; awaiting the task itself further down then passes the error on to the
  // caller.
  co_await placing.Ended();
  operation.End();
  CloseOwnedByLeft();
  if (placing.Status() == TaskStatus::Succeeded)
    RaiseNew<OnWindowOpened>([&](OnWindowOpened& event) {
      event.windowType = windowType;
      event.window = window;
    });
  if (window->_fadesOnShow) co_await Succeeds(Fade(&IFadeScreen::Hide), windowType.Name());
  co_await placing;
  s_log.Information("{{DAZUDA_EVENT}}: {0}, START", windowType.Name());
  co_return window;
}

Task<> UIService::PlaceOnTop(Type windowType, Ref<UIWindow> window, bool isAnimated, Owner owner) {
  const auto previous = co_await _windows->Get(CurrentType());
  // Counts windows beside the stack too: with the stack at 20 and a spawned window at 30, the new
  // one gets 40.
  const auto order = HighestOrder() + kSortingOrderIncrement;
  // Until it is on the stack, this entry lets TopWindow and HighestOrder take account of the
  // appearing window.
  _unstacked.push_back({window, order});
  window->SetSortingOrder(order);
  _windows->CountOpening(windowType);
  const auto showing = ShowOver(previous, window, isAnimated);
  co_await showing.Ended();
  std::erase_if(_unstacked, [&](const Unstacked& one) { return one.window == window; });
  if (showing.Status() != TaskStatus::Succeeded) {  // as if it had never been asked for
    co_await window->HideAnyway(false);             // so that it gives back what it has taken, such as the close key
    // ShowOver may already have hidden the windows below or moved the background, so the old
    // picture is built again from the stack, which hasn't changed yet.
    co_await ShowStack();
    co_await showing;
  }
  // Such a window gets no owner, so it stays open when the window from which it was opened is
  // left.
  const bool isIndependent = window->As<IUISystem>() || window->IsUsedInState() || window->OutlastsOpener();
  _stack.push_back({windowType, order, isIndependent ? Owner() : owner});
  _windows->UnloadOld();
  FindAndMapUIObjects(window->GetTransform());
  co_await NextFrame();
}

Task<> UIService::ShowOver(Ref<UIWindow> previous, Ref<UIWindow> window, bool isAnimated) {
  if (window->NeedBlackBackground()) {
    const auto background = co_await ProcessBlackBackground(window);
    auto steps = std::vector{window->Show(isAnimated)};
    if (!background->Shown()) steps.push_back(background->Show(true));
    co_await WhenAll(std::move(steps));
    // The window below stays in sight under the popup. The mark is removed when ShowStack finds it
    // on top again, or when it is closed from under the popup.
    if (previous) previous->kept = true;
    co_return;
  }
  co_await PutAwayBackground(false);
  co_await window->Show(isAnimated);
  // The new window isn't on the stack yet, so this lists what was seen until now. It is hidden
  // only after the new one is shown, and the new one is left out because its class may already
  // stand further down.
  for (const auto& covered : co_await SeenWindows())
    if (covered != window && covered->Shown()) co_await covered->HideAnyway(false);
}

Task<> UIService::OpenBeside(Type windowType, Ref<UIWindow> window, bool isAnimated) {
  auto operation = _turns->Begin(false);
  // Opening the same window again must not list it twice or count its own old order: over a stack
  // at 20 it gets 30 again, not 40.
  std::erase_if(_unstacked, [&](const Unstacked& one) { return one.window == window; });
  _unstacked.push_back({window, HighestOrder() + kSortingOrderIncrement});
  window->SetSortingOrder(_unstacked.back().order);
  const auto showing = window->Show(isAnimated);
  co_await showing.Ended();
  if (showing.Status() != TaskStatus::Succeeded) {
    co_await window->HideAnyway(false);
    std::erase_if(_unstacked, [&](const Unstacked& one) { return one.window == window; });
    co_await showing;
  }
  if (!window || !window->Shown()) co_return;  // closed meanwhile
  FindAndMapUIObjects(window->GetTransform());
  co_await NextFrame();
  operation.End();
  RaiseNew<OnWindowOpened>([&](OnWindowOpened& event) {
    event.windowType = windowType;
    event.window = window;
  });
  s_log.Information("{{DAZUDA_EVENT}}: {0}, START", windowType.Name());
}

// Closing

Task<> UIService::CloseClass(Type windowType, bool isAnimated, bool isLight) {
  co_await _turns->Wait();
  // Checked after the wait, as an earlier operation may have closed it. A window that isn't on top
  // is closed by class, so it has no say in whether the one below returns.
  if (IsOnStack(windowType)) co_await Close(windowType, isAnimated, isLight || windowType != CurrentType());
}

Task<> UIService::Close(Type windowType, bool isAnimated, bool isByClass) {
  auto operation = _turns->Begin(true);
  const auto name = windowType.Name();
  if (!isByClass) s_log.Information("[CloseWindowInternal] closing {0}", name);
  const bool isCovered = windowType != CurrentType();
  // Goes before the rest, so that CurrentType and SeenWindows describe what remains. Whether the
  // window was covered had to be found out earlier.
  RemoveFromStack(windowType);
  if (isCovered)
    s_log.Information(
        "Unpredictable behaviour: CloseWindowInternal({0}) opens previous window ({1})\nMove to RawLightUIWindow to "
        "manually control lifecycle",
        name, CurrentType().Name());
  const auto window = co_await _windows->Get(windowType);
  if (isCovered) window->kept = false;  // it was for the popup above it
  const bool fades = window->_fadesOnClose;
  if (fades) co_await Succeeds(Fade(&IFadeScreen::Show), name);
  const auto closing = TakeAway(windowType, window, isAnimated, isByClass);
  // As in opening, a failure is held back until the turn has ended and the screen has faded in
  // again.
  co_await closing.Ended();
  operation.End();
  CloseOwnedByLeft();
  if (fades) co_await Succeeds(Fade(&IFadeScreen::Hide), name);
  co_await closing;
  if (isByClass)
    s_log.Information("[{0}] was closed", name);
  else
    s_log.Information("{{DAZUDA_EVENT}}: {0}, STOP", name);
}

// The windows below are there before the closed one goes: the screen is never empty.
Task<> UIService::TakeAway(Type windowType, Ref<UIWindow> window, bool isAnimated, bool isByClass) {
  const auto name = windowType.Name();
  co_await Succeeds(window->RunBeforeClose(), name);
  const auto previousType = CurrentType();
  const auto previous = co_await _windows->Get(previousType);
  // If the window doesn't want the previous one back, only the background is seen to: it goes
  // under the previous popup if that is still shown, and is put away otherwise.
  if (!previous || isByClass || window->OpenPreviousWindow()) {
    if (previous) co_await Succeeds(previous->RunFocusReturn(), previousType.Name());
    co_await ShowStack();
    if (previous) _windows->CountOpening(previousType);
    if (previous) s_log.Information("[{0}] previous window was opened", previousType.Name());
  } else if (previous->Shown() && previous->NeedBlackBackground()) {
    co_await ProcessBlackBackground(previous);
  } else {
    co_await PutAwayBackground(true);
  }
  co_await window->HideAnyway(isAnimated);
  Try(name, [&] { window->RunClose(); });
  // With A, B, A on the stack and B a popup, closing the upper A hides the window that the lower
  // entry also uses, so it must be shown again.
  if (std::ranges::count(co_await SeenWindows(), window)) co_await window->ShowNow();  // it stands there once more
  _windows->UnloadOld();
  co_await NextFrame();
  // Close ends its turn only after this, so listeners hear of it while the service is still busy.
  RaiseNew<OnWindowClosed>([&](OnWindowClosed& event) { event.windowType = windowType; });
}

// Its owner may let go of the window meanwhile, as at the end of the scene.
Task<> UIService::CloseBeside(Type windowType, Ref<UIWindow> window, bool isAnimated) {
  const auto name = windowType.Name();
  auto operation = _turns->Begin(false);
  if (window) co_await Succeeds(window->RunBeforeClose(), name);
  if (window) co_await window->HideAnyway(isAnimated);
  if (window) Try(name, [&] { window->RunClose(); });
  co_await NextFrame();
  RaiseNew<OnWindowClosed>([&](OnWindowClosed& event) { event.windowType = windowType; });
  operation.End();
  // Listed until it has disappeared, so that its order still counts for windows opened meanwhile.
  std::erase_if(_unstacked, [&](const Unstacked& one) { return one.window == window; });
  CloseOwnedByLeft();
  if (window) UnmapUIObjects(window->GetTransform());
  s_log.Information("[{0}] was closed", name);
}

// The state that closes a window

UIService::Owner UIService::OwnerOfNext() const {
  const auto top = TopWindow(false);
  // The top window owns the next one if it has visits of its own. Otherwise the current window of
  // the stack passes on its own owner: if A opens popup B and B opens C, then C belongs to A as
  // well. A window beside the stack without visits passes on nothing.
  if (!top || top->_visits > 0) return {top, top ? top->_visits : 0};
  const bool isOnStack = !_stack.empty() && top == TryGetCurrentWindow();
  return isOnStack ? _stack.back().owner : Owner();
}

CancellationToken UIService::UntilLeft() {
  // The token is cancelled by CloseOwnedByLeft, after the operation in which the present owner is
  // found to have left.
  return Get()._visits.emplace_back(Get().OwnerOfNext(), CancellationTokenSource()).second.Token();
}

void UIService::CloseOwnedByLeft() {
  std::vector<Type> left;
  for (auto& one : _stack) {
    if (!one.owner.HasLeft()) continue;
    left.push_back(one.type);
    one.owner = {};  // once is enough
  }
  // Closing can change the stack at once, so it starts only when the loop over the stack is done.
  for (const auto type : left) CloseClass(type, false, false).Forget();
  const auto over = std::ranges::partition(_visits, [](const auto& visit) { return !visit.first.HasLeft(); });
  // Ended visits are moved out of the list before they are cancelled, because a cancellation can
  // run code that calls UntilLeft and so changes the list.
  std::vector ended(std::move_iterator(over.begin()), std::move_iterator(over.end()));
  _visits.erase(over.begin(), over.end());
  for (auto& visit : ended) visit.second.Cancel();
}

// The stack

bool UIService::IsOnStack(Type windowType) const {
  return std::ranges::any_of(_stack, [&](const Stacked& one) { return one.type == windowType; });
}

void UIService::RemoveFromStack(Type windowType) {
  // The class must be on the stack, which the callers check. The search runs from the top, so of
  // several entries the uppermost goes. Closing B in A, B, A leaves A twice in a row, and the
  // lower of the two is dropped.
  const auto found = std::ranges::find(_stack.rbegin(), _stack.rend(), windowType, &Stacked::type);
  const auto next = _stack.erase(found.base() - 1);
  // The same window twice in a row would be closed in vain the first time.
  if (next != _stack.begin() && next != _stack.end() && next->type == (next - 1)->type) _stack.erase(next - 1);
}

// From the top down.
Task<std::vector<Ref<UIWindow>>> UIService::SeenWindows() {
  std::vector<Ref<UIWindow>> seen;
  // A copy, since the stack may change while a window is being loaded.
  for (const auto& one : std::vector(_stack.rbegin(), _stack.rend())) {
    const auto window = co_await _windows->Get(one.type);
    if (std::ranges::find(seen, window) == seen.end()) seen.push_back(window);
    // A popup lets the window below be seen, and the first one without a background ends the list.
    // For A, B, C, D with C and D as popups the result is D, C, B.
    if (!window->NeedBlackBackground()) break;
  }
  co_return seen;
}

Task<> UIService::ShowStack() {
  const auto seen = co_await SeenWindows();
  Task<> hidingBackground;
  if (seen.empty() || !seen.front()->NeedBlackBackground()) {
    // Started here but awaited only after the windows are shown, so the background fades while
    // they appear.
    hidingBackground = PutAwayBackground(true);
  } else {
    const auto background = co_await ProcessBlackBackground(seen.front());
    if (!background->Shown()) co_await background->Show(false);
  }
  NumberStack();  // A window may choose another place when it is shown.
  // A light window may lie over the top one and cover it. The top one then isn't shown now, but
  // those below it are.
  const bool isFirstCovered = !seen.empty() && IsCoveredFromBeside(*seen.front());
  for (const auto& window : seen)
    if (!isFirstCovered || window != seen.front()) co_await window->ShowAnyway(false);
  if (hidingBackground) co_await hidingBackground;
  if (!seen.empty()) seen.front()->kept = false;
}

bool UIService::IsCoveredFromBeside(const UIWindow& window) {
  return std::ranges::any_of(Get()._unstacked, [&](const Unstacked& one) {
    const auto above = one.window ? one.window->As<RawLightWindow>() : nullptr;
    return above && !above->_isLeaving && above->SortingOrder() > window.SortingOrder() && above->Covers(window);
  });
}

int UIService::HighestOrder() {
  std::erase_if(_unstacked, [](const Unstacked& one) { return !one.window; });
  int highest = _stack.empty() ? 0 : _stack.back().order;
  // A window may have set a higher order than its entry has. With 20 in the entry and 50 on the
  // window, the next one gets 60.
  if (const auto window = TryGetCurrentWindow()) highest = std::max(highest, window->SortingOrder());  // its own
  for (const auto& one : _unstacked) highest = std::max(highest, one.order);
  return highest;
}

// From 10 on. What stood above a window beside the stack goes on doing so.
void UIService::NumberStack() {
  int order = 0;
  // The entry's old order is compared before it is replaced. Entries at 10 and 40 with a spawned
  // window at 30 stay at 10 and 40; without that window they would become 10 and 20.
  for (auto& one : _stack) {
    for (const auto& other : _unstacked)
      if (other.order < one.order) order = std::max(order, other.order);
    one.order = order += kSortingOrderIncrement;
    // Windows that aren't loaded are passed over, but their entries are numbered all the same.
    if (const auto window = _windows->Find(one.type)) window->SetSortingOrder(order);
  }
}

// The background

Task<Ref<UIBlackBackground>> UIService::GetBackground() {
  return Typed<UIBlackBackground>(_windows->Get(Type::Of<UIBlackBackground>()));
}

Task<Ref<UIBlackBackground>> UIService::ProcessBlackBackground(Ref<Transform> parent) {
  const auto background = co_await Get().GetBackground();
  background->GetTransform()->SetParent(parent, Placement::Local);
  // As the first child it lies behind everything else in the window.
  background->GetTransform()->SetSiblingIndex(0);
  co_return background;
}

Task<Ref<UIBlackBackground>> UIService::ProcessBlackBackground(Ref<UIWindow> window) {
  const auto background = co_await ProcessBlackBackground(window->GetTransform());
  background->ResetRect();
  // The background can outlive the window for which it was set, so the window is checked at each
  // click.
  background->SetBackButtonClick([window] {
    if (window) window->InvokeBackButton();
  });
  co_return background;
}

Task<> UIService::PutAwayBackground(bool isAnimated) {
  const auto background = TryGetLoadedWindow<UIBlackBackground>();
  // Under the container it is already put away, and one that was never loaded isn't loaded just to
  // be hidden.
  if (!background || background->GetTransform()->Parent() == _container) co_return;
  co_await background->HideAnyway(isAnimated);
  // Moved out of the window once it is hidden, so that it isn't lost when that window is unloaded.
  co_await ProcessBlackBackground(_container);
}

Task<> UIService::Fade(Task<> (IFadeScreen::*fade)()) {
  const auto fading = ((*UIFadeScreen::Instance()).*fade)();
  const auto waiting = WaitPatiently(fading);
  co_await waiting.Ended();
  if (waiting.Status() == TaskStatus::Failed) co_await waiting;  // a cancelled one has made way for another
}

Task<> UIService::UnloadAll() {
  co_await _turns->Wait();
  const auto operation = _turns->Begin(true);
  for (const auto& [windowType, window] : _windows->All()) {
    if (!window) continue;  // a hook has destroyed it
    // Only open windows have their closing hooks run; the others are merely loaded. No
    // OnWindowClosed is raised for either.
    if (IsOnStack(windowType)) {
      co_await Succeeds(window->RunBeforeClose(), windowType.Name());
      Try(windowType.Name(), [&] { window->RunClose(); });
    }
    _windows->Mark(windowType);
  }
  // One may still be appearing, and one that a hook has asked for meanwhile stays loaded.
  for (const auto& [windowType, window] : _windows->All()) window->HideNow();
  _windows->UnloadMarked();
  // Cleared last, since the loop above and the hooks still ask what is on the stack.
  _stack.clear();
  if (const auto tooltips = FindService<ITooltipSystem>()) tooltips->HideTooltips();  // They explain what is gone.
  s_log.Information("All windows were unloaded");
}

}  // namespace game
