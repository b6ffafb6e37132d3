/*
 * Shows banners for team signals and for default notifications, with views borrowed from pools.
 * TeamSignalListener looks for the signal service in each frame, subscribes when it finds a new
 * one and passes its signals to ShowSignal. DefaultNotificationVisualizer also registers itself as
 * a battle service, through which other code can reach ShowDefaultNotification. Both kinds of
 * banner take a view from NotificationViewFactory, which starts the countdown for its return
 * before the caller has filled it.
 */
#include "battle/notifications/default_notification_visualizer.h"

#include <optional>
#include <utility>

#include "battle/contracts/battle_mode_provider.h"
#include "battle/contracts/notification_config.h"
#include "battle/contracts/owner_type.h"
#include "battle/plates/plate_elements.h"
#include "battle/widgets/battle_frame.h"
#include "framework/locators/find_service.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep/event_dispatcher.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/logging/logger.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/buildings/building.h"
#include "simulation/buildings/building_data.h"
#include "simulation/covers/cover.h"
#include "simulation/flow/events.h"
#include "simulation/squads/squad.h"
#include "simulation/squads/squad_data.h"
#include "simulation/weapons/hits.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::notifications {
namespace {

const LoggerOf<DefaultNotificationVisualizer> s_log;

const auto& Config() { return GlobalServices::Get<battle::INotificationConfigProvider>()->Config(); }

// The picture of a squad or building, in its side's colour; nullopt for anything else.
std::optional<Task<Ref<Sprite>>> LoadPortrait(const lockstep::Session& game, lockstep::EntityRef entity) {
  const auto& frame = game.VerifiedFrame();
  const auto owner = battle::GetOwnerType(game, simulation::OwnerOf(frame, entity));
  const auto colour = battle::IsOwnTeam(owner) ? SideColour::Own : SideColour::Enemy;
  if (const auto* const squad = frame.Get<simulation::Squad>(entity)) {
    const auto& id = frame.Find(squad->assetConf)->metaConnector.id;
    if (auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(id))
      return look->LoadSmallCirclePortrait(colour);
    // A squad without a look is logged and falls through to the building check. If that finds
    // nothing either, the caller uses the signal's own icon.
    s_log.Error("Squad {0} resource is null", id);
  }
  // An entity with a Cover doesn't count as a building here, even if it has a Building too, and so
  // gets no portrait.
  const auto* const building = frame.Has<simulation::Cover>(entity) ? nullptr : frame.Get<simulation::Building>(entity);
  const auto* const data = building ? frame.Find(building->assetConf) : nullptr;
  if (auto* const look = data ? plates::FindBuildingLook(*data) : nullptr) return look->LoadMenuSprite(colour);
  return std::nullopt;
}

}  // namespace

void TeamSignalListener::OnWake() {
  lockstep::SessionRunner::Events()->Subscribe(this, &TeamSignalListener::OnGameStateChanged);
}

// The service may appear after this component wakes, or be replaced later, so it is looked up in
// each frame. Comparing it with the remembered one keeps the subscription from being made again
// every time.
void TeamSignalListener::OnFrame() {
  const auto service = FindService<battle::ITeamSignalizationService>();
  if (!service || service == _service.lock()) return;
  _service = service;
  _onSignal = service->OnSignalReceived.Subscribe(
      [this](const battle::SignalEventData& signal, battle::OwnerType) { ShowSignal(signal); });
}

// _service is left as it is, so OnFrame sees the same service as already handled and doesn't
// subscribe to it again after the end.
void TeamSignalListener::OnGameStateChanged(const simulation::EventOnGameStateChanged& event) {
  if (simulation::GameState(event.gameState) == simulation::GameState::Ending) _onSignal.End();
}

void NotificationView::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_text", _text);
}

void NotificationView::SetText(std::string text, const Color& color) const {
  _text->SetText(std::move(text));
  _text->SetColor(color);
}

// The colour is set at once, while the sprite may come later. Nothing waits for the loading, so
// the banner's text doesn't depend on it.
void NotificationView::SetIcon(Task<Ref<Sprite>> sprite, const Color& color) {
  _icon->SetColor(color);
  ShowWhenLoaded(_icon, std::move(sprite)).Forget();
}

void NotificationViewFactory::Visit(Fields& fields) {
  fields("_teamSignalNotificationPool", _teamSignalNotificationPool, "");
  fields("_defaultNotificationPool", _defaultNotificationPool, "");
}

// Only SignalReceived uses the team signal pool; other types share the default one. The countdown
// starts here, so the caller should fill the view straight away and not use it after showTime,
// when the pool may have lent it to another banner.
Ref<NotificationView> NotificationViewFactory::TryGet(NotificationType notificationType, Ref<Transform> parent,
                                                      TimeSpan showTime) {
  const auto pool =
      notificationType == NotificationType::SignalReceived ? _teamSignalNotificationPool : _defaultNotificationPool;
  if (!pool) return nullptr;
  const auto view = pool->GetOrCreate(parent);
  ReturnAfter(showTime, pool, view).Forget();
  return view;
}

// The pool and the view are taken by value because the coroutine runs on after TryGet has
// returned, when references to its locals would dangle. The token ties the wait to the factory's
// lifetime.
Task<> NotificationViewFactory::ReturnAfter(TimeSpan showTime, Ref<NotificationViewLocalPool> pool,
                                            Ref<NotificationView> view) {
  co_await Delay(showTime, DestroyToken());
  pool->Release(view);
}

void DefaultNotificationVisualizer::Visit(Fields& fields) {
  fields("_viewFactory", _viewFactory, ".");
  fields("_container", _container);
}

// The base call is needed: it subscribes to the game state, without which the signals wouldn't
// stop at the end of the battle.
void DefaultNotificationVisualizer::OnWake() {
  TeamSignalListener::OnWake();
  BattleServices::Register<IGameplayNotificationVisualizer>(SharedOf(this));
}

// The service is unregistered only if it is still this object, so that a visualizer registered
// since then keeps its place.
void DefaultNotificationVisualizer::OnDestroy() {
  TeamSignalListener::OnDestroy();
  if (FindService<IGameplayNotificationVisualizer>().get() == this)
    BattleServices::Unregister<IGameplayNotificationVisualizer>();
}

// The sound doesn't depend on the banner: it is requested even when there is no pool to give a
// view. The icon isn't touched here.
void DefaultNotificationVisualizer::ShowDefaultNotification(const Notification& notification) {
  const auto view = _viewFactory->TryGet(notification.data.id, _container, Config().NotificationShowTime());
  if (view) view->SetText(notification.Text(), {});
  notification.PlaySound();
}

// Signals are shown only while a game runs in a two against two mode. These checks come before
// TryGet, so that no view is borrowed and left blank until its time is over.
void DefaultNotificationVisualizer::ShowSignal(const battle::SignalEventData& signal) {
  const auto mode = FindService<battle::IBattleModeProvider>();
  const auto* const game = views::RunningGame();
  if (!game || !mode || !battle::BattleModeExtension::Is2X2(mode->BattleMode)) return;
  const auto& entry = Config().TeamSignalization->GetEntry(signal.signalType);
  const auto view = _viewFactory->TryGet(NotificationType::SignalReceived, _container, Config().NotificationShowTime());
  if (!view) return;
  view->SetText(Translate(entry.NotificationTerm), entry.SignalColor);
  // A portrait already has its side's colour, so it gets the default tint, while the signal's own
  // icon is tinted with the signal's colour. FromResult wraps that ready sprite in a finished
  // task, so both take the same path through SetIcon.
  if (auto portrait = LoadPortrait(*game, signal.entityRef.ToSimEntityRef()))
    view->SetIcon(std::move(*portrait), {});
  else
    view->SetIcon(FromResult(entry.Icon), entry.SignalColor);
}

}  // namespace game::notifications
