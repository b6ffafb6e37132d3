/*
 * Tries the interface as a player meets it. Most tests build a tree, often from a JSON template,
 * send it pointer or text events or change it by code, let frames pass and compare what was
 * logged, where rectangles stand or what is drawn. Handlers write into one shared log that
 * TakeNotes empties, so a step sees just its own entries. Many tables of steps run on the same
 * tree, and a step then builds on what the ones before it left.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <random>

#include "platform/core/unobserved_errors.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/testing/frames.h"
#include "platform/testing/painter.h"
#include "platform/ui/canvas.h"
#include "platform/ui/dropdown.h"
#include "platform/ui/image.h"
#include "platform/ui/input_field.h"
#include "platform/ui/label.h"
#include "platform/ui/layout.h"
#include "platform/ui/pointer.h"
#include "platform/ui/scroll_view.h"
#include "platform/ui/slider.h"
#include "platform/ui/toggle.h"
#include "platform/ui/ui_classes.h"

namespace game {

// GoogleTest prints a rectangle with this when a check fails. It finds the function by the
// namespace of its argument, so it stands in game itself and not in the unnamed namespace below.
void PrintTo(const Rect& rect, std::ostream* out) {
  *out << rect.x << ", " << rect.y << ", " << rect.width << " x " << rect.height;
}

namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Shared by the probes and the tests' own handlers. What is left in it would turn up in the next
// comparison, so steps take their notes and the fixture clears the rest.
std::vector<std::string> s_log;
std::vector<std::string> TakeNotes() { return std::exchange(s_log, {}); }

// Logs what pointers do with it, under the name of its object.
class PointerProbe : public Component,
                     public Implements<IPointerEnterHandler, IPointerExitHandler, IPointerDownHandler,
                                       IPointerUpHandler, IPointerClickHandler> {
 public:
  void OnPointerEnter(PointerEvent&) override { Log("enter"); }
  void OnPointerExit(PointerEvent&) override { Log("exit"); }
  void OnPointerDown(PointerEvent& event) override { Log("down" + std::to_string(static_cast<int>(event.Button))); }
  void OnPointerUp(PointerEvent&) override { Log("up"); }
  void OnPointerClick(PointerEvent&) override { Log("click"); }

 protected:
  void Log(const std::string& what) { s_log.push_back(Name() + " " + what); }
};

// Takes drags as well as clicks. PointerProbe takes none, so a drag that begins on an object with
// that probe goes to a DragProbe above it.
class DragProbe final : public PointerProbe, public Implements<IBeginDragHandler, IDragHandler, IEndDragHandler> {
 public:
  void OnBeginDrag(PointerEvent&) override { Log("begin"); }
  void OnDrag(PointerEvent& event) override { Log("drag" + std::to_string(static_cast<int>(event.Delta.x))); }
  void OnEndDrag(PointerEvent&) override { Log("end"); }
};

// GoogleTest builds the fixture anew for each test. So the classes are registered again each time,
// and the screen gets back the size that another test may have changed.
class UITest : public ::testing::Test {
 protected:
  UITest() {
    RegisterUIClasses();
    ComponentClasses::Register<PointerProbe, DragProbe>();
    Screen::SetSize({1920, 1080});
  }
  ~UITest() override {
    // The pointer leaves while the objects below it still exist. The log is cleared last, since
    // the steps before may still call probes that write into it.
    PointerInput::Leave();
    Scenes::Clear();
    s_log.clear();
  }

  Ref<GameObject> Load(const std::string& json) {
    // A second call replaces the tree that Find looks in; the former one stays in the scene until
    // that is cleared.
    _top = Instantiate(LoadTemplate("Top", json));
    // Gives the new objects their first frame, so that layouts are arranged before the test looks.
    Frames(1);
    return _top;
  }
  template <class T = RectTransform>
  Ref<T> Find(const char* path) {
    return _top->GetTransform()->Find(path)->GetComponent<T>();
  }
  // Moves first, because a press lands where the pointer is. No frame passes between the three
  // calls.
  static void Click(Vector2 position, PointerButton button = PointerButton::Primary) {
    PointerInput::Move(position);
    PointerInput::Press(button);
    PointerInput::Release(button);
  }

 private:
  Ref<GameObject> _top;
};

// LocalPosition is the place of the pivot, and LocalRect starts from there: for a pivot at the top
// left, a size of 40 x 20 and a position of (-90, 45), it is (0, -20, 40, 20), which gives (-90,
// 25, 40, 20).
Rect InParent(const RectTransform& rect) {
  const auto& position = rect.LocalPosition();
  const auto local = rect.LocalRect();
  return {position.x + local.x, position.y + local.y, local.width, local.height};
}

// Anchors are parts of the parent, the position is that of the pivot from them, and the size is
// added to the distance between them. In the fourth case, anchors from 0 to 1 span 200 x 100, a
// size of (-20, 10) makes that 180 x 110, and a position of (5, 0) puts the left edge at 5 - 90 =
// -85 and the bottom at -55.
TEST_F(UITest, AnchorsPlaceRectangles) {
  const auto parent = GameObject::Create<RectTransform>("parent")->GetTransform()->As<RectTransform>();
  const auto rect = GameObject::Create("rect", parent)->GetTransform()->As<RectTransform>();
  const struct {
    Vector2 min, max, pivot, position, size;
    Rect expected;  // in a parent of 200 x 100 around its middle
  } cases[] = {
      {{0.5f, 0.5f}, {0.5f, 0.5f}, {0.5f, 0.5f}, {}, {40, 20}, {-20, -10, 40, 20}},
      {{0, 1}, {0, 1}, {0, 1}, {10, -5}, {40, 20}, {-90, 25, 40, 20}},
      {{0, 0}, {1, 1}, {0.5f, 0.5f}, {}, {}, {-100, -50, 200, 100}},
      {{0, 0}, {1, 1}, {0.5f, 0.5f}, {5, 0}, {-20, 10}, {-85, -55, 180, 110}},
      {{0.25f, 0}, {0.75f, 0}, {0, 0}, {0, 8}, {0, 30}, {-50, -42, 100, 30}},
  };
  parent->SetSizeDelta({200, 100});
  for (const auto& one : cases) {
    rect->SetAnchors(one.min, one.max);
    rect->SetPivot(one.pivot);
    rect->SetSizeDelta(one.size);
    rect->SetAnchoredPosition(one.position);
    EXPECT_EQ(InParent(*rect), one.expected);
    // A position that is set counts as well.
    rect->SetAnchoredPosition({77, 33});
    // Goes the other way: the pivot's place is worked out from the expected rectangle, and the
    // anchored position has to follow from it. In the second case (-90, 25 + 20) = (-90, 45) is
    // (10, -5) from the anchor at (-100, 50). The (77, 33) set before keeps an old value from
    // passing the check.
    rect->SetLocalPosition(
        {one.expected.x + one.pivot.x * one.expected.width, one.expected.y + one.pivot.y * one.expected.height, 0});
    EXPECT_EQ(rect->AnchoredPosition(), one.position);
    EXPECT_EQ(InParent(*rect), one.expected);
  }

  rect->Fill();
  parent->SetSizeDelta({300, 50});
  EXPECT_EQ(rect->Size(), (Vector2{300, 50}));
  const auto other = GameObject::Create<RectTransform>("other")->GetTransform()->As<RectTransform>();
  other->SetPosition({1000, 500, 0});
  rect->SetAnchors({0.5f, 0.5f}, {0.5f, 0.5f});
  rect->SetAnchoredPosition({10, 0});
  // Without a second argument the place in the world is kept, so the anchored position turns into
  // 10 - 1000 = -990 and 0 - 500 = -500. Placement::Local below keeps these numbers instead, and
  // the rectangle jumps in the world.
  rect->SetParent(other);
  EXPECT_EQ(rect->Position(), (Vector3{10, 0, 0}));
  EXPECT_EQ(rect->AnchoredPosition(), (Vector2{-990, -500}));
  rect->SetParent(parent, Placement::Local);
  EXPECT_EQ(rect->Position(), (Vector3{-990, -500, 0}));
}

TEST_F(UITest, CanvasesFillTheScreenOrWhatTheyArePutInto) {
  const auto outer = GameObject::Create("outer")->AddComponent<Canvas>();
  const auto inner = GameObject::Create("inner")->AddComponent<Canvas>();
  // A canvas measures at least 1920 x 1080 units here: the smaller of width / 1920 and height /
  // 1080 is its scale. For 1280 x 540 that is min(0.67, 0.5) = 0.5, hence 2560 x 1080; for 1080 x
  // 1920 it is 0.5625, hence 1920 x 3413.33.
  for (const auto& [size, expected] : std::vector<std::pair<Vector2, Vector2>>{
           {{960, 540}, {1920, 1080}}, {{1280, 540}, {2560, 1080}}, {{1080, 1920}, {1920, 3413.3333f}}}) {
    Screen::SetSize(size);
    EXPECT_EQ(outer->GetRect()->Size(), expected);
    EXPECT_EQ(outer->PixelRect(), (Rect{0, 0, size.x, size.y}));
  }
  // Inside another canvas it takes the size of that one and isn't scaled a second time. Taken out
  // again, it fills the screen, which still has the last size of the loop.
  inner->GetTransform()->SetParent(outer->GetTransform(), Placement::Local);
  EXPECT_EQ(inner->GetRect()->Size(), outer->GetRect()->Size());
  EXPECT_EQ(inner->GetTransform()->LocalScale(), (Vector3{1, 1, 1}));
  inner->GetTransform()->SetParent({});
  EXPECT_EQ(inner->PixelRect(), (Rect{0, 0, 1080, 1920}));
}

TEST_F(UITest, LayoutsArrangeTheirChildren) {
  // The first two paddings are left and right. At its end, the row of 30 + 10 + 50 = 90 stops at
  // 200 - 20 = 180 and so starts at 90. Filling it, 200 - 30 - 10 - 80 = 80 units are spare and
  // each child gets 40 of them: 70 and 90 wide.
  const std::string row = R"("HorizontalLayoutGroup": { "padding": [10, 20, 5, 5], "spacing": 10)";
  const std::string column = R"("VerticalLayoutGroup": { "spacing": 10)";
  const std::string grid = R"("GridLayoutGroup": { "cellSize": [40, 20], "spacing": [10, 10])";
  // The flow with paddings of 60 has 80 units for a row, and 30 + 10 + 50 = 90 is too much, so B
  // starts a second row at 20 + 10 = 30. With a flexible width, B takes what its row has left: 200
  // - 30 - 10 = 160.
  const struct {
    std::string what;
    std::string group;
    std::vector<Rect> expected;  // of A (30 x 20 or more) and B (50 x 40), from the top left of 200 x 100
    std::string moreOfB = "";
  } cases[] = {
      {"a row", row + "}", {{10, 5, 30, 20}, {50, 5, 50, 40}}},
      {"at its end",
       row + R"(, "horizontalAlignment": "Right", "verticalAlignment": "Bottom"})",
       {{90, 75, 30, 20}, {130, 55, 50, 40}}},
      {"filling it", row + R"(, "expandsWidth": true, "expandsHeight": true})", {{10, 5, 70, 90}, {90, 5, 90, 90}}},
      {"reversed", row + R"(, "reversed": true})", {{70, 5, 30, 20}, {10, 5, 50, 40}}},
      {"with sizes of their own",
       row + R"(, "controlsWidth": false, "controlsHeight": false})",
       {{10, 5, 100, 100}, {120, 5, 100, 100}}},
      {"a column in the middle",
       column + R"(, "horizontalAlignment": "Center", "verticalAlignment": "Middle"})",
       {{85, 15, 30, 20}, {75, 45, 50, 40}}},
      {"a grid", grid + "}", {{0, 0, 40, 20}, {50, 0, 40, 20}}},
      {"a flow",
       R"("FlowLayoutGroup": { "spacing": [10, 10])"
       "}",
       {{0, 0, 30, 20}, {40, 0, 50, 40}}},
      {"with a break",
       R"("FlowLayoutGroup": { "padding": [60, 60, 0, 0], "spacing": [10, 10])"
       "}",
       {{60, 0, 30, 20}, {60, 30, 50, 40}}},
      {"that fills its rows",
       R"("FlowLayoutGroup": { "spacing": [10, 10])"
       "}",
       {{0, 0, 30, 20}, {40, 0, 160, 40}},
       R"(, "flexibleWidth": 1)"},
      {"a narrow one", grid + R"(, "columns": 1})", {{0, 0, 40, 20}, {0, 30, 40, 20}}},
      {"a narrow one that grows upwards",
       grid + R"(, "columns": 1, "verticalAlignment": "Bottom"})",
       {{0, 80, 40, 20}, {0, 50, 40, 20}}},
  };
  for (const auto& one : cases) {
    // The pivot at the top left makes that corner the origin of the children's places. The hidden
    // child and the one that ignores the layout stand between A and B, so a gap left for either
    // would shift B.
    Load(R"({ "RectTransform": { "sizeDelta": [200, 100], "pivot": [0, 1] }, )" + one.group + R"(, "children": {
      "A": { "LayoutElement": { "preferredWidth": 30, "preferredHeight": 20 } },
      "hidden": { "active": false, "LayoutElement": { "preferredWidth": 30 } },
      "free": { "LayoutElement": { "ignoresLayout": true } },
      "B": { "LayoutElement": { "preferredWidth": 50, "preferredHeight": 40)" +
         one.moreOfB + "} } } }");
    std::vector<Rect> places;
    for (const auto* const name : {"A", "B"}) {
      const auto place = InParent(*Find(name));
      // Turns a place that counts upwards into one that counts down from the top: with its bottom
      // at -25 and a height of 20, A lies at 25 - 20 = 5.
      places.push_back({place.x, -place.y - place.height, place.width, place.height});
    }
    EXPECT_EQ(places, one.expected) << one.what;
  }
}

TEST_F(UITest, LayoutsFollowTheirContent) {
  Load(R"({ "Canvas": {}, "children": { "List": {
    "VerticalLayoutGroup": { "padding": [10, 10, 10, 10], "spacing": 5, "expandsWidth": true },
    "ContentSizeFitter": { "vertical": "Preferred" },
    "RectTransform": { "sizeDelta": [220, 0] },
    "children": { "Text": { "Label": { "fontSize": 20, "text": "short" } },
                  "Row": { "LayoutElement": { "preferredHeight": 30 } } } } } })");
  const auto list = Find("List");
  // Measured, not written down, so the test holds for whatever height the font gives a line.
  const auto line = Find<Label>("List/Text")->PreferredSize().y;
  const auto height = [&] { return list->Size().y - 2 * 10; };
  EXPECT_EQ(height(), line + 5 + 30);
  Find<Label>("List/Text")->SetText("long enough to need one line more");
  Frames(1);
  // The text now wraps within 220 - 20 = 200 units, and the list has to grow although only the
  // label was changed.
  EXPECT_NEAR(height(), 2 * line + 5 + 30, 0.01f);
  Find("List/Row")->GetGameObject()->SetActive(false);
  Frames(1);
  // A hidden child takes its spacing of 5 with it.
  EXPECT_NEAR(height(), 2 * line, 0.01f);
  const auto row = GameObject::Create("new", list)->AddComponent<LayoutElement>();
  row->SetPreferredHeight(7);
  Frames(1);
  EXPECT_NEAR(height(), 2 * line + 5 + 7, 0.01f);
  Destroy(row->GetGameObject());
  Frames(1);
  Frames(1);
  EXPECT_NEAR(height(), 2 * line, 0.01f);
}

TEST_F(UITest, LayoutsFollowOthersThatHaveTheirTurnLater) {
  Load(R"({ "Canvas": {}, "children": { "Outer": {
    "HorizontalLayoutGroup": {},
    "RectTransform": { "sizeDelta": [500, 50] },
    "children": { "Page": { "LayoutElement": { "preferredWidth": 100 }, "children": { "Inner": {
      "HorizontalLayoutGroup": { "expandsWidth": true },
      "RectTransform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [0, 0] },
      "children": { "Item": { "LayoutElement": {} } } } } } } } } })");
  // The changes are made from the innermost element outwards, so the inner group may have its turn
  // before the page around it has its new width. One frame has to be enough all the same for 300
  // to reach the item.
  Find<LayoutElement>("Outer/Page/Inner/Item")->SetPreferredHeight(10);
  Find<LayoutElement>("Outer/Page")->SetPreferredWidth(300);
  Find<HorizontalLayoutGroup>("Outer/Page/Inner")->SetSpacing(1);
  Frames(1);
  EXPECT_EQ(Find("Outer/Page/Inner")->Size().x, 300);
  EXPECT_EQ(Find("Outer/Page/Inner/Item")->Size().x, 300);
}

TEST_F(UITest, AShortTextDoesNotEndWithAWordAlone) {
  Load(R"({ "Canvas": {}, "children": { "Text": { "Label": { "fontSize": 20, "text": "aaaa aaaa" } } } })");
  const auto label = Find<Label>("Text");
  label->GetRect()->SetSizeDelta({label->PreferredSize().x, 500});
  // A bar marks where a new line begins. Filled as far as it goes, the first line of the second
  // text would leave one letter alone below, so a word goes down with it. A written break stays as
  // it is, and in the last text no word can be spared: the first line has just one.
  const std::pair<std::string, std::string> cases[] = {
      {"aaaa aaaa", "aaaa aaaa"},      {"aa aa aaa a", "aa aa |aaa a"}, {"aaaa aaaa aa aaa", "aaaa aaaa |aa aaa"},
      {"aaaa aaaa\na", "aaaa aaaa|a"}, {"aaaaaaaa a", "aaaaaaaa |a"},
  };
  for (const auto& [text, expected] : cases) {
    label->SetText(text);
    std::string lines;
    float height = 0;
    for (const auto& [letter, place] : label->Characters()) {
      if (!lines.empty() && place.y < height - 1) lines += '|';
      height = place.y;
      lines += static_cast<char>(letter);
    }
    EXPECT_EQ(lines, expected);
  }
}

TEST_F(UITest, ATextShrinksBeforeAWordIsTorn) {
  Load(R"({ "Canvas": {}, "children": { "Text": {
    "Label": { "fontSize": 42, "minFontSize": 24, "text": "aaaaaaaa" } } } })");
  const auto label = Find<Label>("Text");
  // At 70 percent of the width the word fits with letters of 42 * 0.7 = 29.4, which is above the
  // minimum of 24, so it has to shrink and stay on one line.
  label->GetRect()->SetSizeDelta({label->PreferredSize().x * 0.7f, 500});
  const auto firstLetter = [&] { return label->Characters().front().place; };
  const auto lastLetter = [&] { return label->Characters().back().place; };
  EXPECT_EQ(firstLetter().y, lastLetter().y);
  const auto shrunk = firstLetter().height;
  label->SetText("aaaa-aaa");  // needs no smaller letters: it may go on behind the hyphen
  EXPECT_GT(firstLetter().y, lastLetter().y);
  EXPECT_GT(firstLetter().height, shrunk);
  label->GetRect()->SetSizeDelta({10, 10});  // no letters are small enough
  EXPECT_LT(firstLetter().height, shrunk);
}

TEST_F(UITest, PointersReachTheUppermostThatTakesThem) {
  const std::string full = R"("RectTransform": { "anchorMin": [0, 0], "anchorMax": [1, 1], "sizeDelta": [0, 0] })";
  Load(R"({ "children": {
    "Low": { "Canvas": { "sortingOrder": 10 }, "children": {
      "Back": { "Graphic": {}, "PointerProbe": {}, )" +
       full + R"( } } },
    "High": { "Canvas": { "sortingOrder": 20 }, "GraphicRaycaster": {}, "children": {
      "Window": { "CanvasGroup": {}, "RectMask": {}, "RectTransform": { "sizeDelta": [400, 400] }, "children": {
        "Button": { "Graphic": {}, "PointerProbe": {}, "RectTransform": { "sizeDelta": [1000, 100] }, "children": {
          "Text": { "Graphic": { "color": [1, 1, 1, 0] } }, )" +
       R"("Deaf": { "Graphic": { "pointerTarget": false }, )" + full + R"( } } } } } } } } })");
  const Vector2 middle{960, 540};
  const auto canvas = Find<Canvas>("High");
  const auto group = Find<CanvasGroup>("High/Window");
  // The changes add up from case to case, so their order matters. 150 to the right is past Text
  // but on the button, and Deaf, which covers the button, takes no pointers. At 250 the button
  // would still be there, but the mask ends at 200. Turned by 90 degrees, the button reaches up
  // and down, so 150 above the middle hits it and 150 beside it doesn't.
  const struct {
    std::string what;
    std::function<void()> change;
    Vector2 point;
    std::string hit;
  } cases[] = {
      {"an invisible one takes it too", [] {}, middle, "Text"},
      {"the one without eyes doesn't", [] {}, middle + Vector2{150, 0}, "Button"},
      {"cut off by the mask", [] {}, middle + Vector2{250, 0}, "Back"},
      {"the group lets it through", [&] { group->SetBlocksPointers(false); }, middle, "Back"},
      {"transparent, but there",
       [&] {
         // Blocks again first: let through as in the case before, the pointer would reach Back
         // whatever the alpha is.
         group->SetBlocksPointers(true);
         group->SetAlpha(0);
       },
       middle, "Text"},
      {"muted", [&] { canvas->GetComponent<GraphicRaycaster>()->SetEnabled(false); }, middle, "Back"},
      {"no longer muted", [&] { canvas->GetComponent<GraphicRaycaster>()->SetEnabled(true); }, middle, "Text"},
      {"hidden", [&] { canvas->SetEnabled(false); }, middle, "Back"},
      {"below the other",
       [&] {
         canvas->SetEnabled(true);
         canvas->SetSortingOrder(5);
       },
       middle, "Back"},
      {"above it again", [&] { canvas->SetSortingOrder(11); }, middle, "Text"},
      {"turned", [&] { group->GetTransform()->SetLocalRotation(Quaternion::FromAngles({0, 0, 90})); },
       middle + Vector2{0, 150}, "Button"},
      {"outside what is turned", [] {}, middle + Vector2{150, 0}, "Back"},
  };
  for (const auto& one : cases) {
    one.change();
    const auto objects = UIPicture::ObjectsAt(one.point);
    EXPECT_EQ(objects.empty() ? "nothing" : objects.front()->Name(), one.hit) << one.what;
  }
  EXPECT_THAT(UIPicture::ObjectsAt({-5, 5}), IsEmpty());
}

TEST_F(UITest, HandlersHearOfPointers) {
  // Icon has no handlers, so what happens on it goes to Button above it. Button takes no drags, so
  // those go on to List.
  Load(R"({ "Canvas": {}, "children": {
    "List": { "Graphic": {}, "DragProbe": {}, "RectTransform": { "sizeDelta": [400, 400] }, "children": {
      "Button": { "Graphic": {}, "PointerProbe": {}, "children": { "Icon": { "Graphic": {} } } } } } } })");
  const Vector2 middle{960, 540};
  // Each step starts with the pointer where the step before left it. The drag by the button shows
  // this: the pointer rests at 5 after the trembling and goes to 30, which is logged as 25.
  const struct {
    std::string what;
    std::function<void()> act;
    std::vector<std::string> expected;
  } steps[] = {
      {"comes in", [&] { PointerInput::Move(middle); }, {"Button enter", "List enter"}},
      {"clicks", [&] { Click(middle); }, {"Button down0", "Button up", "Button click"}},
      {"another button",
       [&] { Click(middle, PointerButton::Secondary); },
       {"Button down1", "Button up", "Button click"}},
      {"trembles",
       [&] {
         PointerInput::Press();
         PointerInput::Move(middle + Vector2{5, 0});
         PointerInput::Release();
       },
       {"Button down0", "Button up", "Button click"}},
      {"presses what shows something else meanwhile",
       [&] {
         PointerInput::Press();
         PointerInput::ForgetPress(Find("List/Button")->GetGameObject());
         PointerInput::Release();
       },
       {"Button down0", "Button up"}},
      {"drags the list by its button",
       [&] {
         // The second half of a double click would mean what the button was before.
         Frames(1, std::chrono::seconds(1));
         PointerInput::Press();
         // Thirty pixels make it a drag, where five were still a click. The button gets its up
         // before the list hears of the first drag, and no click follows.
         PointerInput::Move(middle + Vector2{30, 0});
         PointerInput::Release();
       },
       {"Button down0", "List begin", "Button up", "List drag25", "List end"}},
      {"leaves the button", [&] { PointerInput::Move(middle + Vector2{150, 0}); }, {"Button exit"}},
      {"presses here, releases there",
       [&] {
         // The list ends at 200: 198 is on it and 203 isn't. As the release falls elsewhere than
         // the press, there is no click.
         PointerInput::Move(middle + Vector2{198, 0});
         PointerInput::Press();
         PointerInput::Move(middle + Vector2{203, 0});
         PointerInput::Release();
         PointerInput::Move(middle + Vector2{150, 0});
       },
       {"List down0", "List exit", "List up", "List enter"}},
      {"presses what moves away",
       [&] {
         PointerInput::Press();
         // Only the next frame notices that the list has moved, so this release still counts as a
         // click on it.
         Find("List")->SetAnchoredPosition({900, 0});
         PointerInput::Release();
       },
       {"List down0", "List up", "List click"}},
      {"the list has gone from under it", [] { Frames(1); }, {"List exit"}},
      {"and comes back",
       [&] {
         Find("List")->SetAnchoredPosition({});
         Frames(1);
       },
       {"List enter"}},
      {"is hidden",
       [&] {
         Find("List")->GetGameObject()->SetActive(false);
         Frames(1);
       },
       {"List exit"}},
  };
  for (const auto& step : steps) {
    step.act();
    EXPECT_EQ(TakeNotes(), step.expected) << step.what;
  }
}

TEST_F(UITest, ControlsReact) {
  Load(R"({ "Canvas": {}, "CanvasGroup": {}, "ToggleGroup": {}, "children": {
    "Button": { "position": [-600, 0], "Graphic": {}, "Button": {} },
    "A": { "position": [-400, 0], "Graphic": {}, "Toggle": { "group": ".." } },
    "B": { "position": [-200, 0], "Graphic": {}, "Toggle": { "group": "..", "on": true } },
    "Slider": { "position": [200, 0], "RectTransform": { "sizeDelta": [400, 40] }, "Graphic": {},
      "Slider": { "handle": "Handle", "min": 10, "max": 20, "wholeNumbers": true },
      "children": { "Handle": { "RectTransform": { "sizeDelta": [20, 40] } } } } } })");
  const auto button = Find<Button>("Button");
  const auto a = Find<Toggle>("A");
  const auto b = Find<Toggle>("B");
  const auto slider = Find<Slider>("Slider");
  const auto log = [](const std::string& what) { s_log.push_back(what); };
  const auto onClick = button->Clicked.Subscribe([&] { log("click"); });
  const auto onA = a->ValueChanged.Subscribe([&](bool isOn) { log(isOn ? "A on" : "A off"); });
  const auto onB = b->ValueChanged.Subscribe([&](bool isOn) { log(isOn ? "B on" : "B off"); });
  const auto onSlide =
      slider->ValueChanged.Subscribe([&](float value) { log(std::to_string(static_cast<int>(value))); });
  const auto at = [](Ref<Component> one, float dx = 0) {
    const auto position = one->GetTransform()->Position();
    return Vector2{position.x + dx, position.y};
  };
  // A click on A logs B first, since Set switches the others off before it raises its own event.
  // The slider is 400 wide and runs from 10 to 20: a press at 82 is at (200 + 82) / 400 = 0.705,
  // which is 17.05 and rounds to 17. The handle then stands at 0.7, that is at 80, and reaches
  // from 70 to 90.
  const struct {
    std::string what;
    std::function<void()> act;
    std::vector<std::string> expected;
  } steps[] = {
      {"click", [&] { Click(at(button)); }, {"click"}},
      {"only the first button counts", [&] { Click(at(button), PointerButton::Secondary); }, {}},
      {"out of use",
       [&] {
         button->SetInteractable(false);
         Click(at(button));
         button->SetInteractable(true);
       },
       {}},
      {"out of use with its group",
       [&] {
         Find<CanvasGroup>(".")->SetInteractable(false);
         Click(at(button));
         Find<CanvasGroup>(".")->SetInteractable(true);
       },
       {}},
      {"one of the group is on", [&] { Click(at(a)); }, {"B off", "A on"}},
      {"and stays on", [&] { Click(at(a)); }, {}},
      {"silently", [&] { b->SetOnSilently(true); }, {}},
      {"the track is pressed", [&] { Click(at(slider, 82)); }, {"17"}},
      {"the handle is dragged",
       [&] {
         // At 85 the handle is held 0.0125 of the track right of its centre. At 125 this is taken
         // off again: 0.8125 - 0.0125 = 0.8, the value 18. Far beyond the end the value stays at
         // 20.
         PointerInput::Move(at(slider, 85));
         PointerInput::Press();
         PointerInput::Move(at(slider, 125));
         PointerInput::Move(at(slider, 1000));
         PointerInput::Release();
       },
       {"18", "20"}},
  };
  for (const auto& step : steps) {
    step.act();
    EXPECT_EQ(TakeNotes(), step.expected) << step.what;
  }
  // B was switched on silently, which switched A off just as silently; so that step had nothing to
  // log.
  EXPECT_FALSE(a->IsOn());
  EXPECT_EQ(PointerInput::Selected(), slider->GetGameObject());
}

TEST_F(UITest, FieldsTakeWhatIsTyped) {
  Load(R"({ "Canvas": {}, "children": {
    "Field": { "Graphic": {}, "InputField": { "label": "Text", "placeholder": "Hint", "caret": "Caret", "characterLimit": 5 }, "children": {
      "Text": { "Label": {} }, "Caret": { "Graphic": {} }, "Hint": { "Label": { "text": "Your name" } } } } } })");
  const auto field = Find<InputField>("Field");
  const auto onSubmit =
      field->Submitted.Subscribe([](const std::string& text) { s_log.push_back("submitted " + text); });
  const auto onEnd = field->EditingEnded.Subscribe([](const std::string& text) { s_log.push_back("ended " + text); });
  TextInput::Type("lost");
  Click({960, 540});
  EXPECT_TRUE(TextInput::IsWanted());
  // Left and Backspace take away the letter in the middle, which has two bytes in UTF-8. With 12
  // typed in its place and c at the end the text has five characters, its limit, so the rest of
  // the last input is dropped.
  TextInput::Type("aжb");
  for (const auto key : {EditKey::Left, EditKey::Backspace}) TextInput::Press(key);
  TextInput::Type("12");
  TextInput::Press(EditKey::End);
  TextInput::Type("c<b>");
  TextInput::Press(EditKey::Submit);
  Click({5, 5});
  TextInput::Type("lost");
  EXPECT_EQ(Find<Label>("Field/Text")->GetText(), "a12bc");
  EXPECT_FALSE(Find<Label>("Field/Hint")->IsEnabled());
  EXPECT_THAT(TakeNotes(), ElementsAre("submitted a12bc", "ended a12bc"));

  Click({960, 540});
  // Backspace makes room for one character. The drafts give way to what is typed in the end, and
  // one Backspace takes the whole syllable. The last draft has two characters and is still open
  // when the field is left: the one that fits within five is kept.
  TextInput::Press(EditKey::Backspace);
  for (const auto* const draft : {"ㅎ", "하", ""}) TextInput::Draft(draft);
  TextInput::Type("하");
  TextInput::Press(EditKey::Backspace);
  TextInput::Draft("한글");
  Click({5, 5});
  EXPECT_THAT(TakeNotes(), ElementsAre("ended a12b한"));

  // A handler that changes the text from within the event, even in the middle of a draft. Should
  // SetText raise the event again, there are no spaces left and it ends there.
  const auto withoutSpaces = field->ValueChanged.Subscribe([&](std::string text) {
    if (std::erase(text, ' ') > 0) field->SetText(text);
  });
  field->SetText("1");
  Click({960, 540});
  TextInput::Press(EditKey::Left);
  for (const auto* const draft : {"n", "n i", "n i "}) TextInput::Draft(draft);
  EXPECT_EQ(field->GetText(), "ni1");
  // What is typed takes the place of the draft, and the caret has to stand right behind it
  // although the space is gone: the 2 lands before the 1.
  TextInput::Type("你 ");
  TextInput::Type("2");
  EXPECT_EQ(field->GetText(), "你21");
  Click({5, 5});
  TakeNotes();

  Click({960, 540});
  // A popup on a higher canvas that covers the field takes the text input away without ending the
  // editing: once it is hidden, typing is wanted again. Hiding the field itself does end it, even
  // if it is shown again at once.
  const auto popup = Instantiate(LoadTemplate("Popup", R"({ "Canvas": { "sortingOrder": 1 }, "Graphic": {} })"));
  EXPECT_FALSE(TextInput::IsWanted());
  popup->SetActive(false);
  EXPECT_TRUE(TextInput::IsWanted());
  EXPECT_TRUE(Find("Field/Caret")->GetComponent<Graphic>()->IsEnabled());
  for (const bool isShown : {false, true}) field->GetGameObject()->SetActive(isShown);
  EXPECT_FALSE(Find("Field/Caret")->GetComponent<Graphic>()->IsEnabled());
  EXPECT_FALSE(TextInput::IsWanted());
}

TEST_F(UITest, TheCaretOfALongTextStaysInTheField) {
  Load(
      R"({ "Canvas": {}, "children": { "Field": { "Graphic": {}, "InputField": { "label": "Text", "caret": "Caret" }, "children": {
    "Text": { "Label": { "wraps": false } }, "Caret": { "RectTransform": { "sizeDelta": [2, 20] }, "Graphic": {} } } } } })");
  // Presses the key, lets a frame pass for the label to move and returns where the caret is on the
  // screen.
  const auto caretAfter = [](EditKey key) {
    TextInput::Press(key);
    Frames(1);
    return TextInput::CaretPlace()->Center().x;
  };
  const auto label = Find<Label>("Field/Text")->GetRect();
  Click({960, 540});
  TextInput::Type("longer than the field is wide");
  // The field is 100 wide around 960, so its edges are at 910 and 1010; the caret is held between
  // them while the label slides.
  EXPECT_NEAR(caretAfter(EditKey::End), 1010, 3);
  EXPECT_LT(label->LocalPosition().x, -50);
  EXPECT_LT(caretAfter(EditKey::Left), 1005);
  EXPECT_NEAR(caretAfter(EditKey::Home), 910, 3);
  EXPECT_EQ(label->LocalPosition().x, 0);
  caretAfter(EditKey::End);
  Click({5, 5});
  EXPECT_EQ(label->LocalPosition().x, 0);
}

TEST_F(UITest, DropdownsOfferTheirOptions) {
  // Later stands where the list opens and comes after it among the children, so it would cover the
  // list if that weren't raised above it.
  Load(R"({ "Canvas": {}, "children": {
    "Dropdown": { "Graphic": {}, "Dropdown": { "label": "Text", "list": "List", "entry": "List/Entry", "options": ["a", "b", "c"] },
      "children": {
        "Text": { "Label": {} },
        "List": { "position": [0, -200], "Graphic": {}, "VerticalLayoutGroup": { "controlsHeight": false, "expandsWidth": true }, "children": {
          "Entry": { "Graphic": {}, "Button": {}, "children": { "Text": { "Label": {} } } } } } } },
    "Later": { "position": [0, -200], "Graphic": {} } } })");
  const auto dropdown = Find<Dropdown>("Dropdown");
  const auto onChange = dropdown->ValueChanged.Subscribe([](int value) { s_log.push_back(std::to_string(value)); });
  Click({960, 540});
  Frames(1);
  // The list's middle is 200 below and it is 100 high, so it starts at 390. Entries are 100 high
  // too: the second one reaches from 290 to 190, with its middle at 240.
  Click({960, 540 - 150 - 150});  // the second entry, which stands above what comes later
  EXPECT_EQ(Find<Label>("Dropdown/Text")->GetText(), "b");
  EXPECT_FALSE(dropdown->IsOpen());
  Click({960, 540});
  EXPECT_TRUE(dropdown->IsOpen());
  Click({5, 5});
  Frames(1);
  EXPECT_FALSE(dropdown->IsOpen());
  EXPECT_EQ(UIPicture::ObjectsAt({960, 340}).front()->Name(), "Later");
  EXPECT_THAT(TakeNotes(), ElementsAre("1"));
}

TEST_F(UITest, LongListsOfDropdownsKeepToTheScreenAndShowTheChoice) {
  Load(R"({ "Canvas": {}, "children": {
    "Dropdown": { "Graphic": {}, "Dropdown": { "label": "Label", "list": "List", "entry": "List/Content/Entry", "chosenEntry": "List/Content/ChosenEntry" }, "children": {
      "Label": { "Label": {} },
      "List": { "RectTransform": { "anchorMin": [0, 1], "anchorMax": [1, 1], "pivot": [0.5, 1], "anchoredPosition": [0, -104], "sizeDelta": [0, 100] },
        "ScrollView": { "content": "Content", "horizontal": false }, "children": {
          "Content": { "RectTransform": { "anchorMin": [0, 1], "anchorMax": [1, 1], "pivot": [0.5, 1], "sizeDelta": [0, 0] },
            "VerticalLayoutGroup": { "controlsHeight": false, "expandsWidth": true }, "ContentSizeFitter": { "vertical": "Preferred" }, "children": {
              "Entry": { "Graphic": {}, "Button": {}, "children": { "Text": { "Label": {} } } },
              "ChosenEntry": { "Graphic": {}, "Button": {}, "children": { "Text": { "Label": {} } } } } } } } } } } })");
  const auto dropdown = Find<Dropdown>("Dropdown");
  // Three entries of 100 need 300 units. At -100 the list starts at 440 + 50 - 104 = 386 and fits
  // below; at -400 it would start at 86, so it opens above. Forty entries fit on neither side and
  // go where there is more room.
  const struct {
    int options;
    float y;  // of the dropdown, from the middle of the screen
    bool isAbove;
  } cases[] = {{40, -400, true}, {40, 300, false}, {3, -100, false}, {3, -400, true}};
  for (const auto& [options, y, isAbove] : cases) {
    SCOPED_TRACE(testing::Message() << options << " options at " << y);
    std::vector<std::string> texts;
    for (int i = 0; i < options; ++i) texts.push_back(std::to_string(i));
    dropdown->SetOptions(texts);
    dropdown->GetRect()->SetAnchoredPosition({0, y});
    for (const auto value : {0, options / 2, options - 1}) {
      dropdown->SetValue(value);
      Click({960, 540 + y});
      Frames(1);
      const auto list = Find("Dropdown/List")->WorldCorners();
      EXPECT_GE(list[0].y, 0);
      EXPECT_LE(list[1].y, 1080);
      EXPECT_EQ(list[0].y > 540 + y, isAbove);
      // The two patterns, Entry and ChosenEntry, are the first children of the content, so the
      // options start at 2.
      const auto chosen = Find("Dropdown/List/Content")->GetChild(2 + value)->As<RectTransform>()->WorldCorners();
      EXPECT_GE(chosen[0].y, list[0].y - 1);
      EXPECT_LE(chosen[1].y, list[1].y + 1);
      dropdown->Close();
      Frames(1);
    }
  }

  // The list has its place on the screen as it was.
  Click({960, 540 - 400});
  dropdown->GetRect()->SetAnchoredPosition({0, -200});
  Frames(1);
  EXPECT_FALSE(dropdown->IsOpen());
}

// Letters are as sharp as those of a larger font, but no animation waits for them.
TEST_F(UITest, EnlargedTextsAreMadeAnewOnceTheyRest) {
  Load(R"({ "Canvas": {}, "children": {
    "Enlarged": { "Label": { "text": "Tank", "fontSize": 20 } }, "Large": { "Label": { "text": "Tank", "fontSize": 40 } } } })");
  const auto label = Find<Label>("Enlarged");
  const auto first = label->Version();
  // The scale changes again after two frames, which is too soon for new letters: the version has
  // to stay the same throughout.
  for (float scale = 0.2f; scale < 2; scale += 0.1f) {
    label->GetRect()->SetLocalScale({scale, scale, 1});
    Frames(2);
    EXPECT_EQ(label->Version(), first) << scale;
  }
  label->GetRect()->SetLocalScale({2, 2, 1});
  // At rest, a size of 20 scaled by 2 has to use the same letters as a size of 40, which shows in
  // the same places in the texture.
  Frames(20);
  const auto& vertices = label->Mesh().Vertices;
  const auto& large = Find<Label>("Large")->Mesh().Vertices;
  ASSERT_EQ(vertices.size(), large.size());
  for (std::size_t i = 0; i < large.size(); ++i) EXPECT_EQ(vertices[i].uv, large[i].uv) << i;
  const auto sharp = label->Version();
  Frames(20);
  EXPECT_EQ(label->Version(), sharp);
}

TEST_F(UITest, NothingSticksOutOfTheCutCornersOfAMask) {
  Load(R"({ "Canvas": {}, "children": { "Mask": {
    "RectTransform": { "sizeDelta": [200, 200] }, "RectMask": {}, "Image": { "box": { "corners": [40, 0, 20, 0] }, "color": [0, 0, 0, 0] },
    "children": { "Inside": { "RectTransform": { "sizeDelta": [300, 300] }, "Graphic": {} } } } } })");
  Frames(1);
  ASSERT_FALSE(UIPicture::Vertices().empty());
  // From the middle of the mask, the top left corner has y - x = 200 and loses 40 of it, the
  // bottom right one has x - y = 200 and loses 20. No vertex may stand beyond these slanted lines;
  // the hundredth is for rounding.
  for (const auto& vertex : UIPicture::Vertices()) {
    const auto [x, y] = vertex.position - Vector2{960, 540};
    EXPECT_LE(y - x, 160.01f);
    EXPECT_LE(x - y, 180.01f);
  }
  // The points are (-95, 55) and (-95, 95) from the middle, so y - x is 150 and 190. The second
  // lies in the corner that is cut off, and fewer objects are hit there.
  const auto count = [](Vector2 point) { return UIPicture::ObjectsAt(point).size(); };
  EXPECT_GT(count({865, 595}), count({865, 635}));
}

TEST_F(UITest, ScrollViewsMoveTheirContent) {
  Load(R"({ "Canvas": {}, "children": { "View": {
    "Graphic": {}, "RectMask": {}, "RectTransform": { "sizeDelta": [200, 200] },
    "ScrollView": { "content": "Content", "horizontal": false, "verticalBar": "Bar" },
    "children": {
      "Content": { "RectTransform": { "sizeDelta": [200, 1000], "anchorMin": [0, 1], "anchorMax": [1, 1], "sizeDelta": [0, 1000], "pivot": [0.5, 1] } },
      "Bar": { "Graphic": {}, "Scrollbar": { "handle": "Handle", "direction": "BottomToTop" },
               "RectTransform": { "sizeDelta": [10, 200], "anchoredPosition": [95, 0] }, "children": { "Handle": {} } } } } } })");
  // The content has 1000 - 200 = 800 units to move. Moved up by 400 it is halfway, and a bar value
  // of 0.25 means 800 * (1 - 0.25) = 600. The bar's handle takes 200 / 1000 of its track.
  const auto view = Find<ScrollView>("View");
  const auto bar = Find<Scrollbar>("View/Bar");
  const auto content = Find("View/Content");
  int changes = 0;
  const auto onChange = view->ValueChanged.Subscribe([&](Vector2) { ++changes; });
  EXPECT_EQ(view->VerticalNormalizedPosition(), 1);
  EXPECT_NEAR(bar->Size(), 0.2f, 0.001f);
  content->SetAnchoredPosition({0, 400});
  Frames(1);
  EXPECT_EQ(changes, 1);
  EXPECT_NEAR(view->VerticalNormalizedPosition(), 0.5f, 0.001f);
  EXPECT_NEAR(bar->Value(), 0.5f, 0.001f);
  bar->SetValue(0.25f);
  EXPECT_NEAR(content->AnchoredPosition().y, 600, 0.1f);
  Frames(1);
  // A second frame without movement must not raise the event again.
  Frames(1);
  EXPECT_EQ(changes, 2);

  // Thrown, it runs on, goes beyond its end and comes back.
  PointerInput::Move({960, 500});
  PointerInput::Press();
  // The first 20 pixels begin the drag, and the content follows from there: 620 - 520 = 100
  // further than 600.
  for (float y = 500; y <= 620; y += 20) {
    PointerInput::Move({960, y});
    Frames(1);
  }
  PointerInput::Release();
  const auto thrown = content->AnchoredPosition().y;
  EXPECT_NEAR(thrown, 700, 1);
  Frames(1);
  EXPECT_GT(content->AnchoredPosition().y, thrown);
  Frames(100);
  EXPECT_EQ(view->VerticalNormalizedPosition(), 0);

  // So it does when all of that comes within one slow frame.
  content->SetAnchoredPosition({});
  PointerInput::Move({960, 500});
  // Makes the new place the last one that the view knows. Without this frame the jump to the top
  // would count as speed of the drag that follows.
  Frames(1);
  PointerInput::Press();
  // The moves and the release fall between two frames. The view remembers that a drag has begun
  // and takes the speed from the whole way: 80 units in 64 ms are 1250 a second, of which 64
  // percent are taken, so 800.
  for (const float y : {520, 560, 600}) PointerInput::Move({960, y});
  PointerInput::Release();
  EXPECT_NEAR(content->AnchoredPosition().y, 80, 1);
  Frames(1, std::chrono::milliseconds(64));
  Frames(100);
  EXPECT_GT(content->AnchoredPosition().y, 200);

  // A finger that rests first may roll as it lifts.
  PointerInput::Press();
  PointerInput::Move({960, 540});
  // Thirty frames at rest bring the velocity near 0. The 8 pixels after that come without a frame
  // before the release, so they move the content but don't throw it.
  Frames(30);
  PointerInput::Move({960, 548});
  PointerInput::Release();
  const auto left = content->AnchoredPosition().y;
  Frames(100);
  EXPECT_NEAR(content->AnchoredPosition().y, left, 1);
  view->SetVerticalNormalizedPosition(0);
  // One step of the wheel upwards takes the content back by 60 from its end at 800.
  PointerInput::Scroll({0, 1});
  EXPECT_NEAR(content->AnchoredPosition().y, 740, 0.1f);
}

TEST_F(UITest, ADoubleClickPressesNothingThatItHasBroughtOrUncovered) {
  Load(R"({ "Canvas": {}, "children": {
    "Open": { "Graphic": {}, "Button": {}, "RectTransform": { "sizeDelta": [200, 200] } },
    "Popup": { "Graphic": {}, "RectTransform": { "sizeDelta": [900, 900] }, "children": {
      "Free": { "Graphic": {}, "Button": {}, "RectTransform": { "sizeDelta": [400, 400] } },
      "Paid": { "Graphic": {}, "Button": {}, "RectTransform": { "sizeDelta": [400, 400] } },
      "Rules": { "Graphic": {}, "Button": {}, "RectTransform": { "anchoredPosition": [0, 300], "sizeDelta": [100, 100] } } } } } })");
  const auto popup = Find("Popup")->GetGameObject();
  const auto paid = Find("Popup/Paid")->GetGameObject();
  const auto free = Find("Popup/Free")->GetGameObject();
  popup->SetActive(false);
  std::string clicks;
  std::vector<Subscription> onClicks;
  const auto listen = [&](const char* name, char letter, std::function<void()> act) {
    onClicks.push_back(Find<Button>(name)->Clicked.Subscribe([&clicks, letter, act] {
      clicks += letter;
      act();
    }));
  };
  listen("Open", 'o', [&] { popup->SetActive(true); });
  listen("Popup/Free", 'f', [&] {
    paid->SetActive(true);
    free->SetActive(false);
  });
  listen("Popup/Paid", 'p', [&] { popup->SetActive(false); });
  listen("Popup/Rules", 'r', [] {});
  // The first pause of 30 frames keeps a case apart from the one before. 10 frames after Open, a
  // click on the popup counts only if it is far off: 300 away it presses Rules, 20 or 150 away
  // nothing. Paid does count 10 frames after Free, but Open, uncovered by Paid, takes no click
  // after 10 frames, only after 30.
  const struct {
    std::vector<int> pauses;  // in frames, before each click
    float way;                // of the finger between them
    const char* clicks;
  } cases[] = {{{30, 10}, 20, "o"},      {{30, 10}, 150, "o"},         {{30, 10}, 300, "or"},
               {{30, 30, 10}, 0, "ofp"}, {{30, 30, 10, 10}, 0, "ofp"}, {{30, 30, 10, 30}, 0, "ofpo"}};
  for (const auto& [pauses, way, expected] : cases) {
    clicks.clear();
    popup->SetActive(false);
    free->SetActive(true);
    paid->SetActive(false);
    Vector2 point{960, 540};
    for (const int pause : pauses) {
      Frames(pause);
      Click(point);
      point.y += way;
    }
    EXPECT_EQ(clicks, expected);
  }
}

TEST_F(UITest, ATapOnAListThatRollsStopsItAndPressesNothing) {
  Load(R"({ "Canvas": {}, "children": { "View": {
    "Graphic": {}, "RectMask": {}, "RectTransform": { "sizeDelta": [200, 200] },
    "ScrollView": { "content": "Content", "horizontal": false }, "children": {
      "Content": { "Graphic": {}, "Button": {}, "RectTransform": { "anchorMin": [0, 1], "anchorMax": [1, 1], "sizeDelta": [0, 9000], "pivot": [0.5, 1] } } } } } })");
  const auto content = Find("View/Content");
  int clicks = 0;
  const auto onClick = Find<Button>("View/Content")->Clicked.Subscribe([&] { ++clicks; });
  PointerInput::Move({960, 500});
  PointerInput::Press();
  for (const float y : {520, 560, 600}) {
    PointerInput::Move({960, y});
    Frames(1);
  }
  PointerInput::Release();
  Frames(10);
  const auto rolling = content->AnchoredPosition().y;
  Frames(1);
  // Makes sure that the list still rolls some frames after the release; otherwise the tap below
  // would prove nothing.
  EXPECT_GT(content->AnchoredPosition().y, rolling + 1);
  // The first tap stops the content and is forgotten, as that passes too fast to aim at; the
  // second finds it at rest and clicks.
  for (const int expected : {0, 1}) {
    const auto stopped = content->AnchoredPosition().y;
    Click({960, 540});
    Frames(10);
    EXPECT_EQ(content->AnchoredPosition().y, stopped);
    EXPECT_EQ(clicks, expected);
  }

  // It may also scroll by itself, to what was chosen elsewhere.
  for (const auto& [step, expected] : {std::pair{20, 1}, {1, 2}}) {
    // Twenty units a frame count as too fast to aim, so the number of clicks stays 1. With one
    // unit a frame the content is slow enough, and the click makes it 2.
    for (int i = 0; i < 5; ++i) {
      content->SetAnchoredPosition(content->AnchoredPosition() + Vector2{0, static_cast<float>(step)});
      Frames(1);
    }
    Click({960, 540});
    EXPECT_EQ(clicks, expected);
    Frames(30);
  }
}

TEST_F(UITest, AWheelToTheRightOrDownLeadsOnInARow) {
  Load(R"({ "Canvas": {}, "children": { "View": {
    "Graphic": {}, "RectMask": {}, "RectTransform": { "sizeDelta": [200, 200] },
    "ScrollView": { "content": "Content", "vertical": false },
    "children": { "Content": { "RectTransform": { "anchorMin": [0, 0], "anchorMax": [0, 1], "sizeDelta": [1000, 0], "pivot": [0, 0.5] } } } } } })");
  PointerInput::Move({960, 540});
  // One step of the wheel is 60 units, and the content moves against the view. In a view that
  // scrolls only sideways, down counts as right and up as left, so the four turns lead to -60,
  // -120, -60 and 0.
  for (const auto& [wheel, place] : {std::pair{Vector2{1, 0}, -60.0f}, {{0, -1}, -120}, {{-1, 0}, -60}, {{0, 1}, 0}}) {
    PointerInput::Scroll(wheel);
    EXPECT_NEAR(Find("View/Content")->AnchoredPosition().x, place, 0.1f);
  }
}

TEST_F(UITest, ImagesAreCutAndFilled) {
  const auto texture = New<Texture>("texture", 30, 30);
  const auto sprite = New<Sprite>("sprite", texture, Padding{10, 10, 10, 10});
  const auto image = GameObject::Create("canvas")->AddComponent<Canvas>()->GetGameObject()->AddComponent<Image>();
  Screen::SetSize({100, 100});
  const auto area = [&] {  // that is covered, as a part of the screen
    UIPicture::Update();
    float sum = 0;
    const auto& all = UIPicture::Vertices();
    // Each four vertices are a quad, whose area is half the cross product of its diagonals. This
    // also holds when two corners coincide and it is a triangle. The screen has 100 x 100 = 10,000
    // pixels.
    for (std::size_t i = 0; i < all.size(); i += 4) {
      const auto a = all[i + 2].position - all[i].position;
      const auto b = all[i + 3].position - all[i + 1].position;
      sum += std::abs(a.x * b.y - a.y * b.x) / 2;
    }
    return sum / 10'000;
  };
  for (const auto method : {FillMethod::Horizontal, FillMethod::Vertical, FillMethod::Radial90, FillMethod::Radial180,
                            FillMethod::Radial360})
    for (const int origin : {0, 1})
      for (const auto& [amount, covered] : {std::pair{0.0f, 0.0f}, {0.5f, 0.5f}, {1.0f, 1.0f}}) {
        image->SetFill(method, origin);
        image->SetFillAmount(amount);
        EXPECT_NEAR(area(), covered, 0.001f) << ToString(method) << origin;
      }
  image->SetSprite(sprite.get());
  image->SetType(ImageType::Sliced);
  EXPECT_NEAR(area(), 1, 0.001f);
  // Paddings of 10 cut the 30 x 30 picture into three by three parts of four vertices each. With
  // one texture they are drawn in a single range.
  EXPECT_EQ(UIPicture::Vertices().size(), 9 * 4U);
  EXPECT_EQ(UIPicture::Ranges().size(), 1U);
  EXPECT_EQ(UIPicture::Ranges().front().texture, sprite->GetTexture());
}

// Together with Shop, a view with fields of many kinds, from which a plain template is made below.
class Offer final : public Component {
 public:
  Ref<Image> _icon;
  Ref<Button> _buyButton;
  void Visit(Fields& fields) override {
    fields("_icon", _icon);
    fields("_buyButton", _buyButton);
  }
};

class Shop final : public Component {
 public:
  using Needs = Components<Canvas>;
  Ref<Label> _title;
  Ref<Toggle> _toggle;
  Ref<Slider> _slider;
  Ref<Dropdown> _dropdown;
  Ref<InputField> _input;
  Ref<ScrollView> _list;
  std::vector<Ref<Offer>> _offers;
  void Visit(Fields& fields) override {
    fields("_title", _title);
    fields("_toggle", _toggle);
    fields("_slider", _slider);
    fields("_dropdown", _dropdown);
    fields("_input", _input);
    fields("_list", _list);
    fields("_offers", _offers);
  }
};

// The first is made of quads, the last is a picture.
TEST_F(UITest, BoxesThatComeAgainLookTheSame) {
  constexpr const char* kBoxes[] = {
      R"({ "corners": [6, 0, 12, 4], "shade": [0.5, 0.6, 0.7, 1], "border": 2, "borderColor": [1, 0.9, 0.5, 0.6], "glow": 8 })",
      R"({ "corners": [15, 15, 15, 15], "round": true, "across": true, "shade": [0.2, 1, 1, 0.5], "glow": 14 })",
      R"({ "border": 3, "borderColor": [1, 0, 0, 1] })"};
  for (const auto* const box : kBoxes) {
    const auto image = R"("RectTransform": { "sizeDelta": [50.4, 30] },
                          "Image": { "color": [0.3, 0.5, 0.9, 0.8], "box": )" +
                       std::string(box) + " } }";
    Load(R"({ "Canvas": {}, "children": { "A": { "position": [-100, 0], )" + image + R"(, "B": { )" + image +
         R"(, "C": { "position": [100, 0], )" + image + " } }");
    EXPECT_GT(Find<Image>("A")->Mesh().Vertices.size(), 4);
    EXPECT_EQ(Find<Image>("C")->Mesh().Vertices.size(), 4);
    const Painter painter;
    // The largest difference of a color channel between A as it was first drawn and a patch of
    // another picture, shifted to the right by the distance. A is at 860, so the patch of 100 x 80
    // holds it with room for its glow; C is 200 further.
    const auto differenceFromA = [&](const Painter& other, int distance) {
      int difference = 0;
      for (int y = 500; y < 580; ++y) {
        for (int x = 810; x < 910; ++x) {
          const auto a = painter.At(x, y);
          const auto b = other.At(x + distance, y);
          difference = std::max({difference, std::abs(a.r - b.r), std::abs(a.g - b.g), std::abs(a.b - b.b)});
        }
      }
      return difference;
    };
    EXPECT_LE(differenceFromA(painter, 200), 2) << box;
    // Another size of the screen needs other pictures.
    for (const Vector2 size : {Vector2{960, 540}, {1920, 1080}}) {
      // Goes to half the size and back, so the pictures are made again; A must then look as it
      // did, in the same place.
      Screen::SetSize(size);
      Frames(1);
    }
    EXPECT_LE(differenceFromA(Painter(), 0), 2) << box;
    Scenes::Clear();
  }
}

TEST_F(UITest, BoxesThatComeAgainAreWholeAndHaveNoDarkEdges) {
  for (const auto& [size, scale] : {std::pair{Vector2{40, 30}, 1.3f}, {{1500, 4}, 1}, {{4, 1060}, 1}}) {
    const std::string box = R"({ "Image": { "box": { "corners": [1, 1, 1, 1] } } })";
    Load(R"({ "Canvas": {}, "children": { "A": )" + box + R"(, "B": )" + box + R"(, "C": )" + box + " } }");
    for (const auto* const name : {"A", "B", "C"}) Find(name)->SetSizeDelta(size);
    Frames(1);
    // The first two are hidden once they have been drawn, which leaves the third alone in the
    // middle, where they all stood.
    Find("A")->GetGameObject()->SetActive(false);
    Find("B")->GetGameObject()->SetActive(false);
    Find("C")->SetLocalScale({scale, scale, 1});
    Frames(1);
    // Drawn on white, a dark edge would show; on black, a hole would.
    const Painter onWhite({255, 255, 255});
    const Painter onBlack({0, 0, 0});
    for (int y = 0; y < 1080; ++y) {
      for (int x = 0; x < 1920; ++x) {
        ASSERT_GE(onWhite.At(x, y).g, 250) << x << ", " << y;
        // The middle lies between pixels 959 and 960. One pixel on each side is left out, as edges
        // may be half covered: of a box 4 wide, the two inner ones are checked.
        const bool isInside = std::abs(x - 959.5f) < size.x / 2 - 1 && std::abs(y - 539.5f) < size.y / 2 - 1;
        ASSERT_TRUE(!isInside || onBlack.At(x, y).g >= 250) << x << ", " << y;
      }
    }
    Scenes::Clear();
  }
}

TEST_F(UITest, ABoxFillsScreensOfOddSize) {
  Load(R"({ "Canvas": {}, "children": { "Veil": { "Image": { "box": {} } } } })");
  Find("Veil")->Fill();
  for (const Vector2 size : {Vector2{1365, 768}, {1281, 721}, {1707, 961}, {2731, 1537}, {999, 777}, {1920, 1080}}) {
    Screen::SetSize(size);
    Frames(1);
    // Starts with the opposite corners, so that the first vertices replace both.
    Vector2 min = size;
    Vector2 max;
    for (const auto& [position, uv, color] : UIPicture::Vertices()) {
      min = {std::min(min.x, position.x), std::min(min.y, position.y)};
      max = {std::max(max.x, position.x), std::max(max.y, position.y)};
    }
    EXPECT_LT(Length(min), 0.1f) << size.x;
    EXPECT_LT(Length(max - size), 0.1f) << size.x;
  }
}

TEST_F(UITest, ViewsThatNobodyHasDrawnCanBeUsed) {
  ComponentClasses::Register<Shop, Offer>();
  const auto shop = Instantiate(MakePlainTemplate("Shop", Type::Of<Shop>()))->GetComponent<Shop>();
  Frames(1);
  EXPECT_EQ(shop->_title->GetText(), "Title");
  const auto& buy = shop->_offers.at(0)->_buyButton;
  const auto onClick = buy->Clicked.Subscribe([] { s_log.push_back("bought"); });
  for (const Ref<Component>& control :
       std::initializer_list<Ref<Component>>{buy, shop->_toggle, shop->_slider, shop->_dropdown, shop->_input}) {
    const auto corners = control->GetTransform()->As<RectTransform>()->WorldCorners();
    // Near the right end, which on the slider is almost the greatest value; the other controls
    // just have to be hit.
    Click({corners[2].x - 15, (corners[0].y + corners[2].y) / 2});
    EXPECT_EQ(PointerInput::Selected(), control->GetGameObject()) << control->Name();
  }
  EXPECT_THAT(TakeNotes(), ElementsAre("bought"));
  EXPECT_TRUE(shop->_toggle->IsOn());
  EXPECT_GT(shop->_slider->Value(), 0.9f);
}

// Whatever happens to the interface, it looks as if it had been made that way.
class RandomInterface {
 public:
  explicit RandomInterface(unsigned seed) : _random(seed) {
    _top = GameObject::Create("top")->AddComponent<Canvas>()->GetGameObject();
  }

  // Makes one random change to one random object. The top is spared from being destroyed, moved
  // elsewhere, hidden or turned, as the whole tree hangs on it.
  void Change() {
    const auto all = _top->GetComponentsInChildren<RectTransform>(true);
    const auto one = all[Pick(all.size())];
    const auto other = all[Pick(all.size())];
    const auto object = one->GetGameObject();
    const bool isTop = object == _top;
    // Adding has three of the 17 numbers and destroying one, so that there is something left to
    // change.
    switch (Pick(17)) {
      case 0:
      case 1:
      case 2: Add(GameObject::Create<RectTransform>("new", one)); break;
      case 3:
        if (!isTop) Destroy(object);
        break;
      case 4:
        // An object can't go below itself or below one of its own descendants.
        if (!isTop && one != other && !other->IsBelow(one)) one->SetParent(other, static_cast<Placement>(Pick(2)));
        break;
      case 5: one->SetSiblingIndex(static_cast<int>(Pick(5))); break;
      case 6:
        if (!isTop) object->SetActive(Pick(3) != 0);
        break;
      case 7: one->SetAnchoredPosition(Point()); break;
      case 8: one->SetSizeDelta(Point()); break;
      case 9: one->SetPivot({static_cast<float>(Pick(3)) / 2, static_cast<float>(Pick(3)) / 2}); break;
      case 10:
        if (!isTop) one->SetLocalRotation(Quaternion::FromAngles({0, 0, static_cast<float>(Pick(4)) * 30}));
        break;
      case 11:
        if (const auto graphic = one->GetComponent<Graphic>()) graphic->SetAlpha(static_cast<float>(Pick(5)) / 4);
        break;
      case 12:
        if (const auto label = one->GetComponent<Label>()) label->SetText("Text " + std::to_string(Pick(100'000)));
        break;
      case 13:
        if (const auto group = one->GetComponent<CanvasGroup>()) group->SetAlpha(static_cast<float>(Pick(5)) / 4);
        break;
      case 14:
        if (const auto components = one->GetComponents<Component>(); components.size() > 1 && !isTop)
          components.back()->SetEnabled(Pick(2) != 0);
        break;
      case 15:
        if (const auto element = one->GetComponent<LayoutElement>()) element->SetIgnoresLayout(Pick(2) != 0);
        break;
      default: one->SetAnchors({0, 0}, {static_cast<float>(Pick(2)), static_cast<float>(Pick(2))});
    }
  }

  // Compares two ways to the same interface: the one that went through the changes, and a fresh
  // copy that has been through none. If a change didn't reach some layout, mesh or color, the two
  // pictures differ.
  void Check() {
    Frames(1);
    // A copy, because the picture is made again in the next frame, and these vertices are still
    // needed then.
    const auto changed = UIPicture::Vertices();
    const auto copy = Instantiate(_top);
    // Hidden, not destroyed: the copy is drawn alone, and the changes go on with the original
    // afterwards.
    _top->SetActive(false);
    Frames(1);
    const auto& made = UIPicture::Vertices();
    // ASSERT only leaves this method, so the caller asks HasFatalFailure. With unequal counts the
    // loop could read past the end.
    ASSERT_EQ(changed.size(), made.size());
    for (std::size_t i = 0; i < made.size(); ++i) {
      ASSERT_LT(Length(changed[i].position - made[i].position), 0.1f) << i;
      ASSERT_EQ(changed[i].color, made[i].color) << i;
      ASSERT_LT(Length(changed[i].uv - made[i].uv), 0.01f) << i;
    }
    Destroy(copy);
    _top->SetActive(true);
  }

 private:
  // A plain remainder: the standard fixes the numbers of mt19937 but not those of its
  // distributions, so a seed gives the same numbers everywhere.
  std::size_t Pick(std::size_t count) { return _random() % count; }
  // From -100 to 299 across and -100 to 199 up. It serves for sizes too, so these may be negative.
  Vector2 Point() { return {static_cast<float>(Pick(400)) - 100, static_cast<float>(Pick(300)) - 100}; }

  void Add(Ref<GameObject> object) {
    switch (Pick(9)) {
      case 0:
      case 1: object->AddComponent<Image>(); break;
      case 2: object->AddComponent<Label>()->SetText("New"); break;
      case 3: object->AddComponent<CanvasGroup>(); break;
      case 4: object->AddComponent<RectMask>(); break;
      case 5: object->AddComponent<VerticalLayoutGroup>(); break;
      case 6: object->AddComponent<HorizontalLayoutGroup>(); break;
      case 7: object->AddComponent<LayoutElement>()->SetPreferredHeight(30); break;
      default: object->AddComponent<Canvas>();
    }
  }

  std::mt19937 _random;
  Ref<GameObject> _top;
};

TEST_F(UITest, ChangedInterfacesLookAsIfMadeAnew) {
  // 30 seeds with 30 rounds of 10 changes are 9,000 changes and 900 comparisons. Checking after
  // every tenth lets several changes meet in one frame.
  for (unsigned seed = 0; seed < 30; ++seed) {
    RandomInterface interface(seed);
    for (int round = 0; round < 30; ++round) {
      for (int i = 0; i < 10; ++i) interface.Change();
      interface.Check();
      if (HasFatalFailure()) FAIL() << "seed " << seed << ", round " << round;
    }
    Scenes::Clear();
  }
}

}  // namespace
}  // namespace game
