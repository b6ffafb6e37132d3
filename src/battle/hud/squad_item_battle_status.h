#pragma once

#include "platform/scene/component.h"

namespace game::views {
class SquadView;
}

namespace game::hud {

// Of several that apply, the first one is shown; only a ride in a carrier beats them all.
enum class SquadStatus : std::uint8_t {
  New,
  Retreating,
  Healing,
  UnderAttack,
  Attention,
  DelayedAppearing,
  InsideCarrier,
  Idle
};

// Tells at a glance what a squad of the troops list is doing. It shows its child of the status' name.
class UISquadItemBattleStatus final : public Component {
 public:
  void Init(Ref<views::SquadView> squadView);
  void Unsubscribe() { _squadView = nullptr; }
  void DivertAttention() { _needToAttend = false; }

  SquadStatus Status() const { return _previousStatus; }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  SquadStatus DeriveStatus();
  bool IsInAllyBuffZone() const;
  void ChangeStatus(SquadStatus status);
  void Show() const;

  float _underAttackSeconds = 3;
  float _underHealSeconds = 0.5f;
  float _defaultRadius = 10;  // of a buff zone without a configuration

  Ref<views::SquadView> _squadView;
  SquadStatus _previousStatus = SquadStatus::Idle;
  bool _needToAttend = false;  // it has come back from a retreat or from healing, and hasn't been selected since
};

}  // namespace game::hud
