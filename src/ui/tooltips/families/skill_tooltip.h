// The tooltip of a general's or a squad's skill, in battle and outside.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "platform/ui/label.h"
#include "ui/tooltips/tooltip_models.h"
#include "ui/tooltips/tooltip_system.h"

namespace game::simulation {
struct SkillData;
struct SkillPassiveData;
}  // namespace game::simulation

namespace game {

// Callers fill it by one of the three operations.
struct SkillTooltipValues {
  std::string Id;
  std::optional<std::int32_t> IdHashCode;
  bool IsPassiveSkill = false;
  bool IsSquadSkill = false;
  std::vector<std::string> DescriptionArgs;
  std::string NextLevelInfoArgs;
  std::optional<int> Level;
  std::optional<int> Cost;              // in battle points
  std::optional<int> Cooldown;          // in seconds
  std::optional<int> AvailableAtLevel;  // of the general: the skill comes then, or its next bonus does
  bool NotEnoughBattlePoints = false;
  std::string NameLoc;  // of a squad's skill, as is the description
  std::string DescLoc;
  bool StatusTooltip = false;  // the skill is running, so its price doesn't matter

  void SetupActiveSkill(const std::string& skillId, int generalLevel, const simulation::SkillData& skillData);
  void SetupPassiveSkill(const std::string& skillId, int generalLevel,
                         const simulation::SkillPassiveData& passiveSkillData);
  void SetupSquadSkill(std::string nameLoc, std::string descLoc, int cooldown);
};
using SkillTooltipModel = TooltipModel<SkillTooltipValues>;

class SkillTooltipView final : public TooltipViewBase {
 public:
  // A blank line is hidden, and so is a number that isn't above 0.
  struct Content {
    std::string title;
    std::string description;
    std::string level;
    std::string nextLevelInfo;
    std::string availabilityInfo;
    bool isPassive = false;
    int cost = 0;
    int cooldown = 0;
  };

  void Setup(const Content& content);
  void SetActiveNotEnoughBattlePoints(bool isActive) { _notEnoughBattlePoints->SetActive(isActive); }
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _title;
  Ref<Label> _description;
  Ref<GameObject> _passiveSkillMarkGO;
  Ref<Label> _level;
  Ref<GameObject> _costGo;
  Ref<Label> _cost;
  Ref<GameObject> _cooldownGo;
  Ref<Label> _cooldown;
  Ref<Label> _nextLevelInfo;
  Ref<Label> _availabilityInfo;
  Ref<GameObject> _notEnoughBattlePoints;
};

class SkillTooltip final : public TooltipPresenterBase<SkillTooltipView, SkillTooltipModel> {
 public:
  using TooltipPresenterBase::TooltipPresenterBase;
  void LateTick() override;

 private:
  void SetData(const SkillTooltipModel& model, const protomodel::config::Config* metaConfig) override;

  std::optional<std::int32_t> _watchedSkill;  // the hash of the one whose price is compared with the player's points
};

}  // namespace game
