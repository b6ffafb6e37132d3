/*
 * Finds the look of a unit's skin and loads its pictures, and finds the models that go with it. A
 * skin's own sprite comes first; without one, the portraits come from the card's entry in the
 * squad looks that VisualConfigProvider holds, so that configuration must be loaded by then. The
 * callback variants run their loads through Deliver and return without waiting. The Visit methods
 * name the serialized fields that fill the tables searched here.
 */
#include "ui/visual/skin_looks.h"

#include <algorithm>
#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/text.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using SpriteCallback = CustomizationItemConfigContainer::SpriteCallback;

const LoggerOf<CustomizationCardVisualConfig> s_log;

// The member pointer picks the portrait, so both kinds share one lookup and one error message. An
// unknown card gives a finished task with a null sprite, not an exception.
Task<Ref<Sprite>> LoadSquadPicture(const std::string& cardId, SideColour colour,
                                   Task<Ref<Sprite>> (SquadResource::*load)(SideColour)) {
  if (auto* const squad = VisualConfigProvider::SquadResourcesConfig().GetResource(cardId))
    return (squad->*load)(colour);
  s_log.Error("Resource of type {0} matching id '{1}' is not present in SquadResourcesConfig", "Sprite", cardId);
  return FromResult(Ref<Sprite>());
}

// Both parameters are taken by value: the coroutine keeps them in its frame after the caller has
// returned. An exception from the load leaves at the co_await, before the callback.
Task<> Deliver(Task<Ref<Sprite>> load, SpriteCallback callback) {
  const auto sprite = co_await load;
  if (callback) callback(sprite);
}

}  // namespace

void CustomizationItemConfigContainer::Visit(Fields& fields) {
  fields("customId", customId);
  fields("_customName", _customName);
  fields("customType", customType);
  fields("_customizationIconSmall", _customizationIconSmall);
  fields("_customizationIconBig", _customizationIconBig);
  fields("_iconSpriteRef", _iconSpriteRef);
  fields("_iconSpriteCircleRef", _iconSpriteCircleRef);
}

Task<Ref<Sprite>> CustomizationItemConfigContainer::LoadUnitIconSpriteAsync(const std::string& cardId,
                                                                            SideColour colour) {
  // An empty card id leaves no portrait to fall back to, so even an unset reference goes to
  // LoadInColour then.
  if (_iconSpriteRef.IsValid() || cardId.empty()) return LoadInColour(_iconSpriteRef, colour);
  return LoadSquadPicture(cardId, colour, &SquadResource::LoadSquadPortrait);
}

Task<Ref<Sprite>> CustomizationItemConfigContainer::LoadUnitIconCircleSpriteAsync(const std::string& cardId,
                                                                                  SideColour colour) {
  if (_iconSpriteCircleRef.IsValid()) return LoadInColour(_iconSpriteCircleRef, colour);
  // Unlike the method above, this one logs a missing card id and returns a null sprite.
  if (!IsBlank(cardId)) return LoadSquadPicture(cardId, colour, &SquadResource::LoadSmallCirclePortrait);
  s_log.Error("{0} is null or empty", "cardId");
  return FromResult(Ref<Sprite>());
}

void CustomizationItemConfigContainer::LoadCustomSmallIconAsync(SpriteCallback callback) {
  if (_customizationIconSmall.IsValid()) Deliver(LoadCustomSmallIconAsync(), std::move(callback)).Forget();
}

void CustomizationItemConfigContainer::LoadCustomBigIconAsync(SpriteCallback callback) {
  if (_customizationIconBig.IsValid()) Deliver(LoadCustomBigIconAsync(), std::move(callback)).Forget();
}

// What a reference has loaded outlasts the reference itself.
void CustomizationItemConfigContainer::LoadBattlePassIconAsync(SpriteCallback callback) const {
  // A customId of "Tank_Winter" gives the address "battlepassspecialreward_tank_winter".
  AssetReferenceSpriteAdapter icon(ToLower("BattlePassSpecialReward_" + customId));
  Deliver(icon.LoadAsync(), std::move(callback)).Forget();
}

void CustomizationCardVisualConfig::Visit(Fields& fields) {
  fields("defaultConfig", defaultConfig);
  fields("_resources", _resources);
}

CustomizationItemConfigContainer* CustomizationCardVisualConfig::TryGetCustomizationItemConfigContainer(
    const std::string& cardId, const std::string& id) {
  // The card isn't checked here, so an empty id gives the default look even for an unknown card.
  if (id.empty()) return &defaultConfig;
  auto* const customs = FindLook(_resources, cardId);
  if (!customs) return nullptr;
  const auto found = std::ranges::find(*customs, id, &CustomizationItemConfigContainer::customId);
  // The pointer leads into the card's vector, so adding a look to that card later may leave it
  // dangling.
  return found == customs->end() ? nullptr : &*found;
}

void CustomizationCardVisualConfig::DuplicateElementToAnotherConfigByName(CustomizationCardVisualConfig& to,
                                                                          std::string_view containsKey) const {
  for (const auto& [cardId, customs] : _resources)
    for (const auto& look : customs) {
      // The search is case-sensitive, and an empty key matches every look.
      if (look.customId.find(containsKey) == std::string::npos) continue;
      // Reached only for a matching look, so cards without one may be absent from the target. If a
      // card is missing, the looks copied before the exception stay there.
      auto& others = RequireLook(FindLook(to._resources, cardId), "card", cardId);
      if (std::ranges::count(others, look.customId, &CustomizationItemConfigContainer::customId) > 0) continue;
      others.push_back(look);
      s_log.Debug("Transferred {0}", look.customId);
    }
}

void CustomizationCategoryConfig::Visit(Fields& fields) {
  fields("customType", customType);
  fields("customShortName", customShortName);
  fields("customShortNewName", customShortNewName);
}

void UnitSkinsConfig::UnitSkinConfig::Visit(Fields& fields) {
  // Data is matched by these strings, not by the members' names, so changing one cuts off the data
  // already written.
  fields("_key", Key);
  fields("_battleModel", BattleModel);
  fields("_metaModel", MetaModel);
}

void UnitSkinsConfig::Visit(Fields& fields) {
  fields("_defaultSkins", _defaultSkins);
  fields("_serializedSkins", _serializedSkins);
}

UnitSkinsConfig::UnitSkinConfig* UnitSkinsConfig::TryGetSkin(const std::string& cardKey, const std::string& skinKey) {
  static const LoggerOf<UnitSkinsConfig> log;
  if (!skinKey.empty()) {
    // A custom skin wins over the card's default. An unknown key is logged and the search goes on
    // below.
    if (auto* const skin = FindLook(_serializedSkins, &UnitSkinConfig::Key, skinKey)) return skin;
    log.Information("Skin with key `{0}` not found", skinKey);
  }
  if (!cardKey.empty()) {
    if (auto* const skin = FindLook(_defaultSkins, &UnitSkinConfig::Key, cardKey)) return skin;
    log.Information("Default skin with key `{0}` not found", cardKey);
  }
  log.Warning("Can't find neither default nor custom skin for cardId `{0}`, skinId {1}", cardKey, skinKey);
  return nullptr;
}

}  // namespace game
