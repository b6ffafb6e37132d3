/*
 * Collects a skill's values and turns them into the content of its tooltip. A caller first fills
 * SkillTooltipValues for an active, a passive or a squad's skill; an active skill takes its
 * cooldown from the running battle if there is one. SetData then builds a Content in the way that
 * suits the kind of skill and gives it to the view, which hides what is blank or 0. SetData also
 * notes the skill whose price matters, and LateTick uses that to keep the battle points warning
 * current during a battle.
 */
#include "ui/tooltips/families/skill_tooltip.h"

#include <algorithm>
#include <utility>

#include "framework/localisation/localized_time.h"
#include "framework/locators/find_service.h"
#include "framework/scene/rich_text.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/general_lookups.h"
#include "platform/localisation/localisation.h"
#include "simulation/skills/skill_data.h"
#include "simulation/skills/skill_lookup.h"
#include "ui/items/higher_services.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

// Without a battle service the answer is false, so the tooltip then behaves as it does outside a
// battle.
bool IsBattleRun() {
  const auto battle = FindService<IBattleFacts>();
  return battle && battle->IsBattleRun();
}

// Takes the values by copy because they are restyled in place before they go into the text.
std::string DescriptionOf(const std::string& term, std::vector<std::string> values, const Color& color) {
  const auto text = Translate(term);
  ToBoldWithColor(values, color);
  // If the values don't fit the translated pattern, the unformatted text is shown instead,
  // placeholders included.
  return TryFormatSpan(text, std::vector<FormatArgument>(values.begin(), values.end())).value_or(text);
}

// Sets neither level nor cost, so these keep their blank and 0 defaults and the view hides them.
SkillTooltipView::Content ContentOfSquadSkill(const SkillTooltipValues& skill) {
  return {.title = Translate(skill.NameLoc),
          .description = Translate(skill.DescLoc),
          .isPassive = skill.IsPassiveSkill,
          .cooldown = skill.Cooldown.value_or(0)};
}

// A skill without a level gets the "unavailable" text instead. A level below 1 is shown as 1, so
// level 0 reads the same as level 1.
SkillTooltipView::Content ContentOfGeneralSkill(const SkillTooltipValues& skill) {
  auto& looks = VisualConfigProvider::SkillResourcesConfig();
  const auto& look = looks.GetSkillSettings(skill.Id);
  SkillTooltipView::Content content{
      .title = Translate(look.nameLoc),
      .description = DescriptionOf(look.descExtLoc, skill.DescriptionArgs, looks.tooltipParamsColor),
      .level = skill.Level ? Format("{0} {1}", Translate(looks.levelLoc), std::max(*skill.Level, 1))
                           : Translate(looks.levelUnavailableLoc),
      .isPassive = skill.IsPassiveSkill,
      .cost = skill.Cost.value_or(0),
      .cooldown = skill.Cooldown.value_or(0)};
  if (HasValue(skill.NextLevelInfoArgs))
    content.nextLevelInfo =
        Format("{0}\n{1} {2}", Translate(looks.nextLevelInfoLoc), Translate(look.upgradeParameterLoc),
               ToBoldWithColor(skill.NextLevelInfoArgs, looks.tooltipUpgradeColor));
  if (skill.AvailableAtLevel)
    content.availabilityInfo = Format("{0} {1}", Translate(looks.availabilityLoc), *skill.AvailableAtLevel);
  return content;
}

}  // namespace

// Expects freshly made values: fields not assigned here, such as AvailableAtLevel, keep what they
// held.
void SkillTooltipValues::SetupActiveSkill(const std::string& skillId, int generalLevel,
                                          const simulation::SkillData& skillData) {
  Id = skillId;
  IdHashCode = skillData.id.idHashcode;
  IsPassiveSkill = IsSquadSkill = false;
  Level = generalLevel;
  Cost = skillData.cost;
  const auto facts = FindService<IBattleFacts>();
  // Empty without a battle service or a running battle, and the skill's own cooldown is then used.
  // In a battle the longer time wins: a cooldown of 8 seconds against a duration of 10 gives 10.
  const auto battle = facts ? facts->RunningBattle() : std::nullopt;
  // A game mode may shorten the cooldown below the time for which the skill is in use.
  Cooldown = (battle ? Max(simulation::GetSkillCooldown(battle->frame, skillData),
                           skillData.GetDuration(battle->frame, battle->player).seconds)
                     : skillData.cooldown)
                 .ToInt();
  const auto descriptions = FindService<ISkillDescriptions>();
  // The id, level, cost and cooldown are already set at this point, so without the service only
  // the description's values stay empty.
  if (!descriptions) return;
  DescriptionArgs = descriptions->GetSkillDescriptionParams(skillData, generalLevel);
  // No next bonus is given during a battle run or at the last level: with 5 levels, level 4 still
  // gets one and level 5 doesn't.
  if (!IsBattleRun() && generalLevel < GeneralLookups::GetGeneralSkillLevelsCount(skillId))
    NextLevelInfoArgs = descriptions->GetNextLevelBonusArgs(skillData, generalLevel);
}

// Take a skill first available at level 3 and improved at level 6. At general level 2, outside a
// battle run, Level stays empty and AvailableAtLevel is 3. At level 3, Level is 3, the bonus for
// level 6 is described and AvailableAtLevel is 6.
void SkillTooltipValues::SetupPassiveSkill(const std::string& skillId, int generalLevel,
                                           const simulation::SkillPassiveData& passiveSkillData) {
  const auto first = GeneralLookups::GetFirstModifiedPassiveSkillLevel(skillId);
  const auto next = GeneralLookups::GetNextPassiveUnlockedLevel(skillId, generalLevel);
  const bool isUnlocked = first.isFound && first.level <= generalLevel;
  const auto descriptions = FindService<ISkillDescriptions>();
  Id = skillId;
  IdHashCode = passiveSkillData.id.idHashcode;
  IsPassiveSkill = true;
  IsSquadSkill = false;
  Level = isUnlocked ? std::optional(generalLevel) : std::nullopt;
  // A locked skill is described with the values of its first level, so the player sees what it
  // will do.
  if (descriptions)
    DescriptionArgs = descriptions->GetSkillDescriptionParams(passiveSkillData, Level.value_or(first.level));
  // What follows concerns the general's later progress, which is left out during a battle run.
  if (IsBattleRun()) return;
  if (descriptions && isUnlocked && next.isFound)
    NextLevelInfoArgs = descriptions->GetNextLevelBonusArgs(passiveSkillData, generalLevel, next.level);
  if (generalLevel < first.level)
    AvailableAtLevel = first.level;
  else if (next.isFound)
    AvailableAtLevel = next.level;
}

// Leaves the id unset, which does no harm because SetData doesn't watch the price of a squad's
// skill.
void SkillTooltipValues::SetupSquadSkill(std::string nameLoc, std::string descLoc, int cooldown) {
  IsSquadSkill = true;
  IsPassiveSkill = false;
  NameLoc = std::move(nameLoc);
  DescLoc = std::move(descLoc);
  Cooldown = cooldown;
}

void SkillTooltipView::Visit(Fields& fields) {
  TooltipViewBase::Visit(fields);
  fields("_title", _title);
  fields("_description", _description);
  fields("_passiveSkillMarkGO", _passiveSkillMarkGO);
  fields("_level", _level);
  fields("_costGo", _costGo);
  fields("_cost", _cost, "_costGo/");
  fields("_cooldownGo", _cooldownGo);
  fields("_cooldown", _cooldown, "_cooldownGo/");
  fields("_nextLevelInfo", _nextLevelInfo);
  fields("_availabilityInfo", _availabilityInfo);
  fields("_notEnoughBattlePoints", _notEnoughBattlePoints);
}

void SkillTooltipView::Setup(const Content& content) {
  _title->SetText(content.title);
  _description->SetText(content.description);
  _passiveSkillMarkGO->SetActive(content.isPassive);
  // Hides the whole object, not just the number. The label below is written either way.
  _costGo->SetActive(content.cost > 0);
  SetText(_cost, content.cost);
  _cooldownGo->SetActive(content.cooldown > 0);
  _cooldown->SetText(GetLocalizedMinutesSecondsTime(std::chrono::seconds(content.cooldown)));
  SetLine(_level, content.level);
  SetLine(_nextLevelInfo, content.nextLevelInfo);
  SetLine(_availabilityInfo, content.availabilityInfo);
}

void SkillTooltip::SetData(const SkillTooltipModel& model, const protomodel::config::Config* /*metaConfig*/) {
  const bool showsPrice = !model.IsSquadSkill && !model.StatusTooltip;
  // Renewed with each model, since a leftover hash would let LateTick switch the warning back on
  // for a squad's or a running skill.
  _watchedSkill = showsPrice ? model.IdHashCode : std::nullopt;
  _view->Setup(model.IsSquadSkill ? ContentOfSquadSkill(model) : ContentOfGeneralSkill(model));
  // Sets the starting state from the model; during a battle LateTick replaces it with the current
  // one.
  _view->SetActiveNotEnoughBattlePoints(showsPrice && model.NotEnoughBattlePoints);
}

// Points change while the tooltip is open, so the warning is worked out again from the battle's
// frame. With no watched skill or no running battle, the state from SetData stays.
void SkillTooltip::LateTick() {
  const auto facts = _watchedSkill ? FindService<IBattleFacts>() : nullptr;
  if (const auto battle = facts ? facts->RunningBattle() : std::nullopt)
    _view->SetActiveNotEnoughBattlePoints(
        !simulation::HasEnoughBPToUseSkill(battle->frame, battle->player, *_watchedSkill));
}

}  // namespace game
