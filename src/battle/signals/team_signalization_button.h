#pragma once

#include <vector>

#include "battle/contracts/team_signals.h"
#include "platform/ui/pointer.h"

namespace game {
class Label;
class UIButton;
class UIHotkeyHint;
}  // namespace game

namespace game::signals {

// The HUD's button of one signal, which can be dragged from it onto the map. A tap sends it to the middle of the view
// on a phone, and hands it to the mouse on a desktop. During a cooldown a countdown takes the button's place.
class TeamSignalizationButton final : public Component,
                                      public Implements<IBeginDragHandler, IDragHandler, IEndDragHandler> {
 public:
  void OnBeginDrag(PointerEvent& event) override;
  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;
  void OnDestroy() override { _subscriptions.clear(); }

 private:
  void Follow(battle::ITeamCommunicationsAntispamService& antispam);
  void SendSignal();
  void ShowCooldown(bool isCoolingDown);
  void UpdateCooldownText(float seconds);

  SignalType _signalType = SignalType::None;
  Ref<UIButton> _button;
  Ref<GameObject> _inactiveState;
  Ref<Label> _cooldownText;
  Ref<UIHotkeyHint> _hotkeyHint;

  std::weak_ptr<battle::ITeamSignalDragTargetingService> _dragTargetingService;  // during a drag from this button
  std::vector<Subscription> _subscriptions;
  std::weak_ptr<battle::ITeamCommunicationsAntispamService> _antispam;  // that the button follows
};

}  // namespace game::signals
