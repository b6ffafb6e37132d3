/*
 * Looks up the pictures and texts by which units, card types, tiers, tags and mastery levels are
 * shown. Visit methods pair stored field names with members, and the lookups search the tables
 * bound that way. A miss is treated differently by table: squads are logged and come back as null,
 * card types, tiers and tags raise an exception, and sprite lists either clamp the index or refuse
 * it. Finding a squad by hash relies on OnLoaded having indexed the table first.
 */
#include "ui/visual/card_looks.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

const LoggerOf<SquadResourcesConfig> s_squadLog;

// Passes the look through unchanged, so a lookup can be logged and returned in one expression. The
// key is a template parameter because squads are sought both by string id and by hash.
template <class Key>
SquadResource* LogMiss(SquadResource* look, const Key& key) {
  if (!look)
    s_squadLog.Error("[{0}:{1}] failed to visual config for squad {2}", "SquadResourcesConfig", "GetResource", key);
  return look;
}

}  // namespace

void ClueResource::Visit(Fields& fields) {
  fields("_videoClipRef", VideoClipRef);
  fields("_titleTerm", TitleTerm);
  fields("_descriptionTerm", DescriptionTerm);
  fields("_oneTimeRewardId", OneTimeRewardId);
}

void MetaVoiceSettings::Visit(Fields& fields) {
  fields("_runInOffer", RunInOffer);
  fields("_runInInfo", RunInInfo);
  fields("_runInNewWindow", RunInNewWindow);
  fields("_voiceEventRef", VoiceEventRef);
}

void SquadResource::Visit(Fields& fields) {
  fields("_squadPortraitRef", _squadPortraitRef);
  fields("_smallCirclePortraitRef", _smallCirclePortraitRef);
  fields("_metaShowTemplateRef", _metaShowTemplateRef);
  fields("_minimapIconRef", _minimapIconRef);
  fields("_unitInfoVisibleMasteryParameters", UnitInfoVisibleMasteryParameters);
  fields("nameLocKey", nameLocKey);
  fields("shieldNameLocKey", shieldNameLocKey);
  fields("descLocKey", descLocKey);
  fields("descMetaLocKey", descMetaLocKey);
  fields("reloadBarVisible", reloadBarVisible);
  fields("_backgroundMusicIndex", BackgroundMusicIndex);
  fields("_clueResources", ClueResources);
  fields("_metaVoiceSettings", MetaVoiceSettings);
}

// One unset reference out of the four is enough to fail. Texts, clues and voice settings aren't
// considered.
bool SquadResource::IsValid() const {
  return _squadPortraitRef.IsValid() && _smallCirclePortraitRef.IsValid() && _metaShowTemplateRef.IsValid() &&
         _minimapIconRef.IsValid();
}

void SquadResourcesConfig::Visit(Fields& fields) {
  fields("_resources", _resources);
  fields("_rankRefs", _rankRefs);
}

SquadResource* SquadResourcesConfig::GetResource(const std::string& unitMetaId) {
  return LogMiss(TryGetResource(unitMetaId), unitMetaId);
}

// Searches the index that OnLoaded builds, not _resources, so a table changed later needs OnLoaded
// again. On a miss the log shows the hash, since the id isn't known here.
SquadResource* SquadResourcesConfig::GetResource(int unitMetaIdHashcode) {
  return LogMiss(_byHash.Find(unitMetaIdHashcode), unitMetaIdHashcode);
}

Task<Ref<Sprite>> SquadResourcesConfig::LoadRankSprite(int rank) {
  // This test must come before the clamp: for an empty list the upper bound would be -1, below the
  // lower bound 0, which std::clamp doesn't allow.
  if (_rankRefs.empty()) {
    s_squadLog.Error("Rank references is null or empty");
    return FromResult(Ref<Sprite>());
  }
  // With five insignia, rank -2 gives index 0, rank 3 gives 3 and rank 9 gives 4. The type is
  // spelled out because the int and the signed size differ in type.
  return _rankRefs[std::clamp<std::ptrdiff_t>(rank, 0, std::ssize(_rankRefs) - 1)].LoadAsync();
}

void CardTypeInfo::Visit(Fields& fields) {
  fields("cardType", cardType);
  fields("icon", icon);
  fields("raritySuffix", raritySuffix);
  fields("tooltipTitle", tooltipTitle);
  fields("tooltipDesc", tooltipDesc);
}

const CardTypeInfo& CardTypeResourcesConfig::GetCardTypeInfo(protomodel::cards::CardType type) {
  return RequireLook(FindLook(_cardTypes, &CardTypeInfo::cardType, type), "card type", type);
}

void CardSubLevelResourcesConfig::Visit(Fields& fields) {
  fields("level", _level);
  fields("max", _max);
  fields("locked", _locked);
}

// The inventory only decides whether the card is owned. The level and sub-level are taken from the
// card passed in, not from the player's copy.
Ref<Sprite> CardSubLevelResourcesConfig::GetSprite(const protomodel::cards::Card& card) const {
  const auto profile = MetaServer::Profile();
  return profile->inventory.OrEmpty().cards.Find(card.id) ? GetSprite(card.level, card.subLevel, card.id) : _locked;
}

Ref<Sprite> CardSubLevelResourcesConfig::GetSprite(int cardLevel, int subLevel, const std::string& cardId) const {
  const auto config = MetaServer::Config();
  const auto rarity = static_cast<int>(config->cards.At(cardId)->rarity);
  // The level is tested before the sub-level, so a card at its rarity's maximum gets _max whatever
  // its sub-level. With a maximum of 10 and five badges, level 10 with sub-level 7 gives _max,
  // while level 9 with sub-level 7 throws.
  if (cardLevel >= config->cardsSettings.OrEmpty().byRarity.At(rarity)->maxLevel) return _max;
  if (subLevel < 0 || subLevel >= std::ssize(_level)) throw ArgumentOutOfRangeException("subLevel");
  return _level[subLevel];
}

void TierSettings::Visit(Fields& fields) {
  fields("tier", tier);
  fields("numberSprite", numberSprite);
  fields("nameLoc", nameLoc);
  fields("descLoc", descLoc);
}

const TierSettings& TierResourcesConfig::GetTierSettings(int tier) {
  return RequireLook(TryGetTierSettings(tier), "tier", tier);
}

void TagSettings::Visit(Fields& fields) {
  fields("tag", tag);
  fields("nameLocKey", nameLocKey);
  fields("descLocKey", descLocKey);
  fields("textColor", textColor);
  fields("sprite", sprite);
  fields("priority", priority);
}

const TagSettings& TagResourcesConfig::GetResource(simulation::EntityTag tag) {
  return RequireLook(FindLook(_resources, &TagSettings::tag, tag), "tag", tag);
}

void UnitParameterData::Visit(Fields& fields) {
  fields("type", type);
  fields("icon", icon);
  fields("nameLocKey", nameLocKey);
  fields("descLocKey", descLocKey);
  fields("actionLocKey", actionLocKey);
  fields("stringFormat", stringFormat);
}

void MasteryVisualConfig::Visit(Fields& fields) {
  fields("RarityIncreaseCheckpoint", RarityIncreaseCheckpoint);
  fields("nameLocKey", nameLocKey);
  fields("descLocKey", descLocKey);
  fields("EmptyStarSprite", _emptyStarSprite);
  fields("LevelsSprites", _levelsSprites);
  fields("_model", _model);
}

// Unlike a rank, a level isn't clamped: with four sprites, 0 to 3 load and -1 or 4 throws. The
// exception leaves this call directly, before there is a task to await.
Task<Ref<Sprite>> MasteryVisualConfig::LoadMasteryLevelSprite(int level) {
  if (level < 0 || level >= std::ssize(_levelsSprites)) throw ArgumentOutOfRangeException("level");
  return _levelsSprites[level].LoadAsync();
}

}  // namespace game
