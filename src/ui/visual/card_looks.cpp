#include "ui/visual/card_looks.h"

#include "framework/logging/log_manager.h"
#include "meta/items/item.h"
#include "meta/server/meta_server.h"
#include "protomodel/player/profile.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::Rarity;
using JokerLook = JokersVisualConfig::JokerRaritySettings;

JokerLook* FindJoker(std::vector<JokerLook>& looks, const Item& joker, Rarity rarity) {
  static const LoggerOf<JokersVisualConfig> log;
  if (rarity == Rarity::NoRarity) {
    log.Error("Failed to find visual config for joker: {0}", joker.ToString());
    return nullptr;
  }
  auto* const look = FindLook(looks, &JokerLook::rarity, rarity);
  if (!look)
    log.Error("Failed to find visual config for joker: {0}. Parsed rarity: {1}", joker.ToString(), ToString(rarity));
  return look;
}

}  // namespace

SquadResource* SquadResourcesConfig::GetResource(const std::string& unitMetaId) {
  auto* const look = FindLook(_resources, unitMetaId);
  if (!look)
    LoggerOf<SquadResourcesConfig>().Error("[SquadResourcesConfig:GetResource] failed to visual config for squad {0}",
                                           unitMetaId);
  return look;
}

void CustomizationItemConfigContainer::Visit(Fields& fields) {
  fields("customId", customId);
  fields("_iconSpriteRef", _iconSpriteRef);
}

Task<Ref<Sprite>> CustomizationItemConfigContainer::LoadUnitIconSpriteAsync(const std::string& cardId) {
  if (_iconSpriteRef.IsValid() || cardId.empty()) return _iconSpriteRef.LoadAsync();
  if (auto* const squad = VisualConfigProvider::SquadResourcesConfig().GetResource(cardId))
    return squad->LoadSquadPortrait();
  LoggerOf<CustomizationCardVisualConfig>().Error(
      "Resource of type Sprite matching id '{0}' is not present in SquadResourcesConfig", cardId);
  return FromResult(Ref<Sprite>());
}

void CustomizationCardVisualConfig::Visit(Fields& fields) {
  fields("defaultConfig", _defaultConfig);
  fields("_resources", _resources);
}

CustomizationItemConfigContainer* CustomizationCardVisualConfig::TryGetCustomizationItemConfigContainer(
    const std::string& cardId, const std::string& id) {
  if (id.empty()) return &_defaultConfig;
  auto* const customs = FindLook(_resources, cardId);
  if (!customs) return nullptr;
  const auto found = std::ranges::find(*customs, id, &CustomizationItemConfigContainer::customId);
  return found == customs->end() ? nullptr : &*found;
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
  if (const auto* const look = FindLook(_resources, &TagSettings::tag, tag)) return *look;
  throw KeyNotFoundException(Format("The tag {0} has no look.", game::ToString(tag)));
}

void OfficerAssets::Visit(Fields& fields) {
  fields("officerStyle", officerStyle);
  fields("iconWithBackgroundRef", iconWithBackgroundRef);
}

bool GeneralSettings::IsGeneralStyle() {
  const auto profile = MetaServer::Profile();
  return profile && profile->clientInfo.OrEmpty().settings.OrEmpty().oldGeneralsEnabled;
}

OfficerAssets& GeneralSettings::GetOfficerAssets() {
  const auto style = IsGeneralStyle() ? OfficerStyle::General : OfficerStyle::Officer;
  if (auto* const assets = FindLook(_assets, &OfficerAssets::officerStyle, style)) return *assets;
  throw KeyNotFoundException(Format("The general has no look in the style {0}.", ToString(style)));
}

GeneralSettings* GeneralResourceConfig::GetGeneralSettings(const std::string& id) {
  auto* const look = FindLook(_resources, id);
  if (!look) LoggerOf<GeneralResourceConfig>().Error("No GeneralSettings for id {0}", id);
  return look;
}

void JokersVisualConfig::JokerRaritySettings::Visit(Fields& fields) {
  fields("rarity", rarity);
  fields("icon", icon);
}

void JokersVisualConfig::Visit(Fields& fields) {
  fields("_unitJokerCollection", _unitJokerCollection);
  fields("_masteryJokerCollection", _masteryJokerCollection);
}

JokerLook* JokersVisualConfig::GetVisualConfig(const Item& item) {
  if (const auto* const joker = item.As<JokerItem>()) return FindJoker(_unitJokerCollection, item, joker->Rarity);
  if (const auto* const joker = item.As<MasteryJokerItem>())
    return FindJoker(_masteryJokerCollection, item, joker->Rarity);
  throw ArgumentOutOfRangeException("item");
}

}  // namespace game
