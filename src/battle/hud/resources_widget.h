// The counters of supply and team points, and what makes them flash.
#pragma once

#include <optional>

#include "battle/widgets/battle_frame.h"
#include "battle/widgets/former_squads.h"
#include "meta/needs/need_event_sender.h"
#include "platform/scene/component.h"

namespace game {
class Animator;
class Label;
}  // namespace game

namespace game::plates {
class DebuffEconomyUIElement;
}

namespace game::simulation {
struct EventOnPlayerTierUp;
struct EventOnSquadCreated;
struct EventOnSquadDisband;
}  // namespace game::simulation

namespace game::hud {

class UIResourcesWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  void ShowDebuff(const widgets::LocalBattle& battle) const;

  Ref<Label> _supply;
  Ref<Label> _teamPoints;
  Ref<Label> _teamPointsMax;
  Ref<plates::DebuffEconomyUIElement> _debuffEconomyUIElement;

  widgets::EveryNthTick _updates;
  int _oldSupply = -1;
  int _oldTeamPoints = -1;
  int _oldTeamPointsMax = -1;
};

// Plays its animator's state "Change" when the player gains or disbands a squad, or reaches a tier.
class TeamPointsChangeEventListener final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnSquadCreated(const simulation::EventOnSquadCreated& event);
  void OnSquadDisband(const simulation::EventOnSquadDisband& event);
  void OnTierUp(const simulation::EventOnPlayerTierUp& event);
  void PlayFor(lockstep::PlayerRef player);

  Ref<Animator> _animator;
  std::optional<widgets::FormerSquads> _formerSquads;
};

// Plays its animator's state "Decrease" with the amount that the player has spent.
class SupplyDecreaseEventListener final : public Component, public Implements<INeedEventHandler> {
 public:
  void CheckNeedEvent(simulation::NeedType type, const NeedParam* param) override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { NeedEventSender::Subscribe(this); }

 private:
  Ref<Animator> _animator;
  Ref<Label> _decrease;
};

}  // namespace game::hud
