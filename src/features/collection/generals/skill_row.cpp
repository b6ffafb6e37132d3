/*
 * Fills a row of skill icons for one general. SkillGroupView takes the skill ids from the config
 * and the level from the profile, then calls Init and InitUpgrade on each view in use, in that
 * order, since the upgrade builds on the id and level kept by Init. Both kinds of view leave icon,
 * name, cost and tooltip to SkillViewState. The numbers of an upgrade come from GrowingValue, as
 * the difference between two levels.
 */
#include "features/collection/generals/skill_row.h"

#include <cmath>
#include <limits>

#include "features/collection/generals/skill_descriptions.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/general_lookups.h"
#include "meta/server/meta_server.h"
#include "platform/core/player_numbers.h"
#include "platform/localisation/localisation.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/skills/skill_data.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/tooltips/families/skill_tooltip.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::collection {
namespace {

using simulation::SkillType;

std::string Rounded(double value) { return Format("{0}", static_cast<std::int64_t>(std::nearbyint(value))); }

// Must name the same types for which GrowingValue returns percents.
std::string_view UnitOf(SkillType type) {
  return type == SkillType::IncreaseVisibility || type == SkillType::IncreaseSpeedAndPower ? "%" : "";
}

}  // namespace

void SkillViewState::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_name", _name, "");
  fields("_cost", _cost, "");
  fields("_button", _button, "");
}

void SkillViewState::OnWake() {
  if (_button) _button->Clicked.Subscribe(this, &SkillViewState::ActivateTooltip);
}

void SkillViewState::Init(const std::string& skillId, int level) {
  // Kept for ActivateTooltip, which runs on a later click and looks the skill up again.
  _id = skillId;
  _level = level;
  auto* const look = VisualConfigProvider::SkillResourcesConfig().TryGetSkillSettings(_id);
  // Not awaited, so name and cost are set without waiting for the icon.
  ShowWhenLoaded(_icon, look ? look->LoadMetaIcon() : FromResult(Ref<Sprite>())).Forget();
  if (_name) _name->SetText(Translate(VisualConfigProvider::SkillResourcesConfig().GetSkillSettings(_id).nameLoc));
  if (const auto* const active = FindGeneralSkill(_id).active; active && _cost)
    _cost->SetText(Format("{0}", active->cost));
}

// An id that is neither an active nor a passive skill opens no tooltip.
void SkillViewState::ActivateTooltip() {
  const auto skill = FindGeneralSkill(_id);
  SkillTooltipValues values;
  if (skill.active)
    values.SetupActiveSkill(_id, _level, *skill.active);
  else if (skill.passive)
    values.SetupPassiveSkill(_id, _level, *skill.passive);
  else
    return;
  TooltipExtensions::Show<SkillTooltip>(std::move(values), GetTransform()->Position());
}

void SkillViewDoubleState::Visit(Fields& fields) {
  fields("_active", _active);
  fields("_unactive", _unactive);
}

void SkillViewDoubleState::Init(const std::string& skillId, int level, int unlockedAt) {
  // Both looks are filled though one is hidden, so each is complete whenever it is shown. The
  // level of unlocking itself counts as reached: 5 of 5 shows the active look.
  for (const auto& state : {_active, _unactive}) state->Init(skillId, level);
  SetVisible(_active, level >= unlockedAt);
  SetVisible(_unactive, level < unlockedAt);
}

void SkillViewUpgradable::Visit(Fields& fields) {
  fields("_state", _state, ".");
  fields("_changesObj", _changesObj);
  fields("_changesTitle", _changesTitle);
  fields("_changesOldValue", _changesOldValue);
  fields("_changesNewValue", _changesNewValue);
}

void SkillViewUpgradable::Init(const std::string& skillId, int level, int /*unlockedAt*/) {
  _id = skillId;
  _level = level;
  _state->Init(skillId, level);
}

// Needs Init first. Passive and unknown skills, types without a growing value and an unchanged
// level all give a gain of 0, which hides the block.
void SkillViewUpgradable::InitUpgrade(int levelNext) {
  const auto* const skill = FindGeneralSkill(_id).active;
  const auto now = skill ? GrowingValue(*skill, _level) : 0;
  const auto gain = skill ? GrowingValue(*skill, levelNext) - now : 0;
  _changesObj->SetActive(gain != 0);
  if (gain == 0) return;
  // The skill can't be null from here on, because a null one has a gain of 0 and has returned
  // above.
  const auto unit = UnitOf(skill->type);
  const auto& look = VisualConfigProvider::SkillResourcesConfig().GetSkillSettings(_id);
  _changesTitle->SetText(Translate(look.upgradeParameterLoc));
  // The old value is the full amount, but the new one is just the gain: damage of 200 with
  // modifiers 1.1 and 1.15 shows "220" and "+10".
  _changesOldValue->SetText(Format("{0}{1}", Rounded(now), unit));
  // This gain is in seconds and may be less than one: 0.5 shows as +0.5, where Rounded would make
  // it 0.
  _changesNewValue->SetText(skill->type == SkillType::ImmortalityGlobal ? FormatForPlayer("+{0:N1}", gain)
                                                                        : Format("+{0}{1}", Rounded(gain), unit));
}

void SkillGroupView::Visit(Fields& fields) {
  fields("_skillViews", _skillViews);
  fields("_passiveSkillView", _passiveSkillView);
}

void SkillGroupView::Init(std::string generalId, int levelIncreaseDelta) {
  const auto general = MetaServer::Config()->generalCards.Get(generalId).Hold();
  if (!general) return;
  const auto& owned = MetaServer::Profile()->inventory.OrEmpty().generals.Get(generalId);
  // A general whom the player lacks is shown as on level 1.
  const int level = owned ? owned->level : 1;
  const auto show = [&](const auto& views, const auto& ids, const auto& unlockedAt) {
    for (std::size_t i = 0; i < views.size(); ++i) {
      // Views without an id are hidden, and ids beyond the number of views aren't shown: two ids
      // in three views leave the third hidden.
      const bool isUsed = i < ids.size() && !ids[i].empty();
      SetVisible(views[i], isUsed);
      if (!isUsed) continue;
      views[i]->Init(ids[i], level, unlockedAt(ids[i]));
      views[i]->InitUpgrade(level + levelIncreaseDelta);
    }
  };
  // Active skills unlock at 0, so they count as reached on level 1 already.
  show(_skillViews, general->skillIds, [](const auto&) { return 0; });
  show(_passiveSkillView, general->passiveSkillsIds, [](const auto& id) {
    const auto first = GeneralLookups::GetFirstModifiedPassiveSkillLevel(id);
    // If no level is found at which the passive skill begins, the highest int keeps it in its
    // locked look.
    return first.isFound ? first.level : std::numeric_limits<int>::max();
  });
}

}  // namespace game::collection
