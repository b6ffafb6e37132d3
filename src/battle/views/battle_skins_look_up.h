// The skins that each player's cards wear in this battle.
#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "platform/assets/asset_operation.h"
#include "platform/lockstep/links.h"
#include "platform/tasks/task.h"

namespace game::views {

using ViewAssetRef = lockstep::AssetRef<lockstep::EntityViewAsset>;

// Players are numbered as the battle's profiles are. Whatever is unknown wears the empty key.
class BattleSkinsLookUp {
 public:
  void CleanLookUp(int playersAmount);
  void AddAssetCard(ViewAssetRef asset, const std::string& cardId);  // an asset keeps its first card
  // Loads the skins' templates, too, and keeps them until UnloadSkins.
  Task<> BuildLookUp(int playerIndex, std::vector<std::string> cards, std::vector<std::string> skins);
  void UnloadSkins() { _loadedSkins.clear(); }

  const std::string& GetCardSkin(int playerIndex, const std::string& cardId) const;
  const std::string& GetCardSkinId(int playerIndex, ViewAssetRef asset) const;

 private:
  std::map<std::uint64_t, std::string> _lookUpAssetCard;
  std::vector<std::map<std::string, std::string>> _playersSkinsIds;
  std::vector<AssetOperation> _loadedSkins;
};

}  // namespace game::views
