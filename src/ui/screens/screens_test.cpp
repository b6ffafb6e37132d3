/*
 * Tries the shared events and buttons in a test interface. The tests instantiate templates, raise
 * clicks on them and read the outcome from listeners, colours and the current window. The fixture
 * passes RegisterScreenParts to its base, and the templates rely on the component classes
 * registered there.
 */
#include "ui/screens/screens.h"

#include <gmock/gmock.h>

#include "platform/scene/plain_template.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/screens/switching_button.h"
#include "ui/screens/window_buttons.h"
#include "ui/testing/test_interface.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;

class ScreenPartsTest : public InterfaceTest {
 protected:
  ScreenPartsTest() : InterfaceTest(&RegisterScreenParts) {}
};

TEST_F(ScreenPartsTest, ScreensHearOfMissedClicksAndCameraDrags) {
  const auto button = Instantiate(
      LoadTemplate("Button", R"({ "Button": {}, "UIButtonMissClick": {}, "CameraDragSelectableDisabler": {} })"));
  struct Listener : Object {
    void OnMissClick(const MissClicked& event) { position = event.position; }
    Vector2 position;
  };
  const auto listener = New<Listener>();
  UIService::Subscribe<MissClicked>(listener.get(), &Listener::OnMissClick);
  button->GetTransform()->SetPosition({30, 40, 0});
  button->GetComponent<Button>()->Clicked.Raise();
  // The event carries the button's place without its depth: {30, 40, 0} arrives as {30, 40}.
  EXPECT_EQ(listener->position, (Vector2{30, 40}));

  // The end of the drag is tried as well, since the button has to become usable again.
  for (const bool isDragged : {true, false}) {
    UIService::RaiseNew<CameraDragStateChanged>([&](CameraDragStateChanged& event) { event.value = isDragged; });
    EXPECT_EQ(button->GetComponent<Button>()->IsInteractable(), !isDragged);
  }
}

TEST_F(ScreenPartsTest, SwitchingButtonsReportTheirClicks) {
  const auto plain = MakePlainTemplate("Tab", Type::Of<SwitchingButton>());
  const auto button = Instantiate(plain)->GetComponent<SwitchingButton>();
  // The shared report names the button by this id.
  button->GetComponent<UIObject>()->UpdateId(UIElementId::MainMenu_ShopBtn);
  std::vector<std::string> log;
  const auto onReport =
      SwitchingButton::ButtonClicked().Subscribe([&](UIElementId id) { log.push_back(ToString(id)); });
  button->AddOnClickListener([&] { log.emplace_back("action"); });
  button->GetComponent<Button>()->Clicked.Raise();
  // The button's own action runs before the report.
  EXPECT_THAT(log, ElementsAre("action", "MainMenu_ShopBtn"));

  const auto graphic = button->GetTransform()->Find("_colorChangingGraphics")->GetComponent<Graphic>();
  button->SetSelected(true);
  EXPECT_EQ(graphic->GetColor(), plain::kAccent);
  // A colour set by hand shows that selecting a selected button again paints nothing.
  graphic->SetColor(plain::kDark);
  button->SetSelected(true);
  EXPECT_EQ(graphic->GetColor(), plain::kDark);
  button->SetSelected(false);
  EXPECT_EQ(graphic->GetColor(), Color());
}

// Lets the test decide whether the player is in a team.
class TeamHubUIWindows final : public UIWindow, public Implements<ITeamHubWindow> {
 public:
  bool IsPlayerInTeam() const override { return isInTeam; }
  bool isInTeam = false;
};
class LinkedWindow final : public UIWindow {};

TEST_F(ScreenPartsTest, ButtonsOpenWindowsUnlessThePlayerIsInATeam) {
  ComponentClasses::Register<TeamHubUIWindows, LinkedWindow>();
  const auto catalogue = Assets::Load<UIWindows>("Catalogues/Default/Hud");
  catalogue.Wait();
  // The names must match the classes registered above, and the list is filled before the pool is
  // initialised.
  catalogue.Result()->Windows = {{ClassReference("TeamHubUIWindows"), AssetReferenceUIWindow("Plain/TeamHubUIWindows")},
                                 {ClassReference("LinkedWindow"), AssetReferenceUIWindow("LinkedWindow")}};
  Finish(_services->Resolve<UIServiceStarterInitializer>()->InitializeWindowPool(UIWindowsContainerType::Standalone));
  CancellationTokenSource end;
  const auto runner = Run<StateRunnerController>({}, end.Token());
  const auto button = Instantiate(LoadTemplate("Button", R"({ "Button": {},
    "UIOpenWindowButton": { "windowType": "LinkedWindow", "_closePreviousWindow": true, "id": "hub" } })"));
  const auto click = [&] {
    PointerEvent event;
    button->GetComponent<UIButton>()->OnPointerClick(event);
  };
  const auto hub = Finish(UIService::OpenWindow<TeamHubUIWindows>(false));

  hub->isInTeam = true;
  click();
  RunUntil([] { return Find<UIWidgetPopupSomethingWentWrong>() != nullptr; });
  Frames(10, 50ms);
  hub->isInTeam = false;
  click();  // it still waits for the popup
  Frames(10, 50ms);
  // The player has left the team by the second click, so an unchanged window shows that the click
  // was ignored while the popup was open.
  EXPECT_TRUE(UIService::IsWindowCurrent<TeamHubUIWindows>());
  Click(Find<UIWidgetPopupSomethingWentWrong>(), "AcceptButton");
  Frames(10, 50ms);

  click();
  // The window may be current while it is still opening, so the service must be idle too before it
  // is closed.
  RunUntil([] { return UIService::IsWindowCurrent<LinkedWindow>() && !UIService::IsBusy(); });
  // The source is the id that the template gives the button.
  EXPECT_EQ(UIService::TryGetCurrentWindow()->Source(), "hub");
  Finish(UIService::CloseCurrentWindow(false));
  // The button closes the previous window, so the hub is gone and nothing remains beneath.
  EXPECT_FALSE(UIService::TryGetCurrentWindow());
  end.Cancel();
  // Gives the cancelled runner frames in which to end.
  Frames(2, 50ms);
}

}  // namespace
}  // namespace game
