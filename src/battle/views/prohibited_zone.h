// The area around the enemy's base where nothing may be aimed, and the disc that shows it while the player aims.
#pragma once

#include "framework/locators/battle_services.h"
#include "framework/pools/game_object_pool.h"

namespace game::battle {
struct OnGeneralSkillCancelClick;
struct OnGeneralSkillConfirmed;
struct OnGeneralSkillUseClick;
}  // namespace game::battle
namespace game::lockstep {
class Session;
}

namespace game::views {

struct SkillVisualZonesUtils {
  struct BlockZone {
    Vector3 center;
    float radius = 0;
  };

  static BlockZone GetSkillBlockZone();                    // empty while no battle runs
  static bool IsPositionBlocked(const Vector3& position);  // always while no battle runs
};

class IBomberProhibitedZoneService : public Implements<IBattleService> {
 public:
  virtual void ShowByBomber() = 0;
  virtual void HideByBomber() = 0;
};

// The disc stays until each Show has had its Hide.
class ITargetedRecruitProhibitedZoneService : public Implements<IBattleService> {
 public:
  virtual void Show() = 0;
  virtual void Hide() = 0;
};

class SkillProhibitedZone final : public PoolGameObject {};

class SkillProhibitedZoneActivator final
    : public Component,
      public Implements<IBomberProhibitedZoneService, ITargetedRecruitProhibitedZoneService> {
 public:
  void ShowByBomber() override { SetReason(_isBomberChosen, true); }
  void HideByBomber() override { SetReason(_isBomberChosen, false); }
  void Show() override;
  void Hide() override;

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void SetReason(bool& reason, bool value);
  void OnGeneralSkillUseClick(const battle::OnGeneralSkillUseClick& event);
  void OnSkillCancelled(const battle::OnGeneralSkillCancelClick& /*event*/) { SetReason(_isSkillSetting, false); }
  void OnSkillConfirmed(const battle::OnGeneralSkillConfirmed& /*event*/) { SetReason(_isSkillSetting, false); }
  void OnGameDestroyed(lockstep::Session& game);

  Ref<SkillProhibitedZone> _template;

  Ref<SkillProhibitedZone> _instance;
  int _instanceCounter = 0;
  bool _isSkillSetting = false;
  bool _isBomberChosen = false;
};

}  // namespace game::views
