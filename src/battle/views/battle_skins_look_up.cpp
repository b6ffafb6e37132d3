/*
 * Keeps two tables, from view asset to card and, per player, from card to skin, and joins them to
 * tell which skin an asset wears. CleanLookUp has to come first, as it makes room for the players
 * that BuildLookUp fills in.
 */
#include "battle/views/battle_skins_look_up.h"

#include "platform/assets/assets.h"
#include "platform/tasks/combine.h"
#include "ui/visual/visual_config.h"

namespace game::views {
namespace {

// Lives as long as the program, so a reference to it can be returned for whatever isn't found.
const std::string s_noSkin;

}  // namespace

void BattleSkinsLookUp::CleanLookUp(int playersAmount) {
  _lookUpAssetCard.clear();
  _playersSkinsIds.assign(static_cast<std::size_t>(playersAmount), {});
}

void BattleSkinsLookUp::AddAssetCard(ViewAssetRef asset, const std::string& cardId) {
  _lookUpAssetCard.try_emplace(asset.id, cardId);
}

Task<> BattleSkinsLookUp::BuildLookUp(int playerIndex, std::vector<std::string> cards, std::vector<std::string> skins) {
  // Cards without a skin entry get the empty key, and surplus skins are dropped.
  skins.resize(cards.size());
  for (std::size_t i = 0; i < cards.size(); ++i) {
    // An index beyond the amount given to CleanLookUp throws here. The first skin of a repeated
    // card stays.
    _playersSkinsIds.at(static_cast<std::size_t>(playerIndex)).try_emplace(cards[i], skins[i]);
    if (skins[i].empty()) continue;
    const auto* const skin = VisualConfigProvider::UnitSkinsConfig().TryGetSkin(cards[i], skins[i]);
    if (skin && skin->BattleModel) _loadedSkins.push_back(Assets::Load<GameObject>(skin->BattleModel.Address()));
  }
  // Not a coroutine: the tables are complete on return, and only the loads, earlier players'
  // included, are left to await.
  return WhenAll(StartAll(_loadedSkins, [](const AssetOperation& load) { return load.End(); }));
}

const std::string& BattleSkinsLookUp::GetCardSkin(int playerIndex, const std::string& cardId) const {
  if (playerIndex < 0 || playerIndex >= std::ssize(_playersSkinsIds)) return s_noSkin;
  const auto& skins = _playersSkinsIds[static_cast<std::size_t>(playerIndex)];
  const auto found = skins.find(cardId);
  return found == skins.end() ? s_noSkin : found->second;
}

const std::string& BattleSkinsLookUp::GetCardSkinId(int playerIndex, ViewAssetRef asset) const {
  const auto card = _lookUpAssetCard.find(asset.id);
  return card == _lookUpAssetCard.end() ? s_noSkin : GetCardSkin(playerIndex, card->second);
}

}  // namespace game::views
