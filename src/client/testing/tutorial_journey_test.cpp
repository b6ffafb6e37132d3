// Newcomers who do only what the tutorial shows them.
#include <algorithm>
#include <set>

#include "client/testing/battle_journey.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/graph/graph.h"
#include "platform/input/mouse.h"
#include "platform/input/touches.h"
#include "platform/ui/rect_transform.h"
#include "platform/ui/screen.h"
#include "protomodel/player/profile.h"
#include "tutorial/ui/guidance_elements.h"
#include "ui/windows/ui_service.h"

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
      Wait(600ms);
    }
    ASSERT_TRUE(isOver()) << "The tutorial doesn't go on: " << Join(Stalled(), "; ");
  }

  static std::vector<std::string> Stalled() {
    std::vector<std::string> all;
    for (const auto* const graph : graph::Graph::Running()) std::ranges::move(graph->Waiting(), std::back_inserter(all));
    return all;
  }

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

TEST_F(TutorialJourney, ANewAccountPlaysEveryChapterAndCollectsItsReward) {
  Begin();
  for (const std::string next : {"Hold the line", "Supply lines", ""}) {
    const int chapter = NextChapter() + 1;
    FollowUntil([&] { return NextChapter() == chapter; });
    Click("ContinueButton");  // on the battle's result
    Expect("ChaptersList");
    Picture("bootcamp_" + std::to_string(chapter));
    ClickText("Collect");
    if (next.empty()) break;
    ClickText(next);
    Wait(1s);
    Picture("chapter_" + std::to_string(chapter + 1));
    Click("PlayButton");
  }
}

TEST_F(TutorialJourney, TheFirstChapterCanBePlayedByTouch) {
  Begin(true);
  FollowUntil([] { return NextChapter() == 1; });
  Click("ContinueButton");
  Expect("ChaptersList");
  Wait(2s);Close();Wait(4s); puts(Log().c_str()); Picture("closed"); puts(TopWindow().c_str());//DEBUG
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

}  // namespace
}  // namespace game
