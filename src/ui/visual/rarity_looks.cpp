/*
 * Finds the colours and frames of a rarity and builds the terms for its names. Settings come from
 * a list searched by rarity. Names start from one word per rarity, which is joined to a prefix and
 * a suffix. The methods for customisation return the bare term, whereas those for units and skills
 * return the translated text.
 */
#include "ui/visual/rarity_looks.h"

#include "platform/localisation/localisation.h"
#include "ui/visual/visual_config.h"

namespace game {
namespace {

using protomodel::cards::Rarity;

// The rarity's word in terms. It is empty for rarities that have none.
std::string WordOf(Rarity rarity) {
  // Each word brings its own underscore, so a suffix can follow directly. NoRarity and Generals
  // fall to the default.
  switch (rarity) {
    case Rarity::Common: return "COMMON_";
    case Rarity::Uncommon: return "UNCOMMON_";
    case Rarity::Rare: return "RARE_";
    case Rarity::Epic: return "EPIC_";
    case Rarity::Legendary: return "LEGENDARY_";
    default: return "";
  }
}

// Epic with "SKILL" gives the term "UnitInfoRarity/EPIC_SKILL". Without a word the suffix alone is
// the term, and the prefix is dropped too.
std::string TranslateRarity(Rarity rarity, const std::string& suffix) {
  const auto word = WordOf(rarity);
  return Translate(word.empty() ? suffix : "UnitInfoRarity/" + word + suffix);
}

}  // namespace

void GlowSettings::Visit(Fields& fields) {
  fields("color", color);
  fields("nameColor", nameColor);
  fields("scale", scale);
  fields("borderColor", borderColor);
  fields("jokerEffectColor", jokerEffectColor);
  fields("skinEffectColor", skinEffectColor);
  fields("skillFrontColor", skillFrontColor);
  fields("skillBackColor", skillBackColor);
}

void RaritySettings::Visit(Fields& fields) {
  fields("rarity", rarity);
  fields("background", background);
  fields("fill", fill);
  fields("glowSettings", glowSettings);
  fields("battlePassItemBack", battlePassItemBack);
  fields("localizationKey", localizationKey);
}

void RarityResourcesConfig::Visit(Fields& fields) { fields("_resources", _resources); }

const RaritySettings& RarityResourcesConfig::GetRaritySettings(Rarity rarity) {
  return RequireLook(FindLook(_resources, &RaritySettings::rarity, rarity), "rarity", rarity);
}

// A rarity without a word borrows the common one, so NoRarity gives
// "Customization/COMMON_CUSTOMIZATION".
std::string RarityResolver::GetRarityLocKeyByCustomization(Rarity rarity) {
  const auto word = WordOf(rarity);
  return "Customization/" + (word.empty() ? WordOf(Rarity::Common) : word) + "CUSTOMIZATION";
}

std::string RarityResolver::GetRarityLabelLocKeyByCustomization(Rarity rarity) {
  switch (rarity) {
    case Rarity::NoRarity: return "";
    case Rarity::Common: return "Customization/NO_CUSTOMIZATION_TITLE";
    case Rarity::Uncommon: return "Customization/CUSTOMIZATION_COLOR_TITLE";
    case Rarity::Rare: return "Customization/CUSTOMIZATION_SKIN_TITLE";
    // These two share one label, so the label alone does not tell them apart.
    case Rarity::Epic:
    case Rarity::Legendary: return "Customization/CUSTOMIZATION_SHAPE_TITLE";
    default: throw ArgumentOutOfRangeException("rarity");
  }
}

// The suffix comes from the card type's look, so for a rarity without a word that suffix has to be
// a complete term.
std::string RarityResolver::GetRarityTranslationByUnitType(Rarity rarity, protomodel::cards::CardType cardType) {
  return TranslateRarity(rarity,
                         VisualConfigProvider::CardTypeResourcesConfig().GetCardTypeInfo(cardType).raritySuffix);
}

std::string RarityResolver::GetRarityTranslationForSkill(Rarity rarity) {
  // Compares by the enum's order, so a rarity numbered above Generals is refused until this bound
  // is moved. NoRarity and Generals pass and are translated from "SKILL" alone.
  if (rarity < Rarity::NoRarity || rarity > Rarity::Generals) throw ArgumentOutOfRangeException("rarity");
  return TranslateRarity(rarity, "SKILL");
}

}  // namespace game
