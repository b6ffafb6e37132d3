// Decks, cards and generals, their skills and skins.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "meta/server/operations/results.h"
#include "platform/tasks/task.h"

namespace game {

// Each operation is a static method that returns a Task, so its result is there only after the
// caller has awaited it. Strings and vectors are taken by value, which lets a coroutine keep them
// in its own frame while it waits for the backend. Most answer an Outcome<bool>; the others give
// the response's own Result, for callers that must tell one refusal from another.
class CollectionOperations {
 public:
  static Task<Outcome<bool>> SetDeck(protomodel::cards::Deck deck, int deckIndex);
  static Task<Outcome<bool>> SetNation(protomodel::cards::Nation nation);
  static Task<Outcome<bool>> SetDeckIndex(int deckIndex);
  static Task<Outcome<bool>> ChangeDeckSet(protomodel::cards::DeckSet deckSet);

  static Task<Outcome<bool>> BatchLevelUpCard(std::string cardId,
                                              std::vector<protomodel::cards::UpgradeAction> upgradeActions);
  static Task<Outcome<bool>> BatchLevelUpGeneral(std::string generalId, int count);
  static Task<Outcome<rpc::LevelUpMasteryResponse::Result>> LevelUpMastery(std::string cardId, int count);

  // Skills of units. Without a skill's id the backend draws one.
  struct SkillSet {
    Outcome<rpc::SetSkillResponse::Result> result;
    // Held by pointer, so it can be empty; test it before use, whatever the result beside it says.
    std::shared_ptr<protomodel::skill::Skill> temporarySkill;
  };
  static Task<Outcome<bool>> BatchSkillUpgrade(
      std::string cardId, int slotIdx, std::vector<rpc::BatchSkillUpgradeRequest::UpgradeAction> upgradeActions);
  static Task<SkillSet> SetSkill(std::string cardId, std::string skillId, int slotIdx);
  static Task<Outcome<bool>> ApplyTemporarySkill();

  static Task<Outcome<bool>> ApplyUnitSkin(std::string skinId, std::string cardId);
  static Task<Outcome<rpc::BuyUnitSkinResponse::Result>> BuyUnitSkin(std::string skinId);
};

}  // namespace game
