/*
 * Runs the triggered rules through a whole client: a test gives a configuration and a profile as
 * JSON, logs in, makes something happen and reads what the backend then holds or what the client's
 * own profile shows. Client plays both sides, since its RPC answers keep uploaded offers in the
 * same profile that Push changes and sends out. Predictor plays the prediction service and can
 * hold its answer back. Time comes from a StoppedClock, so a test sets the moment first and then
 * passes frames or raises an event for the rules to notice it.
 */
#include <gmock/gmock.h>

#include <sstream>

#include "framework/feature_flags/feature_flags.h"
#include "framework/http/network_http_client.h"
#include "meta/rules/map_selection.h"
#include "meta/server/profile_observer.h"
#include "meta/testing/test_messages.h"
#include "meta/testing/test_meta.h"
#include "meta/triggers/registration.h"
#include "platform/core/json.h"
#include "platform/storage/player_prefs.h"
#include "platform/tasks/completion_source.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "protomodel/cards/common.proto.h"
#include "protomodel/clock.h"
#include "protomodel/shop/offer.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::Any;
using protomodel::StoppedClock;
using ::testing::HasSubstr;

// The prediction service. It is switched on while it has an answer.
class Predictor final : public Implements<IFeatureFlags, INetworkHttpClient> {
 public:
  // The flag's name doesn't matter. A Client built without a prediction has an empty answer here,
  // so its offers are chosen locally.
  bool IsActive(const std::string&) override { return !answer.empty(); }
  std::vector<std::string> GetActiveFlagIds() override { return {}; }

  std::string answer;
  std::string question;
  // Finished from the start, so a call goes straight through. A test puts an unfinished task here
  // to keep the client waiting for its answer.
  Task<> pause = CompletedTask();

 private:
  Task<NetworkResult> MakeCall(Call call) override {
    // Kept before the pause, so the question can be read while the answer is held back. The answer
    // itself is read after the pause, as it stands by then.
    question = call.body;
    co_await pause;
    FromJson(answer, call.response, *call.responseType);
    co_return {};
  }
};

// A logged-in client, whose backend keeps the offers that it is sent.
class Client {
 public:
  // The player's JSON is laid over a profile that has an empty popup collection, so a case names
  // just the fields that matter to it.
  Client(std::string_view config, std::string_view player = "{}", std::string prediction = {})
      : _profile(MessageFrom<Profile>(R"({"clientInfo": {"customPopups": {}}})", player)) {
    // Must be set before the connection below: the login itself triggers offers, and these may
    // already ask for a prediction.
    predictor->answer = std::move(prediction);
    _meta.client->answer = [this](const RpcRequest& request) -> FakeRpcClient::Answer {
      const auto upload = request.message.Unpack<rpc::UpdateOfferCollectionRequest>();
      if (!upload) return Any::Pack(rpc::SaveClientResponse());
      // Counted before the check for silence, so an upload that gets no answer counts as well,
      // though the backend's profile stays as it was.
      ++uploads;
      if (isSilent) return {};
      // The uploaded collection replaces the old one as a whole, and the answer carries the
      // complete profile back to the client.
      _profile.offersCollection = upload->collection;
      rpc::UpdateOfferCollectionResponse response;
      response.result = rpc::UpdateOfferCollectionResponse::Result::Success;
      response.profile = _profile;
      return Any::Pack(response);
    };
    // The order matters: the login's profile and configuration must be in place before the client
    // connects. Waiting for the result lets a test ask for the offers right after construction.
    _meta.meta->Initialize();
    _meta.SetLogin(_profile, MessageFrom<Config>(config));
    MetaServer::Connect().Result();
  }

  void Disconnect() { _meta.client->Disconnect(); }
  // The backend changes the profile by itself.
  void Push(std::string_view changes) {
    rpc::UpdateEvent update;
    // One assignment serves both sides, so the backend's profile and the pushed one can't differ.
    // The changes are merged in: a field that they don't mention stays, and null removes one.
    update.profile = _profile = MessageFrom<Profile>(protomodel::ToJson(_profile), changes);
    _meta.client->Push(RpcMethod::Update, update);
  }

  // Those that the backend has.
  std::string Offers() const {
    // Joined in the order of the collection, so the expected strings fix the order as well as the
    // ids. A profile without a collection gives an empty string.
    std::vector<std::string> ids;
    for (const auto& offer : _profile.offersCollection.OrEmpty().activeOffers) ids.push_back(offer->id);
    return Join(ids, " ");
  }

  // Declared before _meta, whose initializer registers this object. Members are built in the order
  // of declaration, so further down it would be registered while still null.
  const std::shared_ptr<Predictor> predictor = New<Predictor>();
  int uploads = 0;
  bool isSilent = false;

 private:
  Profile _profile;
  TestMeta _meta{[this](ContainerBuilder& builder) {
    builder.RegisterInstance<IFeatureFlags>(predictor);
    builder.RegisterInstance<INetworkHttpClient>(predictor);
    RegisterTriggeredRules(builder);
  }};
};

// Each entry is what an offer has beside, or in place of, the fields of a plain login offer.
std::string WithOffers(std::initializer_list<std::string_view> offers) {
  // The one sub-offer that the offers below are composed of. An offer whose composition is emptied
  // by a case counts as broken.
  auto config = nlohmann::ordered_json::parse(R"({"subOffers": {"sub": {"slots": {"1": "Coins"}}}})");
  // Offers are named by their position: the first is "a", the second "b", the third "c". The
  // expectations of the tests rely on this.
  for (char id = 'a'; const auto changes : offers) {
    auto& offer = config["offers"][std::string(1, id)] = nlohmann::ordered_json::parse(R"({"triggerParams": {},
      "triggerSecondary": "NoneTrigger", "lifeTime": 100, "quantity": 1, "weight": 1, "composition": ["sub"]})");
    // The id moves on here, after the key above has used it, so key and field agree.
    offer["id"] = std::string(1, id++);
    // A merge patch adds or replaces fields, and null takes one away: {"triggerParams": null}
    // leaves an offer without parameters, which a login then doesn't bring.
    offer.merge_patch(nlohmann::ordered_json::parse(changes));
  }
  return config.dump();
}

class TriggersTest : public ::testing::Test {
 protected:
  // The login happens at 1000, so an offer with the usual lifeTime of 100 runs out at 1100. A
  // later StoppedClock in a test moves the time on.
  const StoppedClock clock{1000};
};

// Each case has one login at 1000 and expects the ids that the backend holds afterwards, those
// that the player had before included. A lifetime of -1 keeps an offer from running out, while one
// of 1000 is already over at that moment.
TEST_F(TriggersTest, ALoginBringsTheOffersThatSuitThePlayer) {
  constexpr auto kSlot = R"({"slot": 1})";
  constexpr auto kFamily = R"({"family": "f"})";
  // Offers chosen earlier in the same login count: "b" is blocked by "a", which has only just
  // begun. Among cooldowns a timer of 1001 still holds its slot or offer at 1000, but one of 1000
  // has ended, so "b" alone gets in. By weight, 1e-9 against 1 leaves "a" about one chance in a
  // billion. A family that is bought out keeps its offer away while another offer is active, but
  // not when there is none.
  const struct {
    const char* name;
    std::string config;
    const char* player;
    std::string offers;
  } cases[] = {
      {"one of a family", WithOffers({kFamily, kFamily, "{}"}), "{}", "a c"},
      {"one for a slot, by weight", WithOffers({R"({"slot": 1, "weight": 1e-9})", kSlot}), "{}", "b"},
      {"blocked by a new one", WithOffers({kSlot, R"({"slot": 2, "blockedByActiveOffers": ["a"]})"}), "{}", "a"},
      {"another trigger", WithOffers({R"({"trigger": "OnBattleEnd"})", R"({"triggerParams": null})"}), "{}", ""},
      {"another platform", WithOffers({R"({"platforms": ["Ios"]})"}), "{}", ""},
      {"a slot that is taken", WithOffers({kSlot, kSlot, "{}"}),
       R"({"offersCollection": {"activeOffers": [{"id": "a", "lifetime": -1}]}})", "a c"},
      {"cooldowns", WithOffers({kSlot, R"({"slot": 2})", "{}"}),
       R"({"offersCollection": {"slotsTimers": {"1": 1001, "2": 1000}, "offersTimers": {"c": 1001}}})", "b"},
      {"bought", WithOffers({"{}", R"({"repeatable": true})", R"({"exceptingOfferIds": ["a"]})"}),
       R"({"purchasedOfferAmountById": {"a": 1, "b": 1}})", "b"},
      {"its family is bought out, beside another offer", WithOffers({kFamily, "{}"}),
       R"({"offersCollection": {"purchasedAmountByFamily": {"f": 1}, "activeOffers": [{"id": "b", "lifetime": -1}]}})",
       "b"},
      {"its family is bought out, alone", WithOffers({kFamily}),
       R"({"offersCollection": {"purchasedAmountByFamily": {"f": 1}}})", "a"},
      {"run out, for the second time", WithOffers({"{}", R"({"repeatable": true})"}),
       R"({"offersCollection": {"activeOffers": [{"id": "a", "lifetime": 1000}, {"id": "b", "lifetime": 1000}],
           "expiredOffersById": {"a": {}}}})",
       "b"},
      {"beside broken ones", WithOffers({R"({"composition": []})", R"({"composition": []})", "{}"}),
       R"({"offersCollection": {"activeOffers": [{"id": "a", "lifetime": -1}]}})", "a c"},
  };
  // The constructor returns when the login is done, so a temporary client is enough here.
  for (const auto& [name, config, player, offers] : cases) EXPECT_EQ(Client(config, player).Offers(), offers) << name;
}

TEST_F(TriggersTest, OffersAreUploadedOnlyWhenTheyChange) {
  // The slot's cooldown runs from the offer's start, not from its end: begun at 1000, the offer is
  // over at 1100 and the slot is free at 1200.
  const Client client(WithOffers({R"({"slot": 1, "slotCooldown": 200})"}));
  // No offer waits for this trigger, so it mustn't cause an upload. The first moment below still
  // expects just the one from the login.
  MetaServer::Raise<RatingReceivedEvent>();
  class Screen final : public Object {};
  const auto screen = New<Screen>();
  // Starts at one for the login's change, which came before anyone listened. From then on it must
  // keep step with the uploads.
  int changes = 1;
  const auto news = MetaServer::Listen<ProfileChangedEvent>(screen.get(), [&](const auto&) { ++changes; });
  // Time, offers and total uploads. At 1099 nothing has changed, at 1100 the offer is gone, at
  // 1199 the cooldown still runs, and its end at 1200 changes the collection once more although no
  // offer comes or goes.
  const std::tuple<int, std::string, int> moments[] = {{1099, "a", 1}, {1100, "", 2}, {1199, "", 2}, {1200, "", 3}};
  for (const auto& [time, offers, uploads] : moments) {
    const StoppedClock later(time);
    // Many frames pass at one standing moment, so a change that was uploaded repeatedly would show
    // in the count.
    Frames(20, 1s);
    EXPECT_EQ(std::pair(client.Offers(), client.uploads), std::pair(offers, uploads)) << time;
    EXPECT_EQ(changes, uploads);  // Screens hear of it.
  }
}

// Another device may have got other offers by then. Whoever sleeps finds out late that his line is gone.
TEST_F(TriggersTest, WhatHasRunOutIsToldOnThisLineOrNotAtAll) {
  // The login makes the first upload. If the line is gone before the offer runs out, the count
  // stays at one. Otherwise the upload at 1100 is the second, gets no answer, and isn't repeated
  // after the disconnection.
  for (const bool isNoticedFirst : {true, false}) {
    Client client(WithOffers({"{}"}));
    // Set after the login, whose own upload has to be answered for the offer to reach the backend.
    client.isSilent = true;
    if (isNoticedFirst) client.Disconnect();
    const StoppedClock later(1100);
    Frames(1, 2s);
    client.Disconnect();
    // Long enough for a repeated upload to show, were there one.
    Frames(20, 2s);
    EXPECT_EQ(client.uploads, isNoticedFirst ? 1 : 2);
  }
}

TEST_F(TriggersTest, WhatHappensIsMatchedWithTheConfiguredTrigger) {
  using protomodel::cards::Nation;
  // For a battle's end the first number asks for a victory and the second for a least value: with
  // 1 and 3, a won battle with 4 matches, a won one with 2 doesn't, and neither does a lost one
  // with 3.
  constexpr auto kThreeWins = R"({"trigger": "OnBattleEnd", "triggerParams": {"firstNumber": 1, "secondNumber": 3}})";
  const struct {
    const char* trigger;
    std::function<void(Client&)> happen;
    bool isStarted;
  } cases[] = {
      {kThreeWins, [](Client&) { MetaServer::Raise<BattleEndEvent>(true, 4); }, true},
      {kThreeWins, [](Client&) { MetaServer::Raise<BattleEndEvent>(true, 2); }, false},
      {kThreeWins, [](Client&) { MetaServer::Raise<BattleEndEvent>(false, 3); }, false},
      {R"({"trigger": "OnNationLvlUped", "triggerParams": {"firstWord": "USA"}})",
       [](Client&) { MetaServer::Raise<NationLevelGainedEvent>(1, 2, Nation::USA); }, true},
      {R"({"trigger": "OnLeagueReward", "triggerParams": {"firstWord": "Road"}})",
       [](Client&) { MetaServer::Raise<LeagueRewardEvent>("road"); }, false},
      {R"({"trigger": "OnUnitTrained"})",
       [](Client& client) { client.Push(R"({"inventory": {"cards": {"jeep": {"subLevel": 1}}}})"); }, true},
      {R"({"trigger": "OnNewUnitReceived", "triggerParams": {"firstWord": "tank"}})",
       [](Client& client) { client.Push(R"({"inventory": {"cards": {"tank": {}}}})"); }, true},
  };
  // The offers here don't have the login's trigger, so an "a" can come from the event alone. The
  // words are compared with regard to case: "Road" isn't met by "road".
  for (const auto& [trigger, happen, isStarted] : cases) {
    // The jeep is there from the start, so its new subLevel is training, while the tank that
    // another case pushes is a new unit. Both are found by comparing profiles; no test raises
    // these events itself.
    Client client(WithOffers({trigger}), R"({"inventory": {"cards": {"jeep": {}}}})");
    happen(client);
    EXPECT_EQ(client.Offers(), isStarted ? "a" : "") << trigger;
  }
}

TEST_F(TriggersTest, ThePredictionServiceMayChooseTheOffer) {
  const struct {
    const char* answer;
    // The offer chosen beside "c", and the group that is recorded with it.
    std::string offer, group;
  } cases[] = {
      {R"({"prediction": {"abTestGroup": "Control", "predictedValue": "b"}})", "b", "Control"},
      {R"({"prediction": {"abTestGroup": "control", "predictedValue": "b"}})", "a", "control"},
      {R"({"prediction": {"abTestGroup": "B", "predictedValue": null}})", "a", "B"},
      {R"({"prediction": {"abTestGroup": "B", "predictedValue": "z"}})", "a", "localGenerated"},
      {"{}", "a", "localGenerated"},
  };
  for (const auto& [answer, offer, group] : cases) {
    // Weight 0 keeps "b" out of the local draw, so "b" can come from the prediction alone.
    // "Control" must match in case to have its value taken. An unknown value such as "z" is
    // dropped together with its group, but a null value keeps the group and leaves the choice to
    // the draw.
    const Client client(WithOffers({R"({"slot": 1})", R"({"slot": 1, "weight": 0})", R"({"slot": 3})"}),
                        R"({"info": {"id": "me", "created": 1250},
                            "offersCollection": {"activeOffers": [{"id": "c", "lifetime": -1}]}})",
                        answer);
    EXPECT_EQ(client.Offers(), "c " + offer) << answer;
    // Index 1, because "c" was active before the login and stands first.
    EXPECT_EQ(ValueAt("/offersCollection/activeOffers/1/assetarioGroup", *MetaServer::Profile()), group) << answer;
    // The creation time of 1250 is in milliseconds, which makes 1.25 seconds after the start of
    // 1970.
    EXPECT_THAT(client.predictor->question,
                HasSubstr(R"("userId":"me","country":"","state":null,"installDate":"1970-01-01T00:00:01.25Z")"));
    // Both offers for slot 1 are named, even the one that the local draw can't pick, and "c" is
    // reported as the holder of the other slot.
    EXPECT_THAT(client.predictor->question,
                HasSubstr(R"("slotNum":"1","otherSlotOffers":{"slot_3":"c"},"filtered_offers":["a","b"])"));
  }
}

TEST_F(TriggersTest, AnOldOfferCollectionIsNeverUploadedOverANewerProfile) {
  constexpr auto kAfterBattle = R"({"trigger": "OnBattleEnd"})";
  // Built without a prediction, so the login brings "a" at once. The other two wait for a battle's
  // end.
  Client client(WithOffers({"{}", kAfterBattle, kAfterBattle}));
  TaskCompletionSource<> answered;
  client.predictor->answer = R"({"prediction": {}})";
  // From here a call for a prediction hangs until the source below is completed, which leaves time
  // for the profile to change in between.
  client.predictor->pause = answered.Task();
  MetaServer::Raise<BattleEndEvent>(false, 0);
  MetaServer::Raise<BattleEndEvent>(false, 0);
  // The backend drops the active offers and records "a" and "b" as bought while the battles'
  // triggers are unfinished.
  client.Push(R"({"offersCollection": {"activeOffers": []}, "purchasedOfferAmountById": {"a": 1, "b": 1}})");
  answered.TrySetResult();
  // An upload built on the profile from before the push would bring "a" back. Worked out from the
  // newer one, "b" is bought and only "c" is left to start.
  EXPECT_EQ(client.Offers(), "c");
}

TEST_F(TriggersTest, PopupsAndPollsStartOnceAndLapse) {
  // "bound" names an event that the configuration doesn't have, so it never appears. The player's
  // "old" popup has no entry here and is removed, while "news" stays watched and doesn't start
  // again.
  const Client client(R"({
    "customPopupTriggers": {
      "news": {"id": "news", "triggerParams": {}, "conditions": {"lifeTime": {"startTime": -1, "endTime": -1}}},
      "sale": {"id": "sale", "triggerParams": {}, "conditions": {"lifeTime": {"endTime": 1500}}},
      "bound": {"id": "bound", "triggerParams": {}, "eventBoundId": "gone"}},
    "polls": {
      "first": {"id": "first", "trigger": "OnRatingReceived", "lifeTime": 500, "endTime": -1},
      "second": {"id": "second", "trigger": "OnRatingReceived", "lifeTime": -1, "endTime": -1, "lastLogin": 1}}})",
                      R"({"clientInfo": {"customPopups": {"popups": {"old": {}, "news": {"state": "Watched"}}}}})");
  const struct {
    std::int64_t time;
    std::string popups, activePoll;
  } moments[] = {
      {1000, R"({"news":{"state":"Watched"},"sale":{"id":"sale","state":"Active"}})", "first"},
      {1501, R"({"news":{"state":"Watched"}})", ""},
      {protomodel::kDay, R"({"news":{"state":"Watched"}})", "second"},
  };
  // Raising the event makes the rules look at the time. "sale" ends at 1500, and "first", begun at
  // 1000 with a lifeTime of 500, ends then too, so both are gone at 1501. "first" doesn't return
  // on a later event, and "second" is still held back at 1501 but active after a day.
  for (const auto& [time, popups, activePoll] : moments) {
    const StoppedClock later(time);
    MetaServer::Raise<RatingReceivedEvent>();
    // ValueAt gives compact JSON for an object, a bare word for a string, and an empty string
    // where there is nothing, as with the poll at 1501.
    EXPECT_EQ(ValueAt("/clientInfo/customPopups/popups", *MetaServer::Profile()), popups) << time;
    EXPECT_EQ(ValueAt("/clientInfo/pollsCollection/activePolls/0/id", *MetaServer::Profile()), activePoll) << time;
  }
}

// The popup makes the client announce its profile again, in the middle of the comparison.
TEST_F(TriggersTest, TheObserverTellsEachDifferenceOnce) {
  Client client(R"({"leagues": [{}, {"points": 100}, {"points": 200}], "ratingRewards": [{"id": "r", "points": 100}],
    "customPopupTriggers": {"p": {"id": "p", "trigger": "OnNewUnitReceived", "triggerParams": {"firstWord": "tank"}}}})");
  // Each step is merged into the result of the one before. The second swaps the tank for the jeep,
  // so the number of cards stays the same, and no new unit is expected.
  const std::pair<const char*, std::string> steps[] = {
      {R"({"inventory": {"cards": {"tank": {}}, "generals": {"patton": {}}}})", "NewUnitsReceived NewGeneralReceived"},
      {R"({"inventory": {"cards": {"tank": null, "jeep": {}}, "generals": {"patton": {"level": 2}}}})",
       "GeneralLevelUped"},
      {R"({"inventory": {"progress": {"levelByNation": {"1": 1, "3": 2}, "experienceByNation": {"3": 9}}}})",
       "ExperienceGained NationLevelGained"},
      {R"({"rating": {"1": 150}, "ratingTotalMax": 150})", "LeagueRewardsCountChanged RatingChanged"},
      {R"({"rating": {"1": 250}, "ratingTotalMax": 250, "leagues": {"collectedRatingRewards": ["r"]},
           "mailbox": {"new": {"m": {}}}})",
       "LeagueRewardsCountChanged LeagueRewardTaken NewMail RatingChanged"},
  };
  for (const auto& [changes, expected] : steps) {
    // Drops what the login and the earlier steps have logged, so the text holds this push alone.
    TestLog::Install().Clear();
    client.Push(changes);
    std::vector<std::string> events;
    std::istringstream log(TestLog::Install().Text());
    // Cuts the name out of a log line: in "Invoke NewMailEvent" the last "Event" begins at 14, so
    // seven characters from 7 on give "NewMail". The order of the log is kept, and a second
    // announcement would show as a repeated name.
    for (std::string line; std::getline(log, line);)
      if (line.starts_with("Invoke ")) events.push_back(line.substr(7, line.rfind("Event") - 7));
    EXPECT_EQ(Join(events, " "), expected);
  }
  // A card stays marked as new even after a later profile has lost it, as the tank shows.
  EXPECT_TRUE(ProfileObserver::IsNewCard("tank") && ProfileObserver::IsNewGeneral("patton"));
  EXPECT_FALSE(ProfileObserver::IsNewCard("jeep"));
  EXPECT_EQ(ProfileObserver::PreviousLeagueIdx(), 0);
}

TEST_F(TriggersTest, AWonMapIsPlayedNextAndASprintsMapIsSelected) {
  using enum protomodel::requests::BattleMode;
  // "duel" is stored under the custom 1X1 mode, but its priority shows in the AI and plain 1X1
  // modes. "prize" is a sprint's reward, so it is selected for both 2X2 modes instead of getting a
  // priority, and a ranked map gets neither.
  constexpr auto kMaps = R"({"sprintEvents": {"s": {"rewards": {"10": {"reward": "prize"}}}}, "maps": {
    "duel": {"id": "duel", "battleMode": "CustomPvpMode1X1"}, "teams": {"id": "teams", "battleMode": "PvpMode2X2"},
    "prize": {"id": "prize", "battleMode": "CustomPvpMode2X2"}, "ranked": {"id": "ranked", "battleMode": "RankedMatches"}}})";
  const struct {
    const char* won;
    // Six ids with five commas between them. In the first case "gone" isn't configured and is
    // passed over, and "duel", the next one, is taken alone: "teams" gets no priority.
    std::string priority, selected;  // of each mode below
  } cases[] = {
      {R"(["gone", "duel", "teams"])", "duel,duel,,,,", ",,,,,"},
      {R"(["teams"])", ",,,teams,,", ",,,,,"},
      {R"(["prize"])", ",,,,,", ",,,prize,prize,"},
      {R"(["ranked"])", ",,,,,", ",,,,,"},
  };
  const auto ofEachMode = [](auto mapOf) {
    std::vector<std::string> ids;
    for (const auto mode : {AiMode1X1, PvpMode1X1, CustomPvpMode1X1, PvpMode2X2, CustomPvpMode2X2, RankedMatches})
      ids.push_back(mapOf(mode));
    return Join(ids, ",");
  };
  const TemporaryFolder folder;
  // The choice of maps outlives a client in the preferences, so the test uses a file of its own
  // and empties it before each case.
  PlayerPrefs::Open(folder.Path() / "preferences.json");
  for (const auto& [won, priority, selected] : cases) {
    PlayerPrefs::DeleteAll();
    Client client(kMaps);
    client.Push("{}");
    // Doubled braces come out single, and {0} takes the array as it is, giving {"inventory":
    // {"maps": ["teams"] } } in the second case.
    client.Push(Format(R"({{"inventory": {{"maps": {0} }} }})", won));
    EXPECT_EQ(ofEachMode(PriorityMapHelper::GetPriorityMap), priority) << won;
    EXPECT_EQ(ofEachMode(MapSelectionExt::GetSelectedMapId), selected) << won;
    // One mode of each size is enough: clearing the custom 1X1 mode must also clear "duel" from
    // the AI and plain 1X1 modes, where it was shown.
    for (const auto mode : {CustomPvpMode1X1, PvpMode2X2}) PriorityMapHelper::ClearPriorityMap(mode);
    EXPECT_EQ(ofEachMode(PriorityMapHelper::GetPriorityMap), ",,,,,") << won;
  }
}

TEST_F(TriggersTest, TriggersGoOnWhenTheProfileLosesItsParts) {
  // The second JSON is merged over the first, so one event can start an offer, a popup and a poll.
  const auto config = MessageFrom<Config>(WithOffers({R"({"trigger": "OnRatingReceived"})"}), R"({
    "leagues": [{}], "customPopupTriggers": {"p": {"id": "p", "trigger": "OnRatingReceived", "triggerParams": {}}},
    "polls": {"q": {"id": "q", "trigger": "OnRatingReceived", "lifeTime": -1, "endTime": -1}}})");
  Client client(protomodel::ToJson(config), R"({"info": {}, "dailyQuestsSession": {"quests": {"gone": {}}},
    "inventory": {"cards": {"gone": {}}, "maps": ["gone"], "hornOfPlenty": {}}, "mailbox": {"new": {"m": {}}}})");
  // Null removes each part, even the popup collection that the constructor put in. The rules must
  // create what they need anew, and the comparison with the fuller profile before mustn't fail on
  // what is absent.
  client.Push(R"({"info": null, "clientInfo": null, "dailyQuestsSession": null, "inventory": null, "mailbox": null})");
  MetaServer::Raise<RatingReceivedEvent>();
  EXPECT_EQ(client.Offers(), "a");
  EXPECT_EQ(ValueAt("/clientInfo/customPopups/popups/p/state", *MetaServer::Profile()), "Active");
  EXPECT_EQ(ValueAt("/clientInfo/pollsCollection/activePolls/0/id", *MetaServer::Profile()), "q");
}

}  // namespace
}  // namespace game
