/*
 * Shows, fades and hides tooltips. A template loaded by the initializer carries the system, which
 * on waking pairs each view with a presenter and is then handed to the wrapper. A request finds
 * its presenter by type, waits in the delayed activator if asked to, and then fills the view from
 * the model and fades it in. All shows share one cancellation source and one close key, so a new
 * show or a hide must settle both before the next tooltip can own them.
 */
#include "ui/tooltips/tooltip_system.h"

#include <algorithm>
#include <map>
#include <utility>

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/services/platform_utils.h"
#include "framework/utils/display_text.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/label.h"
#include "platform/ui/screen.h"
#include "ui/input/ui_input_actions.h"

namespace game {
namespace {

const LoggerOf<TooltipSystem> s_log;

// A static inside a function is built on first use, so Add and Get work no matter which source
// file is initialized first.
auto& PresenterKinds() {
  static std::map<std::string, TooltipPresenters::Kind> kinds;
  return kinds;
}

}  // namespace

// Each call takes a number from _shows, and a waiting call compares it after every frame. If show
// 3 is fading when show 4 starts on the same view, show 3 wakes, finds 4 and leaves without
// hiding, because the view is now filled for show 4. At the default speed of 8 and 60 frames a
// second, alpha grows by about 0.13 a frame and reaches 1 after eight steps; the next frame
// returns true.
Task<bool> TooltipViewBase::ShowAnimated(CancellationToken token, Vector3 position) {
  const auto show = ++_shows;
  const auto group = GetComponent<CanvasGroup>();
  group->SetAlpha(0);
  GetGameObject()->SetActive(true);
  SetViewPosition(position);
  for (;;) {
    co_await NextFrame();
    if (!group || show != _shows) co_return false;
    if (token.IsCancelled()) break;  // also in the last frame, or it would stay beside the next one
    if (group->Alpha() >= 1) co_return true;
    group->SetAlpha(std::min(group->Alpha() + _alphaSpeed * GameTime::Delta(), 1.0f));
  }
  // Reached only by cancellation while this show still owns the view, so hiding can't close a
  // newer one.
  Hide();
  co_return false;
}

// The pivot is the position as a fraction of the safe area. At x = 1440 in an area 1920 wide it is
// 0.75, so three quarters of the view lie to the left of the point and one quarter to the right.
void TooltipViewBase::SetViewPosition(const Vector3& position) {
  const auto area = Screen::SafeArea();
  GetRect()->SetPivot({position.x / area.width, position.y / area.height});
  GetRect()->SetPosition(position);
}

void TooltipViewBase::SetLine(Ref<Label> label, const std::string& text) {
  label->SetText(text);
  label->GetGameObject()->SetActive(HasValue(text));
}

void TooltipViewBase::Hide() {
  GetGameObject()->SetActive(false);
  GetComponent<CanvasGroup>()->SetAlpha(0);
}

namespace detail {

TooltipPresenter::TooltipPresenter(Ref<TooltipViewBase> view) : _view(view) { _view->Initialize(); }

Task<bool> TooltipPresenter::TryShow(std::shared_ptr<ITooltipModel> model, ConfigPtr metaConfig, Vector3 position,
                                     CancellationToken token) {
  // Must come before Fill, which casts the model to a reference and would throw on a wrong type.
  // The cast behind this check also turns away a null model.
  if (!IsProperModel(model.get())) {
    s_log.Error("Tried to call tooltip with wrong model.");
    co_return false;
  }
  Fill(*model, metaConfig.get());
  co_return co_await FadeIn(position, std::move(token));
}

Task<bool> TooltipPresenter::FadeIn(Vector3 position, CancellationToken token) {
  // Shown stays false during the fade, so LateTick doesn't run until the view is fully visible. A
  // show that is cancelled leaves it false.
  _shown = false;
  const bool hasEnded = co_await _view->ShowAnimated(std::move(token), position);
  if (hasEnded) _shown = true;
  co_return hasEnded;
}

void TooltipPresenter::Hide() {
  _view->Hide();
  _shown = false;
}

}  // namespace detail

void TooltipPresenters::Add(const Kind& kind) {
  PresenterKinds().insert_or_assign(std::string(kind.type.Name()), kind);
}

const TooltipPresenters::Kind& TooltipPresenters::Get(const std::string& name) {
  const auto found = PresenterKinds().find(name);
  if (found == PresenterKinds().end()) throw KeyNotFoundException(Format("There is no tooltip presenter {0}.", name));
  return found->second;
}

// Of two models with the same type, the first is kept.
TooltipModelKeeper::TooltipModelKeeper(const std::vector<std::shared_ptr<ITooltipModel>>& tooltipModels) {
  for (const auto& model : tooltipModels) _models.emplace(model->ModelType(), model);
}

std::shared_ptr<ITooltipModel> TooltipModelKeeper::Find(Type type) const {
  const auto found = _models.find(type);
  return found == _models.end() ? nullptr : found->second;
}

void TooltipDelayedActivator::Tick(float dt) {
  if (!_tooltipFunc) return;
  _currentTime += dt;
  // The function is taken out before it is called, so it runs once. _currentTime stays as it is:
  // with a delay of 0.3 and 0.5 already counted, the next function runs on the next tick.
  if (_currentTime >= _delay) std::exchange(_tooltipFunc, nullptr)().Forget();
}

void TooltipDelayedActivator::Reset() {
  _tooltipFunc = nullptr;
  _currentTime = 0;
}

void TooltipSystem::TooltipSettings::Visit(Fields& fields) {
  fields("view", view);
  fields("presenterType", presenterType);
}

void TooltipSystem::Visit(Fields& fields) {
  fields("_settings", _settings);
  fields("_raycaster", _raycaster, ".");
  fields("_tooltipShowDelay", _tooltipShowDelay);
}

// Presenters are made before HideTooltips, which then puts every view into its hidden state.
void TooltipSystem::OnWake() {
  _delayedActivator = TooltipDelayedActivator(_tooltipShowDelay);
  for (const auto& [view, presenterType] : _settings) {
    const auto& kind = TooltipPresenters::Get(presenterType);
    if (FindPresenter(kind.type)) throw DuplicateKeyException(Format("The template names {0} twice.", presenterType));
    _presenters.emplace_back(kind.type, kind.make(*view));
  }
  HideTooltips();
  Scenes::Keep(this);
}

void TooltipSystem::OnFrame() { _delayedActivator.Tick(GameTime::Delta()); }

void TooltipSystem::OnLateFrame() {
  for (const auto& [type, presenter] : _presenters)
    if (presenter->Shown()) presenter->LateTick();
}

// The wrapper outlives the object, and goes on asking.
void TooltipSystem::OnDestroy() {
  // With the presenters cleared, a later Show finds none and gives false.
  _latestShow.Cancel();
  _delayedActivator.Reset();
  _closeKey.End();
  _presenters.clear();
}

std::shared_ptr<ITooltipModel> TooltipSystem::FindModel(Type model) {
  const auto found = _keeper->Find(model);
  if (found)
    found->Reset();
  else
    s_log.Error("No model of type {0} registered in system", model.Name());
  return found;
}

std::shared_ptr<ITooltipPresenter> TooltipSystem::FindPresenter(Type type) const {
  const auto found = std::ranges::find(_presenters, type, [](const auto& one) { return one.first; });
  return found == _presenters.end() ? nullptr : found->second;
}

// Without a delay the result tells whether the tooltip appeared in full. With one it comes at once
// and tells only whether the model fits the presenter; the tooltip may still be replaced or hidden
// before its time.
Task<bool> TooltipSystem::Show(TooltipRequest request) {
  const auto presenter = FindPresenter(request.presenter);
  if (!presenter) {
    s_log.Error("presenter of type {0} is not registered", request.presenter.Name());
    return FromResult(false);
  }
  if (!request.withDelay) {
    HideTooltips();  // also the hint that waits while the pointer rests: it would come over this one
    return ShowNow(presenter, std::move(request));
  }
  _delayedActivator.SetDelayedActivationFunc([this, presenter, request] { return ShowNow(presenter, request); });
  return FromResult(presenter->IsProperModel(request.model.get()));
}

Task<bool> TooltipSystem::ShowNow(std::shared_ptr<ITooltipPresenter> presenter, TooltipRequest request) {
  const auto token = _latestShow.Begin();
  // What the next touch closes, the close key closes too, also while it still fades in. It leaves the window below
  // alone.
  _closeKey.End();
  if (std::shared_ptr<IUIInputActions> keys; request.enableRaycast && GlobalServices::TryGet(keys))
    _closeKey = keys->OnCloseWindow([this] { HideTooltips(); }, true);
  const auto show = presenter->TryShow(request.model, request.metaConfig, request.position, token);
  // Waits without raising an error, so that the close key can be settled first. The last co_await
  // then passes on the result or the error.
  co_await show.Ended();  // It may have failed.
  if (!show.Error() && show.Result())
    _raycaster->SetEnabled(request.enableRaycast);
  else if (!token.IsCancelled())
    _closeKey.End();
  co_return co_await show;
}

// Handlers are told last, when views, key and timer are already cleared, so one that opens another
// tooltip doesn't have it closed by the rest of this method.
void TooltipSystem::HideTooltips() {
  for (const auto& [type, presenter] : _presenters) presenter->Hide();
  if (_raycaster) _raycaster->SetEnabled(false);
  _closeKey.End();
  _latestShow.Cancel();
  _delayedActivator.Reset();
  _hidden.Raise();
}

Task<> TooltipSystemInitializer::Initialize() {
  if (_wrapper->Initialized()) {
    s_log.Error("Tried to initialize tooltip system, but it's already initialized");
    co_return;
  }
  std::string address =
      New<PlatformUtils>()->IsStandalone() ? "TooltipSystemStandalone" : "TooltipSystemMobileRedesign";
  // An address that the assets don't know gives way to the general mobile template.
  if (Assets::Find(address).empty()) address = "TooltipSystemMobile";
  const auto original = co_await _assetProvider->LoadAsync<GameObject>(address);
  const auto system = Instantiate(original)->GetComponent<TooltipSystem>();
  if (!system) {
    s_log.Error("Tooltip system initialization failed. Missing TooltipSystem component");
    co_return;
  }
  // The keeper goes in before callers can reach the system through the wrapper, since FindModel
  // uses it unchecked.
  system->Initialize(_keeper);
  _wrapper->Initialize(SharedOf(system.Get()));
}

}  // namespace game
