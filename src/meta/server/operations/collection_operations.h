// Decks, cards and generals, their skills and skins.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

class CollectionOperations {
 public:
  static Task<bool> SetDeck(protomodel::cards::Deck deck, int deckIndex);
  static Task<bool> SetNation(protomodel::cards::Nation nation);
  static Task<bool> SetDeckIndex(int deckIndex);
  static Task<bool> ChangeDeckSet(protomodel::cards::DeckSet deckSet);

  static Task<bool> BatchLevelUpCard(std::string cardId, std::vector<protomodel::cards::UpgradeAction> upgradeActions);
  static Task<bool> BatchLevelUpGeneral(std::string generalId, int count);
  static Task<rpc::LevelUpMasteryResponse::Result> LevelUpMastery(std::string cardId, int count);

  // Skills of units. Without a skill's id the backend draws one.
  struct SkillSet {
    rpc::SetSkillResponse::Result result;
    std::shared_ptr<protomodel::skill::Skill> temporarySkill;
  };
  static Task<bool> BatchSkillUpgrade(std::string cardId, int slotIdx,
                                      std::vector<rpc::BatchSkillUpgradeRequest::UpgradeAction> upgradeActions);
  static Task<SkillSet> SetSkill(std::string cardId, std::string skillId, int slotIdx);
  static Task<bool> ApplyTemporarySkill();

  static Task<bool> ApplyUnitSkin(std::string skinId, std::string cardId);
  static Task<rpc::BuyUnitSkinResponse::Result> BuyUnitSkin(std::string skinId);
};

}  // namespace game
