// The whole road through the collection, from screen to screen as players walk it.
#include "client/testing/journey.h"

namespace game {
namespace {

using namespace std::chrono_literals;

class CollectionJourney : public Journey, public ::testing::WithParamInterface<bool> {};

INSTANTIATE_TEST_SUITE_P(, CollectionJourney, ::testing::Bool(),
                         [](auto run) { return run.param ? "Phone" : "Desktop"; });

TEST_P(CollectionJourney, EveryScreenLeadsOnToTheNextAndBack) {
  Start({.player = "veteran", .isPhone = GetParam()});
  const auto look = [&](const std::string& name) {
    Wait(1200ms);
    CheckScreen();
    Picture(name);
  };
  Click("TroopsButton");
  look("1Troops");
  Click("Deck/UnitCardSlot1/AtRest");
  look("2Selected");
  Click("Deck/UpgradeButton");
  Expect("UnitInfoUIWindow");
  Click("InfoTab");
  look("3Unit");
  Click("Skills/ManageButton");
  Expect("SkillManagementView");
  look("4Skills");
  Click("SkillViews1/Choose");
  Expect("AvailableSkillsView");
  look("5Available");
  Click("TriggersDropdown/DropdownButton");
  ClickText("While retreating");
  Click("ItemsScrollView/BuyButton");
  Click("ConfirmPopupUIWindow/AcceptGreen");
  ExpectGone("AvailableSkillsView");
  look("6SkillBought");
  Click("SkillViews1/UpgradeRarityButton");
  Expect("SkillRarityUpgradeView");
  look("7Rarity");
  Close();
  ExpectGone("SkillRarityUpgradeView");
  Click("SkillViews1/Replace");
  look("8Replace");
  Click("SpinButton");
  Click("SkipRouletteButton");
  Expect("Reveal");
  look("9Spin");
  Click("OldSkillView/Pick");
  ExpectGone("AvailableSkillsView");
  Close();
  ExpectGone("SkillManagementView");
  look("10UnitWithSkill");
  Click("Skills/InfoButton");
  look("11SkillRules");
  Close();
  Click("Mastery/MasteryInfoButton");
  look("12MasteryInfo");
  Close();
  Click("ShowClueButton");
  Wait(1s);
  Picture("13Clue");
  Click("Clues/CloseButton");
  Click("MasteryTab");
  look("14Mastery");
  Click("TableButton");
  Expect("MasteryProgressionView");
  look("15MasteryTable");
  Close();
  ExpectGone("MasteryProgressionView");
  Close();
  Expect("MetaCardsUIWindow");
  Click("Deck/UnitCardSlot8/AtRest");
  Click("Deck/TrainButton");
  Expect("UnitInfoUIWindow");
  look("16aTank");
  Click("SkinsTab");
  look("16Skins");
  Close();
  Expect("MetaCardsUIWindow");
  Click("GeneralCard/AtRest");
  Click("GeneralCard/UpgradeButton");
  Expect("GeneralInfoUIWindow");
  look("17General");
  Close();
  Expect("MetaCardsUIWindow");
  Click("NationInfoButton");
  Expect("NationInfoView");
  look("18Nation");
  Close();
  ExpectGone("NationInfoView");
}

}  // namespace
}  // namespace game
