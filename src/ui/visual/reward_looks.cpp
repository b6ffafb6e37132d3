/*
 * Finds the pictures and texts of rewards, lootboxes, funds, leagues, quests and polls in tables
 * that their Visit methods fill. The tables differ in how they treat an unknown key. Lootbox
 * levels and quest icons must be complete and raise an exception, rewards, leagues and polls log
 * an error and give null, and funds fall back to the global look. Pointers and references that are
 * returned lead into the tables, so they hold only while those stay unchanged.
 */
#include "ui/visual/reward_looks.h"

#include "framework/logging/log_manager.h"
#include "platform/core/text.h"
#include "platform/logging/console.h"

namespace game {

void RewardResource::Visit(Fields& fields) {
  fields("_itemSpriteRef", _itemSpriteRef);
  fields("term", term);
  fields("tooltipNameLoc", tooltipNameLoc);
  fields("tooltipDescLoc", tooltipDescLoc);
  fields("rarity", rarity);
}

RewardResource* RewardResourcesConfig::GetResource(const std::string& id) {
  auto* const look = TryGetResource(id);
  if (!look) LoggerOf<RewardResourcesConfig>().Error("No RewardResourcesConfig for id {0}", id);
  return look;
}

// An entry in _alike wins over a look of the id's own. It is followed one step only: if a names b
// and b names c, then a gets the look stored under b. This method logs nothing, which lets
// HaveResource ask about ids that may be missing.
RewardResource* RewardResourcesConfig::TryGetResource(const std::string& id) {
  const auto* const other = FindLook(_alike, id);
  return FindLook(_resources, other ? *other : id);
}

void RewardResourcesConfig::Visit(Fields& fields) {
  fields("_resources", _resources);
  fields("_alike", _alike);
}

void LootBoxRewardSettings::Visit(Fields& fields) {
  fields("level", level);
  fields("lootboxIcon", lootboxIcon);
  fields("tooltipNameLoc", tooltipNameLoc);
  fields("tooltipDescLoc", tooltipDescLoc);
}

// The level has to match exactly; a missing level 4 does not borrow the look of level 3.
const LootBoxRewardSettings& LootBoxRewardVisualConfig::GetLootBoxRewardSettings(int level) {
  return RequireLook(FindLook(_resources, &LootBoxRewardSettings::level, level), "lootbox of level", level);
}

void GrowthFundVisualConfig::FundWrapper::Visit(Fields& fields) {
  fields("id", id);
  fields("locale", locale);
  fields("sprite", sprite);
}

void GrowthFundVisualConfig::Visit(Fields& fields) {
  fields("_itemNameLocalization", _itemNameLocalization);
  fields("_itemSprite", _itemSprite);
  fields("_funds", _funds);
}

// FindLook compares keys exactly, so this search is written out to ignore case. It also starts
// from the end, which makes the later of two ids such as "Gold" and "gold" count.
GrowthFundVisualConfig::FundWrapper* GrowthFundVisualConfig::FindFund(const std::string& fundId) {
  for (auto& fund : std::views::reverse(_funds))
    if (EqualIgnoringCase(fund.id, fundId)) return &fund;
  return nullptr;
}

// The global picture stands in only when the fund has no record. A fund with a record loads its
// own reference, whatever that holds.
Task<Ref<Sprite>> GrowthFundVisualConfig::LoadFundItemSprite(const std::string& fundId) {
  auto* const fund = FindFund(fundId);
  return fund ? fund->sprite.LoadAsync() : LoadGlobalItemSprite();
}

// A known fund with an empty locale gives the empty text, not the global name.
const std::string& GrowthFundVisualConfig::GetFundLocale(const std::string& fundId) {
  const auto* const fund = FindFund(fundId);
  return fund ? fund->locale : _itemNameLocalization;
}

void BattlePassVisualConfig::Visit(Fields& fields) {
  fields("_battlePassRewardSprite", BattlePassRewardSprite);
  fields("_levelRewardSprite", LevelRewardSprite);
  fields("_pointRewardSprite", _pointRewardSprite);
  fields("_battlePassRewardLocalization", BattlePassRewardLocalization);
  fields("_levelRewardLocalization", LevelRewardLocalization);
  fields("_passPointsRewardsLocalizationName", PassPointsRewardsLocalizationName);
  fields("_passPointsRewardsLocalizationDesc", PassPointsRewardsLocalizationDesc);
}

// A record alone is not enough, since its flag is false unless the data sets it.
bool TooltipConfig::Contains(const std::string& id) {
  const auto* const config = FindLook(_resources, id);
  return config && config->PreviewItems;
}

void LeagueResource::LootboxShardsEntry::Visit(Fields& fields) {
  fields("_rarity", Rarity);
  fields("_min", Min);
  fields("_max", Max);
}

void LeagueResource::Visit(Fields& fields) {
  fields("_id", Id);
  fields("_nameLoc", NameLoc);
  fields("_iconRef", _iconRef);
  fields("_unlockedNations", UnlockedNations);
  fields("_lootboxShards", LootboxShards);
}

// Unlike TryGetResource for rewards, this logs a miss, so it suits ids that are expected to exist.
LeagueResource* LeagueResourcesConfig::TryGet(const std::string& leagueId) {
  auto* const look = FindLook(_resources, &LeagueResource::Id, leagueId);
  if (!look) Console::Error("Unable to find '{0}' by Id \"{1}\"", "VisualConfig.LeagueResource", leagueId);
  return look;
}

void DailyQuestIcon::Visit(Fields& fields) {
  fields("id", id);
  fields("icon", icon);
}

const DailyQuestIcon& DailyQuestResourcesConfig::GetIconResource(const std::string& id) {
  return RequireLook(FindLook(_icons, &DailyQuestIcon::id, id), "quest icon", id);
}

Task<Ref<Sprite>> PollResourcesConfig::LoadPollSprite(const std::string& pollSpriteId) {
  if (auto* const sprite = FindLook(_resources, pollSpriteId)) return sprite->LoadAsync();
  Console::Error("Poll sprite is not defined in PollResourcesConfig");
  // A finished task that holds null lets callers await the result in the same way as a real load.
  return FromResult(Ref<Sprite>());
}

}  // namespace game
