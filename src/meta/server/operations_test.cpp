#include <gmock/gmock.h>
#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>

#include "meta/server/test_meta.h"
#include "platform/logging/console.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"
#include "protomodel/testing/stock_messages.h"

namespace game {
namespace {

using namespace protomodel;
using protomodel::player::Profile;

// What the backend does with every call.
enum class Reply { Success, Refusal, Silence };

// A response of the type, with a profile and rewards whatever its result.
Any MakeResponse(const MessageReader& reader, bool isSuccess, const Profile& profile) {
  auto type = LoginResponse::kType;
  type.name = reader.type;
  const auto response = NewStockMessage(type);
  const auto* const fields = response->GetReflection();
  const auto* const descriptor = response->GetDescriptor();
  if (const auto* const result = descriptor->FindFieldByName("result")) {
    const auto* const values = result->enum_type();
    const auto* value = values->FindValueByName("Success");
    if (!isSuccess) value = values->value(value->index() == values->value_count() - 1 ? 0 : values->value_count() - 1);
    fields->SetEnum(response.get(), result, value);
  }
  if (const auto* const field = descriptor->FindFieldByName("profile"))
    fields->MutableMessage(response.get(), field)->ParseFromString(Serialize(profile));
  if (const auto* const items = descriptor->FindFieldByName("addedItems"))
    for (const auto* item : {"coins#2", " ", "unknown", "coins#3"}) fields->AddString(response.get(), items, item);
  Any any;
  any.value = response->SerializeAsString();
  return any;
}

// A result as text. Of responses it shows their result only.
template <class T>
std::string Text(const T& value) {
  if constexpr (requires { value.ToString(); }) {  // an item
    return value.ToString();
  } else if constexpr (std::is_same_v<T, Profile>) {
    return value.Id();
  } else if constexpr (requires { value.result; value.items; }) {
    return Text(value.result) + " " + Text(value.items);
  } else if constexpr (requires { value.success; value.items; }) {
    return Text(value.success) + " " + Text(value.items);
  } else if constexpr (requires { value.playerRatingDelta; }) {
    return Text(value.playerRatingDelta) + " " + Text(value.items);
  } else if constexpr (requires { value.result; }) {
    return Text(value.result);
  } else if constexpr (requires { value.success; }) {
    return Text(value.success);
  } else if constexpr (requires { value.currency; }) {
    return Text(value.currency);
  } else if constexpr (requires { value.orderId; }) {
    return Text(value.orderId);
  } else if constexpr (requires { value ? *value : *value; }) {
    return value ? Text(*value) : "none";
  } else if constexpr (requires { value.Find({}); value.Get({}); }) {
    return "map";
  } else if constexpr (requires { value.front(); } && !std::is_same_v<T, std::string>) {
    std::string text;
    for (const auto& element : value) text += (text.empty() ? "" : " ") + Text(element);
    return "[" + text + "]";
  } else {
    return Format("{0}", value);
  }
}

template <class T>
Task<std::string> Describe(Task<T> operation) {
  if constexpr (std::is_void_v<T>) {
    co_await operation;
    co_return "";
  } else {
    co_return Text(co_await operation);
  }
}

class NobodyElse final : public Object {};

class OperationsTest : public ::testing::Test {
 protected:
  OperationsTest() {
    _meta.client->answer = [this](const RpcRequest& request) -> FakeRpcClient::Answer {
      if (_reply == Reply::Silence) return {};
      return MakeResponse(request.response, _reply == Reply::Success, MakeProfile("new"));
    };
    _meta.meta->Initialize();
    Listen<ProfileChangedEvent, BattleEndEvent, RatingReceivedEvent, UnitBecameMVPEvent, LeagueRewardEvent,
           DailyQuestRefreshedEvent, InGameEventGeneratedEvent, OfferGeneratedEvent, ObtainedNewUnitSkillEvent,
           ChangedUnitSkillEvent, ItemPurchaseEvent, TeamInviteSentInfo, game::LobbyChangedEvent>();
    MetaServer::Subscribe<ItemGainedEvent>(_listener.get(), [this](const ItemGainedEvent& event) {
      _raised += " ItemGained:" + ToString(event.gainedSourceType);
    });
  }

  static Profile MakeProfile(const std::string& id) {
    Profile profile;
    profile.info.Set().id = id;
    auto& battle = profile.gameInfo.Set().lastBattle.Set();
    battle.matchId = "match";
    battle.completed = true;
    profile.mailbox.Set().new_["parcel"].Set().type = player::mail::ParcelType::AdminMessage;
    profile.eventsCollection.Set();
    return profile;
  }

  // What the caller gets; "+" when the profile of the response was taken over; the events in their order.
  std::string Outcome(const std::function<Task<std::string>()>& operation, Reply reply) {
    config::Config config;
    config.sprintEvents["sprint"].Set().leaderboardId = "board";
    _meta.SetLogin(MakeProfile("old"), config);
    MetaServer::Disconnect();
    MetaServer::Connect().Forget();
    _raised.clear();
    _reply = reply;
    const auto result = operation();
    TestMeta::Frames(20);
    const auto text = result.IsDone() ? result.Result() : "waits";
    const auto taken = MetaServer::Profile()->Id() == "new" ? " +" : "";
    const auto outcome = text + taken + _raised;
    _reply = Reply::Success;
    TestMeta::Frames(2);
    return outcome;
  }

 private:
  template <class... Events>
  void Listen() {
    (MetaServer::Subscribe<Events>(_listener.get(),
                                   [this](const Events& event) {
                                     auto name = ClassNameOf(event);
                                     _raised += " " + name.substr(0, name.rfind("Event"));
                                   }),
     ...);
  }

  TestMeta _meta;
  std::shared_ptr<Object> _listener = New<NobodyElse>();
  Reply _reply = Reply::Success;
  std::string _raised;
};

TEST_F(OperationsTest, Print) {
  const struct { std::string name; std::function<Task<std::string>()> run; } all[] = {
      {"GetProfile", [] { return Describe(MetaServer::GetProfile()); }},
      {"GetConfig", [] { return Describe(MetaServer::GetConfig({})); }},
      {"DeleteProfile", [] { return Describe(MetaServer::DeleteProfile()); }},
      {"BeginMatch", [] { return Describe(MetaServer::BeginMatch({}, {})); }},
      {"WinMatch", [] { return Describe(MetaServer::WinMatch({}, {}, true, 1)); }},
      {"LoseMatch", [] { return Describe(MetaServer::LoseMatch({}, {})); }},
      {"CompleteTutorialBattle", [] { return Describe(MetaServer::CompleteTutorialBattle({}, {})); }},
      {"DoubleMatchReward", [] { return Describe(MetaServer::DoubleMatchReward({})); }},
      {"GetMatch", [] { return Describe(MetaServer::GetMatch("id")); }},
      {"GetMatchPreviews", [] { return Describe(MetaServer::GetMatchPreviews("id")); }},
      {"SetDeck", [] { return Describe(MetaServer::SetDeck({}, 1)); }},
      {"SetNation", [] { return Describe(MetaServer::SetNation({})); }},
      {"SetDeckIndex", [] { return Describe(MetaServer::SetDeckIndex(1)); }},
      {"ChangeDeckSet", [] { return Describe(MetaServer::ChangeDeckSet({})); }},
      {"BatchLevelUpCard", [] { return Describe(MetaServer::BatchLevelUpCard("id", {})); }},
      {"BatchLevelUpGeneral", [] { return Describe(MetaServer::BatchLevelUpGeneral("id", 1)); }},
      {"LevelUpMastery", [] { return Describe(MetaServer::LevelUpMastery("id", 1)); }},
      {"BatchSkillUpgrade", [] { return Describe(MetaServer::BatchSkillUpgrade("id", 1, {})); }},
      {"SetSkill", [] { return Describe(MetaServer::SetSkill("id", "id", 1)); }},
      {"ApplyTemporarySkill", [] { return Describe(MetaServer::ApplyTemporarySkill()); }},
      {"ApplyUnitSkin", [] { return Describe(MetaServer::ApplyUnitSkin("id", "id")); }},
      {"BuyUnitSkin", [] { return Describe(MetaServer::BuyUnitSkin("id")); }},
      {"Purchase", [] { return Describe(MetaServer::Purchase("id", "id", 1)); }},
      {"PurchaseOffer", [] { return Describe(MetaServer::PurchaseOffer("id", "id", "id")); }},
      {"RefreshDailyOffers", [] { return Describe(MetaServer::RefreshDailyOffers()); }},
      {"UpdateOfferCollection", [] { return Describe(MetaServer::UpdateOfferCollection({}, {})); }},
      {"GetProductsPrice", [] { return Describe(MetaServer::GetProductsPrice("id")); }},
      {"InitSteamPurchase", [] { return Describe(MetaServer::InitSteamPurchase("id", "id", "id", "id", "id", "id", "id")); }},
      {"FinalizeSteamPurchase", [] { return Describe(MetaServer::FinalizeSteamPurchase("id")); }},
      {"ExchangeCurrency", [] { return Describe(MetaServer::ExchangeCurrency({}, {}, 1)); }},
      {"ConsumeAndGetAvailableJokers", [] { return Describe(MetaServer::ConsumeAndGetAvailableJokers()); }},
      {"ConsumeAndGetAvailableMasteryJokers", [] { return Describe(MetaServer::ConsumeAndGetAvailableMasteryJokers()); }},
      {"ConvertJokersToCards", [] { return Describe(MetaServer::ConvertJokersToCards({}, {}, "id")); }},
      {"ConvertMasteryJokers", [] { return Describe(MetaServer::ConvertMasteryJokers({}, "id")); }},
      {"PurchaseJokerOffer", [] { return Describe(MetaServer::PurchaseJokerOffer("id")); }},
      {"AddOneTimeReward", [] { return Describe(MetaServer::AddOneTimeReward("id", {})); }},
      {"CollectSteamDlcReward", [] { return Describe(MetaServer::CollectSteamDlcReward(1, "id")); }},
      {"CollectRatingReward", [] { return Describe(MetaServer::CollectRatingReward("id")); }},
      {"PurchaseGrowthFund", [] { return Describe(MetaServer::PurchaseGrowthFund("id", "id")); }},
      {"CollectGrowthFundReward", [] { return Describe(MetaServer::CollectGrowthFundReward("id", "id", true)); }},
      {"CollectAllGrowthFundRewards", [] { return Describe(MetaServer::CollectAllGrowthFundRewards("id")); }},
      {"TakeDailyQuestLootboxByIndex", [] { return Describe(MetaServer::TakeDailyQuestLootboxByIndex(1)); }},
      {"TakeDailyQuestReward", [] { return Describe(MetaServer::TakeDailyQuestReward("id")); }},
      {"MarkAllDailyQuestsAsOld", [] { return Describe(MetaServer::MarkAllDailyQuestsAsOld()); }},
      {"RefreshDailyQuests", [] { return Describe(MetaServer::RefreshDailyQuests()); }},
      {"SkipDailyQuest", [] { return Describe(MetaServer::SkipDailyQuest("id")); }},
      {"TakeMarathonDayReward", [] { return Describe(MetaServer::TakeMarathonDayReward(1)); }},
      {"TakeMarathonQuestReward", [] { return Describe(MetaServer::TakeMarathonQuestReward(1, "id")); }},
      {"CollectDailyReward", [] { return Describe(MetaServer::CollectDailyReward()); }},
      {"EmptyTheHornOfPlenty", [] { return Describe(MetaServer::EmptyTheHornOfPlenty(true)); }},
      {"MarkMailAsRead", [] { return Describe(MetaServer::MarkMailAsRead("id")); }},
      {"PurchaseBattlePass", [] { return Describe(MetaServer::PurchaseBattlePass("id", "id", "id")); }},
      {"BuyBattlePassLevel", [] { return Describe(MetaServer::BuyBattlePassLevel(1)); }},
      {"TakeBattlePassReward", [] { return Describe(MetaServer::TakeBattlePassReward(1, true)); }},
      {"TakeAllBattlePassRewards", [] { return Describe(MetaServer::TakeAllBattlePassRewards()); }},
      {"TakeWeeklyQuestReward", [] { return Describe(MetaServer::TakeWeeklyQuestReward(1, "id")); }},
      {"RefreshBattlePass", [] { return Describe(MetaServer::RefreshBattlePass()); }},
      {"MarkWeeklyQuestsAsOld", [] { return Describe(MetaServer::MarkWeeklyQuestsAsOld()); }},
      {"GetLeaderboardsStatuses", [] { return Describe(MetaServer::GetLeaderboardsStatuses({})); }},
      {"UpdateInGameEventsCollection", [] { return Describe(MetaServer::UpdateInGameEventsCollection({})); }},
      {"TakeSprintReward", [] { return Describe(MetaServer::TakeSprintReward("id", 1, 1, true)); }},
      {"TakeAllSprintRewards", [] { return Describe(MetaServer::TakeAllSprintRewards("id", 1)); }},
      {"BuyGacha", [] { return Describe(MetaServer::BuyGacha("id", 1, 1)); }},
      {"BuyDraw", [] { return Describe(MetaServer::BuyDraw("id", 1, true, 1)); }},
      {"GetSelectableFeaturedItems", [] { return Describe(MetaServer::GetSelectableFeaturedItems("id")); }},
      {"SelectFeaturedItem", [] { return Describe(MetaServer::SelectFeaturedItem("id", "id")); }},
      {"PurchaseEventPass", [] { return Describe(MetaServer::PurchaseEventPass("id", "id")); }},
      {"ChangeProfileName", [] { return Describe(MetaServer::ChangeProfileName("id")); }},
      {"ResetProfileName", [] { return Describe(MetaServer::ResetProfileName()); }},
      {"GetBadWordsList", [] { return Describe(MetaServer::GetBadWordsList()); }},
      {"ChangeProfileAvatar", [] { return Describe(MetaServer::ChangeProfileAvatar("id")); }},
      {"ChangeProfileFrame", [] { return Describe(MetaServer::ChangeProfileFrame("id")); }},
      {"MarkProfileAvatarsAsOld", [] { return Describe(MetaServer::MarkProfileAvatarsAsOld({})); }},
      {"MarkProfileFramesAsOld", [] { return Describe(MetaServer::MarkProfileFramesAsOld({})); }},
      {"BindSocialNetwork", [] { return Describe(MetaServer::BindSocialNetwork({})); }},
      {"UnbindSocialNetwork", [] { return Describe(MetaServer::UnbindSocialNetwork({})); }},
      {"CreateCodeLink", [] { return Describe(MetaServer::CreateCodeLink()); }},
      {"ActivateCodeLink", [] { return Describe(MetaServer::ActivateCodeLink("id")); }},
      {"FindPlayerProfileById", [] { return Describe(MetaServer::FindPlayerProfileById("id")); }},
      {"FindPlayerProfileByTag", [] { return Describe(MetaServer::FindPlayerProfileByTag("id")); }},
      {"SendPlayerReport", [] { return Describe(MetaServer::SendPlayerReport("id", {}, "id")); }},
      {"SendFriendInvite", [] { return Describe(MetaServer::SendFriendInvite("id")); }},
      {"ApplyFriendInvite", [] { return Describe(MetaServer::ApplyFriendInvite("id")); }},
      {"DeclineFriendInvite", [] { return Describe(MetaServer::DeclineFriendInvite("id")); }},
      {"GetFriendOutcomingInvites", [] { return Describe(MetaServer::GetFriendOutcomingInvites()); }},
      {"GetFriendIncomingInvites", [] { return Describe(MetaServer::GetFriendIncomingInvites()); }},
      {"GetFriendIncomingInvitesAmount", [] { return Describe(MetaServer::GetFriendIncomingInvitesAmount()); }},
      {"RemoveFriend", [] { return Describe(MetaServer::RemoveFriend("id")); }},
      {"GetFriendsList", [] { return Describe(MetaServer::GetFriendsList()); }},
      {"GetFullFriendsInfo", [] { return Describe(MetaServer::GetFullFriendsInfo()); }},
      {"ChangePlayerStatus", [] { return Describe(MetaServer::ChangePlayerStatus({})); }},
      {"GetPlayerStatus", [] { return Describe(MetaServer::GetPlayerStatus("id")); }},
      {"GetPlayersStatuses", [] { return Describe(MetaServer::GetPlayersStatuses({})); }},
      {"GetPlayersProfilePreviews", [] { return Describe(MetaServer::GetPlayersProfilePreviews({})); }},
      {"SendTeamInvite", [] { return Describe(MetaServer::SendTeamInvite("id", {})); }},
      {"ApplyTeamInvite", [] { return Describe(MetaServer::ApplyTeamInvite("id", "id", {})); }},
      {"DeclineTeamInvite", [] { return Describe(MetaServer::DeclineTeamInvite("id")); }},
      {"SendCustomMatchInvite", [] { return Describe(MetaServer::SendCustomMatchInvite("id", "id", {})); }},
      {"RemoveLobbyMember", [] { return Describe(MetaServer::RemoveLobbyMember("id", "id")); }},
      {"ChangeLobbyMemberStatus", [] { return Describe(MetaServer::ChangeLobbyMemberStatus({})); }},
      {"StartGameSearch", [] { return Describe(MetaServer::StartGameSearch()); }},
      {"StopGameSearch", [] { return Describe(MetaServer::StopGameSearch()); }},
      {"ChangeMap", [] { return Describe(MetaServer::ChangeMap("id", "id")); }},
      {"ChangeMaster", [] { return Describe(MetaServer::ChangeMaster("id", "id")); }},
      {"GetLobbyInfo", [] { return Describe(MetaServer::GetLobbyInfo()); }},
      {"StartSoloGameSearching", [] { return Describe(MetaServer::StartSoloGameSearching("id", {}, true, {})); }},
      {"StopSoloGameSearching", [] { return Describe(MetaServer::StopSoloGameSearching()); }},
  };
  for (const auto& [name, run] : all) {
    printf("ROW %s | %s | %s | %s\n", name.c_str(), Outcome(run, Reply::Success).c_str(), Outcome(run, Reply::Refusal).c_str(), Outcome(run, Reply::Silence).c_str());
  }
}

}  // namespace
}  // namespace game
