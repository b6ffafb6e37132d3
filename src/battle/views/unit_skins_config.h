// The templates of the skins that are models of their own. Other skins only repaint: see skin_material_applier.h.
#pragma once

#include <string>
#include <vector>

#include "platform/core/fields.h"

namespace game::views {

class UnitSkinsConfig {
 public:
  struct UnitSkinConfig {
    std::string Key;          // of the skin; for a card's default look, the card's id
    std::string BattleModel;  // the addresses of templates
    std::string MetaModel;
    void Visit(Fields& fields);
  };

  static const UnitSkinsConfig& Instance();  // loaded at the first call

  // The skin of that key, or else the card's default look; null when there is neither. TryGetSkin logs what it misses.
  const UnitSkinConfig* Find(const std::string& cardKey, const std::string& skinKey) const;
  const UnitSkinConfig* TryGetSkin(const std::string& cardKey, const std::string& skinKey) const;

  void Visit(Fields& fields);

 private:
  std::vector<UnitSkinConfig> _defaultSkins;
  std::vector<UnitSkinConfig> _serializedSkins;
};

}  // namespace game::views
