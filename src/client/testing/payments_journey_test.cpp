// Every button that pays, gives or exchanges, with whatever may happen to the call behind it: the player gets what he
// has pressed for once, or it has cost him nothing. With GAME_MISHAPS set all of them meet every mishap; otherwise the
// line is cut for some.
#include <gmock/gmock.h>

#include <algorithm>

#include "backend/backend.h"
#include "client/testing/call_timeout.h"
#include "client/testing/held_profile.h"
#include "client/testing/journey.h"
#include "client/testing/number_from.h"
#include "client/testing/open_features.h"
#include "client/testing/passing_time.h"
#include "client/testing/rewards.h"
#include "client/testing/seen_objects.h"
#include "client/testing/way_back.h"
#include "features/jokers/exchange.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/state_runner.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "net/testing/test_client.h"
#include "platform/storage/player_prefs.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/selectable.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/config/config.h"
#include "protomodel/events/in_game_event.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "protomodel/quest/daily_quests_session.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using Trouble = Backend::Trouble;

constexpr auto kCard = "usa_infantry";
constexpr auto kDressedCard = "usa_tank";
constexpr auto kGeneral = "usa_general_scout";
constexpr auto kSprint = "sprint_victory";

// Where the way to the button begins. Begin leaves the client in the menu, so Menu needs no
// further step; GoToButton opens the other screens by code before it takes the first step.
enum class From : std::uint8_t { Menu, Unit, Jokers, MasteryJokers };

// One thing to press and what must come of it. The test reads the count before the press and again
// afterwards, and the difference must be exactly the change, or 0 if the payment wasn't made. A
// change of 2, as for Training and SkillLevel, means that both clicks of a double click count; a
// change of 1 means that the second must have no effect.
struct Payment {
  const char* name;
  std::vector<std::string> way;  // to the button; with a colon it is a text, with an apostrophe something to type
  const char* button;
  // A plain function pointer, so the lambdas in the table can't capture anything. It is given the
  // profile that the client holds, not the backend's, so goods count when the client has heard of
  // them.
  std::int64_t (*count)(const Profile& profile);  // goods that have come, or money that is left
  int change = 1;                                 // of the count, by two clicks in one frame
  // Changes the backend's profile before each mishap. Renew restores the untouched profile first,
  // so this needn't undo anything that an earlier run has left.
  void (*prepare)(Profile&) = nullptr;
  bool isForMoney = false;  // which the store takes
  From from = From::Menu;
  const char* card = kCard;     // whose screen it is
  bool needsNewClient = false;  // because one offers it once, or keeps what was typed
};

// A template rather than a function with a parameter, because each currency then has an address of
// its own that fits Payment's count.
template <CurrencyId kId>
std::int64_t Has(const Profile& profile) {
  return profile.GetCurrencyAmount(kId);
}
constexpr auto* kCoins = &Has<CurrencyId::Coins>;
constexpr auto* kTokens = &Has<CurrencyId::Tokens>;

// Returns a copy, so changing it leaves the profile as it was; EditCard puts the changed card
// back. The card must be in the inventory.
protomodel::cards::Card CardIn(const Profile& profile, const char* id = kCard) {
  return *profile.inventory->cards.At(id);
}
// The payments for skills all look at slot 0, the one that GiveSkill fills. If nothing is in it,
// the empty skill stands in, and HasSkill gives 0 for its missing id.
auto SkillIn(const Profile& profile) { return CardIn(profile).skillBySlot.Get(0).OrEmpty(); }
std::int64_t HasSkill(const Profile& profile) { return !SkillIn(profile).id.empty(); }
// Adds up all rarities, so a payment with jokers is judged by how many went, whichever rarities
// they were of.
std::int64_t Sum(const protomodel::cards::JokerCollection& jokers) {
  std::int64_t sum = 0;
  for (const auto& [rarity, count] : jokers.byRarity) sum += count;
  return sum;
}
// An item counts as bought when it is no longer enabled. The free gift and the offer with a price
// are both counted this way.
std::int64_t BoughtDailyOffers(const Profile& profile) {
  return std::ranges::count_if(profile.dailyOffers->items, [](const auto& item) { return !item->enabled; });
}
std::int64_t HasSubscription(const Profile& profile) { return profile.subscription.OrEmpty().endTime > 0; }
std::int64_t TakenPassRewards(const Profile& profile) {
  return std::ranges::count_if(profile.battlePass->blocks,
                               [](const auto& block) { return block.second->rewardClaimed; });
}
// How many rewards one press collects depends on the level of the pass, so the result is brought
// down to 0 or 1. At level 5, five claimed blocks give 1 and four give 0, and the expected change
// can stay 1.
std::int64_t HasAllPassRewards(const Profile& profile) {
  return TakenPassRewards(profile) >= profile.battlePass->level;
}
// This and Sprint return references into the given profile, which must outlive them. Both
// dereference what they find without asking, so the fund and the event have to be there.
const protomodel::growthfund::GrowthFund& Fund(const Profile& profile) { return *profile.growthFunds.At("USA"); }
const protomodel::events::InGameEvent& Sprint(const Profile& profile) {
  return *FindById(kSprint, profile.eventsCollection->activeEvents);
}

// CardIn gives a copy, so the edited card has to be set again under its id; without that the edit
// would be lost.
void EditCard(Profile& profile, const char* id, const std::function<void(protomodel::cards::Card&)>& edit) {
  auto card = CardIn(profile, id);
  edit(card);
  profile.inventory->cards.Set(id, card);
}
// Gives the upgrades something to raise. With two clicks SkillLevel takes the level from 1 to 3,
// and SkillRarity takes the rarity from 1 to 2.
void GiveSkill(Profile& profile) {
  EditCard(profile, kCard, [](auto& card) {
    protomodel::skill::Skill skill;
    skill.id = "unit_drill";
    skill.level = 1;
    skill.rarity = 1;
    card.skillBySlot.Set(0, skill);
  });
}
void CompleteDailyQuests(Profile& profile) {
  for (auto& [id, quest] : profile.dailyQuestsSession->quests) {
    quest->isComplete = true;
    for (auto& [stepId, step] : quest->steps) step->param = 1000;
  }
}
// With the other crates gone, the click on a price in the shop can reach none but this kind, for
// which the expected 50 and 500 tokens hold.
void SellOfficersCratesAlone(Profile& profile) {
  std::erase_if(profile.dailyLootboxes->items, [](const auto& item) { return item->reward != "lootbox_large"; });
}
void CompleteMarathonQuests(Profile& profile) {
  for (auto& [id, quest] : profile.marathon->days.At(1)->quests) quest->isComplete = true;
}

// The order of the rows matters to a short run, which takes each third one: Coins, Crates,
// DailyGift and so on. A row that is put in between shifts the choice for all that follow it.
const Payment kPayments[] = {
    // The shop.
    {"Coins", {"ShopButton", "CoinsTab", "Coins/Buy"}, "YesButton", kTokens, -20},
    {"SkillPoints", {"ShopButton", "SkillPointsTab", "SkillPoints/Buy"}, "YesButton", kTokens, -40},
    {"Crate",
     {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage"},
     "BuySingle",
     kTokens,
     -50,
     &SellOfficersCratesAlone},
    {"Crates",
     {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage"},
     "BuyMultiple",
     kTokens,
     -500,
     &SellOfficersCratesAlone},
    {"CrateForExchangedTokens",
     {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle"},
     "ExchangeCurrencyWindow/Confirm",
     kTokens,
     -14,
     [](Profile& profile) { profile.currencies[CurrencyId::Coins] = 0; }},
    {"CrateForBoughtTokens",
     {"ShopButton", "CratesTab", "Lootboxes/SlotCurrencyImage", "BuySingle", "ExchangeCurrencyWindow/Confirm"},
     "BuyCurrencyWindow/Buy",
     [](const Profile& profile) { return Has<CurrencyId::Tokens>(profile) / 1000; },  // the crate takes few
     1,
     [](Profile& profile) { profile.currencies[CurrencyId::Coins] = profile.currencies[CurrencyId::Tokens] = 0; },
     true},
    {"DailyGift", {"ShopButton", "DailyTab"}, "DailyOffers/Buy", &BoughtDailyOffers},
    {"DailyOffer", {"ShopButton", "DailyTab", "DailyOffers/SlotCurrencyImage"}, "YesButton", &BoughtDailyOffers},
    {"NewDailyOffers", {"ShopButton", "DailyTab"}, "RefreshDailyOffersButton", kTokens, -10},
    {"Offer", {"ShopButton", "OffersTab"}, "SpecialOffers/CurrencyIcon", kTokens, -300},
    {"OfferForMoney",
     {"ShopButton", "OffersTab"},
     ":$3.99",
     [](const Profile& profile) -> std::int64_t { return profile.purchasedOfferAmountById.Get("supplies"); },
     1,
     nullptr,
     true},
    {"Tokens", {"ShopButton", "TokensTab"}, "Tokens/Buy", kTokens, 100, nullptr, true},
    {"Trial", {"ShopButton", "SubscriptionTab"}, "Subscription/TrialButton", &HasSubscription},
    {"Subscription", {"ShopButton", "SubscriptionTab"}, "Subscription/BuyButton", &HasSubscription, 1, nullptr, true},

    // The pass and the quests.
    {"Pass",
     {"BattlePassButton", "BuyBattlePassButton"},
     "SuperbOption/BuyButton",
     [](const Profile& profile) -> std::int64_t { return profile.battlePass->purchased; },
     1,
     nullptr,
     true},
    {"PassLevel",
     {"BattlePassButton", "BuyNextLevelButton"},
     "BattlePassBuyLevelPopup/Button",
     [](const Profile& profile) -> std::int64_t { return profile.battlePass->level; }},
    {"PassReward", {"BattlePassButton"}, "FreeSlot/Card", &TakenPassRewards},
    {"PassRewards", {"BattlePassButton"}, "BattlePassCollectAllButton", &HasAllPassRewards},
    {"DailyQuest",
     {"BattlePassButton", "DailyTab"},
     "ScrollRect/CollectButton",
     [](const Profile& profile) -> std::int64_t { return profile.dailyQuestsSession->GetCompletedQuestsCount(); },
     1,
     &CompleteDailyQuests},
    {"QuestChest",
     {"BattlePassButton", "DailyTab"},
     "Chests1/CollectButton",
     [](const Profile& profile) -> std::int64_t {
       // The state is worked out from the config that the client has loaded, so this count can't
       // be taken without a running client.
       return profile.dailyQuestsSession->GetRewardStateByIndex(0, *MetaServer::Config()) ==
              protomodel::quest::RewardState::Taken;
     },
     1,
     [](Profile& profile) {
       CompleteDailyQuests(profile);
       // The count is asked for again at each quest, so no more ids are added once it has reached
       // 2. Quests that the profile already counts make the number of added ones smaller.
       for (const auto& [id, quest] : profile.dailyQuestsSession->quests)
         if (profile.dailyQuestsSession->GetCompletedQuestsCount() < 2)
           profile.dailyQuestsSession->takenRewardQuests.push_back(id);
     }},
    {"WeeklyQuest",
     {"BattlePassButton", "WeeklyTab"},
     "CollectButton",
     [](const Profile& profile) { return std::ssize(profile.battlePass->weeks.At(0)->completedQuests); },
     1,
     [](Profile& profile) {
       // The quests are completed, but completedQuests is left alone: it is what the count
       // measures, and the press itself must make it grow by one.
       for (auto& [id, quest] : profile.battlePass->weeks.At(0)->quests) {
         quest->isComplete = true;
         for (auto& [stepId, step] : quest->steps) step->param = 1000;
       }
     }},

    // The rating road and its funds.
    {"RoadReward",
     {"RatingRoadButton"},
     "GloryRoadPanel/BasicSlot/Card",
     [](const Profile& profile) { return std::ssize(profile.leagues->collectedRatingRewards); },
     1,
     [](Profile& profile) { profile.leagues->collectedRatingRewards.clear(); }},
    {"RoadFundRewards",
     {"RatingRoadButton"},
     "GloryRoadPanel/BtnCollectAllGrowthFundRewards",
     [](const Profile& profile) -> std::int64_t { return !profile.leagues->growthFund->collectedRewards.empty(); },
     1,
     [](Profile& profile) { profile.leagues->growthFund.Set().activated = true; }},
    {"NationReward",
     {"RatingRoadButton", "NationsTab"},
     "NationsFundPanel/BasicSlot/Card",
     [](const Profile& profile) { return std::ssize(Fund(profile).collectedBasicRewards); }},
    {"NationRewards",
     {"RatingRoadButton", "NationsTab"},
     "NationsFundPanel/BtnCollectAllGrowthFundRewards",
     [](const Profile& profile) -> std::int64_t { return !Fund(profile).collectedBasicRewards.empty(); }},
    {"NationFund",
     {"RatingRoadButton", "NationsTab"},
     "NationsFundPanel/BuyGrowthFund",
     [](const Profile& profile) -> std::int64_t { return Fund(profile).isPremium; },
     1,
     nullptr,
     true},

    // Events.
    {"Draw",
     {"DrawButton", "SelectButton", "Content/AtRest", "ButtonSelect", "SkipAnimationCheckBox"},
     ":Draw 1",
     &Has<CurrencyId::Contracts>,
     -1},
    {"Draws",
     {"DrawButton", "SelectButton", "Content/AtRest", "ButtonSelect"},
     ":Draw 10",
     &Has<CurrencyId::Contracts>,
     -10},
    {"SkinDraws", {"DrawButton", ":Elite"}, ":Draw 5", &Has<CurrencyId::CosmeticsTickets>, -25},
    {"SupplyDrop", {"GachaButton"}, "OpenLootbox", kCoins, -400},
    {"SupplyDrops", {"GachaButton"}, "OpenMultiplyLootbox", kCoins, -4000},
    {"SprintRewards",
     {"EventsButton"},
     "SprintPage/CollectReadyRewards",
     [](const Profile& profile) -> std::int64_t { return !Sprint(profile).collectedRewards.empty(); },
     1,
     [](Profile& profile) { FindById(kSprint, profile.eventsCollection->activeEvents)->progress = 14; }},
    {"EventPass",
     {"EventsButton", "SprintPage/BuyButton"},
     "BuyEventPassPopupView/BuyButton",
     [](const Profile& profile) -> std::int64_t { return Sprint(profile).isPremium; },
     1,
     nullptr,
     true},

    // What comes every day, and the player's looks.
    {"DailyReward",
     {"DailyRewardsBanner"},
     "DailyRewardsUIWindow/CollectButton",
     [](const Profile& profile) -> std::int64_t { return profile.dailyRewardsKeeper->lastCollectedDay; }},
    {"MarathonQuest", {"NewbieMarathonButton"}, "QuestViews1/CollectButton", kCoins, 100, &CompleteMarathonQuests},
    {"MarathonDay",
     {"NewbieMarathonButton"},
     "Prize/CollectButton",
     [](const Profile& profile) -> std::int64_t { return profile.marathon->days.At(1)->completed; },
     1,
     [](Profile& profile) {
       // The day's quests are completed and also noted as rewarded, which leaves its prize to
       // collect. The day's own completed flag isn't set here, since the count waits for the press
       // to set it.
       CompleteMarathonQuests(profile);
       auto& day = *profile.marathon->days.At(1);
       for (const auto& [id, quest] : day.quests) day.rewardedQuests.push_back(id);
     }},
    {"RearSupport",
     {"RearSupportBanner"},
     "Buttons/Collect",
     kCoins,
     200,
     [](Profile& profile) {
       profile.inventory->hornOfPlenty->refreshed = 0;
       profile.inventory->hornOfPlenty->leagueIdx = 0;
     }},
    {"Name",
     {"AvatarButton", "ChangeNameButton", "PopupChangeNickname/InputField", "'Oakfield"},
     "PopupChangeNickname/Buttons/ConfirmAvailable",
     [](const Profile& profile) -> std::int64_t { return profile.Name() == "Oakfield"; },
     1,
     nullptr,
     false,
     From::Menu,
     kCard,
     true},
    {"Portrait",
     {"AvatarButton", "ChangePortraitButton", "Grid/Item/NormalNotSelectedState"},
     "SelectPortraitUIWindow/Apply",
     [](const Profile& profile) -> std::int64_t { return profile.Icon() != "avatar_soldier"; },
     1,
     [](Profile& profile) { profile.customization->avatars->selected = "avatar_soldier"; }},

    // The troops.
    {"Mastery",
     {"MasteryTab"},
     "MasteryButtons/UpgradeButton",
     [](const Profile& profile) -> std::int64_t { return CardIn(profile).masteryLevel; },
     1,
     nullptr,
     false,
     From::Unit},
    {"Skin",
     {"SkinsTab", ":150"},
     "BuyButton",
     [](const Profile& profile) -> std::int64_t { return !CardIn(profile, kDressedCard).skin.empty(); },
     1,
     nullptr,
     false,
     From::Unit,
     kDressedCard},
    {"Training",
     {},
     "TrainButton",
     [](const Profile& profile) -> std::int64_t { return CardIn(profile, kDressedCard).subLevel; },
     2,
     nullptr,
     false,
     From::Unit,
     kDressedCard},
    {"General",
     {"TroopsButton", "GeneralCard/AtRest", "GeneralCard/UpgradeButton"},
     "Available/LevelUp",
     [](const Profile& profile) -> std::int64_t { return profile.inventory->generals.At(kGeneral)->level; }},
    {"Skill",
     {"Skills/ManageButton", "SkillViews1/Choose", "TriggersDropdown/DropdownButton", ":While retreating",
      "ItemsScrollView/BuyButton"},
     "ConfirmPopupUIWindow/AcceptGreen",
     &HasSkill,
     1,
     nullptr,
     false,
     From::Unit},
    {"Spin", {"Skills/ManageButton", "SkillViews1/Choose"}, "SpinButton", &HasSkill, 1, nullptr, false, From::Unit},
    {"SkillLevel",
     {"Skills/ManageButton"},
     "SkillViews1/UpgradeLevelButton",
     [](const Profile& profile) -> std::int64_t { return SkillIn(profile).level; },
     2,
     &GiveSkill,
     false,
     From::Unit},
    {"SkillRarity",
     {"Skills/ManageButton", "SkillViews1/UpgradeRarityButton"},
     "CurrentRaritySkillView/UpgradeRarityButton",
     [](const Profile& profile) -> std::int64_t { return SkillIn(profile).rarity; },
     1,
     &GiveSkill,
     false,
     From::Unit},
    {"Jokers",
     {":Carrier"},
     "ApplyButton",
     [](const Profile& profile) { return Sum(profile.inventory->jokers.OrEmpty()); },
     -10,
     nullptr,
     false,
     From::Jokers,
     kCard,
     true},
    {"MasteryJokers",
     {":Scout"},
     "ApplyButton",
     [](const Profile& profile) { return Sum(profile.inventory->masteryJokers.OrEmpty()); },
     -20,
     nullptr,
     false,
     From::MasteryJokers,
     kCard,
     true},
    {"JokerOffer",
     {"TroopsButton", "Deck/UnitCardSlot7/AtRest", "Deck/UpgradeButton"},
     "JokersOfferPopup/YesButton",
     [](const Profile& profile) -> std::int64_t {
       // The goods may show in either of two ways. A card still at level 3 with the 12 shards from
       // the preparation gives 0; level 4 gives 1 even if no shards are left, and so do 13 shards
       // at level 3.
       const auto card = CardIn(profile, "usa_artillery");
       return card.level > 3 || card.shards > 12;
     },
     1,
     [](Profile& profile) {
       // The level isn't set here, so the count relies on the veteran's card being at level 3 or
       // below. Above that it would be 1 from the start, and no change would be seen.
       EditCard(profile, "usa_artillery", [](auto& card) {
         card.subLevel = 2;
         card.shards = 12;
       });
     },
     false,
     From::Menu,
     kCard,
     true},
};

// The trouble is what the backend does to the call, and the event is what happens on the player's
// side; a row may join the two. With Silent and ClientEnds, for example, the call is carried out,
// but the client that made it is gone before it learns so.
struct Mishap {
  enum class Event : std::uint8_t {
    None,
    WindowCloses,   // The player doesn't wait for the answer.
    ClientEnds,     // Nor does the client.
    ClientGivesUp,  // It repeats the call in vain, and only the profile tells what has come of it.
    OtherDeviceTakesOver,
    DayEnds,
  };
  const char* name;
  Trouble trouble;
  Event event = Event::None;
  bool comesFirst = false;  // before the button is pressed, and the client doesn't know it yet
};
// The order matters, because Begin keeps a client for several rows. The row in which the client
// gives up starts one with a shorter call timeout, and a row after it could be tried with that
// same client, so it stays last. The row with Cut is the one that a short run meets.
constexpr Mishap kMishaps[] = {
    {"nothing happens", Trouble::None},
    {"the answer is lost", Trouble::Silent},
    {"the answer is late", Trouble::Late},
    {"the call is refused", Trouble::Refused},
    {"the line is cut", Trouble::Cut},
    {"the window is closed meanwhile", Trouble::Late, Mishap::Event::WindowCloses},
    {"another device has taken over", Trouble::None, Mishap::Event::OtherDeviceTakesOver, true},
    {"another device takes over meanwhile", Trouble::Silent, Mishap::Event::OtherDeviceTakesOver},
    {"the day has just ended", Trouble::None, Mishap::Event::DayEnds, true},
    {"the day ends meanwhile", Trouble::Late, Mishap::Event::DayEnds},
    {"the client ends meanwhile", Trouble::Silent, Mishap::Event::ClientEnds},
    {"no answer ever comes", Trouble::Silent, Mishap::Event::ClientGivesUp},
};

// The test calls these methods in a fixed order, and each builds on what the one before has left:
// Begin gives a fresh player in the menu, GoToButton leaves the pointer where the last step was
// clicked, ExpectNoPriceUnderPointer reads that place, and not until then does PointAtButton move
// the pointer away. Meet then presses and lets the mishap happen.
class Payments : public Journey, public ::testing::WithParamInterface<Payment> {
 protected:
  // One client meets most of the mishaps: its start takes longer than they do.
  void Begin(const Mishap& mishap) {
    const auto& payment = GetParam();
    const bool givesUp = mishap.event == Mishap::Event::ClientGivesUp;
    // A client is kept if one has been started, no time has passed for it, and neither the payment
    // nor the mishap needs a new one. In a full run of twelve mishaps such a payment calls Start
    // four times: for the first row, for the two rows that follow the end of a day, and for the
    // last row with its shorter timeout. Payments for money call it for each mishap.
    if (_untouched && !givesUp && _time.Passed() == 0h && !payment.isForMoney && !payment.needsNewClient)
      return Renew();
    // One test runs several clients in turn, so the current one is ended by hand. The time is
    // begun after that and before Start: ending a journey sets the clock back, and would undo the
    // replacement.
    TearDown();
    _time.Begin();
    Start({.player = "veteran", .services = [&](ContainerBuilder& builder) {
             // With 1 in place of 10 the client gives up its calls sooner, which the wait for a
             // failed GetProfile in Befall counts on.
             builder.RegisterInstance(WithCallTimeout(Settings(), givesUp ? 1 : 10));
             builder.RegisterInstance(_time.Device());
             builder.Register<CountedReveals>(Lifetime::Singleton).AsImplementedInterfaces();
             builder.Register<OpenFeatures>(Lifetime::Singleton).AsImplementedInterfaces();
           }});
    PlayerPrefs::SetString("GrowthFundPopupShown", "01/01/2200 00:00:00");  // The road would offer one by itself.
    ExpectMenu();
    // A copy of the profile and not another pointer to it, as the client's own goes on changing.
    // It is taken before any preparation, so Renew can prepare the same state again and again
    // without adding one preparation to another.
    _untouched = std::make_shared<Profile>(*MetaServer::Profile());
    if (payment.prepare) Renew();
  }

  // The player as he was at first, and ready for the payment.
  void Renew() {
    const auto& payment = GetParam();
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
      // The whole profile is overwritten, which also takes back what the previous mishap's payment
      // has brought or cost. The preparation must follow, or it would be overwritten too.
      profile = *_untouched;
      if (payment.prepare) payment.prepare(profile);
    });
    // The edit is made at the backend, and the client hears of it later. Going on before both
    // agree would let the count start from the old profile.
    Until([&] { return DifferencesFromHeldProfile(*this).empty(); }, "the new profile");
    Wait(1s);
  }

  void GoToButton() {
    const auto& payment = GetParam();
    const auto services = GlobalServices::Get<Resolver>();
    const auto run = [&](InstructionPtr state) {
      // The state lasts until its screen is closed, so its end isn't awaited here: the steps of
      // the way have to be taken while it runs.
      GlobalServices::Get<IStateRunner>()->RunControllerToDispose(std::move(state)).Forget();
    };
    switch (payment.from) {
      case From::Menu: break;
      case From::Unit:
        GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, payment.card, false, "");
        Expect("UnitInfoUIWindow");
        break;
      case From::Jokers: run(GoTo<jokers::IJokersExchangeState>(services)); break;
      case From::MasteryJokers: run(GoTo<jokers::IMasteryJokersExchangeState>(services)); break;
    }
    for (const auto& step : payment.way) Take(step);
  }

  // The first character decides: ":Carrier" clicks on the text Carrier, "'Oakfield" types
  // Oakfield, and anything else is the name or path of an object to click. A step mustn't be
  // empty, because that character is read without asking. The number of times is passed on for
  // named objects.
  void Take(const std::string& step, int times = 1) {
    if (step.front() == ':')
      ClickText(step.substr(1));
    else if (step.front() == '\'')
      Type(step.substr(1));
    else
      Click(step, times);
  }

  // Looks for the button as Take does, by its text after a colon or else by its name. The list is
  // empty while the button isn't on the screen, which Meet uses to learn that an offer has gone.
  static std::vector<Ref<GameObject>> SeenButtons() {
    const std::string button = GetParam().button;
    return button.front() == ':' ? SeenObjectsWithText(button.substr(1)) : SeenObjects(button);
  }

  // Whoever clicks on where he has just pressed something else mustn't pay for it.
  void ExpectNoPriceUnderPointer() {
    const auto& payment = GetParam();
    // Without a way, nothing has been pressed to get here, and there is no place of an earlier
    // click to compare with.
    if (payment.way.empty()) return;
    const auto pressed = Mouse::Position();
    Until([&] { return !SeenButtons().empty(); }, payment.button);
    Wait(500ms);
    // The buttons are looked up again after the wait, as they may have moved or been replaced in
    // that half second. What was found may be a mere label or picture, so the area of the control
    // around it is compared.
    for (const auto& object : SeenButtons())
      if (const auto control = object->GetComponentInParent<Selectable>())
        EXPECT_FALSE(control->GetComponent<RectTransform>()->Contains(pressed)) << control->Name();
  }

  // What lay over it has gone then, and the calls that follow its end are answered.
  void PointAtButton() {
    const std::string button = GetParam().button;
    if (button.front() == ':')
      HoverText(button.substr(1));
    else
      Hover(button);
  }

  // Taps on cards and skills are sent together after a rest, and calls are repeated.
  void LetCallsThrough() { Wait(8s); }

  // Answers and news are held back then.
  void AwaitCall() {
    // While answers are held back, the backend's profile runs ahead of the client's as soon as the
    // call is carried out, and that difference is the sign. It needs a trouble that delays or
    // loses the answer, like Late or Silent; otherwise the client might catch up before the
    // difference is seen.
    Until([&] { return !DifferencesFromHeldProfile(*this).empty(); }, "the backend to carry out the call");
  }

  // Logs in a second time with the id and secret of the current player, so the backend has two
  // connections for one account. The second one ends with this method, and the client can then
  // reconnect.
  void TakeOver() {
    const TestClient other(Settings());
    const auto& id = MetaServer::Profile()->Id();
    other.authenticator->ChangeAuthenticationData(id, StandIn().SecretOf(id).value());
    EXPECT_TRUE(other.Connect());
  }

  void Befall(const Mishap& mishap) {
    switch (mishap.event) {
      case Mishap::Event::None:
      case Mishap::Event::ClientEnds: break;
      case Mishap::Event::WindowCloses:
        Wait(200ms);
        // The key stays down for 40 ms, so that frames pass in which it is seen as pressed.
        Keyboard::Press(Key::Escape);
        Wait(40ms);
        Keyboard::Release(Key::Escape);
        break;
      case Mishap::Event::ClientGivesUp:
        Until([&] { return Log().find("GetProfile</color>\" call failed") != std::string::npos; },
              "the end of the call");
        break;
      case Mishap::Event::OtherDeviceTakesOver:
        // If the event comes first, nothing has been pressed yet, and waiting for a call to be
        // carried out would be in vain.
        if (!mishap.comesFirst) AwaitCall();
        // The trouble has to end before the other device connects, or its login would go
        // unanswered too. The answer to the call has been lost by then, because AwaitCall has
        // already seen the call carried out.
        StandIn().SetTrouble(Trouble::None);
        TakeOver();
        break;
      case Mishap::Event::DayEnds:
        if (!mishap.comesFirst) AwaitCall();
        _time.Pass(24h);
        break;
    }
  }

  void ComeBack() {
    Click("ConcurrentAccessPopup/ReconnectButton");
    ExpectGone("ConcurrentAccessPopup");
  }

  // The question for a new name stays open with a message of its own.
  bool IsTold() const { return Find("UIWidgetPopupSomethingWentWrong") || Find("PopupChangeNickname"); }

  // The order may be turned down before the store opens, so either the sheet or the message ends
  // the wait. The trouble begins once the sheet is open: it is meant for the call that follows the
  // payment, not for the one that opens the store.
  void PayInStore(Trouble trouble) {
    Until([this] { return Find("Sheet") || IsTold(); }, "the store");
    if (IsTold()) return;
    StandIn().SetTrouble(trouble);
    ClickText("Pay");
  }

  // Presses the button and brings the mishap about, before or after the press as its row says. On
  // return the trouble is over and the client is connected again, so the test can judge the
  // outcome.
  void Meet(const Mishap& mishap) {
    const auto& payment = GetParam();
    const bool isTakenOver = mishap.event == Mishap::Event::OtherDeviceTakesOver;
    if (mishap.comesFirst) Befall(mishap);
    if (mishap.event == Mishap::Event::DayEnds && mishap.comesFirst) {
      Wait(500ms);
      // Leaving here is harmless to what follows, as this row has no trouble to end. The test then
      // finds no message and no change, and accepts that for a day that has ended.
      if (SeenButtons().empty()) return;  // The question has gone with its day.
    }
    Take(payment.button, 2);
    // The client learns of the other device from this press, so the popup comes after it and has
    // to be answered before the payment can go on.
    if (isTakenOver && mishap.comesFirst) ComeBack();
    if (payment.isForMoney) PayInStore(mishap.trouble);
    if (!mishap.comesFirst) Befall(mishap);
    // The trouble goes on for these seconds, so that calls which are sent late or repeated meet it
    // as well. It ends before the restart and the reconnection below, which need a backend that
    // answers.
    LetCallsThrough();
    StandIn().SetTrouble(Trouble::None);
    if (mishap.event == Mishap::Event::ClientEnds) Restart();
    if (isTakenOver && !mishap.comesFirst) ComeBack();
    Until(&MetaServer::IsAuthenticated, "the connection");
    // A second rest, for calls that were kept back and are repeated once the connection is there
    // again.
    LetCallsThrough();
  }

 private:
  // The replaced clock and the device given to the client both refer to this object, so it must
  // stay in place as long as a client runs.
  PassingTime _time;
  // Null until the first start, by which Begin knows that there is no client to keep yet.
  std::shared_ptr<Profile> _untouched;
};

bool MeetEveryMishap() { return NumberFrom("GAME_MISHAPS", 0) != 0; }

std::vector<Payment> ChosenPayments() {
  std::vector<Payment> chosen;
  for (std::size_t i = 0; i < std::size(kPayments); i += MeetEveryMishap() ? 1 : 3) chosen.push_back(kPayments[i]);
  return chosen;
}

// The names become part of the tests' names, as in Payments.AreMadeOnceOrNotAtAll/Coins.
// GoogleTest requires them to be unique and made of letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(, Payments, ::testing::ValuesIn(ChosenPayments()),
                         [](const auto& run) { return std::string(run.param.name); });

TEST_P(Payments, AreMadeOnceOrNotAtAll) {
  const auto& payment = GetParam();
  for (const auto& mishap : kMishaps) {
    // A short run skips all rows but the one whose line is cut.
    if (!MeetEveryMishap() && mishap.trouble != Trouble::Cut) continue;
    SCOPED_TRACE(mishap.name);
    Begin(mishap);
    GoToButton();
    ExpectNoPriceUnderPointer();
    PointAtButton();
    // Checked before the mishap begins, so that an error on the way to the button isn't put down
    // to it.
    EXPECT_THAT(Errors(), ::testing::IsEmpty());
    if (mishap.trouble != Trouble::None || mishap.event != Mishap::Event::None) AllowError("");
    const auto before = payment.count(*MetaServer::Profile());
    // For money the trouble has to wait until the store is open; PayInStore sets it then.
    if (!payment.isForMoney) StandIn().SetTrouble(mishap.trouble);
    Meet(mishap);
    // Calls that wait for the player's return may still be made, and yesterday's goods may be gone.
    const bool isOpen = mishap.comesFirst || mishap.event == Mishap::Event::DayEnds;
    if (isOpen) LetCallsThrough();
    // If the outcome is open, the message decides: none means that the payment must have been
    // made. Otherwise a refusal is the one trouble that prevents it, and not for money, as the
    // store delivers again. Coins that are refused must leave the tokens as they were and show the
    // message; if the answer is lost, 20 tokens must be gone and no message shown.
    const bool isMade = isOpen ? !IsTold() : payment.isForMoney || mishap.trouble != Trouble::Refused;
    // Reads the profile anew at each call, because the wait below asks repeatedly and a restart or
    // a reconnection may have brought another one.
    const auto change = [&] { return payment.count(*MetaServer::Profile()) - before; };
    // Lost answers are missed after a while, and what the store has taken money for is asked for until it comes.
    if (isMade && !isOpen) Until([&] { return change() != 0; }, "what was pressed for");
    // The new day begins some counts anew.
    if (mishap.event != Mishap::Event::DayEnds || change() != 0) EXPECT_EQ(change(), isMade ? payment.change : 0);
    // The player is told of what hasn't worked, and of nothing else.
    EXPECT_EQ(IsTold(), !isMade);
    // What follows by itself, a letter that has been read for example, may have lost its answer too.
    for (int i = 0; i < 60 && !DifferencesFromHeldProfile(*this).empty(); ++i) Wait(1s);
    // The differences are compared as text, so a failure prints what the client and the backend
    // disagree about after a minute at most.
    EXPECT_EQ(DifferencesFromHeldProfile(*this), "");
    // The next mishap may keep this client, and its way to the button begins in the menu.
    ReturnToMenu(*this);
  }
}

}  // namespace
}  // namespace game
