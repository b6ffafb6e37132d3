/*
 * Turns a general's skills into texts and shows them in a fixed set of elements.
 * SkillGroupUIElement takes the skill ids from the configuration and the level from the profile,
 * and hands them to one SkillInfoUIElement each. There GetSkillData finds the skill in the battle
 * assets and builds a SkillInfoData, which UpdateView draws without looking at levels again. The
 * group redraws whenever the profile changes.
 */
#include "features/collection/generals/general_skills.h"

#include <algorithm>
#include <utility>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/rich_text.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/follow_profile.h"
#include "meta/server/general_lookups.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/canvas.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/skills/skill_data.h"
#include "ui/items/higher_services.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/show_when_loaded.h"

namespace game::collection {
namespace {

const LoggerOf<SkillInfoUIElement> s_log;

constexpr auto kAllSkills = "Battle/Skills/All";
constexpr float kLockedAlpha = 0.55f;

// The bonus is added as the last argument even when it is empty, so its placeholder can be filled:
// with two parameters it is {2}. The arguments are taken by value because they are coloured here.
std::string Describe(const std::string& skillId, std::vector<std::string> arguments, const std::string& bonus) {
  auto& looks = VisualConfigProvider::SkillResourcesConfig();
  const auto format = Translate(looks.GetSkillSettings(skillId).newDescLoc);
  if (format.empty()) {
    s_log.Error("Skill description locale is empty! {0}", skillId);
    return "";
  }
  ToBoldWithColor(arguments, looks.tooltipParamsColor);
  const std::string gain(Trimmed(bonus));
  // The space belongs to the bonus, so that no gap is left when there is none.
  arguments.push_back(gain.empty() ? "" : " " + ToBoldWithColor(gain, looks.tooltipUpgradeColor));
  // If the text can't be formatted, it is shown raw, placeholders included.
  return TryFormatSpan(format, std::vector<FormatArgument>(arguments.begin(), arguments.end())).value_or(format);
}

// An id that is neither an active nor a passive skill gives default data. showNextLevel matters
// only for active skills; for passive ones the levels decide about the bonus.
SkillInfoData GetSkillData(const std::string& skillId, int level, bool showNextLevel) {
  const auto descriptions = GlobalServices::Get<ISkillDescriptions>();
  const auto [active, passive] = FindGeneralSkill(skillId);
  if (!active && !passive) return {};
  auto& looks = VisualConfigProvider::SkillResourcesConfig();
  SkillInfoData data{.Id = skillId,
                     .SkillName = Translate(looks.GetSkillSettings(skillId).nameLoc),
                     .AvailabilityLoc = looks.availabilityLoc};
  if (active) {
    data.SkillDescription = Describe(skillId, descriptions->GetSkillDescriptionParams(*active, level),
                                     showNextLevel ? descriptions->GetNextLevelBonusArgs(*active, level) : "");
    data.CooldownText = Format("{0}", active->cooldown.ToInt());
    data.CostText = Format("{0}", active->cost);
    // Active skills are open from the start, so no unlock level is set.
    data.IsUnlocked = true;
    return data;
  }
  // Say a passive skill opens at 5 and improves at 8. At level 3 it is locked, described as at 5,
  // and has unlock level 5. At 5 it is open but shows no bonus, since 8 isn't the next level; at 7
  // the bonus appears.
  const auto first = GeneralLookups::GetFirstModifiedPassiveSkillLevel(skillId);
  const auto next = GeneralLookups::GetNextPassiveUnlockedLevel(skillId, level);
  const bool isUnlocked = first.isFound && level >= first.level;
  const bool isNextStep = next.isFound && next.level == level + 1;
  // One that isn't open yet tells what it will give.
  data.SkillDescription =
      Describe(skillId, descriptions->GetSkillDescriptionParams(*passive, std::max(level, first.level)),
               isUnlocked && isNextStep ? descriptions->GetNextLevelBonusArgs(*passive, level, next.level) : "");
  data.IsPassiveSkill = true;
  data.IsUnlocked = isUnlocked;
  if (level < first.level)
    data.UnlockLevel = first.level;
  else if (next.level >= first.level)
    data.UnlockLevel = next.level;
  return data;
}

}  // namespace

// Both pointers are null if the skills container isn't found. The same hash is looked up among
// active and passive skills, and callers must check which of the two is set.
GeneralSkill FindGeneralSkill(const std::string& skillId) {
  const auto& assets = GlobalServices::Get<IBattleFacts>()->Assets();
  const auto* const skills = assets.Find<simulation::SkillsContainer>(kAllSkills);
  if (!skills) return {};
  const auto hash = IdHash(skillId);
  return {assets.Find(skills->TryGetSkillData(hash)), assets.Find(skills->TryGetPassiveSkillData(hash))};
}

void SkillInfoUIElement::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_skillName", _skillName);
  fields("_skillDescription", _skillDescription);
  fields("_cooldownText", _cooldownText);
  fields("_costText", _costText);
  fields("_unlockLevelText", _unlockLevelText);
  fields("_activeSkillActivationStats", _activeSkillActivationStats);
  fields("_passiveMark", _passiveMark);
  fields("_content", _content);
}

void SkillInfoUIElement::Init(const std::string& skillId, int level, bool showNextLevel) {
  UpdateView(GetSkillData(skillId, level, showNextLevel));
}

void SkillInfoUIElement::UpdateView(const SkillInfoData& data) {
  _skillName->SetText(data.SkillName);
  _skillDescription->SetText(data.SkillDescription);
  _cooldownText->SetText(data.CooldownText);
  _costText->SetText(data.CostText);
  _unlockLevelText->SetText(data.IsUnlocked ? ""
                                            : Format("{0} {1}", Translate(data.AvailabilityLoc),
                                                     data.UnlockLevel ? Format("{0}", *data.UnlockLevel) : ""));
  SetVisible(_unlockLevelText, !data.IsUnlocked);
  // Cost and cooldown are for open active skills and the mark for open passive ones, so the two
  // never show together, and a locked skill shows neither.
  SetVisible(_activeSkillActivationStats, !data.IsPassiveSkill && data.IsUnlocked);
  SetVisible(_passiveMark, data.IsPassiveSkill && data.IsUnlocked);
  _content->SetAlpha(data.IsUnlocked ? 1 : kLockedAlpha);
  auto* const look = VisualConfigProvider::SkillResourcesConfig().TryGetSkillSettings(data.Id);
  // A skill without a look takes the same path with an empty sprite.
  ShowWhenLoaded(_icon, look ? look->LoadMetaIcon() : FromResult(Ref<Sprite>())).Forget();
}

void SkillGroupUIElement::OnWake() {
  _onProfile = FollowProfile(this, [this] { Show(); });
}

void SkillGroupUIElement::Init(std::string generalId, int /*levelIncreaseDelta*/) {
  _generalId = std::move(generalId);
  Show();
}

void SkillGroupUIElement::Show() {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  const auto& general = config->generalCards.Get(_generalId);
  // An id that the configuration doesn't know leaves the elements as they are.
  if (!general) return;
  const auto& owned = profile->inventory.OrEmpty().generals.Get(_generalId);
  // Active skills come first, then passive ones. With two active, one passive and four elements,
  // the third shows the passive skill and the fourth is hidden; skills beyond the last element
  // aren't shown.
  std::vector<std::string> ids(general->skillIds.begin(), general->skillIds.end());
  ids.insert(ids.end(), general->passiveSkillsIds.begin(), general->passiveSkillsIds.end());
  for (std::size_t i = 0; i < _skillElements.size(); ++i) {
    SetVisible(_skillElements[i], i < ids.size());
    // A general whom the player lacks is described at level 1, without the next level's bonus for
    // active skills.
    if (i < ids.size()) _skillElements[i]->Init(ids[i], owned ? owned->level : 1, static_cast<bool>(owned));
  }
}

}  // namespace game::collection
