/*
 * Carries changes of decks, cards, skills and skins to the backend, one coroutine for each kind of
 * change. An operation sends its call through Ask, waits, then announces the profile and returns
 * the outcome. The profile and skill events come after a refusal too, so a handler must not take
 * them as proof of success; the purchase event does depend on it. Arguments are taken by value
 * because a coroutine can outlast the caller's own objects.
 */
#include "meta/server/operations/collection_operations.h"

#include "meta/server/operations/operation.h"
#include "net/calls/collection_calls.h"
#include "protomodel/cards/deck.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "protomodel/shop/shop.proto.h"
#include "protomodel/skill/skill.proto.h"

namespace game {
namespace {

const LoggerOf<RemoteServer> s_log;

// A screen that shows the skill may first have to show how it was obtained.
Task<> RaiseSkillObtained() {
  RaiseProfileChanged();
  // A copy of the pointer, which keeps the bus alive through the wait below. ChangedUnitSkillEvent
  // is raised only after that wait, so its handlers run once those of ObtainedNewUnitSkillEvent
  // are done.
  const auto events = MetaServer::Instance()->Events();
  co_await events->Invoke(events->Get<ObtainedNewUnitSkillEvent>());
  MetaServer::Raise<ChangedUnitSkillEvent>();
}

}  // namespace

Task<Outcome<bool>> CollectionOperations::SetDeck(protomodel::cards::Deck deck, int deckIndex) {
  const auto answer = co_await Ask(calls::SetDeck, std::move(deck), deckIndex);
  // Reads the result through the answer itself, which is why it stands under IsRefused. The skill
  // operations below log whenever there is no success and use Result() instead.
  if (answer.IsRefused()) s_log.Error("Unable to process deck setting: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<bool>> CollectionOperations::SetNation(protomodel::cards::Nation nation) {
  const auto answer = co_await Ask(calls::SetNation, nation);
  if (answer.IsRefused()) s_log.Error("Unable to process nation setting: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<bool>> CollectionOperations::SetDeckIndex(int deckIndex) {
  const auto answer = co_await Ask(calls::SetDeckIndex, deckIndex);
  if (answer.IsRefused()) s_log.Error("Unable to process deck index setting: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<bool>> CollectionOperations::ChangeDeckSet(protomodel::cards::DeckSet deckSet) {
  const auto answer = co_await Ask(calls::ChangeDeckSet, std::move(deckSet));
  if (answer.IsRefused()) s_log.Error("Unable to process deck set changing: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<bool>> CollectionOperations::BatchLevelUpCard(
    std::string cardId, std::vector<protomodel::cards::UpgradeAction> upgradeActions) {
  const auto answer = co_await Ask(calls::BatchLevelUpCard, cardId, std::move(upgradeActions));
  if (answer.IsRefused()) s_log.Error("Unable to process batched card upgrade: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<bool>> CollectionOperations::BatchLevelUpGeneral(std::string generalId, int count) {
  const auto answer = co_await Ask(calls::BatchLevelUpGeneral, generalId, count);
  if (answer.IsRefused()) s_log.Error("Unable to process batched general upgrade: {0}", answer->result);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<rpc::LevelUpMasteryResponse::Result>> CollectionOperations::LevelUpMastery(std::string cardId, int count) {
  const auto answer = co_await Ask(calls::LevelUpMastery, cardId, count);
  // No log line here: the caller gets the result itself, not just a yes or no, and can tell the
  // reasons apart.
  RaiseProfileChanged();
  co_return answer.Result();
}

Task<Outcome<bool>> CollectionOperations::BatchSkillUpgrade(
    std::string cardId, int slotIdx, std::vector<rpc::BatchSkillUpgradeRequest::UpgradeAction> upgradeActions) {
  const auto answer = co_await Ask(calls::BatchSkillUpgrade, cardId, slotIdx, std::move(upgradeActions));
  if (!answer.IsSuccess()) s_log.Error("Unable to process batched skill upgrade: {0}", answer.Result());
  RaiseProfileChanged();
  // Follows the profile event, so a handler that reads the profile finds it already announced.
  MetaServer::Raise<ChangedUnitSkillEvent>();
  co_return answer.Success();
}

Task<CollectionOperations::SkillSet> CollectionOperations::SetSkill(std::string cardId, std::string skillId,
                                                                    int slotIdx) {
  const auto answer = co_await Ask(calls::SetSkill, cardId, skillId, slotIdx);
  if (!answer.IsSuccess()) s_log.Error("Unable to process setting of the skill: {0}", answer.Result());
  // Awaited, so the caller gets its result only after the handlers that show the skill have
  // finished.
  co_await RaiseSkillObtained();
  // The skill is read from the answer only on success; otherwise the caller gets null beside the
  // result and must check for it.
  co_return {answer.Result(), answer.IsSuccess() ? answer->skill.Hold() : nullptr};
}

Task<Outcome<bool>> CollectionOperations::ApplyTemporarySkill() {
  const auto answer = co_await Ask(calls::ApplyTemporarySkill);
  if (!answer.IsSuccess()) s_log.Error("Unable to apply temporary skill: {0}", answer.Result());
  co_await RaiseSkillObtained();
  co_return answer.Success();
}

Task<Outcome<bool>> CollectionOperations::ApplyUnitSkin(std::string skinId, std::string cardId) {
  const auto answer = co_await Ask(calls::ApplyUnitSkin, skinId, cardId);
  RaiseProfileChanged();
  co_return answer.Success();
}

Task<Outcome<rpc::BuyUnitSkinResponse::Result>> CollectionOperations::BuyUnitSkin(std::string skinId) {
  const auto answer = co_await Ask(calls::BuyUnitSkin, skinId);
  RaiseProfileChanged();
  // A purchase is announced only if the backend agreed and the configuration has an item for the
  // skin. The configuration is fetched after the wait, as operations may replace it meanwhile, and
  // the event gets its own copy of the item.
  if (answer.IsSuccess())
    if (const auto item = CurrentConfig()->TryGetItemForSkin(skinId))
      MetaServer::Raise<ItemPurchaseEvent>(std::make_shared<protomodel::shop::Item>(*item), 1, false);
  co_return answer.Result();
}

}  // namespace game
