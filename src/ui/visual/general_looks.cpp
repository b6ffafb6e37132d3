/*
 * Finds the looks, voice lines and names of generals, nations and bots. A general's texts and
 * pictures go through GetOfficerAssets, which reads the player's setting anew on each call, so a
 * changed style shows at the next request. Voice lines are loaded as a list, which OnLoaded turns
 * into a map by hash. Playing a line and looking up its event both use that map, so neither finds
 * anything before OnLoaded has run.
 */
#include "ui/visual/general_looks.h"

#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/lockstep/asset.h"
#include "protomodel/player/profile.h"

namespace game {

void GeneralVoiceSettings::GeneralVoiceData::Visit(Fields& fields) {
  fields("id", id);
  fields("_eventRef", eventRef);
}

// Blank ids are skipped and the others trimmed before hashing, so a line stored as " attack " is
// found as "attack". The first entry for a hash wins: try_emplace ignores later duplicates, and a
// second call doesn't replace lines already in the map.
void GeneralVoiceSettings::OnLoaded() {
  for (const auto& [id, eventRef] : _voiceData)
    if (!IsBlank(id)) _voiceMap.try_emplace(IdHash(Trimmed(id)), eventRef);
}

void GeneralVoiceSettings::PlaySound(int idHashcode) const {
  if (const auto line = _voiceMap.find(idHashcode); line != _voiceMap.end()) Sound::PlayOneShot(line->second);
}

std::string GeneralVoiceSettings::GetEvent(const std::string& id) const {
  const auto line = _voiceMap.find(IdHash(id));
  return line == _voiceMap.end() ? "" : line->second;
}

void OfficerAssets::Visit(Fields& fields) {
  fields("officerStyle", officerStyle);
  fields("iconRef", iconRef);
  fields("iconWithBackgroundRef", iconWithBackgroundRef);
  fields("portraitRef", portraitRef);
  fields("voiceSettings", voiceSettings);
  fields("nameLoc", nameLoc);
  fields("descLoc", descLoc);
  fields("infoDescLoc", infoDescLoc);
}

// Without a profile the answer is false, which makes GetOfficerAssets choose the Officer look.
bool GeneralSettings::IsGeneralStyle() {
  const auto profile = MetaServer::Profile();
  return profile && profile->clientInfo.OrEmpty().settings.OrEmpty().oldGeneralsEnabled;
}

// The result refers to an entry of _assets. Since the style is read on each call, code that needs
// several matching values should hold on to one result instead of asking repeatedly.
OfficerAssets& GeneralSettings::GetOfficerAssets() {
  const auto style = IsGeneralStyle() ? OfficerStyle::General : OfficerStyle::Officer;
  return RequireLook(FindLook(_assets, &OfficerAssets::officerStyle, style), "general in the style", style);
}

void GeneralResourceConfig::RarityLabel::Visit(Fields& fields) {
  fields("rarity", rarity);
  fields("label", label);
}

void GeneralResourceConfig::Visit(Fields& fields) {
  fields("_generalLoc", _generalLoc);
  fields("_officerLoc", _officerLoc);
  fields("_resources", _resources);
  fields("_rarityLabels", _rarityLabels);
}

GeneralSettings* GeneralResourceConfig::GetGeneralSettings(const std::string& id) {
  auto* const look = TryGetGeneralSettings(id);
  if (!look) LoggerOf<GeneralResourceConfig>().Error("No GeneralSettings for id {0}", id);
  return look;
}

const std::string& GeneralResourceConfig::GetRarityLabelLocalization(protomodel::cards::Rarity rarity) {
  return RequireLook(FindLook(_rarityLabels, &RarityLabel::rarity, rarity), "general's rarity", rarity).label;
}

void NationResource::Visit(Fields& fields) {
  fields("nation", nation);
  fields("ratingIcon", ratingIcon);
  fields("rewardIcon", rewardIcon);
  fields("_factionEmblemRef", _factionEmblemRef);
  fields("nameLocKey", nameLocKey);
  fields("ratingNameLocKey", ratingNameLocKey);
  fields("ratingDescLocKey", ratingDescLocKey);
  fields("lockedDescLocKey", lockedDescLocKey);
  fields("_experienceIcon", ExperienceIcon);
  fields("color", color);
  fields("_posterRef", _posterRef);
  fields("levelUpJingle", levelUpJingle);
  fields("_collectionTabIcon", CollectionTabIcon);
  fields("_unitInfoWindowIcon", UnitInfoWindowIcon);
  fields("_socialHubIcon", SocialHubIcon);
  fields("_nationInfoForegroundRef", NationInfoForegroundRef);
}

// All missing nations share the one _empty record, and the reference is mutable, so a caller must
// not write to it: the change would show up in every later miss.
NationResource& NationResourcesConfig::GetResource(protomodel::cards::Nation nation) {
  if (auto* const look = TryGetResource(nation)) return *look;
  LoggerOf<NationResourcesConfig>().Error("No resource found for nation {0}. Add config to NationResourcesConfig",
                                          nation);
  return _empty;
}

void BotConfigContainer::Visit(Fields& fields) {
  fields("entityPrototype", entityPrototype);
  fields("iconId", iconId);
  fields("frameId", frameId);
  fields("botName", botName);
}

std::string BotConfigContainer::GetLocalizedBotName() const { return Translate(botName); }

// Searches from the back, so of two entries with the same prototype the later one wins. Paths are
// converted to ids during the search, on each call. The pointer leads into _resources and lasts
// only while that list is unchanged.
const BotConfigContainer* BotVisualConfig::TryGetBotContainer(std::uint64_t prototypeId) const {
  for (const auto& bot : std::views::reverse(_resources))
    if (lockstep::AssetIdOf(bot.entityPrototype) == prototypeId) return &bot;
  return nullptr;
}

}  // namespace game
