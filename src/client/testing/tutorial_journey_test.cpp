// Newcomers who do only what the tutorial shows them.
#include <algorithm>
#include <filesystem>
#include <iterator>
#include <optional>
#include <regex>
#include <set>
#include <thread>

#include "backend/backend.h"
#include "backend/game_content.h"
#include "client/testing/battle_journey.h"
#include "meta/server/meta_server.h"
#include "platform/core/errors.h"
#include "platform/core/text.h"
#include "platform/graph/graph.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/files.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorial_step_data.h"

namespace game {
namespace {

using namespace std::chrono_literals;

class TutorialJourney : public BattleJourney {
 protected:
  void Begin(bool isPhone = false) {
    _isPhone = isPhone;
    Start({.player = "", .isPhone = isPhone, .checksScreens = false});
  }

  // Taps where the finger is, and on what a character says. Says which node keeps it waiting when nothing goes on.
  void FollowUntil(const std::function<bool()>& isOver) {
    constexpr int kMostActions = 400;
    for (int i = 0; i < kMostActions && !isOver(); ++i) {
      TakePicture();
      if (Find("DialogueWindow/Continue"))
        Tap(MiddleOf("DialogueWindow/Box"), PointerButton::Primary);
      else if (const auto point = FingerPoint())
        Tap(*point, Find("RightButton") ? PointerButton::Secondary : PointerButton::Primary);
      for (int frame = 0; frame < 30; ++frame) {  // What other threads load needs real time.
        Wait(20ms);
        std::this_thread::sleep_for(1ms);
      }
    }
    ASSERT_TRUE(isOver()) << "The tutorial doesn't go on: " << Join(Stalled(), "; ");
  }

  // The first real battle, which still gives hints, by way of the screens.
  void BeginFirstFight() {
    Close();
    Click("BattleButton");
    ClickText("Battles");
    Click("OneAgainstOne/Available");
    Click("StartBattleButton");
    ClickText("To battle");
  }

  static std::vector<std::string> Stalled() {
    std::vector<std::string> all;
    for (const auto* const graph : graph::Graph::Running())
      std::ranges::move(graph->Waiting(), std::back_inserter(all));
    return all;
  }

  bool HasTask(const std::string& text) const { return std::ranges::count(Texts("StandaloneHintElement"), text) > 0; }

 private:
  std::optional<Vector2> FingerPoint() const {
    for (const char* const name : {"Window/Finger", "NavigationArrowElement/Inner"})
      if (const auto finger = Find(name)) {
        const auto point = finger->GetTransform()->Position();
        const auto size = Screen::Size();
        if (point.x > 0 && point.x < size.x && point.y > 0 && point.y < size.y) return Vector2{point.x, point.y};
      }
    return std::nullopt;
  }

  Vector2 MiddleOf(const std::string& name) const {
    const auto corners = Find(name)->GetComponent<RectTransform>()->WorldCorners();
    const auto middle = (corners[0] + corners[2]) * 0.5f;
    return {middle.x, middle.y};
  }

  void Tap(Vector2 point, PointerButton button) {
    if (_isPhone) {
      Touches::Press(0, point);
      Wait(80ms);
      Touches::Release(0);
    } else {
      Mouse::Move(point);
      Mouse::Press(button);
      Wait(80ms);
      Mouse::Release(button);
    }
  }

  // One for each place at which the tutorial waits.
  void TakePicture() {
    const auto where = Join(Stalled(), " ");
    if (where.empty() || !_pictured.insert(where).second) return;
    Wait(700ms);
    Picture("tutorial_" + std::to_string(_pictured.size()));
  }

  bool _isPhone = false;
  std::set<std::string> _pictured;
};

int NextChapter() { return MetaServer::Profile()->clientInfo.OrEmpty().nextTutorialChapter; }
bool IsLobbyKnown() { return TutorialController::IsCompleted(simulation::TutorialId::CardTraining, false); }

TEST_F(TutorialJourney, ANewAccountIsLedThroughEveryChapterAndTheLobby) {
  Begin();
  FollowUntil([] { return NextChapter() == 1; });
  Click("ContinueButton");  // on the battle's result
  FollowUntil(&IsLobbyKnown);
  Close();
  for (const std::string chapter : {"Hold the line", "Supply lines"}) {
    Click("BattleButton");
    ClickText(chapter);
    Click("PlayButton");
    Expect("ObjectivesContainer");
    Picture("loading");
    const int next = NextChapter() + 1;
    FollowUntil([&] { return NextChapter() == next; });
    Click("ContinueButton");
    ClickText("Collect");
    Close();
  }
}

TEST_F(TutorialJourney, TheFirstChapterCanBePlayedByTouch) {
  Begin(true);
  FollowUntil([] { return NextChapter() == 1; });
  Click("ContinueButton");
  FollowUntil(&IsLobbyKnown);

  BeginFirstFight();
  FollowUntil([this] { return HasTask("Capture the flag in the middle"); });
  Picture("first_fight");
  Win();
  ExpectLobby();
}

TEST_F(TutorialJourney, AnEarlyEndLeavesNothingHiddenLockedOrPaused) {
  Begin();
  FollowUntil([this] { return HasTask("Right-click the marked ground to move there"); });
  LeaveBattle();
  Restart();
  FollowUntil([this] { return HasTask("Right-click the enemies to attack them"); });
  Lose();
  Click("ContinueButton");
  FollowUntil(&IsLobbyKnown);

  AllowError("battlesWon should be greater than 0");
  BeginFirstFight();
  Expect("Tier1");
  Expect("Skills");
  const auto before = Frame().Number();
  Wait(1s);
  EXPECT_GT(Frame().Number(), before);
  Win();
  ExpectLobby();
}

// The older tutorial, which leads through an ordinary battle step by step.
TEST_F(TutorialJourney, WithoutChaptersTheFirstBattleIsExplainedInSteps) {
  Start({.player = "",
         .config = R"({"featureFlags": {
    "new_tutorial_enabled": {"isEnabled": false}, "new_meta_tutorial_enabled": {"isEnabled": false}}})",
         .checksScreens = false});
  const auto step = [] {
    const auto current = TutorialController::Instance()->CurrentTutorialStep;
    return current ? current->name : "";
  };
  Until([&] { return step() == "select"; }, "the first step");
  Wait(2s);
  Expect("TutorialWindow", "Sergeant Miller");
  Picture("step_select");
  Press(Key::Digit1);
  Until([&] { return step() == "capture"; }, "the second step");
  Wait(2s);
  Picture("step_capture");
  Win();
  ExpectLobby();
  EXPECT_TRUE(TutorialController::IsCompleted(simulation::TutorialId::FirstBattle, true));
}

TEST_F(TutorialJourney, TheFieldManualHoldsThePagesOfThePlayedChapters) {
  Start();
  Click("BattleButton");
  ClickText("Bootcamp");
  Click("KnowledgeBaseWidget");
  Expect("PageNumber", "Page 1 of 5");
  ClickText("Cover and retreat");
  Expect("PageNumber", "Page 3 of 5");
  Expect("InfoPanelContainer", "Houses hide two squads, until they fall.");
  Picture("book");
}

TEST_F(TutorialJourney, AChapterStartsWhileARewardIsStillOnItsWay) {
  Start();
  MetaServer::ModifyClientInfo([](auto& info) { info.nextTutorialChapter = 1; });
  Click("BattleButton");
  ClickText("Bootcamp");
  StandIn().SetTrouble(Backend::Trouble::Late);
  ClickText("Collect");
  ClickText("Hold the line");
  Click("PlayButton");
  Expect("ObjectivesContainer");
  StandIn().SetTrouble(Backend::Trouble::None);
  FollowUntil([] { return !Stalled().empty(); });
  LeaveBattle();
}

// Graphs name classes, settings, elements and terms, which all have to exist.
TEST_F(TutorialJourney, EveryGraphCanRun) {
  Start();
  std::string templates;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(GameContentFolder().parent_path()))
    if (entry.path().extension() == ".json" && entry.path().parent_path().filename() != "Graphs")
      templates += ReadFile(entry.path());
  const std::set<std::string> namedByCode{"BuildingSpot_Select", "BuildingSpot_Watchtower_Construct",
                                          "BootCamp_Reward1"};
  const std::regex element(R"re("(?:ElementId|UIElement|GetUIObject|IsUIObjectActive|EnableCutOut)": "(\w+)")re");
  const std::regex term(R"re("(Tutorial/[A-Z0-9_]+)")re");
  for (const auto& entry : std::filesystem::directory_iterator(GameContentFolder().parent_path() / "Tutorial/Graphs")) {
    const auto name = entry.path().stem().string();
    const auto graph = graph::GraphAsset::Load("Tutorial/Graphs/" + name);
    Until([&] { return graph.IsDone(); }, name);
    EXPECT_FALSE(graph.Error()) << name << ": " << (graph.Error() ? Describe(graph.Error()) : "");
    const auto text = ReadFile(entry.path());
    const auto all = [&text](const std::regex& pattern) {
      std::set<std::string> found;
      for (std::sregex_iterator it(text.begin(), text.end(), pattern), end; it != end; ++it) found.insert((*it)[1]);
      return found;
    };
    for (const auto& id : all(element))
      EXPECT_TRUE(namedByCode.contains(id) || templates.find("id\": \"" + id + "\"") != std::string::npos)
          << name << " wants " << id;
    for (const auto& key : all(term)) EXPECT_NE(Translate(key), key) << name;
  }
}

}  // namespace
}  // namespace game
