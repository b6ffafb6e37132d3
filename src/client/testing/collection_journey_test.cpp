// The whole road through the collection, from screen to screen as players walk it.
#include <string>

#include "backend/backend.h"
#include "client/testing/battle_journey.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/core/id_hash.h"
#include "platform/lockstep/math/floating.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "simulation/buffs/buff_list.h"
#include "simulation/combat/damageable.h"
#include "simulation/squads/recruitment.h"
#include "simulation/squads/squad.h"
#include "simulation/weapons/damager.h"
#include "simulation/weapons/weapon_data.h"
#include "ui/routes/legacy_state_switcher.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// Every TEST_P below runs twice, with GetParam() true for the phone's layout and false for the
// desktop's.
class CollectionJourney : public Journey, public ::testing::WithParamInterface<bool> {
 protected:
  // The pause lets a screen finish its movements and late contents before it is checked and
  // pictured. Every call therefore costs more than a second.
  void Look(const std::string& name) {
    Wait(1200ms);
    CheckScreen();
    Picture(_prefix + name);
  }
  // From a unit's screen.
  void LookAtRules() {
    Click("Skills/InfoButton");
    Look("SkillRules");
    Close();
    Click("Mastery/MasteryInfoButton");
    Look("MasteryInfo");
    Close();
  }
  // Begins and ends on the unit's screen. The wait for the table to go matters to callers, whose
  // next Close is meant for the unit's screen and not for the table.
  void LookAtMastery() {
    Click("MasteryTab");
    Look("Mastery");
    Click("TableButton");
    Expect("MasteryProgressionView");
    Look("MasteryTable");
    Close();
    ExpectGone("MasteryProgressionView");
  }

  // Two journeys look at screens under the same names, such as "Troops" and "Unit". The prefix
  // keeps their pictures apart: "Troops" of the first is "NewcomerTroops" in the second.
  std::string _prefix;  // of the pictures' names
};

INSTANTIATE_TEST_SUITE_P(, CollectionJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(CollectionJourney, EveryScreenLeadsOnToTheNextAndBack) {
  Start({.player = "veteran", .isPhone = GetParam()});
  Click("TroopsButton");
  Look("Troops");
  Click("Deck/UnitCardSlot1/AtRest");
  Look("Selected");
  Click("Deck/UpgradeButton");
  Expect("UnitInfoUIWindow");
  Click("InfoTab");
  Look("Unit");
  Click("Skills/ManageButton");
  Expect("SkillManagementView");
  Look("Skills");
  // The slot has to be empty here, as only then it offers a choice. The purchase below fills it,
  // and the steps for rarity and replacement depend on that.
  Click("SkillViews1/Choose");
  Expect("AvailableSkillsView");
  Look("Available");
  Click("TriggersDropdown/DropdownButton");
  ClickText("While retreating");
  Click("ItemsScrollView/BuyButton");
  Click("ConfirmPopupUIWindow/AcceptGreen");
  // The purchase itself leads back to the skills, so nothing is closed here.
  ExpectGone("AvailableSkillsView");
  Look("SkillBought");
  Click("SkillViews1/UpgradeRarityButton");
  Expect("SkillRarityUpgradeView");
  Look("Rarity");
  Close();
  ExpectGone("SkillRarityUpgradeView");
  Click("SkillViews1/Replace");
  Look("Replace");
  Click("SpinButton");
  // Cuts the roulette short, so that the reveal comes without waiting for the wheel to stop.
  Click("SkipRouletteButton");
  Expect("Reveal");
  Look("Spin");
  // The spin offers the old skill beside the new one. Taking either is an answer, and this one
  // also ends the view of available skills without a Close.
  Click("OldSkillView/Pick");
  ExpectGone("AvailableSkillsView");
  Close();
  ExpectGone("SkillManagementView");
  Look("UnitWithSkill");
  LookAtRules();
  Click("ShowClueButton");
  Expect("Clues/PlayButton");
  Picture("Clue");
  Click("Clues/CloseButton");
  LookAtMastery();
  Close();
  Expect("MetaCardsUIWindow");
  // A second unit, whose button says that it can be trained, where the first had one for an
  // upgrade. Both lead to the same screen.
  Click("Deck/UnitCardSlot8/AtRest");
  Click("Deck/TrainButton");
  Expect("UnitInfoUIWindow");
  Look("Tank");
  Click("SkinsTab");
  Look("Skins");
  Close();
  Expect("MetaCardsUIWindow");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/UpgradeButton");
  Expect("GeneralInfoUIWindow");
  Look("General");
  Close();
  Expect("MetaCardsUIWindow");
  Click("NationInfoButton");
  Expect("NationInfoView");
  Look("Nation");
  Close();
  ExpectGone("NationInfoView");
}

// He has few cards, no place for a skill, and no points. A player without any cards still finds his way, also with a
// nation of a level that the configuration has no longer.
TEST_P(CollectionJourney, ANewcomersScreensLeadOnToo) {
  Start({.player = "recruit", .isPhone = GetParam()});
  // Must be set before the first Look, or that picture would take the name of the veteran's.
  _prefix = "Newcomer";
  Click("TroopsButton");
  Look("Troops");
  Click("Deck/UnitCardSlot1/AtRest");
  Click("Deck/TrainButton");
  Expect("UnitInfoUIWindow");
  Click("InfoTab");
  Look("Unit");
  Click("Skills/ManageButton");
  Expect("SkillManagementView");
  Look("Skills");
  Close();
  ExpectGone("SkillManagementView");
  LookAtRules();
  LookAtMastery();
  Close();
  Expect("MetaCardsUIWindow");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/InfoButton");
  Expect("GeneralInfoUIWindow");
  Look("General");
  Close();
  Expect("MetaCardsUIWindow");
  Click("Nations/Germany");
  Click("NationInfoButton");
  Expect("NationInfoView");
  Look("Nation");
  Close();
  ExpectGone("NationInfoView");
  Close();
  Expect("MetaMainUIWindow");

  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    profile.inventory->cards.Clear();
    profile.inventory->generals.Clear();
    profile.currencies.Clear();
    profile.inventory->progress.Set().levelByNation[profile.SelectedNation()] = 99;
  });
  Restart();
  Click("TroopsButton");
  Look("NoTroops");
  Click("NationInfoButton");
  Expect("NationInfoView");
  Look("NationWithoutCards");
  Close();
  ExpectGone("NationInfoView");
}

TEST_P(CollectionJourney, AUnitWithAllMasteryDoesntShowThePointsOfTheUnitBefore) {
  Start({.player = "veteran", .isPhone = GetParam()});
  // The change has to be in place before the deck is opened, as the journey reaches this card only
  // through the screen of another.
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    auto card = *profile.inventory->cards.At("usa_machine_gun");
    // The level at which the counter is expected to say "Max" instead of points.
    card.masteryLevel = 5;
    profile.inventory->cards.Set("usa_machine_gun", card);
  });
  Restart();
  Click("TroopsButton");
  Click("Deck/UnitCardSlot1/AtRest");
  Click("Deck/UpgradeButton");
  // The first unit's screen has filled the counter with points by now. Opened directly, the second
  // unit would have nothing to inherit, and the test would prove nothing.
  Click("NextCardButton");
  Click("MasteryTab");
  Expect("MasteryPointsCounter", "Max");
}

// Reads from the first digit up to where the number ends: "+12.5%" gives 12.5. A sign before it is
// lost, and a text without digits throws std::out_of_range.
double FirstNumber(const std::string& text) { return std::stod(text.substr(text.find_first_of("0123456789"))); }

// The general's own skills begin at level 3, and would come on top.
TEST_F(BattleJourney, AUnitFightsWithTheFiguresOfItsScreen) {
  constexpr auto kCard = "usa_machine_gun";
  Start({.player = "veteran"});
  StandIn().EditProfile(MetaServer::Profile()->Id(), [&](auto& profile) {
    auto& inventory = *profile.inventory;
    auto card = *inventory.cards.At(kCard);
    protomodel::skill::Skill drill;
    drill.id = "unit_drill";
    drill.level = 3;
    drill.rarity = 2;
    // Slot 0 of the card is SkillViews1 on the screen, where the name is looked up below.
    card.skillBySlot.Set(0, drill);
    inventory.cards.Set(kCard, card);
    auto general = *inventory.generals.At("usa_general_scout");
    general.level = 1;
    inventory.generals.Set("usa_general_scout", general);
  });
  Restart();
  Click("TroopsButton");
  Click("Deck/UnitCardSlot2/AtRest");
  Click("Deck/UpgradeButton");
  Click("InfoTab");
  Expect("Stats/Damage");
  // The figures are read now, because these screens are closed before the battle in which they are
  // compared.
  const auto damage = FirstNumber(Texts("Damage/Value").front());
  const auto health = FirstNumber(Texts("Health/Value").front());
  Click("Skills/ManageButton");
  Expect("SkillViews1/NameText", "Drill");
  // Skips the nine characters before the figure. The sizeof of a literal counts its closing zero
  // too, hence the minus one.
  const auto drill = FirstNumber(Texts("SkillViews1/DescriptionText").front().substr(sizeof("Deals <b>") - 1));
  Close();
  ExpectGone("SkillManagementView");
  Close();
  Expect("MetaCardsUIWindow");
  Close();
  Expect("MetaMainUIWindow");

  StartBattle();
  using namespace simulation;
  const lockstep::PlayerRef player(0);
  auto& frame = Stage();
  // Recruits by the hash of the same card id whose screen was read, so both sides of the
  // comparison speak of one unit.
  const auto squad = TryRecruitUnit(frame, {.player = player,
                                            .creator = TryGetRecruiterRef(frame, player),
                                            .squadHash = IdHash(kCard),
                                            .cheat = true,
                                            .instant = true});
  // Everything below looks things up through the squad, so the test can't go on without it.
  ASSERT_TRUE(squad);
  Wait(1s);  // Skills begin with the next ticks.
  const auto unit = Frame().Resolve(Frame().Get<Squad>(squad)->units)[0];
  // The unit's Damager lists its weapons, and the first of them names the asset that holds the
  // figures. Damage is then asked for this unit, so that its own bonuses count.
  const auto* const weapon = Frame().Find(Frame().Resolve(Frame().Get<Damager>(unit)->weaponSpawns)[0].weaponAssetConf);
  const auto number = [](lockstep::FP value) { return lockstep::ToDouble(value); };
  // A figure shown with one decimal is off by up to 0.05, as when 12.34 reads 12.3. The tolerance
  // lies just above that.
  EXPECT_NEAR(number(weapon->GetDamageAndArmorPenetration(Frame(), unit).damage), damage, 0.06);
  EXPECT_NEAR(number(MaxHealth(*Frame().Get<Damageable>(unit))), health, 0.06);
  // The effect is a fraction and the screen shows percent: 0.15 has to match 15.
  EXPECT_NEAR(number(GetEffectValue(Frame(), unit, EffectType::DamageIncrease, 0)) * 100, drill, 0.06);
  Win();
}

TEST_P(CollectionJourney, AnOfferTakesThePlaceOfItsGeneral) {
  Start({.player = "veteran", .isPhone = GetParam()});
  StandIn().EditProfile(MetaServer::Profile()->Id(), [](auto& profile) {
    auto general = *profile.inventory->generals.At("usa_general_scout");
    // With no shards left the general can't be paid for from the purse, and his screen leads to an
    // offer instead.
    general.shards = 0;
    profile.inventory->generals.Set("usa_general_scout", general);
  });
  Restart();
  Click("TroopsButton");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/InfoButton");
  Click("GoToOffer/Get");
  // The offer takes the place of the window and doesn't lie over it. One Close then has to bring
  // the general back, not the deck.
  ExpectGone("GeneralInfoUIWindow");
  Close();
  Expect("GeneralInfoUIWindow");
}

// The shop sells none of them, and opens at the crates.
TEST_P(CollectionJourney, AGeneralsCardsAreNotSoughtInTheBrowser) {
  Start({.player = "veteran", .isPhone = GetParam()});
  Click("TroopsButton");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/UpgradeButton");
  Click("ShardsCounter/More");
  Expect("CratesTab/Selected");
}

TEST_P(CollectionJourney, TheNoticeOfMissingCardsGoesWithItsGeneral) {
  Start({.player = "veteran", .isPhone = GetParam()});
  Click("TroopsButton");
  Click("Nations/Germany");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/InfoButton");
  Click("NotEnoughShards/LevelUp");
  Expect("WidgetPopupInfo");
  // Leaves by a route and not by Close, which would end the notice itself. Here it has to go
  // because the screen below it goes.
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToSubscription();  // as an accepted invitation leads away
  ExpectGone("WidgetPopupInfo");
}

}  // namespace
}  // namespace game
