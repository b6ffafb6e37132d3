// Decks, cards and generals, their skills and skins.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

// A row's Message takes its arguments in the order of the fields listed, so reordering deck and
// index here would change what callers must pass. Rows without a rule keep the defaults of
// ServiceCall: retries is 0, and the profile in a success or in a refusal becomes the player's
// own.
constexpr auto SetDeck = Call<SetDeckResponse, &SetDeckRequest::deck, &SetDeckRequest::index>(RpcMethod::SetDeck);
constexpr auto SetNation = Call<SetNationResponse, &SetNationRequest::nation>(RpcMethod::SetNation);
constexpr auto SetDeckIndex = Call<SetDeckIndexResponse, &SetDeckIndexRequest::index>(RpcMethod::SetDeckIndex);
constexpr auto ChangeDeckSet = Call<ChangeDeckSetResponse, &ChangeDeckSetRequest::deckSet>(RpcMethod::ChangeDeckSet);
constexpr auto BatchLevelUpCard =
    Call<BatchLevelUpCardResponse, &BatchLevelUpCardRequest::cardId, &BatchLevelUpCardRequest::upgradeActions>(
        RpcMethod::BatchLevelUpCard);
constexpr auto BatchLevelUpGeneral =
    Call<BatchLevelUpGeneralResponse, &BatchLevelUpGeneralRequest::generalId, &BatchLevelUpGeneralRequest::count>(
        RpcMethod::BatchLevelUpGeneral);
constexpr auto LevelUpMastery =
    Call<LevelUpMasteryResponse, &LevelUpMasteryRequest::cardId, &LevelUpMasteryRequest::count>(
        RpcMethod::LevelUpMastery);

// Retried() without a number sets retries to 5. That number doesn't reach the transport: Repeats
// gives it 3 when the request class has an idempotence key, and 0 when it has none.
constexpr auto BatchSkillUpgrade =
    Call<BatchSkillUpgradeResponse, &BatchSkillUpgradeRequest::cardId, &BatchSkillUpgradeRequest::slotId,
         &BatchSkillUpgradeRequest::upgradeActions>(RpcMethod::BatchSkillUpgrade)
        .Retried();
constexpr auto SetSkill =
    Call<SetSkillResponse, &SetSkillRequest::cardId, &SetSkillRequest::skillId, &SetSkillRequest::slot>(
        RpcMethod::SetSkill)
        .Retried();
constexpr auto ApplyTemporarySkill = Call<ApplyTemporarySkillResponse, Empty>(RpcMethod::ApplyTemporarySkill).Retried();

// skinId comes before cardId, while SetSkill takes the card first. A profile that comes with a
// refusal is left alone.
constexpr auto ApplyUnitSkin =
    Call<ApplyUnitSkinResponse, &ApplyUnitSkinRequest::skinId, &ApplyUnitSkinRequest::cardId>(RpcMethod::ApplyUnitSkin)
        .WithProfileOfSuccess();
constexpr auto BuyUnitSkin = Call<BuyUnitSkinResponse, &BuyUnitSkinRequest::skinId>(RpcMethod::BuyUnitSkin);

}  // namespace game::calls
