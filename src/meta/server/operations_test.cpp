/*
 * Runs the MetaServer operations against a fake RPC client and checks what the caller, the stored
 * profile and the event listeners see of each answer. The first fixture builds stock responses by
 * reflection, calls every listed operation with empty arguments under three kinds of reply, and
 * folds result, profile change, events and number of requests into one string to compare with a
 * table. The second logs in a small profile and config and lets each test supply its own answers.
 * MetaServer is reached through static calls, so the fixtures prepare the login before an
 * operation runs. Simulated time passes through Frames, on which repeated requests and late
 * results depend.
 */
#include <gmock/gmock.h>
#include <google/protobuf/descriptor.h>
#include <google/protobuf/message.h>

#include "meta/testing/test_meta.h"
#include "platform/core/format.h"
#include "platform/testing/frames.h"
#include "protomodel/all_messages.h"
#include "protomodel/runtime/json.h"
#include "protomodel/testing/stock_messages.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::Any;
using protomodel::player::Profile;

// Silence leaves requests unanswered except GetProfile, because an operation that hears nothing
// falls back on the profile.
enum class Reply : std::uint8_t { Success, Refusal, Silence };

// A response of any type. It has a profile and items whatever its result.
Any MakeResponse(const MessageReader& reader, Reply reply, const Profile& profile) {
  // Borrows the type of LoginResponse and replaces just its name, so that the name in the reader
  // is enough to make any response.
  auto type = LoginResponse::kType;
  type.name = reader.type;
  // The concrete class is unknown here, so fields are looked up by name through reflection, and
  // those that a response lacks are skipped.
  const auto response = protomodel::NewStockMessage(type);
  const auto* const fields = response->GetReflection();
  const auto* const descriptor = response->GetDescriptor();
  // Of these four tokens the expected results show just the amounts 2 and 3, so the blank and the
  // unknown one must be dropped by the operations. A message without addedItems is left as it is.
  const auto addItems = [](google::protobuf::Message& message) {
    if (const auto* const items = message.GetDescriptor()->FindFieldByName("addedItems"))
      for (const auto* token : {"coins#2", " ", "unknown", "coins#3"})
        message.GetReflection()->AddString(&message, items, token);
  };
  // The result enum needs a value named Success and at least one other, since both lookups are
  // used unchecked.
  if (const auto* const result = descriptor->FindFieldByName("result")) {
    const auto* const success = result->enum_type()->FindValueByName("Success");
    // Picks a value that cannot be Success: if Success has index 1 the refusal is index 0,
    // otherwise it is index 1. With Success at index 0 or 2, for example, value 1 is sent. The
    // refusal names in the table follow from this choice.
    const auto* const refusal = result->enum_type()->value(success->index() == 1 ? 0 : 1);
    fields->SetEnum(response.get(), result, reply == Reply::Success ? success : refusal);
  }
  // Crosses from the game's own message class to the protobuf one by way of the wire format. The
  // profile is sent with refusals too, so the table shows which operations adopt it even then.
  if (const auto* const field = descriptor->FindFieldByName("profile"))
    fields->MutableMessage(response.get(), field)->ParseFromString(protomodel::Serialize(profile));
  // One opening with items and one without, to show that an empty opening keeps its place in the
  // result.
  if (const auto* const openings = descriptor->FindFieldByName("openings")) {
    addItems(*fields->AddMessage(response.get(), openings));
    fields->AddMessage(response.get(), openings);
  }
  addItems(*response);
  // Only the bytes are filled in, without the name of the response type.
  Any any;
  any.value = response->SerializeAsString();
  return any;
}

// Shows a result. Items are shown as their amounts, and of responses only the result.
template <class T>
std::string Text(const T& value) {
  // The order of the branches matters, as a type takes the first one that fits. An outcome has
  // both a verdict and a result, so it has to be caught here, or its question mark would be lost.
  if constexpr (requires { value.verdict; }) {
    return Text(value.result) + (value.verdict == Verdict::Unknown ? "?" : "");
  } else if constexpr (requires { value.result; }) {
    // Text of a list begins with its own space, so result and items are joined without a
    // separator, as in "True 2,3".
    std::string items;
    if constexpr (requires { value.items; }) items = Text(value.items);
    return Text(value.result) + items;
  } else if constexpr (requires { value.success; }) {
    return Text(value.success);
  } else if constexpr (requires { value.currency; }) {
    return Text(value.currency);
  } else if constexpr (requires { value.orderId; }) {
    return Text(value.orderId);
  } else if constexpr (requires { value.Amount; }) {
    return Text(value.Amount);
  } else if constexpr (std::is_same_v<T, MetaServer::MatchOutcome>) {
    return Text(value.items);
  } else if constexpr (std::is_same_v<T, Profile>) {
    // A profile is shown by its id, which is enough to tell "old" from "new".
    return value.Id();
  } else if constexpr (requires { value ? *value : *value; }) {
    // Takes whatever can be both tested and dereferenced, such as optionals and shared pointers.
    // An empty one reads "none", while an optional that holds an empty string reads "", so the
    // table can tell the two apart.
    return value ? Text(*value) : "none";
  } else if constexpr (std::is_arithmetic_v<T> || std::is_enum_v<T> || std::is_same_v<T, std::string>) {
    // Strings have to be caught here, because they also have front() and would otherwise be
    // written out as a list of characters.
    return Format("{0}", value);
  } else if constexpr (requires { value.front(); }) {
    std::string text;
    // The first element gets a space and later ones a comma: the amounts 2 and 3 become " 2,3",
    // and an empty list becomes "".
    for (const auto& element : value) text += (text.empty() ? " " : ",") + Text(element);
    return text;
  } else {
    // Shows merely that something has come, for types whose content the table does not compare.
    return "data";
  }
}
// This overload and the next one must stay above Call. Its call of Text finds names in the unnamed
// namespace only if they are declared before it, as argument-dependent lookup does not look in
// there. An opening with 2 and 3 becomes " ( 2,3 )" and an empty one " ( )".
std::string Text(const MetaServer::Openings& openings) {
  auto text = Text(openings.result);
  for (const auto& items : openings.items) text += " (" + Text(items) + " )";
  return text;
}

// Purchased has a verdict, so the general template would take its first branch and leave out the
// items. Here the items come before the question mark.
std::string Text(const Purchased& purchased) {
  return Text(purchased.result) + Text(purchased.items) + (purchased.verdict == Verdict::Answered ? "" : "?");
}

using Operation = std::function<Task<std::string>()>;

// The operation with empty arguments.
template <class Result, class... Arguments>
Operation Call(Task<Result> (*operation)(Arguments...)) {
  // The lambda is a coroutine, and its capture lives in the closure and not in the coroutine's
  // frame. The std::function must therefore outlive the task, which the table of cases ensures.
  return [operation]() -> Task<std::string> {
    // Decay turns reference parameters into plain values, and the braces value-initialize them:
    // empty strings, zero numbers, null pointers.
    const auto task = operation(std::decay_t<Arguments>{}...);
    // An operation without a result yields "", so its row shows just the marks for profile, events
    // and requests.
    if constexpr (std::is_void_v<Result>) {
      co_await task;
      co_return "";
    } else {
      co_return Text(co_await task);
    }
  };
}

// Holds one running meta for a whole table of operations. The current reply steers the fake
// client, and the subscriptions write what they hear into one string, which Outcome empties before
// each run and appends to the result.
class OperationsTest : public ::testing::Test {
 protected:
  OperationsTest() {
    _meta.client->answer = [this](const RpcRequest& request) -> FakeRpcClient::Answer {
      // GetProfile is answered even in silence. This is why most entries of the silence column
      // still show the new profile.
      if (_reply == Reply::Silence && request.method != RpcMethod::GetProfile) return {};
      Profile profile;
      profile.info.Set().id = "new";
      profile.gameInfo.Set().lastBattle.Set().matchId = "match";
      // The request carries the reader of its own response, so one handler serves all methods.
      return MakeResponse(request.response, _reply, profile);
    };
    _meta.meta->Initialize();
    Listen<BattleEndEvent, RatingReceivedEvent, UnitBecameMVPEvent, LeagueRewardEvent, DailyQuestRefreshedEvent,
           InGameEventGeneratedEvent, OfferGeneratedEvent, ObtainedNewUnitSkillEvent, ChangedUnitSkillEvent,
           ItemPurchaseEvent, TeamInviteSentInfo, LobbyChangedEvent>();
    MetaServer::Subscribe<ProfileChangedEvent>(_listener.get(), [this](const ProfileChangedEvent& event) {
      // The new profile must be in place before the event is raised: "*" says that the event
      // carries what MetaServer::Profile() returns at that moment, "?" that it does not.
      Note(event.profile == MetaServer::Profile() ? "*" : "?");
    });
    MetaServer::Subscribe<ItemGainedEvent>(
        _listener.get(), [this](const ItemGainedEvent& event) { Note("Gained:" + ToString(event.gainedSourceType)); });
  }

  // Runs one operation from a fresh login and describes all that came of it. Each run resets
  // profile, connection, events and requests, so the rows of the table do not depend on their
  // order.
  std::string Outcome(const Operation& operation, Reply reply) {
    Profile profile;
    // The answers carry a profile with the id "new", so the id tells afterwards whether it has
    // replaced this one.
    profile.info.Set().id = "old";
    auto& battle = profile.gameInfo.Set().lastBattle.Set();
    battle.matchId = "match";
    battle.completed = true;
    _meta.SetLogin(profile, {});
    MetaServer::Disconnect();  // which also ends what still waits
    // Gives what Disconnect has ended a frame to finish, before the events are cleared below.
    // Otherwise a match operation left waiting by the previous run could leave its traces in this
    // one.
    Frames(1, 1s);
    MetaServer::Connect().Forget();

    // The reply and the empty logs are set after the login, so that only what the operation itself
    // causes is counted.
    _reply = reply;
    _events.clear();
    _meta.client->requests.clear();
    const auto result = operation();
    // Twenty simulated seconds are enough for the whole sequence of repeats in silence. An
    // operation that is still not done then counts as waiting.
    Frames(20, 1s);
    auto text = result.IsDone() ? result.Result() : "waits";
    // The plus sign is added before the events whatever the real order was, while the events stand
    // in the order in which they were raised.
    if (MetaServer::Profile()->Id() == "new") text += " +";
    text += _events;
    const auto attempts = _meta.client->requests.size();
    // The number of requests is shown just where it differs from the usual six in silence or one
    // otherwise. GetProfile is answered even in silence, so it needs one request and ends in "x1".
    // A waiting operation goes on asking, so its count would say nothing.
    if (attempts != (reply == Reply::Silence ? 6 : 1) && result.IsDone()) text += Format(" x{0}", attempts);
    // Removes leading spaces, so " + *" becomes "+ *". For an empty text the search gives npos,
    // which substr would reject with an exception, hence the limit to the size.
    return text.substr(std::min(text.find_first_not_of(' '), text.size()));
  }

  // Names the method in a failure message, as the rows do not. It needs at least one recorded
  // request, and the assertion evaluates it only when it fails.
  std::string LastMethod() const { return ToString(_meta.client->requests.back().first); }

 private:
  void Note(const std::string& event) { _events += " " + event; }
  template <class... Events>
  void Listen() {
    // Cuts from the last "Event" on: "InGameEventGeneratedEvent" becomes "InGameEventGenerated".
    // TeamInviteSentInfo has no such part, so rfind gives npos and the whole name stays. Each
    // subscription keeps its own copy of this lambda, which therefore may end with Listen.
    const auto note = [this](const std::string& name) { Note(name.substr(0, name.rfind("Event"))); };
    (MetaServer::Subscribe<Events>(_listener.get(), [note](const Events& event) { note(ClassNameOf(event)); }), ...);
  }

  class Listener final : public Object {};

  TestMeta _meta;
  std::shared_ptr<Object> _listener = New<Listener>();
  Reply _reply = Reply::Success;
  std::string _events;
};

// What the caller gets. "?": unknown whether it was carried out. "+": the backend's profile has become the player's.
// "*": ProfileChangedEvent. "x1": asked so often; otherwise once, and in silence four times with the same key, then for
// the profile, and once more because that has changed.
TEST_F(OperationsTest, AnswerTakeTheProfileAndRaiseEvents) {
  // Each row holds the expected text for the three replies. Differences between rows are
  // deliberate: TakeAllBattlePassRewards adds equal items up, so 2 and 3 coins become 5, and
  // "False *" without a plus sign means that the event is raised although the old profile stays.
  // The match operations wait in silence instead of giving up after six requests.
  const struct {
    Operation operation;
    std::string success;
    std::string refusal;
    std::string silence;
  } cases[] = {
      {Call(&MetaServer::GetProfile), "new + *", "new + *", "new + * x1"},
      {Call(&MetaServer::GetConfig), "data", "data", "none"},
      {Call(&MetaServer::DeleteProfile), "", "", "x1"},
      {Call(&MetaServer::BeginMatch), "True + *", "False *", "waits"},
      {Call(&MetaServer::WinMatch), "2,3 + * BattleEnd Gained:Match", "2,3 + * BattleEnd Gained:Match", "waits"},
      {Call(&MetaServer::LoseMatch), "2,3 + * BattleEnd Gained:Match", "2,3 + * BattleEnd Gained:Match", "waits"},
      {Call(&MetaServer::CompleteTutorialBattle), "2,3 + * BattleEnd", "2,3 + * BattleEnd", "waits"},
      {Call(&MetaServer::DoubleMatchReward), "True 2,3 + * Gained:X2AdRewards", "True 2,3 + * Gained:X2AdRewards",
       "False? + *"},
      {Call(&MetaServer::GetMatch), "Success", "MatchNotExist", "Failed + *"},
      {Call(&MetaServer::GetMatchPreviews), "Success", "PlayerNotExist", "Failed + *"},
      {Call(&MetaServer::SetDeck), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::SetNation), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::SetDeckIndex), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::ChangeDeckSet), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::BatchLevelUpCard), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::BatchLevelUpGeneral), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::LevelUpMastery), "Success + *", "NotEnoughCurrency + *", "Failed? + *"},
      {Call(&MetaServer::BatchSkillUpgrade), "True + * ChangedUnitSkill", "False + * ChangedUnitSkill",
       "False? + * ChangedUnitSkill"},
      {Call(&MetaServer::SetSkill), "Success + * ObtainedNewUnitSkill ChangedUnitSkill",
       "Failed + * ObtainedNewUnitSkill ChangedUnitSkill", "Failed? + * ObtainedNewUnitSkill ChangedUnitSkill"},
      {Call(&MetaServer::ApplyTemporarySkill), "True + * ObtainedNewUnitSkill ChangedUnitSkill",
       "False + * ObtainedNewUnitSkill ChangedUnitSkill", "False? + * ObtainedNewUnitSkill ChangedUnitSkill"},
      {Call(&MetaServer::ApplyUnitSkin), "True + *", "False *", "False? + *"},
      {Call(&MetaServer::BuyUnitSkin), "Success + *", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::Purchase), "Success 2,3 + * ItemPurchase Gained:Bank", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::PurchaseOffer), "Success 2,3 + * Gained:Purchase", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::RefreshDailyOffers), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::UpdateOfferCollection), "True + * OfferGenerated", "False + *", "False? + *"},
      {Call(&MetaServer::GetProductsPrice), "", "none", "none + *"},
      {Call(&MetaServer::InitSteamPurchase), "", "none", "none + *"},
      {Call(&MetaServer::FinalizeSteamPurchase), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::ExchangeCurrency), "Success + * Gained:CurrencyExchange", "NotEnoughCurrency + *",
       "Failed? + *"},
      {Call(&MetaServer::ConsumeAndGetAvailableJokers), "True + *", "False", "False? + *"},
      {Call(&MetaServer::ConsumeAndGetAvailableMasteryJokers), "True + *", "False", "False? + *"},
      {Call(&MetaServer::ConvertJokersToCards), "Success + *", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::ConvertMasteryJokers), "Success + *", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::PurchaseJokerOffer), "Success 2,3 + *", "UnknownError 2,3 + *", "Failed? + *"},
      {Call(&MetaServer::AddOneTimeReward), "2,3 + * Gained:None", "+ *", "+ *"},
      {Call(&MetaServer::CollectSteamDlcReward), "Success 2,3 + *", "AlreadyApplied + *", "Failed? + *"},
      {Call(&MetaServer::CollectRatingReward), "True 2,3 + * LeagueReward Gained:Rating", "False + *", "False? + *"},
      {Call(&MetaServer::PurchaseGrowthFund), "Success + *", "AlreadyApplied + *", "Failed? + *"},
      {Call(&MetaServer::CollectGrowthFundReward), "Success 2,3 + * Gained:GrowthFund", "NotAvailable + *",
       "NotFound? + *"},
      {Call(&MetaServer::CollectAllGrowthFundRewards), "Success 2,3 + * Gained:GrowthFund", "AlreadyCollectedAll + *",
       "Failed? + *"},
      {Call(&MetaServer::TakeDailyQuestLootboxByIndex), "True 2,3 + * Gained:DailyQuestMilestone", "False + *",
       "False? + *"},
      {Call(&MetaServer::TakeDailyQuestReward), "True 2,3 + DailyQuestRefreshed * Gained:Quest",
       "False + DailyQuestRefreshed *", "False? + DailyQuestRefreshed *"},
      {Call(&MetaServer::MarkAllDailyQuestsAsOld), "+ *", "+ *", "+ *"},
      {Call(&MetaServer::RefreshDailyQuests), "True + DailyQuestRefreshed *", "False + *", "False? + *"},
      {Call(&MetaServer::SkipDailyQuest), "+ DailyQuestRefreshed *", "none + *", "none? + *"},
      {Call(&MetaServer::TakeMarathonDayReward), "True 2,3 + * Gained:NewbieMarathon", "False + *", "False? + *"},
      {Call(&MetaServer::TakeMarathonQuestReward), "True 2,3 + * Gained:Quest", "False + *", "False? + *"},
      {Call(&MetaServer::CollectDailyReward), "True 2,3 + * Gained:DailyLogin", "False *", "False? + *"},
      {Call(&MetaServer::EmptyTheHornOfPlenty), "True 2,3 + * Gained:HornOfPlenty", "False + *", "False? + *"},
      {Call(&MetaServer::MarkMailAsRead), "True 2,3 + *", "False *", "False? + *"},
      {Call(&MetaServer::PurchaseBattlePass), "Success + *", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::BuyBattlePassLevel), "True + *", "False *", "False? + *"},
      {Call(&MetaServer::TakeBattlePassReward), "True 2,3 + * Gained:BattlePass", "False *", "False? + *"},
      {Call(&MetaServer::TakeAllBattlePassRewards), "True 5 + * Gained:BattlePassAllRewards", "False *", "False? + *"},
      {Call(&MetaServer::TakeWeeklyQuestReward), "True 2,3 + * Gained:Quest", "False *", "False? + *"},
      {Call(&MetaServer::RefreshBattlePass), "True + *", "False *", "False? + *"},
      {Call(&MetaServer::MarkWeeklyQuestsAsOld), "+ *", "+ *", "+ *"},
      {Call(&MetaServer::GetLeaderboardsStatuses), "data", "data", "none + *"},
      {Call(&MetaServer::UpdateInGameEventsCollection), "True + * InGameEventGenerated", "False + *", "False? + *"},
      {Call(&MetaServer::TakeSprintReward), "True 2,3 + * Gained:SprintEventReward", "False + *", "False? + *"},
      {Call(&MetaServer::TakeAllSprintRewards), "True 2,3 + * Gained:SprintEventReward", "False + *", "False? + *"},
      {Call(&MetaServer::BuyGacha), "True ( 2,3 ) ( ) + * Gained:GachaEventReward", "False + *", "False? + *"},
      {Call(&MetaServer::BuyDraw), "True ( 2,3 ) ( ) + * Gained:GachaEventReward", "False + *", "False? + *"},
      {Call(&MetaServer::GetSelectableFeaturedItems), "", "none", "none + *"},
      {Call(&MetaServer::SelectFeaturedItem), "True + *", "False + *", "False? + *"},
      {Call(&MetaServer::PurchaseEventPass), "Success + *", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::ChangeProfileName), "Success + *", "Failed *", "Failed? + *"},
      {Call(&MetaServer::ResetProfileName), "+ *", "+ *", "+ *"},
      {Call(&MetaServer::GetBadWordsList), "", "", "x1"},
      {Call(&MetaServer::ChangeProfileAvatar), "Success + *", "AlreadyApplied + *", "Failed? + *"},
      {Call(&MetaServer::ChangeProfileFrame), "Success + *", "AlreadyApplied + *", "Failed? + *"},
      {Call(&MetaServer::MarkProfileAvatarsAsOld), "+ *", "+ *", "+ *"},
      {Call(&MetaServer::MarkProfileFramesAsOld), "+ *", "+ *", "+ *"},
      {Call(&MetaServer::BindSocialNetwork), "Success", "Failed", "none + *"},
      {Call(&MetaServer::UnbindSocialNetwork), "True", "False", "False? + *"},
      {Call(&MetaServer::CreateCodeLink), "", "", "none + *"},
      {Call(&MetaServer::ActivateCodeLink), "Success", "Expired", "Failed? + *"},
      {Call(&MetaServer::FindPlayerProfileById), "new", "none", "none? x1"},
      {Call(&MetaServer::FindPlayerProfileByTag), "new", "none", "none? x1"},
      {Call(&MetaServer::SendPlayerReport), "Success", "OnCooldown", "Failed? + *"},
      {Call(&MetaServer::SendFriendInvite), "Success", "FriendsLimitReached", "Failed? + *"},
      {Call(&MetaServer::ApplyFriendInvite), "Success + *", "InviteDoesntExist + *", "Failed? + *"},
      {Call(&MetaServer::DeclineFriendInvite), "Success *", "Failed *", "Failed? + *"},
      {Call(&MetaServer::GetFriendOutcomingInvites), "Success", "Failed", "Failed? + *"},
      {Call(&MetaServer::GetFriendIncomingInvites), "Success", "Failed", "Failed? + *"},
      {Call(&MetaServer::GetFriendIncomingInvitesAmount), "Success", "Failed", "Failed? + *"},
      {Call(&MetaServer::RemoveFriend), "Success + *", "NotSuchFriend + *", "Failed? + *"},
      {Call(&MetaServer::GetFriendsList), "data", "data", "none + *"},
      {Call(&MetaServer::GetFullFriendsInfo), "Success + *", "Failed + *", "Failed? + *"},
      {Call(&MetaServer::ChangePlayerStatus), "Success", "Failed", "Failed? x1"},
      {Call(&MetaServer::GetPlayerStatus), "Success", "Failed", "Failed? x1"},
      {Call(&MetaServer::GetPlayersStatuses), "Success", "Failed", "Failed? x1"},
      {Call(&MetaServer::GetPlayersProfilePreviews), "Success", "Failed", "Success? + *"},
      {Call(&MetaServer::SendTeamInvite), "Success TeamInviteSentInfo", "AlreadyInvited", "Failed? + *"},
      {Call(&MetaServer::ApplyTeamInvite), "Success *", "AlreadyInLobby *", "Failed? + *"},
      {Call(&MetaServer::DeclineTeamInvite), "Success", "Failed", "Failed? + *"},
      {Call(&MetaServer::SendCustomMatchInvite), "Success", "Failed", "Failed? + *"},
      {Call(&MetaServer::RemoveLobbyMember), "Success LobbyChanged", "Forbidden LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::ChangeLobbyMemberStatus), "Success LobbyChanged", "Failed LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::StartGameSearch), "Success LobbyChanged", "Failed LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::StopGameSearch), "Success LobbyChanged", "Failed LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::ChangeMap), "Success LobbyChanged", "Failed LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::ChangeMaster), "Success LobbyChanged", "Failed LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::GetLobbyInfo), "Success LobbyChanged", "Failed LobbyChanged", "Failed? + *"},
      {Call(&MetaServer::StartSoloGameSearching), "Success", "Failed", "Failed? + *"},
      {Call(&MetaServer::StopSoloGameSearching), "Success", "Failed", "Failed? + *"},
  };
  for (const auto& [operation, success, refusal, silence] : cases) {
    EXPECT_EQ(Outcome(operation, Reply::Success), success) << LastMethod();
    EXPECT_EQ(Outcome(operation, Reply::Refusal), refusal) << LastMethod();
    EXPECT_EQ(Outcome(operation, Reply::Silence), silence) << LastMethod();
  }
}

// A player with a few offers, mails and events. A test sets answer before the first request it
// causes, since calling an empty std::function throws, and may replace it while an operation is
// still waiting.
class PlayerTest : public ::testing::Test {
 protected:
  PlayerTest() {
    // Looks up the member anew for each request, so a later assignment to answer also reaches
    // operations that are already under way.
    _meta.client->answer = [this](const RpcRequest& request) -> FakeRpcClient::Answer { return answer(request); };
    _meta.meta->Initialize();
    Profile profile;
    profile.gameInfo.Set().lastBattle.Set().matchId = "match";
    // The ids tell the purchase test where an item belongs: "offer" is a daily offer and "lootbox"
    // a daily lootbox, while "item" stands in the shop items of the config.
    profile.dailyOffers.Set().items.emplace_back().Set().id = "offer";
    profile.dailyLootboxes.Set().items.emplace_back().Set().id = "lootbox";
    // Only "gift" is given the type AdminMessage. "letter" is present but has no type set, which
    // is the difference that the mail test relies on.
    profile.mailbox.Set().new_["gift"].Set().type = protomodel::player::mail::ParcelType::AdminMessage;
    profile.mailbox->new_["letter"].Set();
    protomodel::config::Config config;
    config.dailyOffersItems["offer"].Set();
    config.shopItems["item"].Set().id = "item";
    config.sprintEvents["race"].Set().id = "race";
    config.sprintEvents["race"]->leaderboardId = "board";
    // Unlike "race", this event gets no leaderboard, so that asking for its status must fail.
    config.sprintEvents["walk"].Set();
    _meta.SetLogin(profile, config);
    MetaServer::Connect().Forget();
    MetaServer::Subscribe<ItemPurchaseEvent>(_listener.get(), [this](const ItemPurchaseEvent& event) {
      // A null item is written as "?", which happens when the id bought is not known. The trailing
      // space separates this from the ItemGainedEvent that follows.
      raised += Format("{0}*{1} ", event.purchased ? event.purchased->id : "?", event.purchasedAmount);
    });
    MetaServer::Subscribe<ItemGainedEvent>(_listener.get(), [this](const ItemGainedEvent& event) {
      raised += ToString(event.gainedSourceType) + event.sourceLootboxId;
    });
  }

  // Response needs a result enum with Success and a list addedItems. The answer keeps its own copy
  // of the response and gives it to every request, whatever the method. One item is enough for
  // ItemGainedEvent to be raised.
  template <class Response>
  void AnswerWithItems(Response response = {}) {
    response.result = Response::Result::Success;
    response.addedItems = {"coins#1"};
    answer = [response](const RpcRequest&) { return Any::Pack(response); };
  }

  // The requests of one class since the last time.
  template <class Request>
  std::vector<Request> TakeRequests() {
    std::vector<Request> requests;
    // The loop runs over the list that has been taken out, while the client already has an empty
    // one.
    for (const auto& [method, message] : std::exchange(_meta.client->requests, {}))
      if (auto request = message.Unpack<Request>()) requests.push_back(std::move(*request));
    return requests;
  }

  std::function<FakeRpcClient::Answer(const RpcRequest& request)> answer;
  std::string raised;

 private:
  class Listener final : public Object {};

  TestMeta _meta;
  std::shared_ptr<Object> _listener = New<Listener>();
};

// A match result must reach the backend sooner or later, so it is repeated through silence and
// through errors that may pass. Only InvalidRequest, of the errors tried here, ends it.
TEST_F(PlayerTest, ReportsTheMatchThatItHasBegunUntilTheBackendKnows) {
  const struct {
    protomodel::rpc::RpcErrorType error;
    bool isFinal;
  } cases[] = {{protomodel::rpc::RpcErrorType::InvalidRequest, true},
               {protomodel::rpc::RpcErrorType::Technical, false},
               {protomodel::rpc::RpcErrorType::Unknown, false},
               {protomodel::rpc::RpcErrorType::Maintenance, false}};
  rpc::BeginMatchResponse response;
  response.result = rpc::BeginMatchResponse::Result::Success;
  response.matchId = "match";
  response.profile = *MetaServer::Profile();
  // The profile now names another match than the answer does. The victory below must still report
  // "match", the one that was begun here.
  response.profile->gameInfo->lastBattle->matchId = "on another device";
  answer = [&response](const RpcRequest&) { return Any::Pack(response); };
  const auto begun = MetaServer::BeginMatch({}, {});
  Frames(1, 1s);
  EXPECT_TRUE(begun.Result());
  for (const auto& [error, isFinal] : cases) {
    // Drops what the previous round has sent, so that the count below belongs to this victory
    // alone.
    TakeRequests<rpc::WinMatchRequest>();
    answer = [](const RpcRequest&) { return std::nullopt; };
    const auto won = MetaServer::WinMatch({}, {}, false, 0);
    Frames(10, 1s);
    const auto requests = TakeRequests<rpc::WinMatchRequest>();
    // One request goes out at once and one more in each of the ten seconds. First and last are
    // equal, so the repeats are the same request and not new ones.
    ASSERT_EQ(requests.size(), 11);
    EXPECT_EQ(requests.front(), requests.back());
    EXPECT_EQ(requests.front().matchId, "match");

    answer = [error](const RpcRequest&) -> FakeRpcClient::Answer {
      protomodel::rpc::RpcError refusal;
      refusal.type = error;
      // The fake client reports an error of the backend by throwing, in contrast to the nullopt
      // above, which is no answer at all.
      throw ServerException(refusal);
    };
    Frames(10, 1s);
    EXPECT_EQ(won.IsDone(), isFinal) << ToString(error);
    // A proper answer ends the victories that are still being repeated, so that none of them runs
    // on into the next round.
    answer = [](const RpcRequest&) { return Any::Pack(rpc::MatchResultResponse()); };
    Frames(2, 1s);
    EXPECT_TRUE(won.IsDone());
  }

  // A victory that an earlier run has kept names its own match.
  TakeRequests<rpc::WinMatchRequest>();
  protomodel::requests::MatchState kept;
  kept.matchId = "of an earlier run";
  // The match id handed in takes precedence over the one begun above. The request is read without
  // a frame in between, so it has to be sent during the call.
  MetaServer::WinMatch({}, kept, false, 0).Forget();
  EXPECT_EQ(TakeRequests<rpc::WinMatchRequest>().at(0).matchId, "of an earlier run");
}

// After four requests without an answer the operation fetches the profile. If that has changed,
// the purchase may have gone through, and a fifth request gets the real answer. If not, the
// operation stops with Verdict::Unknown.
TEST_F(PlayerTest, HearsOfWhatTheProfileShowsToHaveHappened) {
  for (const bool hasHappened : {true, false}) {
    // Each round starts from the profile that the player has now. In the second one level 5 is
    // already part of it, so the fetched profile shows no change.
    auto profile = *MetaServer::Profile();
    if (hasHappened) profile.battlePass.Set().level = 5;
    int requests = 0;
    answer = [&](const RpcRequest& request) -> FakeRpcClient::Answer {
      if (request.method == RpcMethod::GetProfile) {
        rpc::ProfileResponse present;
        present.profile = profile;
        return Any::Pack(present);
      }
      // Requests for the profile have returned above and are not counted. The first four others
      // stay unanswered and the fifth succeeds.
      if (++requests <= 4) return {};
      rpc::BuyBattlePassLevelResponse response;
      response.result = rpc::BuyBattlePassLevelResponse::Result::Success;
      response.profile = profile;
      return Any::Pack(response);
    };
    const auto bought = MetaServer::BuyBattlePassLevel(1);
    Frames(20, 1s);
    ASSERT_TRUE(bought.IsDone());
    EXPECT_EQ(bought.Result(), hasHappened);
    // In the second round the result is false, but the verdict keeps it apart from a refusal.
    EXPECT_EQ(bought.Result().verdict, hasHappened ? Verdict::Answered : Verdict::Unknown);
    EXPECT_EQ(requests, hasHappened ? 5 : 4);
  }
}

// Without an answer BeginMatch would go on asking. Cancelling must give false within a frame and
// also stop the requests.
TEST_F(PlayerTest, GivesUpAMatchThatIsCancelled) {
  answer = [](const RpcRequest&) { return std::nullopt; };
  CancellationTokenSource player;
  const auto begun = MetaServer::BeginMatch({}, player.Token());
  Frames(3, 1s);
  player.Cancel();
  Frames(1, 1s);
  EXPECT_FALSE(begun.Result());
  // Discards the requests made up to the cancellation. Any that appear in the three seconds after
  // it would come from a loop that has not ended.
  TakeRequests<rpc::BeginMatchRequest>();
  Frames(3, 1s);
  EXPECT_TRUE(TakeRequests<rpc::BeginMatchRequest>().empty());
}

// The cases fit these rules: a victory with true as third argument gives the smaller of index + 1
// and count - 1, but at least 0. From 7 with a count of 5 that is 4, from 2 it is 3, and a count
// of 0 gives 0. With false the index stays. A defeat takes one off, down to 0 at the lowest.
TEST_F(PlayerTest, BotsFollowTheResults) {
  answer = [](const RpcRequest&) { return Any::Pack(rpc::MatchResultResponse()); };
  const struct {
    int before;
    std::function<void()> end;
    int after;
  } cases[] = {
      {7, [] { MetaServer::WinMatch({}, {}, true, 5).Forget(); }, 4},
      {2, [] { MetaServer::WinMatch({}, {}, true, 5).Forget(); }, 3},
      {2, [] { MetaServer::WinMatch({}, {}, false, 5).Forget(); }, 2},
      {2, [] { MetaServer::WinMatch({}, {}, true, 0).Forget(); }, 0},
      {2, [] { MetaServer::LoseMatch({}, {}).Forget(); }, 1},
      {0, [] { MetaServer::LoseMatch({}, {}).Forget(); }, 0},
  };
  for (const auto& [before, end, after] : cases) {
    MetaServer::ModifyClientInfo([&](auto& info) { info.botIndex = before; });
    end();
    // No frame passes before this, so the index must have changed by the time the call returns.
    EXPECT_EQ(MetaServer::Profile()->clientInfo->botIndex, after);
  }
}

// Without a receipt the item decides the source, and ItemPurchaseEvent comes first: "offer*2
// DailyOfferoffer" is two of "offer", then the source DailyOffer with the id "offer". With a
// receipt the source is Purchase, and ItemPurchaseEvent is not raised, even if the receipt cannot
// be read.
TEST_F(PlayerTest, PurchasesSayWhereTheyWereMade) {
  AnswerWithItems<rpc::PurchaseResponse>();
  const struct {
    std::string item;
    std::string receipt;
    std::string raised;
    // Rows that leave this out expect NoStore, which also holds for a store of unknown name.
    protomodel::purchase::Store store = protomodel::purchase::Store::NoStore;
  } cases[] = {
      {"offer", "", "offer*2 DailyOfferoffer"},
      {"lootbox", "", "lootbox*2 Reinforcementlootbox"},
      {"item", "", "item*2 Bankitem"},
      {"else", "", "?*2 Bankelse"},
      {"item", R"({"Store":"GooglePlay","Payload":"hush-hush"})", "Purchaseitem",
       protomodel::purchase::Store::GooglePlay},
      {"item", R"({"Store":"AppleAppStore"})", "Purchaseitem", protomodel::purchase::Store::AppStore},
      {"item", R"({"Store":"Kiosk"})", "Purchaseitem"},
      {"item", "hush-hush", "Purchaseitem"},
  };
  for (const auto& [item, receipt, expected, store] : cases) {
    raised.clear();
    MetaServer::Purchase(item, receipt, 2).Forget();
    EXPECT_EQ(raised, expected);
    const auto request = TakeRequests<rpc::PurchaseRequest>().at(0);
    EXPECT_EQ(request.store, store) << receipt;
    // The receipt goes to the backend unchanged, even when no store could be read from it.
    EXPECT_EQ(request.receipt, receipt);
  }
  // The marker stands once inside a JSON receipt and once as a receipt that is not JSON, so
  // neither way of handling it may write the text to the log.
  EXPECT_THAT(TestLog::Install().Text(), ::testing::Not(::testing::HasSubstr("hush-hush")));
}

TEST_F(PlayerTest, PaymentLinksComeFromTheBackend) {
  rpc::CreatePaymentLinkResponse response;
  response.paymentLink = "link";
  answer = [&](const RpcRequest&) { return Any::Pack(response); };
  const auto links = MetaServer::YooMoneyServer();
  // The link is already filled in, but the result is not yet Success, so it must not be handed
  // out.
  EXPECT_EQ(links->GetYooMoneyPaymentLink("item", "text", "product").Result(), std::nullopt);
  // The handler refers to this variable, so the change takes effect with the next request.
  response.result = rpc::CreatePaymentLinkResponse::Result::Success;
  EXPECT_EQ(links->GetYooMoneyPaymentLink("item", "text", "product").Result(), "link");
  const auto request = TakeRequests<rpc::CreatePaymentLinkRequest>().at(1);
  // Joins the four fields so that one comparison checks them all, including that the payment
  // system is set to "YooMoney".
  EXPECT_EQ(request.paymentSystem + request.itemId + request.description + request.productId,
            "YooMoneyitemtextproduct");
}

// All three answers bring an item, but just "gift" has the type AdminMessage. "letter" has no type
// and the empty id is not in the mailbox, so both stay without an event.
TEST_F(PlayerTest, OnlyGiftsOfTheBackendAreAnnounced) {
  AnswerWithItems<rpc::MarkMailAsReadResponse>();
  for (const auto* parcel : {"gift", "letter", ""}) MetaServer::MarkMailAsRead(parcel).Forget();
  EXPECT_EQ(raised, "AdminPanel");
}

// A leaderboard is named by its id and its event, joined as "board|race". A single event without a
// leaderboard, like "walk", or missing from the config, like "swim", makes the whole call fail
// before anything is sent.
TEST_F(PlayerTest, LeaderboardsAreNamedByEvent) {
  answer = [](const RpcRequest&) { return Any::Pack(rpc::GetLeaderboardsStatusesResponse()); };
  EXPECT_TRUE(MetaServer::GetLeaderboardsStatuses({"race"}).Result());
  EXPECT_THAT(TakeRequests<rpc::GetLeaderboardsStatusesRequest>().at(0).leaderboards,
              ::testing::ElementsAre("board|race"));
  EXPECT_FALSE(MetaServer::GetLeaderboardsStatuses({"race", "walk"}).Result());
  EXPECT_FALSE(MetaServer::GetLeaderboardsStatuses({"race", "swim"}).Result());
  EXPECT_TRUE(TakeRequests<rpc::GetLeaderboardsStatusesRequest>().empty());
}

TEST_F(PlayerTest, ReportsHaveCleanComments) {
  answer = [](const RpcRequest&) { return Any::Pack(rpc::SendPlayerReportResponse()); };
  // Letters of any script, digits and white space stay, while punctuation, emoji and broken bytes
  // go. The limit of 256 applies before cleaning and counts UTF-16 units: an emoji takes two, so
  // 254 letters and one make 256 and are sent without it, while 255 and one make 257 and are not
  // sent, although the cleaned text would fit.
  const struct {
    std::string dirty;
    // Nullopt means that no request may be sent at all.
    std::optional<std::string> sent;
  } cases[] = {
      {"He cheats!! :", "He cheats "},
      {"Он читер, 2 раза\n", "Он читер 2 раза\n"},
      {"a😀b\xFF", "ab"},
      {std::string(256, 'a'), std::string(256, 'a')},
      {std::string(254, 'a') + "😀", std::string(254, 'a')},
      {std::string(255, 'a') + "😀", std::nullopt},
  };
  for (const auto& [dirty, sent] : cases) {
    MetaServer::SendPlayerReport("he", {}, dirty).Forget();
    const auto requests = TakeRequests<rpc::SendPlayerReportRequest>();
    // Stops the test on a wrong count, so that the element read below exists.
    ASSERT_EQ(requests.size(), sent ? 1 : 0) << dirty;
    if (sent) EXPECT_EQ(requests[0].comment, *sent);
  }
}

}  // namespace
}  // namespace game
