// The colours, frames and names of rarities.
#pragma once

#include <string>
#include <vector>

#include "platform/graphics/sprite.h"
#include "protomodel/cards/common.proto.h"

namespace game {

struct GlowSettings {
  Color color;      // the rarity's main colour, for what lies behind pictures
  Color nameColor;  // the same, as light as a text has to be
  Vector3 scale{1, 1, 1};
  Color borderColor;
  Color jokerEffectColor;
  Color skinEffectColor;
  Color skillFrontColor;
  Color skillBackColor;
  void Visit(Fields& fields);
};

struct RaritySettings {
  protomodel::cards::Rarity rarity{};
  Ref<Sprite> background;
  Ref<Sprite> fill;
  GlowSettings glowSettings;
  Ref<Sprite> battlePassItemBack;
  std::string localizationKey;
  void Visit(Fields& fields);
};

class RarityResourcesConfig {
 public:
  const RaritySettings& GetRaritySettings(protomodel::cards::Rarity rarity);  // Raises a KeyNotFoundException.
  void Visit(Fields& fields);

 private:
  std::vector<RaritySettings> _resources;
};

class RarityResolver {
 public:
  using Rarity = protomodel::cards::Rarity;

  static std::string GetRarityLocKeyByCustomization(Rarity rarity);
  // The kind of customisation that the rarity stands for. The rarity of generals has none and is refused.
  static std::string GetRarityLabelLocKeyByCustomization(Rarity rarity);

  static std::string GetRarityTranslationByUnitType(Rarity rarity, protomodel::cards::CardType cardType);
  static std::string GetRarityTranslationForSkill(Rarity rarity);
};

}  // namespace game
