// What the lobby lends to other screens: views, and the ways to where a configured button leads.
#include <gmock/gmock.h>

#include "client/testing/journey.h"
#include "features/lobby/custom_popup/window_switcher.h"
#include "framework/locators/global_services.h"
#include "meta/server/meta_server.h"
#include "platform/assets/assets.h"
#include "platform/device/application.h"
#include "services/app/quality_preset_controller.h"
#include "ui/items/meta_tooltips.h"

namespace game {
namespace {

using protomodel::custompopup::CustomPopupButtonType;
using ::testing::HasSubstr;

class LobbyViews : public Journey {
 protected:
  // Above the main menu, until the journey ends.
  Ref<GameObject> Show(const std::string& address) {
    Start({.endsInMenu = false});
    Expect("MetaMainUIWindow");
    const auto sheet = Assets::Instantiate(address);
    Until([&] { return sheet.IsDone(); }, address);
    return sheet.Result();
  }
};

TEST_F(LobbyViews, ATooltipOpensTheBodyOfItsStateAndClosesAtATouchBesideIt) {
  using enum MetaUnitCardTooltipActivator::TooltipState;
  const auto activator = Show("Previews/MetaTooltips")->GetComponentInChildren<MetaUnitCardTooltipActivator>();
  activator->ApplyTitle("Coins");
  activator->ApplyDescription("They pay for training.");
  activator->CardInfoBody()->SetUp("usa_infantry");
  const struct {
    MetaUnitCardTooltipActivator::TooltipState state;
    bool canActivate;
    std::string opened;
  } cases[] = {{None, true, ""},     {Default, true, "Plain"}, {UnitInfo, true, "Card"},
               {Default, false, ""}, {UnitInfo, false, ""},    {Default, true, "Plain"}};
  for (const auto& [state, canActivate, opened] : cases) {
    activator->SetState(state);
    activator->canActivate = canActivate;
    Click("Info");
    for (const std::string body : {"Plain", "Card"}) EXPECT_EQ(static_cast<bool>(Find("Info/" + body)), body == opened);
    if (opened == "Card") {
      EXPECT_TRUE(Find("ConquerorMarker"));
      EXPECT_TRUE(Find("Tags1"));
      EXPECT_FALSE(Find("Tags6"));
      CheckScreen();
    }
    if (!opened.empty()) Click("InvisibleFront");
  }
}

TEST_F(LobbyViews, TheGraphicsBlockStepsAroundThePresetsAndRefusesRatesAboveTheDisplay) {
  Show("Previews/GraphicsSettings");
  const auto presets = QualityPresetController::Instance();
  const auto first = presets->CurrentPreset();
  const auto firstName = Texts("GraphicsName");
  Click("LeftButton");
  EXPECT_NE(presets->CurrentPreset(), first);
  EXPECT_NE(Texts("GraphicsName"), firstName);
  for (std::size_t i = 0; i <= presets->AvailablePresets().size(); ++i) Click("RightButton");
  EXPECT_EQ(presets->CurrentPreset(), first);

  EXPECT_FALSE(Find("Fast")->GetComponent<Button>()->CanInteract());
  Click("Slow");
  EXPECT_EQ(Application::TargetFrameRate(), 30);
}

TEST_F(LobbyViews, AConfiguredButtonLeadsToItsScreenOrSaysWhyNot) {
  using enum CustomPopupButtonType;
  const struct {
    CustomPopupButtonType type;
    std::string action;
    std::string state;
    std::string error = {};
  } cases[] = {
      {GoToShop, "bank", "IShopState"},
      {GoToShop, "nowhere", "IShopState", "Failed to parse action for go to shop: nowhere"},
      {GoToEvent, "sprint_victory", "IInGameEventsState"},
      {GoToEvent, "never", "IInGameEventsState", "Failed to event config by id: never"},
      {GoToOffer, "starter", "IOffersState"},
      {GoToOffer, "", "", "Action for go to offer is empty"},
      {GoToOffer, "gone", "", "Failed to find offer config for action: gone"},
      {GoToWindow, "troops", "IMetaCardsState"},
      {GoToWindow, "Cellar", "", "Failed to parse window type from action: Cellar"},
      {GoToUnitSkin, "usa_tank | usa_tank_winter", "IUnitInfoState"},
  };
  Start();
  Until([] { return MetaServer::Profile()->GetOffer("starter") != nullptr; }, "the login's offer");
  const auto switcher = GlobalServices::Get<lobby::WindowSwitcher>();
  for (const auto& [type, action, state, error] : cases) {
    const auto instruction = switcher->TryGetInstruction(type, action, {});
    EXPECT_EQ(instruction ? instruction->GetTypeOfState().Name() : "", state) << action;
    if (error.empty()) continue;
    EXPECT_THAT(Log(), HasSubstr("ERROR " + error));
    AllowError(error);
  }
}

}  // namespace
}  // namespace game
