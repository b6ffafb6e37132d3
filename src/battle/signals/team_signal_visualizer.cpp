/*
 * Received signals arrive through a subscription and become markers: each takes a view from the
 * pool of its type, is placed, turned and coloured, and goes back to that pool when its display
 * finishes. The factory keeps the type of each lent view, so that a caller can return one without
 * naming it. Views can also be borrowed without a received signal, and then the borrower has to
 * return them. The end of the battle or the destruction of the component cancels the displays'
 * token and ends both subscriptions.
 */
#include "battle/signals/team_signal_visualizer.h"

#include "battle/contracts/notification_config.h"
#include "battle/contracts/rts_game.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "platform/audio/sound.h"
#include "platform/lockstep_view/session_runner.h"
#include "simulation/flow/events.h"
#include "ui/visual/map_looks.h"

namespace game::signals {
namespace {

const LoggerOf<SignalViewFactory> s_log;

}  // namespace

Ref<SignalView> SignalViewFactory::TryGet(SignalType signalType, Ref<Transform> parent) {
  const auto pool = TryGetPool(signalType);
  const auto view = pool ? pool->GetOrCreate(parent) : nullptr;
  // Return finds the pool again by this entry.
  if (view) _busyViews[view] = signalType;
  return view;
}

void SignalViewFactory::Return(Ref<SignalView> signalView) {
  // The entry is removed as it is looked up, so a second return of the same view finds nothing and
  // can't release it to the pool twice.
  if (const auto busy = _busyViews.extract(signalView)) TryGetPool(busy.mapped())->Release(signalView);
}

Ref<SignalViewPool> SignalViewFactory::TryGetPool(SignalType signalType) const {
  switch (signalType) {
    case SignalType::Attack: return _attackSignalViewPool;
    case SignalType::NeedHelp: return _needHelpSignalViewPool;
    case SignalType::Attention: return _attentionSignalViewPool;
    case SignalType::None: s_log.Warning("Signal is None."); return nullptr;
  }
  // A value outside the listed cases leaves the switch and ends here, with null as for None.
  s_log.Warning("Signal type {0} is unsupported.", static_cast<int>(signalType));
  return nullptr;
}

void SignalViewFactory::Visit(Fields& fields) {
  fields("_attackSignalViewPool", _attackSignalViewPool);
  fields("_needHelpSignalViewPool", _needHelpSignalViewPool);
  fields("_attentionSignalViewPool", _attentionSignalViewPool);
}

void TeamSignalVisualizer::ShowSignalsOf(battle::ITeamSignalizationService& signals) {
  _signals = signals.OnSignalReceived.Subscribe([this](const auto& signal, battle::OwnerType) { ShowSignal(signal); });
  _gameStates =
      lockstep::SessionRunner::Events()->Subscribe<simulation::EventOnGameStateChanged>([this](const auto& event) {
        if (event.gameState == simulation::GameState::Ending) Uninitialize();
      });
}

Ref<SignalView> TeamSignalVisualizer::TryGetSignalViewOfType(SignalType signalType) {
  return _viewFactory->TryGet(signalType, GetTransform());
}

void TeamSignalVisualizer::ReturnSignalView(Ref<SignalView> signalView) { _viewFactory->Return(signalView); }

void TeamSignalVisualizer::Visit(Fields& fields) { fields("_viewFactory", _viewFactory); }

void TeamSignalVisualizer::ShowSignal(const battle::SignalEventData& signal) {
  const auto& config = GlobalServices::Get<battle::INotificationConfigProvider>()->Config();
  const auto& entry = config.TeamSignalization->GetEntry(signal.signalType);
  const auto view = TryGetSignalViewOfType(signal.signalType);
  if (!view) return;
  // The rotation is resolved once, with the first marker shown while there is a simulation, and
  // then kept. Until then markers get 0.
  if (const auto* const game = BattleServices::Get<battle::IRTSGame>()->SimGame(); game && !_viewRotation)
    _viewRotation = ToAngle(MapViewDataResolver::GetMinimapRotation(*game));

  // Views are used again, so OnDisplayFinish takes this subscription off before it returns the
  // view. Left on, it would make the next display of the same view finish twice.
  view->OnDisplayFinish.Subscribe(this, &TeamSignalVisualizer::OnDisplayFinish);
  view->SetPosition(signal.position.ToEngineVector());
  view->LinkEntity(signal.entityRef.ToSimEntityRef());
  view->SetRotation(_viewRotation.value_or(0));
  view->SetColor(entry.SignalColor);
  view->ShowAsync(config.NotificationShowTime(), _timers.Token()).Forget();
  Sound::PlayOneShot(entry.SoundReference);
}

void TeamSignalVisualizer::OnDisplayFinish(Ref<SignalView> view) {
  view->OnDisplayFinish.Unsubscribe(this, &TeamSignalVisualizer::OnDisplayFinish);
  ReturnSignalView(view);
}

// This can run at the battle's end and again on destruction, so each step has to bear being
// repeated.
void TeamSignalVisualizer::Uninitialize() {
  _timers.Cancel();
  _signals.End();
  _gameStates.End();
}

}  // namespace game::signals
