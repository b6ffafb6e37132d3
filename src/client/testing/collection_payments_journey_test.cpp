// The clicks of the collection that pay: two in one frame, refused, and with the line cut.
#include "backend/backend.h"
#include "client/testing/journey.h"
#include "features/jokers/exchange.h"
#include "framework/locators/global_services.h"
#include "framework/state_machine/legacy_controller_runner.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/cards/joker.proto.h"
#include "protomodel/common/common.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using protomodel::common::CurrencyId;
using Profile = protomodel::player::Profile;
using Trouble = Backend::Trouble;

constexpr auto kCard = "usa_infantry";
constexpr auto kDressedCard = "usa_tank";
constexpr auto kGeneral = "usa_general_scout";

// Where GoToButton begins. Unit opens the screen of the payment's card directly, Troops starts at
// the deck, and the other two run an exchange as a state of its own.
enum class From : std::uint8_t { Unit, Troops, Jokers, MasteryJokers };

// One row of the table, and one test. What it reads comes from the profile alone, so the same
// functions serve for the client's profile and for the backend's.
struct Payment {
  const char* name;
  std::vector<std::string> way;  // to the button, from the screen; with a colon it is a text
  const char* button;
  // A number that grows by gain when the payment succeeds. What one either has or hasn't counts as
  // 0 or 1.
  std::int64_t (*goods)(const Profile& profile);
  std::int64_t (*purse)(const Profile& profile);  // what the price is taken from
  From from = From::Unit;
  const char* card = kCard;  // whose screen it is
  // It is 1 where the second click must do nothing, and 2 where each click buys a step, as when
  // training goes from 1 to 3.
  int gain = 1;              // from two clicks in one frame
  void (*prepare)(Profile&) = nullptr;
  const char* wayOut = nullptr;  // of a screen that the close key doesn't end
};

// The profile must hold the card, as the result of At is used unchecked.
protomodel::cards::Card CardIn(const Profile& profile, const char* id = kCard) {
  return *profile.inventory->cards.At(id);
}
// An empty slot gives a skill without an id. The rows for buying and spinning read from this
// whether a skill is owned.
auto SkillIn(const Profile& profile) { return CardIn(profile).skillBySlot.Get(0).OrEmpty(); }
std::int64_t SkillPoints(const Profile& profile) { return profile.GetCurrencyAmount(CurrencyId::SkillPoints); }
std::int64_t Tokens(const Profile& profile) { return profile.GetCurrencyAmount(CurrencyId::Tokens); }
std::int64_t Coins(const Profile& profile) { return profile.GetCurrencyAmount(CurrencyId::Coins); }
// Jokers are kept by rarity. Their total shows what was spent, whichever rarity it came from.
std::int64_t Sum(const protomodel::cards::JokerCollection& jokers) {
  std::int64_t sum = 0;
  for (const auto& [rarity, count] : jokers.byRarity) sum += count;
  return sum;
}

// Edits a copy and puts it back whole, so the profile changes only when edit has returned.
void EditCard(Profile& profile, const char* id, const std::function<void(protomodel::cards::Card&)>& edit) {
  auto card = CardIn(profile, id);
  edit(card);
  profile.inventory->cards.Set(id, card);
}
// Starts low enough for what the rows expect: two levels from two clicks, or one step of rarity.
void GiveSkill(Profile& profile) {
  EditCard(profile, kCard, [](auto& card) {
    protomodel::skill::Skill skill;
    skill.id = "unit_drill";
    skill.level = 1;
    skill.rarity = 1;
    card.skillBySlot.Set(0, skill);
  });
}

// The names become parts of the tests' names, so they must differ and hold only letters, digits
// and underscores.
const Payment kPayments[] = {
    {.name = "Mastery",
     .way = {"MasteryTab"},
     .button = "MasteryButtons/UpgradeButton",
     .goods = [](const Profile& profile) -> std::int64_t { return CardIn(profile).masteryLevel; },
     .purse = [](const Profile& profile) -> std::int64_t { return profile.inventory->GetMasteryPoints(kCard); }},
    {.name = "Skin",
     .way = {"SkinsTab", ":150"},
     .button = "BuyButton",
     .goods =
         [](const Profile& profile) { return static_cast<std::int64_t>(!CardIn(profile, kDressedCard).skin.empty()); },
     .purse = &Tokens,
     .card = kDressedCard},
    {.name = "Training",
     .button = "TrainButton",
     .goods = [](const Profile& profile) -> std::int64_t { return CardIn(profile, kDressedCard).subLevel; },
     .purse = &Coins,
     .card = kDressedCard,
     .gain = 2},
    {.name = "General",
     .way = {"GeneralCard/AtRest", "GeneralCard/UpgradeButton"},
     .button = "Available/LevelUp",
     .goods = [](const Profile& profile) -> std::int64_t { return profile.inventory->generals.At(kGeneral)->level; },
     .purse = [](const Profile& profile) -> std::int64_t { return profile.inventory->generals.At(kGeneral)->shards; },
     .from = From::Troops},
    {.name = "Skill",
     .way = {"Skills/ManageButton", "SkillViews1/Choose", "TriggersDropdown/DropdownButton", ":While retreating",
             "ItemsScrollView/BuyButton"},
     .button = "ConfirmPopupUIWindow/AcceptGreen",
     .goods = [](const Profile& profile) { return static_cast<std::int64_t>(!SkillIn(profile).id.empty()); },
     .purse = &SkillPoints},
    {.name = "Spin",
     .way = {"Skills/ManageButton", "SkillViews1/Choose"},
     .button = "SpinButton",
     .goods = [](const Profile& profile) { return static_cast<std::int64_t>(!SkillIn(profile).id.empty()); },
     .purse = &SkillPoints,
     .wayOut = "NewSkillView/Pick"},
    {.name = "SkillLevel",
     .way = {"Skills/ManageButton"},
     .button = "SkillViews1/UpgradeLevelButton",
     .goods = [](const Profile& profile) -> std::int64_t { return SkillIn(profile).level; },
     .purse = &SkillPoints,
     .gain = 2,
     .prepare = &GiveSkill},
    {.name = "SkillRarity",
     .way = {"Skills/ManageButton", "SkillViews1/UpgradeRarityButton"},
     .button = "CurrentRaritySkillView/UpgradeRarityButton",
     .goods = [](const Profile& profile) -> std::int64_t { return SkillIn(profile).rarity; },
     .purse = &SkillPoints,
     .prepare = &GiveSkill},
    {.name = "Jokers",
     .way = {":Carrier"},
     .button = "ApplyButton",
     .goods = [](const Profile& profile) -> std::int64_t { return CardIn(profile, "usa_carrier").shards; },
     .purse = [](const Profile& profile) { return Sum(profile.inventory->jokers.OrEmpty()); },
     .from = From::Jokers,
     .gain = 10},
    {.name = "MasteryJokers",
     .way = {":Scout"},
     .button = "ApplyButton",
     .goods = [](const Profile& profile) -> std::int64_t {
       // Here mastery points are the goods, while in the first row they are the purse.
       return profile.inventory->GetMasteryPoints("usa_scout_car");
     },
     .purse = [](const Profile& profile) { return Sum(profile.inventory->masteryJokers.OrEmpty()); },
     .from = From::MasteryJokers,
     .gain = 20},
    {.name = "JokerOffer",
     .way = {"Deck/UnitCardSlot7/AtRest", "Deck/UpgradeButton"},
     .button = "JokersOfferPopup/YesButton",
     .goods =
         [](const Profile& profile) {
           // The offer may leave more shards or have turned them into a level, and either counts
           // as 1. The count starts at 0 only while the card is at level 3 or lower with at most
           // 12 shards.
           const auto card = CardIn(profile, "usa_artillery");
           return static_cast<std::int64_t>(card.level > 3 || card.shards > 12);
         },
     .purse = &Tokens,
     .from = From::Troops,
     .prepare =
         [](Profile& profile) {
           // Twelve shards are just at the bound used by goods, so one more already shows.
           EditCard(profile, "usa_artillery", [](auto& card) {
             card.subLevel = 2;
             card.shards = 12;
           });
         }},
};

class CollectionPayments : public Journey, public ::testing::WithParamInterface<Payment> {
 protected:
  // Starts the client anew each time, so that a test may call it once for every kind of trouble.
  // It ends with the button in view and nothing paid.
  void GoToButton() {
    const auto& payment = GetParam();
    Start({.player = "veteran"});
    Expect("MetaMainUIWindow");
    if (payment.prepare) {
      protomodel::player::inventory::Inventory prepared;
      StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) {
        payment.prepare(profile);
        prepared = *profile.inventory;
      });
      Until([&] { return *MetaServer::Profile()->inventory == prepared; }, "the new profile");
    }
    ExpectMenu();
    const auto services = GlobalServices::Get<Resolver>();
    // The state's task lasts as long as its screen, so it isn't awaited. The wait for the button
    // at the end tells that the screen is there.
    const auto run = [&](InstructionPtr state) {
      GlobalServices::Get<ILegacyControllerRunner>()->RunControllerToDispose(std::move(state)).Forget();
    };
    switch (payment.from) {
      case From::Unit:
        GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, payment.card, false, "");
        Expect("UnitInfoUIWindow");
        break;
      case From::Troops: Click("TroopsButton"); break;
      case From::Jokers: run(GoTo<jokers::IJokersExchangeState>(services)); break;
      case From::MasteryJokers: run(GoTo<jokers::IMasteryJokersExchangeState>(services)); break;
    }
    // The colon is cut off before the text is sought: ":150" clicks on "150". A step must not be
    // empty, since its first character is read.
    for (const auto& step : payment.way) step.front() == ':' ? ClickText(step.substr(1)) : Click(step);
    // Trouble begins only after this returns, so no call on the way to the button can meet it.
    Expect(payment.button);
  }

  // Taps on cards and skills are sent together after a rest, and some calls are repeated.
  void LetCallsThrough() { Wait(8s); }

  // Goods first, purse second. The test compares such pairs from before and after, and from both
  // sides of the line.
  static std::pair<std::int64_t, std::int64_t> Holdings(const Profile& profile) {
    return {GetParam().goods(profile), GetParam().purse(profile)};
  }
};

INSTANTIATE_TEST_SUITE_P(, CollectionPayments, ::testing::ValuesIn(kPayments),
                         [](const auto& run) { return std::string(run.param.name); });

TEST_P(CollectionPayments, ArePaidOnceOrNotAtAll) {
  std::int64_t price = 0;
  // None has to come first, because that round finds out the price by which the others are judged.
  for (const auto trouble : {Trouble::None, Trouble::Refused, Trouble::Cut}) {
    SCOPED_TRACE(static_cast<int>(trouble));
    GoToButton();
    if (trouble != Trouble::None) AllowError("");
    const auto [goods, purse] = Holdings(*MetaServer::Profile());
    StandIn().SetTrouble(trouble);
    Click(GetParam().button, 2);
    // The calls must be sent while the trouble lasts, or it would meet none of them. The second
    // wait, after the connection is back, is for those that are repeated.
    LetCallsThrough();
    StandIn().SetTrouble(Trouble::None);
    Until(&MetaServer::IsAuthenticated, "the connection");  // which a cut line has ended
    LetCallsThrough();
    const auto shown = Holdings(*MetaServer::Profile());
    // If a purse of 500 ends at 380, the price is 120. With trouble, 500 then may end only at 500
    // or 380: 260 would mean that it was paid twice.
    if (trouble == Trouble::None) price = purse - shown.second;
    // The purse decides, and the goods have to agree. Goods without a price fail the test just as
    // a price without goods does.
    const bool isPaid = shown.second != purse;
    // A cut line may fall before or after the backend has done its work, so both outcomes are
    // allowed there. Without trouble the payment must succeed.
    EXPECT_TRUE(isPaid || trouble != Trouble::None);
    EXPECT_EQ(shown.first, goods + (isPaid ? GetParam().gain : 0));
    EXPECT_EQ(shown.second, purse - (isPaid ? price : 0));
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) { EXPECT_EQ(Holdings(profile), shown); });
    // Looked for first, as this way out exists only when the payment has opened its screen.
    if (GetParam().wayOut && Find(GetParam().wayOut)) Click(GetParam().wayOut);
  }
}

}  // namespace
}  // namespace game
