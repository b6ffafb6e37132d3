// Decks, cards and generals, their skills and skins.
#pragma once

#include "net/calls/service_call.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::calls {

using namespace protomodel::rpc;  // NOLINT: rows name little else

constexpr auto SetDeck = Call<SetDeckResponse>(RpcMethod::SetDeck, &SetDeckRequest::deck, &SetDeckRequest::index);
constexpr auto SetNation = Call<SetNationResponse>(RpcMethod::SetNation, &SetNationRequest::nation);
constexpr auto SetDeckIndex = Call<SetDeckIndexResponse>(RpcMethod::SetDeckIndex, &SetDeckIndexRequest::index);
constexpr auto ChangeDeckSet = Call<ChangeDeckSetResponse>(RpcMethod::ChangeDeckSet, &ChangeDeckSetRequest::deckSet);
constexpr auto BatchLevelUpCard = Call<BatchLevelUpCardResponse>(
    RpcMethod::BatchLevelUpCard, &BatchLevelUpCardRequest::cardId, &BatchLevelUpCardRequest::upgradeActions);
constexpr auto BatchLevelUpGeneral = Call<BatchLevelUpGeneralResponse>(
    RpcMethod::BatchLevelUpGeneral, &BatchLevelUpGeneralRequest::generalId, &BatchLevelUpGeneralRequest::count);
constexpr auto LevelUpMastery = Call<LevelUpMasteryResponse>(RpcMethod::LevelUpMastery, &LevelUpMasteryRequest::cardId,
                                                             &LevelUpMasteryRequest::count);

constexpr auto BatchSkillUpgrade =
    Call<BatchSkillUpgradeResponse>(RpcMethod::BatchSkillUpgrade, &BatchSkillUpgradeRequest::cardId,
                                    &BatchSkillUpgradeRequest::slotId, &BatchSkillUpgradeRequest::upgradeActions)
        .Retried();
constexpr auto SetSkill = Call<SetSkillResponse>(RpcMethod::SetSkill, &SetSkillRequest::cardId,
                                                 &SetSkillRequest::skillId, &SetSkillRequest::slot)
                              .Retried();
constexpr auto ApplyTemporarySkill = Call<ApplyTemporarySkillResponse, Empty>(RpcMethod::ApplyTemporarySkill).Retried();

constexpr auto ApplyUnitSkin =
    Call<ApplyUnitSkinResponse>(RpcMethod::ApplyUnitSkin, &ApplyUnitSkinRequest::skinId, &ApplyUnitSkinRequest::cardId)
        .TakingProfile(ProfileUse::OnSuccess);
constexpr auto BuyUnitSkin = Call<BuyUnitSkinResponse>(RpcMethod::BuyUnitSkin, &BuyUnitSkinRequest::skinId);

}  // namespace game::calls
