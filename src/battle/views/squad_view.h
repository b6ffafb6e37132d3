// The view of a squad. It has no model: it is what input and HUD ask about the squad, and it gives the squad a voice.
#pragma once

#include <string>

#include "battle/views/gameplay_object_view.h"
#include "platform/tasks/frame_loop.h"
#include "simulation/skills/events.h"
#include "simulation/squads/events.h"
#include "simulation/squads/squad.h"

namespace game::sound {
enum class Voice : std::int32_t;
}

namespace game::views {

class LandmineUnitView;
class UIBuffView;
class UnitView;

class SquadView final : public GameplayObjectView, public IPooledView {
 public:
  const simulation::SquadData* Conf() const { return _conf; }
  bool DontDisplayAtTroopsList() const { return _dontDisplayAtTroopsList; }
  bool DontHaveShield() const { return _dontHaveShield; }
  bool IsHuman() const { return _isHuman; }
  bool IsVehicle() const { return _isVehicle; }
  bool IsConqueror() const { return _canCapturePoints; }
  bool IsSkillApplier() const { return _isSkillApplier; }
  bool CanDeploy() const { return _canDeploy; }
  const std::string& TutorialTag() const { return _tutorialTag; }
  int GetLevel() const { return _level; }  // of the owner's card
  const std::string& GetUnitsSkin() const;

  bool IsAlive() const override { return Game() && _squad.isAlive; }
  bool IsDamaged() const override { return _squad.IsDamaged(); }
  float GetHealthPercentage() const override;
  std::string GetHealthStringValue() const override;
  bool IsVisibleOnMap() const override;
  bool IsUndeployingAndRetreating() const { return _isUndeployingAndRetreating; }
  bool IsDelayedAppearing() const { return _isDelayedAppearing; }
  bool IsInCover() const;
  bool IsInCover(EntityRef cover) const;
  bool IsInCarrier() const;
  bool IsInSquad(EntityRef unit) const;
  // In game time, when one of its units was last hit or healed.
  double LastHitTime() const { return _lastHitTime; }
  double LastHealTime() const { return _lastHealTime; }
  void OnUnitHit();
  void OnUnitHealed() { _lastHealTime = GameTime::Now(); }
  void OnUnitGone() { Refresh(); }  // the leader may be gone: the next one is looked up at once

  // Null while the leader has no view of that class; the questions below then answer false.
  Ref<UnitView> TryGetSquadLeader() const;
  Ref<LandmineUnitView> TryGetLandmineUnit() const;
  bool IsLandmine() const;
  bool IsRepairer() const;
  bool IsArming() const;
  bool IsShadowReloading() const;
  bool IsMoving() const;
  bool IsRetreating() const;

  bool TrySelect(bool freshSelection) override;
  bool TryDeselect() override;  // answers whether the squad is alive

  // Only the local player's own squads speak.
  void ActivateLeaderVoice(sound::Voice voice) const;
  void TellOfAttack(const UnitView& unit);  // once in each attack, as soon as nobody else is speaking
  bool OnMove() const;                      // false when the leader is deployed, and says nothing
  void OnAttack() const;
  void OnStopByCommand() const;
  void OnRetreatByCommand() const;
  void OnDisbandByCommand() const;

  void Visit(Fields& fields) override;

 protected:
  void OnEntityRefInstantiated(Session& game) override;
  void OnEntityRefDestroyed(Session& game) override;
  void OnBattleStateTick(Session& game, const Frame& frame) override;

 private:
  void Refresh();
  void Listen(const Frame& frame);
  int ReadLevel(const Frame& frame) const;
  template <class Function>
  void ForEachUnitView(Function function) const;

  void OnRecruited(const simulation::EventOnSquadRecruited& event);
  void OnRankUp(const simulation::EventOnRankUp& event);
  void OnHealed(const simulation::EventOnSquadHealed& event);
  void OnCoverIn(const simulation::EventOnSquadCoverIn& event);
  void OnCoverOut(const simulation::EventOnSquadCoverOut& event);
  void OnDeploymentModeSwitchStarted(const simulation::EventUnitDeploymentModeSwitchStarted& event);
  void OnDeploymentModeSwitchFinished(const simulation::EventUnitDeploymentModeSwitchFinished& event);
  void OnSquadSkillActivated(const simulation::EventSquadSkillActivated& event);

  bool _dontDisplayAtTroopsList = false;
  bool _dontHaveShield = false;
  Ref<UIBuffView> _buffMarkers;

  const simulation::SquadData* _conf = nullptr;
  simulation::Squad _squad;  // as of the last tick
  std::string _tutorialTag;
  int _level = 0;
  bool _isHuman = false;
  bool _isVehicle = false;
  bool _canCapturePoints = false;
  bool _isSkillApplier = false;
  bool _canDeploy = false;
  bool _isUndeployingAndRetreating = false;
  bool _isDelayedAppearing = false;
  double _lastHitTime = 0;
  bool _hasToldOfAttack = false;
  double _lastHealTime = 0;
};

}  // namespace game::views
