#pragma once

#include <memory>
#include <optional>

#include "battle/contracts/team_signals.h"
#include "battle/signals/signal_target.h"

namespace game::battle {
class ITargetingHighlighter;
}

namespace game::signals {

class SignalView;
class TeamCommunicationsAntispamService;
class TeamSignalVisualizer;

// While a signal is dragged, a marker follows the pointer on the ground and the plate that it would stick to lights up.
// A cooldown refuses the next drag, but doesn't end the one that runs.
class TeamSignalDragTargetingService final : public Implements<battle::ITeamSignalDragTargetingService> {
 public:
  TeamSignalDragTargetingService(std::shared_ptr<battle::ITeamSignalizationService> signals,
                                 std::shared_ptr<TeamCommunicationsAntispamService> antispam,
                                 Ref<TeamSignalVisualizer> visualizer, Ref<battle::TeamSignalizationConfig> config);

  bool IsDragging() const override { return _signalType != SignalType::None; }
  SignalType CurrentSignalType() const override { return _signalType; }

  void StartDrag(SignalType signalType, Vector2 pointerPosition) override;
  void ProcessDrag(Vector2 pointerPosition) override;
  void OnViewMoved() override { ProcessDrag(_pointerPosition); }
  void EndDrag() override;
  void CancelDrag() override;

 private:
  bool MoveTo(Vector2 pointerPosition);
  std::optional<SignalTarget> FindTarget() const;
  void Highlight(Ref<battle::ITargetingHighlighter> highlighter);

  const std::shared_ptr<battle::ITeamSignalizationService> _signals;
  const std::shared_ptr<TeamCommunicationsAntispamService> _antispam;
  const Ref<TeamSignalVisualizer> _visualizer;
  const Ref<battle::TeamSignalizationConfig> _config;

  SignalType _signalType = SignalType::None;
  Subscription _action;
  Subscription _onNextAction;
  Vector2 _pointerPosition;
  Vector2 _groundPoint;  // the world's x and z
  Ref<SignalView> _currentSignalView;
  Ref<battle::ITargetingHighlighter> _highlighted;
};

}  // namespace game::signals
