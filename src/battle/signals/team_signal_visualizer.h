// Shows the signals that the player receives on the map, and lends its markers to the signal that is being dragged.
#pragma once

#include <map>
#include <optional>

#include "battle/contracts/team_signals.h"
#include "battle/signals/signal_view.h"

namespace game::signals {

// Has a pool of markers for each type of signal.
class SignalViewFactory final : public Component {
 public:
  Ref<SignalView> TryGet(SignalType signalType, Ref<Transform> parent);  // null for a type without a pool
  void Return(Ref<SignalView> signalView);                               // ignores markers that it hasn't handed out
  void Visit(Fields& fields) override;

 private:
  Ref<SignalViewPool> TryGetPool(SignalType signalType) const;

  Ref<SignalViewPool> _attackSignalViewPool;
  Ref<SignalViewPool> _needHelpSignalViewPool;
  Ref<SignalViewPool> _attentionSignalViewPool;
  std::map<Ref<SignalView>, SignalType> _busyViews;
};

class TeamSignalVisualizer final : public Component {
 public:
  // Until the battle ends.
  void ShowSignalsOf(battle::ITeamSignalizationService& signals);

  // The yaw that turns markers towards the player; unknown until the first signal was shown.
  std::optional<float> ViewRotation() const { return _viewRotation; }
  Ref<SignalView> TryGetSignalViewOfType(SignalType signalType);
  void ReturnSignalView(Ref<SignalView> signalView);

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { Uninitialize(); }

 private:
  void ShowSignal(const battle::SignalEventData& signal);
  void OnDisplayFinish(Ref<SignalView> view);
  void Uninitialize();

  Ref<SignalViewFactory> _viewFactory;
  std::optional<float> _viewRotation;
  CancellationTokenSource _timers;
  Subscription _signals;
  Subscription _gameStates;
};

}  // namespace game::signals
