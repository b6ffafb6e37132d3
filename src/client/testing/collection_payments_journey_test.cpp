// The clicks of the collection that pay: two in one frame, refused, and with the line cut.
#include <thread>

#include "backend/backend.h"
#include "client/testing/journey.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/general.proto.h"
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

struct Payment {
  const char* name;
  std::vector<std::string> way;  // to the button, from the unit's screen or the troops; with a colon it is a text
  const char* button;
  std::int64_t (*goods)(const Profile& profile);
  std::int64_t (*purse)(const Profile& profile);  // what the price is taken from
  const char* card = kCard;                       // whose screen it is; without one the troops
};

protomodel::cards::Card CardIn(const Profile& profile, const char* id = kCard) {
  return *profile.inventory->cards.At(id);
}
auto SkillIn(const Profile& profile) { return CardIn(profile).skillBySlot.Get(0).OrEmpty(); }
std::int64_t SkillPoints(const Profile& profile) { return profile.GetCurrencyAmount(CurrencyId::SkillPoints); }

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
     .purse = [](const Profile& profile) { return profile.GetCurrencyAmount(CurrencyId::Tokens); },
     .card = kDressedCard},
    {.name = "General",
     .way = {"GeneralCard/AtRest", "GeneralCard/UpgradeButton"},
     .button = "Available/LevelUp",
     .goods = [](const Profile& profile) -> std::int64_t { return profile.inventory->generals.At(kGeneral)->level; },
     .purse = [](const Profile& profile) -> std::int64_t { return profile.inventory->generals.At(kGeneral)->shards; },
     .card = nullptr},
    {.name = "Skill",
     .way = {"Skills/ManageButton", "SkillViews1/Choose", "TriggersDropdown/DropdownButton", ":While retreating",
             "ItemsScrollView/BuyButton"},
     .button = "ConfirmPopupUIWindow/AcceptGreen",
     .goods = [](const Profile& profile) { return static_cast<std::int64_t>(!SkillIn(profile).id.empty()); },
     .purse = &SkillPoints},
};

class CollectionPayments : public Journey, public ::testing::WithParamInterface<Payment> {
 protected:
  void GoToButton() {
    Start({.player = "veteran"});
    Expect("MetaMainUIWindow");
    if (!GetParam().card) {
      Click("TroopsButton");
    } else {
      Wait(600ms);  // The menu is seen a moment before its state hears requests.
      GlobalServices::Get<ILegacyStateSwitcher>()->GoToUnitInfo({}, GetParam().card, false, "");
      Expect("UnitInfoUIWindow");
    }
    for (const auto& step : GetParam().way) step.front() == ':' ? ClickText(step.substr(1)) : Click(step);
    Expect(GetParam().button);
  }

  // The calls need real time to reach the backend.
  void LetCallsThrough() {
    for (int i = 0; i < 100; ++i) {
      Wait(20ms);
      std::this_thread::sleep_for(5ms);
    }
  }

  static std::pair<std::int64_t, std::int64_t> Holdings(const Profile& profile) {
    return {GetParam().goods(profile), GetParam().purse(profile)};
  }
};

INSTANTIATE_TEST_SUITE_P(, CollectionPayments, ::testing::ValuesIn(kPayments),
                         [](const auto& run) { return std::string(run.param.name); });

TEST_P(CollectionPayments, ArePaidOnceOrNotAtAll) {
  for (const auto trouble : {Trouble::None, Trouble::Refused, Trouble::Cut}) {
    SCOPED_TRACE(static_cast<int>(trouble));
    GoToButton();
    if (trouble != Trouble::None) AllowError("");
    const auto [goods, purse] = Holdings(*MetaServer::Profile());
    StandIn().SetTrouble(trouble);
    Click(GetParam().button, 2);
    LetCallsThrough();
    StandIn().SetTrouble(Trouble::None);
    LetCallsThrough();
    const auto shown = Holdings(*MetaServer::Profile());
    if (trouble == Trouble::None) EXPECT_EQ(shown.first, goods + 1);
    EXPECT_LE(shown.first, goods + 1);
    const bool isPaid = shown.second < purse;
    EXPECT_EQ(isPaid, shown.first > goods);
    StandIn().EditProfile(MetaServer::Profile()->Id(), [&](Profile& profile) { EXPECT_EQ(Holdings(profile), shown); });
  }
}

}  // namespace
}  // namespace game
