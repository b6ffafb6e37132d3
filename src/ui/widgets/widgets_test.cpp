/*
 * Drives the widgets through simulated frames, pointer events and small JSON templates, and
 * compares what they show with worked-out numbers. The fixture registers the classes once, fixes
 * the screen size and puts widgets on a canvas; Load builds one from JSON and Make from its
 * default look. Time moves only when Frames is called, so a test sets something going, lets a
 * known time pass and then reads the result. Registry, pointer, scenes and battle services are
 * shared by the whole process, which is why fixture and tests put them back.
 */
#include <gmock/gmock.h>

#include <chrono>
#include <cmath>
#include <random>

#include "framework/locators/battle_services.h"
#include "platform/animation/animation_classes.h"
#include "platform/core/unobserved_errors.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/plain_template.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/screen.h"
#include "platform/ui/ui_classes.h"
#include "ui/effects/animator_behaviours.h"
#include "ui/effects/fun_image.h"
#include "ui/effects/popup_tween_animation.h"
#include "ui/effects/tweeners.h"
#include "ui/items/training_progress_bar_view.h"
#include "ui/widgets/animated_value_text.h"
#include "ui/widgets/button_sound.h"
#include "ui/widgets/default_button_sounds.h"
#include "ui/widgets/dropdown_list.h"
#include "ui/widgets/hold_button.h"
#include "ui/widgets/image_view.h"
#include "ui/widgets/infinite_scroll.h"
#include "ui/widgets/inputs_blocker.h"
#include "ui/widgets/lucky_spin_roulette.h"
#include "ui/widgets/paginator.h"
#include "ui/widgets/pointer_events.h"
#include "ui/widgets/progress_bars.h"
#include "ui/widgets/random_text_looper.h"
#include "ui/widgets/rect_followers.h"
#include "ui/widgets/tabs.h"
#include "ui/widgets/text_view.h"
#include "ui/widgets/widget_classes.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Everything that is registered here.
const std::vector<const ComponentClass*>& Widgets() {
  // Runs once per process, at the first call. Classes from other modules are registered first and
  // counted, so what RegisterWidgetClasses appends is the tail of the registry. The count is kept
  // as an offset and not as an iterator, because registering more can move the storage. The result
  // is a copy, so classes that single tests register later don't get into it.
  static const auto widgets = [] {
    RegisterUIClasses();
    SetPlainLooks();
    RegisterAnimationClasses();
    LocalizedText::Register();
    const auto others = static_cast<std::ptrdiff_t>(ComponentClasses::All().size());
    RegisterWidgetClasses();
    return std::vector(ComponentClasses::All().begin() + others, ComponentClasses::All().end());
  }();
  return widgets;
}

class WidgetsTest : public ::testing::Test {
 protected:
  WidgetsTest() {
    // Called for its effect: templates can't name a widget before it is registered. The result
    // isn't needed here.
    Widgets();
    // Positions in the tests rest on this size. The middle of the screen, where a widget without a
    // position lands, is at (960, 540).
    Screen::SetSize({1920, 1080});
    _canvas = GameObject::Create<RectTransform>("Canvas")->AddComponent<Canvas>()->GetTransform();
  }
  ~WidgetsTest() override {
    // Pointer state outlives a test. It is let go before the scenes are cleared, so that the next
    // test doesn't start with a press or hover on an object that is gone.
    PointerInput::Leave();
    Scenes::Clear();
  }

  // As it is without a template of its own.
  template <class T>
  Ref<T> Make() {
    // Tests work on an instance below the canvas and not on the template itself, so sizes and
    // positions are worked out as they would be on a screen.
    return Instantiate(MakePlainTemplate(Type::Of<T>().Name(), Type::Of<T>())->template GetComponent<T>(), _canvas);
  }
  template <class T>
  Ref<T> Load(const std::string& json) {
    // The JSON's top object has to carry a T, since the widget is looked up there and not among
    // its children.
    return Instantiate(LoadTemplate("Top", json)->template GetComponent<T>(), _canvas);
  }

  Ref<Transform> _canvas;
};

// A list with rows that know their index, which the owner gets back.
struct LongList {
  explicit LongList(Ref<InfiniteScrollRect> scroll, int count, int lockedIndex) : list(scroll) {
    // Both callbacks keep this, so a LongList has to stay where it was built: a copy would leave
    // them counting in the old one. They are set before InitializeItems, which already asks for
    // rows.
    list->OnAddItem = [this](int index) {
      // The name is the row's index, which is how Indices and the position checks find out later
      // which row they have.
      const auto row = GameObject::Create(std::to_string(index), list->GetTransform());
      ++rows;
      return row->GetTransform()->As<RectTransform>();
    };
    list->OnRemoveItem = [this](Ref<RectTransform> row) {
      // Counts rows that exist, including a locked one that the list keeps apart from Items(). The
      // owner destroys the row, as the list merely hands it back.
      --rows;
      Destroy(row->GetGameObject());
    };
    list->InitializeContentSize(count);
    list->InitializeItems(0);
    list->UpdateLockedItem(lockedIndex);
  }

  std::vector<int> Indices() const {
    std::vector<int> indices;
    for (const auto& item : list->Items()) indices.push_back(std::stoi(item->Name()));
    return indices;
  }

  Ref<InfiniteScrollRect> list;
  int rows = 0;
};

// There is room for five of them.
constexpr auto kFiveRows = R"({
  "RectTransform": { "sizeDelta": [400, 600] },
  "ScrollView": { "content": "Content", "horizontal": false, "limit": "Hard" },
  "InfiniteScrollRect": { "itemHeight": 100, "_spacing": 20 },
  "children": { "Content": { "RectTransform": { "anchorMin": [0, 1], "anchorMax": [1, 1], "pivot": [0.5, 1] } } }
})";

// Rows are 100 high with 20 between them, so one starts every 120 units and a view of 600 shows
// five. The list keeps one more on both sides: seven in all, 0 to 6 at the start because nothing
// comes before row 0.
TEST_F(WidgetsTest, LongListsHoldWhatCanBeSeenAfterEveryJump) {
  constexpr int kLocked = 20;
  const auto scroll = Load<InfiniteScrollRect>(kFiveRows);
  LongList rows(scroll, 50, kLocked);
  EXPECT_EQ(scroll->ItemsVisibleCount(), 5);
  EXPECT_THAT(rows.Indices(), ElementsAre(0, 1, 2, 3, 4, 5, 6));

  // A fixed seed gives the same jumps on each run, so a failure can be repeated.
  std::mt19937 random(7);
  for (int jump = 0; jump < 200; ++jump) {
    const int element = static_cast<int>(random() % 50);
    // One jump in four glides for 0.2 seconds. The 0.4 seconds of frames below are enough for it
    // to end, so both kinds can be checked in the same way.
    if (jump % 4 == 0)
      scroll->ScrollToElementSmoothly(element, 0.2f, {}, 0.5f, 0.5f).Forget();
    else
      scroll->ScrollToElement(element, 0.5f, 0.5f);
    Frames(4, 100ms);

    // The window starts one row above the first visible one, but not before 0 and not after 43,
    // the last start that leaves room for seven of 50 rows.
    const int first = std::clamp(scroll->ItemsFirstVisibleIndex() - 1, 0, 43);
    std::vector<int> expected(7);
    std::iota(expected.begin(), expected.end(), first);
    ASSERT_EQ(rows.Indices(), expected);
    ASSERT_GE(element, first);
    ASSERT_LT(element, first + 7);
    for (const auto& item : scroll->Items()) {
      const int index = std::stoi(item->Name());
      // Rows hang below the top of the content, so row 3 is at -360. The locked one is left out
      // because it is placed relative to the view.
      if (index != kLocked) ASSERT_EQ(item->AnchoredPosition(), (Vector2{0, static_cast<float>(-120 * index)}));
    }
    // The locked row stands over its place as long as that can be seen, and else at the edge.
    const auto locked = scroll->GetTransform()->Find("20")->As<RectTransform>();
    const auto scrolled = scroll->ScrollRect()->Content()->AnchoredPosition().y;
    // Row 20 belongs at 2400. Scrolled to 2150 it stands at -250, in the middle of the view.
    // Scrolled to 0 it would be at -2400 and is held at -500, where its 100 units just fit above
    // the lower edge. Scrolled past 2400 it is held at 0, the top.
    ASSERT_NEAR(locked->AnchoredPosition().y, std::clamp(scrolled - 120 * kLocked, -500.0f, 0.0f), 0.01f);
    const bool isLockedLoaded = kLocked >= first && kLocked < first + 7;
    // Outside the window the locked row is an eighth one that exists besides the seven. Inside, it
    // is one of the seven and must not be made twice.
    ASSERT_EQ(rows.rows, isLockedLoaded ? 7 : 8);
  }
}

TEST_F(WidgetsTest, AScrollEndsWhereThePlayerTakesHoldOfTheList) {
  const auto scroll = Load<InfiniteScrollRect>(kFiveRows);
  // Gives the pointer something to hit, since the template has no graphic of its own.
  scroll->GetGameObject()->AddComponent<Image>();
  const LongList rows(scroll, 50, -1);
  const auto middle = Screen::Size() * 0.5f;
  const auto place = [&] { return scroll->ScrollRect()->Content()->AnchoredPosition().y; };
  // The dragging round comes second on purpose: it ends with the pointer still down, and the throw
  // below goes on from that press.
  for (const bool byWheel : {true, false}) {
    SCOPED_TRACE(byWheel);
    scroll->ScrollToElement(0);
    Frames(2, 100ms);
    scroll->ScrollToElementSmoothly(40, 1, {}, 0.5f, 0.5f).Forget();
    // Half of the one-second glide has passed, so there is still way to go when the player
    // interferes.
    Frames(5, 100ms);
    PointerInput::Move(middle);
    if (byWheel) {
      PointerInput::Scroll({0, 1});
    } else {
      PointerInput::Press();
      PointerInput::Move(middle + Vector2{0, 50});
    }
    // Being above zero shows that the glide had begun. A second later the list must still be at
    // this place, or the glide would have gone on under the player's hand.
    const auto held = place();
    EXPECT_GT(held, 0);
    Frames(10, 100ms);
    EXPECT_EQ(place(), held);
  }
  // One that was thrown doesn't roll on from there.
  for (int i = 2; i < 6; ++i) {
    // Moves 50 units per frame of 20 ms, so the list has a good speed when it is let go. The glide
    // that follows has to replace that speed and not add to it.
    PointerInput::Move(middle + Vector2{0, static_cast<float>(50 * i)});
    Frames(1, 20ms);
  }
  PointerInput::Release();
  Frames(2, 20ms);
  scroll->ScrollToElementSmoothly(20, 0.5f, {}, 0.5f, 0.5f).Forget();
  Frames(100, 50ms);
  // The middle of row 20 is at 20 * 120 + 50 = 2450. Half a view, 300, less puts it in the middle
  // of the view.
  EXPECT_EQ(place(), 2150);

  // Nor does one that has been called off move a list that is filled anew.
  CancellationTokenSource toOldPlace;
  scroll->ScrollToElementSmoothly(40, 1, toOldPlace.Token(), 0.5f, 0.5f).Forget();
  Frames(5, 100ms);
  toOldPlace.Cancel();
  // Cancels before the list is emptied and filled again. A glide that still wrote its position
  // would pull the list away from row 10, whose place is 10 * 120 + 50 - 300 = 950.
  scroll->ClearItems();
  scroll->InitializeContentSize(50);
  scroll->InitializeItems(10, 0.5f, 0.5f);
  Frames(5, 100ms);
  EXPECT_EQ(place(), 950);
}

TEST_F(WidgetsTest, ListsScrollUpToTheirLastItemAndNoFurther) {
  const auto scroll = Load<InfiniteScrollRect>(kFiveRows);
  const LongList rows(scroll, 50, -1);
  // The end is the content's height less the view's 600. Fifty rows take 50 * 120 - 20 = 5980, as
  // no gap follows the last, which leaves 5380; six take 700 and leave 100. Five take 580 and fit,
  // so the list stays at 0 and doesn't scroll at all.
  for (const auto& [count, end] : {std::pair{50, 5380}, {3, 0}, {6, 100}, {5, 0}, {7, 220}}) {
    scroll->ClearItems();
    scroll->InitializeContentSize(count);
    scroll->InitializeItems(count - 1, 0.5f, 0.5f);
    EXPECT_EQ(scroll->ScrollRect()->IsVertical(), end > 0) << count;
    EXPECT_EQ(scroll->ScrollRect()->Content()->AnchoredPosition().y, static_cast<float>(end)) << count;
    EXPECT_EQ(rows.Indices().back(), count - 1);
  }
}

TEST_F(WidgetsTest, LongListsFillAViewThatGrowsWithTheWindow) {
  const auto scroll = Load<InfiniteScrollRect>(kFiveRows);
  const LongList rows(scroll, 50, -1);
  const auto resize = [&](float height) {
    scroll->GetRect()->SetSizeDelta({400, height});
    Frames(30, 100ms);
    return rows.Indices();
  };
  const auto expectRows = [&](const std::vector<int>& indices, int first, int last) {
    std::vector<int> expected(static_cast<std::size_t>(last - first + 1));
    std::iota(expected.begin(), expected.end(), first);
    EXPECT_EQ(indices, expected);
  };
  // At 1200 ten rows can be seen. At the top there is none to keep above, so both spare rows lie
  // below and the last is 11.
  expectRows(resize(1200), 0, 11);
  scroll->ScrollToElement(30, 0.5f, 0.5f);
  // Centring row 30 in a view of 1200 puts the top at 3650 - 600 = 3050, within row 25. Growing
  // leaves the top there, so the window still begins one row earlier, at 24, and now holds 15
  // visible rows and two more.
  expectRows(resize(1800), 24, 40);
  scroll->ScrollToElement(49);
  // At the end the top can't stay, since the content would stop short of the lower edge. It moves
  // to 5980 - 2400 = 3580, within row 29, and 22 rows from 28 on reach exactly to the last.
  expectRows(resize(2400), 28, 49);
  resize(600);  // Rows stay, but the middle is where it was.
  EXPECT_EQ(scroll->ItemsVisibleCount(), 5);
  scroll->ScrollToElement(25, 0.5f, 0.5f);
  // The 22 rows made for the tall view are kept, though five can be seen. The top is at 3050 - 300
  // = 2750, within row 22, so they run from 21 to 42.
  expectRows(resize(600), 21, 42);
  EXPECT_EQ(scroll->ItemsFirstVisibleIndex(), 22);

  // Five rows need no scrolling until the window is smaller.
  scroll->ClearItems();
  scroll->InitializeContentSize(5);
  scroll->InitializeItems(0);
  EXPECT_FALSE(scroll->ScrollRect()->IsVertical());
  // The five rows take 580, which fits in 600 but not in 300. Whether the list can scroll has to
  // be worked out again when the view changes, not just when it is filled.
  resize(300);
  EXPECT_TRUE(scroll->ScrollRect()->IsVertical());
}

class Cell final : public UIBehaviour {
 public:
  // The index isn't needed; the text alone tells which model a cell got last.
  void Initialize(int /*idx*/, const std::string& model) { text = model; }
  std::string text;
};
// Gives the template a plain class name, under which it can be registered and named in JSON.
class CellRoulette final : public LuckySpinRouletteBase<Cell, std::string> {};

TEST_F(WidgetsTest, RoulettesStopOnTheirTarget) {
  ComponentClasses::Register<Cell, CellRoulette>();
  const auto roulette = Load<CellRoulette>(R"({
    "CellRoulette": { "_speed": 1000, "_targetIdx": 1, "_items": ["A", "B", "C", "D"],
                      "_removePoint": "End", "_respawnPoint": "Start" },
    "children": {
      "End": { "position": [-400, 0] }, "Start": { "position": [400, 0] },
      "A": { "Cell": {}, "position": [-300, 0] }, "B": { "Cell": {}, "position": [-100, 0] },
      "C": { "Cell": {}, "position": [100, 0] }, "D": { "Cell": {}, "position": [300, 0] }
    }
  })");
  const auto target = roulette->GetTransform()->Find("B")->GetComponent<Cell>();
  std::mt19937 random(3);
  // Forty spins on the same roulette, so each one also has to clear up what the last left behind.
  // Even spins may be cut short at a random frame, while odd ones run their full course.
  for (int spin = 0; spin < 40; ++spin) {
    int ends = 0;
    roulette->Initialize(
        {.ItemModels = {"one", "two", "three"}, .TargetItemModel = "won", .OnSpinFinished = [&] { ++ends; }});
    // Cells take the models in their order, so the target at index 1 has the second one. The
    // winning model must not show before the wheel has turned.
    EXPECT_EQ(target->text, "two");
    roulette->ResetState();
    roulette->Run();
    const int skipAt = static_cast<int>(random() % 60);
    float time = 0;
    // The limit of ten seconds turns a wheel that doesn't stop into a failure of the checks below
    // instead of an endless loop.
    for (int frame = 0; ends == 0 && time < 10; ++frame) {
      // Frames last from 5 to 44 ms at random. At speed 1000 that is 5 to 44 units a step, so the
      // wheel can't rely on a step that happens to land on the middle.
      const auto length = 5ms + random() % 40 * 1ms;
      Frames(1, length);
      time += std::chrono::duration<float>(length).count();
      if (spin % 2 == 0 && frame == skipAt) roulette->GoToFinishIteration();
    }
    // One more frame after the end would bring out a second call of the callback.
    Frames(1, 100ms);
    EXPECT_EQ(ends, 1);
    EXPECT_EQ(target->text, "won");
    EXPECT_NEAR(target->GetRect()->AnchoredPosition().x, 0, 0.001f);
    EXPECT_LT(time, 6.5f);
  }

  // One without a template has to end too: others wait for it.
  const auto plain = Make<CellRoulette>();
  Frames(1, 100ms);
  bool hasEnded = false;
  plain->Initialize({.ItemModels = {"one"}, .TargetItemModel = "won", .OnSpinFinished = [&] { hasEnded = true; }});
  plain->ResetState();
  plain->Run();
  Frames(100, 100ms);
  EXPECT_TRUE(hasEnded);
}

TEST_F(WidgetsTest, ProgressBarsReachTheirValue) {
  // With frames of 0.1 seconds, speed times time is 0.05, 0.2 and 3. The last is more than the
  // whole way, so a step that isn't held back would overshoot.
  for (const std::string speed : {"0.5", "2", "30"}) {
    const auto bar = Load<ImageProgressBar>(
        R"({ "Image": {}, "ImageProgressBar": { "_progressBarFillImage": ".", "_speed": )" + speed + "} }");
    const auto fill = bar->GetComponent<Image>();
    // The fill starts full, which is why the bar is set to 0 before the way up is watched.
    EXPECT_EQ(fill->FillAmount(), 1);
    bar->SetValueImmediate(0);
    EXPECT_EQ(fill->FillAmount(), 0);
    std::vector<std::string> log;
    bar->SetValueAnimated(0.8f, [&] { log.emplace_back("first"); });
    // Starting a new animation ends the one before, whose callback runs at once, so "first" is
    // logged before a frame has passed. This callback starts another animation itself, which must
    // not be lost when the second one is tidied up. The size check stops a callback that keeps
    // being called.
    bar->SetValueAnimated(0.5f, [&] {
      log.emplace_back("second");
      if (log.size() < 5) bar->SetValueAnimated(1, [&] { log.emplace_back("third"); });
    });
    EXPECT_THAT(log, ElementsAre("first"));
    Frames(30, 100ms);
    EXPECT_THAT(log, ElementsAre("first", "second", "third"));
    EXPECT_NEAR(fill->FillAmount(), 1, 0.01f);
  }

  const auto unseen = Load<ImageProgressBar>(
      R"({ "active": false, "Image": {}, "ImageProgressBar": { "_progressBarFillImage": "." } })");
  // The bar isn't active and can't animate, but the value must hold. Zero tells, because an
  // untouched fill shows 1.
  unseen->SetValue(0, true);
  unseen->GetGameObject()->SetActive(true);
  EXPECT_EQ(unseen->GetComponent<Image>()->FillAmount(), 0);
}

class FirstPanel final : public TabContent {
 public:
  void Show() override { log.emplace_back("first"); }
  // Shared by both panels, so that one list keeps the order of their calls.
  static inline std::vector<std::string> log;
};
class SecondPanel final : public TabContent {
 public:
  void Show() override { FirstPanel::log.emplace_back("second"); }
  void Show(const TabParameters& parameters) override {
    // Parameters are held as std::any, and the cast throws unless exactly an int was passed, as
    // with the 7 below.
    FirstPanel::log.push_back("second " + std::to_string(std::any_cast<int>(parameters.at(0))));
  }
};

TEST_F(WidgetsTest, TabsShowOneContent) {
  ComponentClasses::Register<FirstPanel, SecondPanel>();
  const std::string toggle = R"({ "Toggle": { "group": ".." }, "TabToggle": { "_toggle": ".", "_groupOn": "On",
    "_groupOff": "Off", "_groupLocked": "Locked" }, "children": { "On": {}, "Off": {}, "Locked": {} } })";
  const auto group = Load<TabGroup>(R"({
    "TabGroup": { "_tabs": [{ "_toggle": "A", "_content": "First" },
                            { "_toggle": "B", "_content": "Second", "_isDefault": true }] },
    "ToggleGroup": {},
    "children": { "A": )" + toggle + R"(, "B": )" +
                                    toggle + R"(,
                  "First": { "FirstPanel": {} }, "Second": { "SecondPanel": {} } }
  })");
  const auto find = [&](const std::string& path) { return group->GetTransform()->Find(path)->GetGameObject(); };
  const auto seen = [&] {
    std::string all;
    for (const std::string path : {"First", "Second", "A/On", "A/Off", "A/Locked", "B/On", "B/Off", "B/Locked"})
      if (find(path)->IsActiveInHierarchy()) all += path + " ";
    // Lists the active objects first and then the calls since the last look. Taking the log
    // empties it, so each case sees only its own calls.
    return all + "| " + ::testing::PrintToString(std::exchange(FirstPanel::log, {}));
  };
  const auto toggleB = find("B")->GetComponent<TabToggle>();
  // The steps build on each other and must stay in this order. Showing the open tab again calls
  // its Show again. A lock on B closes every way to it, and with two tabs the next one is then
  // nowhere to go. A press on the toggle itself calls Show without parameters, even after an
  // earlier switch had some.
  const struct {
    const char* what;
    std::function<void()> act;
    std::string expected;
  } cases[] = {
      {"start", [] { Frames(1, 100ms); }, R"(Second A/Off B/On | { "second" })"},
      {"switch", [&] { group->SwitchTab<FirstPanel>(); }, R"(First A/On B/Off | { "first" })"},
      {"again", [&] { group->SwitchTab<FirstPanel>(); }, R"(First A/On B/Off | { "first" })"},
      {"with parameters", [&] { group->SwitchTab<SecondPanel>({7}); }, R"(Second A/Off B/On | { "second 7" })"},
      {"next", [&] { group->SwitchNextTab(); }, R"(First A/On B/Off | { "first" })"},
      {"locked", [&] { toggleB->SetLocked(true); }, "First A/On B/Locked | {}"},
      {"no way there", [&] { group->SwitchTab<SecondPanel>({7}); }, "First A/On B/Locked | {}"},
      {"nor with the next", [&] { group->SwitchNextTab(); }, "First A/On B/Locked | {}"},
      {"unlocked", [&] { toggleB->SetLocked(false); }, "First A/On B/Off | {}"},
      {"by hand", [&] { toggleB->SetValue(true); }, R"(Second A/Off B/On | { "second" })"},
  };
  for (const auto& one : cases) {
    one.act();
    EXPECT_EQ(seen(), one.expected) << one.what;
  }
}

TEST_F(WidgetsTest, PagesFollowTheirButtons) {
  const auto pages = Load<UITabController>(R"({
    "UITabController": { "_tabElements": [
      { "uiToggleButton": "A", "tab": "PageA", "name": "a" }, { "uiToggleButton": "B", "tab": "PageB", "name": "b" },
      { "uiToggleButton": "C", "tab": "PageC", "name": "c" }] },
    "children": {
      "A": { "Button": {}, "UIToggleButton": { "_buttons": "." } },
      "B": { "Button": {}, "UIToggleButton": { "_buttons": "." } },
      "C": { "Button": {}, "UIToggleButton": { "_buttons": "." } },
      "PageA": {}, "PageB": {}, "PageC": {}
    }
  })");
  const auto find = [&](const std::string& path) { return pages->GetTransform()->Find(path)->GetGameObject(); };
  std::string log;
  const auto onSwitch =
      pages->onTabSwitched.Subscribe([&](const std::string& name, bool isOn) { log += name + (isOn ? "+" : "-"); });
  EXPECT_EQ(pages->CurrentTabName(), "a");
  find("C")->GetComponent<Button>()->Clicked.Raise();
  // A switch reports all the tabs in their order, with plus for the one that is on, and not just
  // the two that changed.
  EXPECT_EQ(std::exchange(log, ""), "a-b-c+");
  // A tab whose button is hidden is passed over: the one after C would be A again, but B is
  // chosen.
  find("A")->SetActive(false);
  pages->SwitchNextTab();
  EXPECT_EQ(std::exchange(log, ""), "a-b+c-");
  EXPECT_TRUE(find("PageB")->IsActive());
  EXPECT_FALSE(find("PageC")->IsActive());
  // Starting on C makes the next check tell something: Init has to go back to the first tab that
  // can be used, not keep the current one.
  pages->SwitchTab("c");
  pages->Init();
  EXPECT_EQ(pages->CurrentTabName(), "b") << "the first one has no button now";
  log.clear();
  pages->SetEnableSwitchTabByInput(false);
  pages->SwitchNextTab();
  EXPECT_EQ(log, "");
}

TEST_F(WidgetsTest, TapsAndHoldsAreToldApart) {
  const auto trigger = Make<TapHoldTrigger>();
  const auto events = trigger->GetComponent<EventTrigger>();
  std::vector<std::string> log;
  const auto onTap = trigger->OnTap.Subscribe([&] { log.emplace_back("tap"); });
  const auto onHold = trigger->OnHold.Subscribe([&] { log.emplace_back("hold"); });
  const auto onLeave = trigger->OnLeave.Subscribe([&] { log.emplace_back("leave"); });
  // A press ends with a release on the button or with the finger sliding off it. The log is taken
  // and emptied, so a call returns just what that press caused.
  const auto press = [&](int frames, bool isReleased) {
    PointerEvent event;
    events->OnPointerDown(event);
    Frames(frames, 100ms);
    isReleased ? events->OnPointerUp(event) : events->OnPointerExit(event);
    return std::exchange(log, {});
  };
  EXPECT_THAT(press(4, true), IsEmpty());  // without a battle

  // The trigger asks the battle's InputsBlocker whether input is allowed, so it stays silent until
  // one is registered.
  BattleServices::Initialize();
  const auto blocker = New<InputsBlocker>();
  BattleServices::Register<InputsBlocker>(blocker);
  // A press of 0.4 seconds is a tap if it is released on the button and nothing if it slides off.
  // After 1.5 seconds it is a hold, and its end is reported as a leave and not as a tap.
  EXPECT_THAT(press(4, true), ElementsAre("tap"));
  EXPECT_THAT(press(4, false), IsEmpty());
  EXPECT_THAT(press(15, true), ElementsAre("hold", "leave"));
  PointerEvent event;
  events->OnPointerDown(event);
  Frames(1, 3s);  // most of it had passed before the press
  Frames(2, 16ms);
  events->OnPointerUp(event);
  EXPECT_THAT(std::exchange(log, {}), ElementsAre("tap"));
  events->OnPointerDown(event);
  trigger->GetGameObject()->SetActive(false);  // the finger is lifted elsewhere
  trigger->GetGameObject()->SetActive(true);
  Frames(15, 100ms);
  EXPECT_THAT(log, IsEmpty());
  // Forbidding holds doesn't turn a long press into a tap: the release after 1.5 seconds is still
  // just a leave. The result is kept in a variable so that the predicate stays in place during the
  // press.
  const auto noHolds = blocker->allowHoldPredicate.Add([] { return false; });
  EXPECT_THAT(press(15, true), ElementsAre("leave"));
  trigger->SetInteractable(false);
  EXPECT_THAT(press(4, true), IsEmpty());
  // The services are global, so they are taken down for the next test. The checks above are
  // EXPECTs, which don't return early, so this line is reached even when one fails.
  BattleServices::DeInitialise();
}

TEST_F(WidgetsTest, TweenersComeToTheirEnd) {
  const std::string curve = R"("_curve": { "keys": [{ "time": 0, "value": 0.2 }, { "time": 0.5, "value": 0.6 }] })";
  // Each case runs for one second from opacity 0 in quarters. LerpFrom measures from the start
  // value. RelativeLerp goes on from the current value: 0.25, then 0.25 + 0.75 * 0.5 = 0.625, then
  // 0.625 + 0.375 * 0.75 = 0.906. The curve gives 0.4 halfway between its keys and stays at 0.6
  // after the last.
  const struct {
    const char* mode;
    std::vector<int> expected;  // percent of opacity
  } cases[] = {
      {"LerpFrom", {25, 50, 75, 100, 100}},
      {"RelativeLerp", {25, 63, 91, 100, 100}},
      {"AbsoluteCurveSet", {40, 60, 60, 60, 60}},
  };
  for (const auto& one : cases) {
    const auto tweener =
        Load<UIFadeTweener>(R"({ "CanvasGroup": { "alpha": 0 }, "UIFadeTweener": { "_canvasGroup": ".", "_mode": ")" +
                            std::string(one.mode) + R"(", )" + curve + "} }");
    int ends = 0;
    tweener->Run([&] { ++ends; });
    std::vector<int> values;
    for (std::size_t i = 0; i < one.expected.size(); ++i) {
      Frames(1, 250ms);
      values.push_back(static_cast<int>(std::lround(tweener->GetComponent<CanvasGroup>()->Alpha() * 100)));
    }
    Frames(1, 100ms);
    EXPECT_EQ(values, one.expected) << one.mode;
    EXPECT_EQ(ends, 1);
    // An immediate run calls back before it returns, so no frame is needed before the count is
    // read.
    tweener->Run([&] { ++ends; }, {.immediately = true});
    EXPECT_EQ(ends, 2);
  }

  // One that is on its way out begins again, and its chained one with it.
  const auto fade = Load<UIFadeTweener>(R"({ "CanvasGroup": {},
    "UIFadeTweener": { "_canvasGroup": ".", "_mode": "LerpFrom", "_target": 0, "_chain": "Other" },
    "children": { "Other": { "UIScaleTweener": { "_mode": "LerpFrom", "_targetValue": 3 } } } })");
  fade->Run();
  Frames(1, 250ms);
  // Begins at half of its time, and a quarter second brings it to 0.75. Opacity is then 1 - 0.75 =
  // 0.25, which shows that it still fades from the first start value: from the 0.75 it had reached
  // it would be about 0.19.
  fade->Run(nullptr, {.t = 0.5f});
  Frames(1, 250ms);
  EXPECT_EQ(fade->GetComponent<CanvasGroup>()->Alpha(), 0.25f);
  EXPECT_EQ(fade->GetComponentInChildren<UIScaleTweener>()->T(), 0.75f);
  Frames(1, 300ms);
  // Faded out to nothing, the object is switched off as well.
  EXPECT_FALSE(fade->GetGameObject()->IsActive());
}

struct SortOption {
  int Value = 0;
  // Lets two options be compared by value, so that the current one can be found among the entries.
  bool operator==(const SortOption&) const = default;
};
class SortDropdown final : public ItemDropdownComponent<SortOption> {};
class IconDropdown final : public ItemWithSpriteDropdownComponent<SortOption> {};

TEST_F(WidgetsTest, DropdownsShowTheChosenOption) {
  ComponentClasses::Register<SortDropdown, IconDropdown>();
  const auto check = [](auto dropdown, auto model, int entryCount) {
    const auto list = dropdown->GetTransform()->Find("_itemListContainer")->GetGameObject();
    const auto button = dropdown->GetTransform()->Find("_dropdownButton")->template GetComponent<UIButton>();
    std::vector<int> chosen;
    // The second round initialises the same dropdown anew. It has to start from option 2 again and
    // must not add its entries to the old ones.
    for (int round = 0; round < 2; ++round) {
      dropdown->Initialize(model, [&](SortOption option) -> Task<> {
        // Puts both values in one number: 12 means that option 1 was chosen while the current
        // option was still 2. The callback thus runs before the dropdown takes the new choice
        // over.
        chosen.push_back(option.Value * 10 + dropdown->CurrentOption().Value);
        return CompletedTask();
      });
      EXPECT_EQ(dropdown->CurrentOption().Value, 2);
      EXPECT_FALSE(list->IsActive());
      button->Clicked.Raise();
      const auto entries = list->template GetComponentsInChildren<UIButton>();
      // Entries are used by index right after this, so a wrong count has to end the lambda here.
      ASSERT_EQ(std::ssize(entries), entryCount);
      entries[0]->Clicked.Raise();
      EXPECT_EQ(button->template GetComponentInChildren<Label>()->GetText(), "One");
      EXPECT_FALSE(list->IsActive());
    }
    EXPECT_THAT(chosen, ElementsAre(12, 12));

    // Without a choice it is the first, and the list stays as it is.
    button->Clicked.Raise();
    model.CurrentOption = {};
    dropdown->Initialize(model, nullptr);
    EXPECT_EQ(dropdown->CurrentOption().Value, 1);
    EXPECT_TRUE(list->IsActive());
  };
  // Of the same three options, the last being empty, the plain dropdown shows two and the one with
  // sprites shows all three.
  check(Make<SortDropdown>(), ItemDropdownComponentModel<SortOption>{{2}, {{{1}, "One"}, {{2}, "Two"}, {}}}, 2);
  const auto star = New<Sprite>("Star", New<Texture>("Star", 2, 2));
  const auto icons = Make<IconDropdown>();
  check(icons, ItemWithSpriteDropdownComponentModel<SortOption>{{2}, {{{1}, "One", star.get()}, {{2}, "Two"}, {}}}, 3);
  const auto first = icons->GetTransform()->Find("_itemListContainer")->GetChild(0);
  EXPECT_EQ(first->Find("_icon")->GetComponent<Image>()->GetSprite().Get(), star.get());
}

TEST_F(WidgetsTest, OneToggleIsSelected) {
  const std::string button = R"({ "Button": {}, "children": { "On": {}, "Locked": { "active": false } },
    "UIToggleButton": { "_buttons": ".", "_selectedState": "On", "_unavailable": "Locked", "param": "same" } })";
  const auto group = Load<ToggleController>(R"({ "active": false, "ToggleController": { "_buttons": ["A", "B"] },
    "children": { "A": )" + button + R"(, "B": )" +
                                            button + R"(, "C": )" + button + "} }");
  const auto find = [&](const char* name) { return group->GetTransform()->Find(name)->GetComponent<UIToggleButton>(); };
  // C isn't in the template's list. It is added before the group is first active and has to behave
  // like the other two.
  group->AddButton(find("C"));
  group->GetGameObject()->SetActive(true);
  std::string log;
  const auto onSwitch = group->OnToggleButtonSwitchEvent.Subscribe([&](auto one) { log += one->Name() + "! "; });
  // Steps build on each other. A click reports even a button that is already selected. The flag
  // true switches without a report. An unknown parameter changes nothing, and where all three
  // share one, the last takes it. An unavailable button still reports its click but leaves none
  // selected, and a cleared group hears nothing more.
  const struct {
    std::function<void()> act;
    std::string expected;  // what was reported, then what is selected
  } cases[] = {
      {[&] { find("C")->Click(); }, "C! C"},
      {[&] { find("C")->Click(); }, "C! C"},
      {[&] { group->SwitchButton(find("A"), true); }, "A"},
      {[&] { group->SwitchButton("other", false); }, "A"},
      {[&] { group->SwitchButton("same", false); }, "C! C"},
      {[&] { find("B")->SetUnavailable(), find("B")->Click(); }, "B! "},
      {[&] { group->ClearButtons(), find("A")->Click(); }, ""},
  };
  for (const auto& one : cases) {
    one.act();
    for (const auto& each : group->Buttons()) log += each->IsSelected() ? each->Name() : "";
    EXPECT_EQ(std::exchange(log, ""), one.expected);
  }
}

TEST_F(WidgetsTest, NumbersCountToTheirValue) {
  const auto value = Make<ValueLabel>();
  const auto shown = [](Ref<Component> view, int frames) {
    Frames(frames, 250ms);
    return view->GetComponentInChildren<Label>()->GetText();
  };
  int ends = 0;
  // Sets the length of the last frame to a quarter second. The animation takes its first step with
  // it inside the call, so the label shows 2.5 of 10 before another frame has run.
  Frames(1, 250ms);
  value->textFormat = "x{0}";
  value->DisplayAnimated(0, 10, 1, 0, [&] { ++ends; });
  EXPECT_EQ(shown(value, 0), "x2");  // halves go to the even number
  EXPECT_EQ(shown(value, 2), "x8");
  EXPECT_EQ(shown(value, 2), "x10");
  value->DisplayAnimated(0, 10, 1, 0.5f, [&] { ++ends; });
  // Arrives while the second animation still waits out its delay. It has to stop it for good: the
  // label stays at 7 and the callback isn't called, so the count of ends stays at 1.
  value->DisplayImmediate(7);
  EXPECT_EQ(shown(value, 10), "x7");
  EXPECT_EQ(ends, 1);

  const auto amount = Make<AnimatedValueText>();
  amount->SetValue(12000, "+");
  EXPECT_THAT(shown(amount, 2), ::testing::MatchesRegex("\\+[1-9][0-9,]+"));
  amount->SetValue(50, "");
  // Going down to 50 is shown within one frame, while the way up from 50 to 52 still shows 50
  // after one.
  EXPECT_EQ(shown(amount, 1), "50");
  shown(amount, 20);
  amount->SetValue(52, "");
  EXPECT_EQ(shown(amount, 1), "50");
  EXPECT_EQ(shown(amount, 20), "52");
}

TEST_F(WidgetsTest, HeldButtonsActOnce) {
  const auto button = Make<UIHoldButton>();
  int acts = 0;
  const auto onOver = button->OnHoldTimeOver.Subscribe([&] { ++acts; });
  const struct {
    PointerButton with;
    int seconds;
    int expected;
  } cases[] = {{PointerButton::Primary, 2, 0},
               {PointerButton::Primary, 2, 0},
               {PointerButton::Secondary, 4, 0},
               {PointerButton::Primary, 7, 1}};
  // Short presses on the same button come first, so time left over from them would show in a later
  // case. Seven seconds are long enough, and holding on doesn't make the button act again.
  for (const auto& one : cases) {
    PointerEvent event;
    event.Button = one.with;
    button->OnPointerDown(event);
    Frames(one.seconds * 4, 250ms);
    button->OnPointerUp(event);
    EXPECT_EQ(std::exchange(acts, 0), one.expected);
  }
  // The release of a button that has gone is never heard.
  button->StartClick();
  button->GetGameObject()->SetActive(false);
  button->GetGameObject()->SetActive(true);
  Frames(16, 250ms);
  EXPECT_EQ(acts, 0);
}

TEST_F(WidgetsTest, ClicksAndChangingTextsAreHeard) {
  const auto top = Load<ButtonVisualTrigger>(R"({
    "Button": {}, "SoundEmitter": { "event": "click" }, "ButtonSound": { "_clickEmitter": "." },
    "ButtonVisualTrigger": { "_button": ".", "_buttonSound": "." },
    "Label": {}, "TextChangedAudioEventPlayer": { "_audioEventPath": "tick" },
    "children": {
      "Switch": { "Toggle": {}, "SoundEmitter": { "event": "switch" }, "ControlSound": {} },
      "Slider": { "Slider": {}, "SoundEmitter": { "event": "slide" }, "ControlSound": {} }
    }
  })");
  Frames(1, 100ms);
  std::string log;
  const auto onSound = Sound::Starts().Subscribe([&](const std::string& path, const Vector3&) { log += path; });
  const auto label = top->GetComponent<Label>();
  const auto click = [&](const std::string& name, PointerButton button = PointerButton::Primary) {
    PointerEvent event{.Button = button};
    const auto sound = top->GetTransform()->Find(name)->GetComponent<ControlSound>();
    // Both events are sent, as a real click would do it. A switch and a slider must still make one
    // sound from the pair, not two.
    sound->OnPointerUp(event);
    sound->OnPointerClick(event);
  };
  const struct {
    std::function<void()> act;
    std::string expected;
  } cases[] = {
      {[&] { top->GetComponent<Button>()->Clicked.Raise(); }, "click"},
      {[&] { top->TriggerDown(), top->TriggerUp(); }, "click"},
      {[&] { top->TriggerDown(), top->ResetVisual(); }, ""},
      {[&] { click("Switch"); }, "switch"},
      {[&] { click("Slider"); }, "slide"},
      {[&] { click("Slider", PointerButton::Secondary); }, ""},
      {[&] { label->SetText("1"), label->SetText("2"); }, "tick"},
      {[&] { label->SetText("2"), label->SetAlpha(0.5f); }, ""},
      {[&] { top->GetComponent<TextChangedAudioEventPlayer>()->SetEnabled(false), label->SetText("3"); }, ""},
  };
  for (const auto& one : cases) {
    one.act();
    // Two frames pass, so that a sound put off to the next frame still counts for the case that
    // caused it.
    Frames(1, 100ms);
    Frames(1, 100ms);
    EXPECT_EQ(std::exchange(log, ""), one.expected);
  }
}

class Arrival final : public Component, public Implements<IAnimationListener> {
 public:
  void VisitAnimation(AnimationEvents& events) override {
    // Offers the method under the name that the template's "_finished" entry calls.
    events("Arrive", [this] { ++count; });
  }
  int count = 0;
};

TEST_F(WidgetsTest, ElementsAppearAfterTheirDelay) {
  ComponentClasses::Register<Arrival>();
  const auto animator = Load<UIElementsFadeInAnimator>(R"({ "CanvasGroup": {}, "Arrival": {},
    "UIElementsFadeInAnimator": { "_entries": [{ "_delay": 0.5, "_duration": 0.2, "_animateAlpha": true,
      "_canvasGroup": ".", "_finished": [{ "target": ".", "method": "Arrive" }] }] } })");
  // The entry's own delay of 0.5 seconds takes five frames of 0.1, and the default delay takes 20.
  for (const auto& [useDefaultDelay, delayFrames] : {std::pair{false, 5}, {true, 20}}) {
    animator->Setup(false);
    animator->Animate(false, useDefaultDelay);
    // Stops one frame before the delay is over, when the element must still be invisible. The five
    // frames after that cover the last of the delay and the 0.2 seconds of fading.
    for (int i = 1; i < delayFrames; ++i) Frames(1, 100ms);
    EXPECT_EQ(animator->GetComponent<CanvasGroup>()->Alpha(), 0);
    Frames(5, 100ms);
    // Fully visible, and the event has come once. The count is set back for the second round.
    EXPECT_EQ(animator->GetComponent<CanvasGroup>()->Alpha(), 1);
    EXPECT_EQ(std::exchange(animator->GetComponent<Arrival>()->count, 0), 1);
  }
}

TEST_F(WidgetsTest, ButtonsWithoutASoundGetTheCommonOne) {
  const auto top = Load<CrutchButtonSounder>(R"({ "CrutchButtonSounder": {}, "children": {
    "Mute": { "active": false, "Button": {} }, "Own": { "Button": {}, "SoundEmitter": { "event": "own" } } } })");
  top->FindAllButtonsMissingSounds(top->GetGameObject());
  Frames(1, 100ms);
  Frames(1, 100ms);
  // The button was inactive during the search and has to have been found all the same. Passing
  // true makes this lookup include inactive ones too.
  top->GetComponentInChildren<Button>(true)->GetGameObject()->SetActive(true);
  std::string log;
  const auto onSound = Sound::Starts().Subscribe([&](const std::string& path, const Vector3&) { log += path; });
  for (const auto& button : top->GetComponentsInChildren<Button>()) button->Clicked.Raise();
  // One sound for two clicks: "Own" has an emitter and is left alone, and nothing ties that
  // emitter to its button, so its click stays silent.
  EXPECT_EQ(log, "event:/UI/Click");
}

TEST_F(WidgetsTest, SmallViewsCanGoBack) {
  const auto pages = Make<Paginator>();
  // Goes up, down, below zero and up again on one paginator. No frame passes before the dots are
  // counted, so surplus ones have to be gone at once. A count of -1 is treated as 0.
  for (const auto& [count, expected] : {std::pair{5, 5}, {3, 3}, {-1, 0}, {2, 2}}) {
    pages->Initialize(count);
    int dots = 0;
    for (const auto& child : pages->GetTransform()->Children()) dots += child->GetComponent<PaginatorElement>() ? 1 : 0;
    EXPECT_EQ(dots, expected);
  }
  const auto picture = Make<ImageSelectableView>();
  // Selected comes up twice, with Deselected between, so the frame has to come back as well as go.
  for (const auto state : {SelectionState::Selected, SelectionState::Deselected, SelectionState::Selected}) {
    picture->ChangeSelectionState(state);
    EXPECT_EQ(picture->GetTransform()->Find("_selectedFrame")->GetGameObject()->IsActive(),
              state == SelectionState::Selected);
  }
}

// Each of them would divide by its size.
TEST_F(WidgetsTest, NothingIsNoTrouble) {
  const auto bar = Make<LabeledSliderProgressBar>();
  bar->Display(3, 0);
  EXPECT_EQ(bar->GetComponentInChildren<Slider>()->Value(), 0);
  EXPECT_EQ(bar->GetComponentInChildren<Label>()->GetText(), "3/0");

  const auto scroll = Make<InfiniteScrollRect>();
  scroll->InitializeContentSize(0, 0, 0, 0);
  scroll->InitializeItems(0);
  // Row 3 of an empty list doesn't exist; the jump must leave the list at its start.
  scroll->ScrollToElement(3, 0.5f, 0.5f);
  EXPECT_EQ(scroll->ItemsFirstVisibleIndex(), 0);
  EXPECT_EQ(scroll->ScrollRect()->Content()->AnchoredPosition().y, 0);

  const auto tweener =
      Load<UIScaleTweener>(R"({ "UIScaleTweener": { "_mode": "LerpFrom", "_animationTime": 0, "_targetValue": 2 } })");
  tweener->Run();
  // A frame without length on an animation without length would be 0 / 0. The tweener must reach
  // its target of 2 all the same, and leaves z at 1.
  Frames(1, {});
  EXPECT_EQ(tweener->GetTransform()->LocalScale(), (Vector3{2, 2, 1}));

  const auto mask = Load<FunMask>(R"({ "FunMask": {}, "RectTransform": { "sizeDelta": [0, 0] } })");
  // A mask without an area has no place to map a point to, so the point becomes zero instead of
  // infinity.
  EXPECT_EQ(mask->WorldToUvMatrix().TransformPoint({5, 5, 0}), Vector3());
}

TEST_F(WidgetsTest, TrainingIsShownInOneOfSevenStates) {
  using View = TrainingProgressBarView;
  // Most cases set two flags at once to show which one wins. Read together they give the rank:
  // offer, locked, maxed, draw, then a full sub-level, which is LvlUpForJokers or LvlUp depending
  // on the jokers' flag. SubLevel is what remains.
  const struct {
    View::Level level;
    View::State expected;
  } cases[] = {
      {{.isMaxed = true, .isLocked = true}, View::State::Locked},
      {{.isLocked = true, .availableInOffer = true}, View::State::AvailableInOffer},
      {{.isMaxed = true, .availableInDraw = true}, View::State::LevelMax},
      {{.availableInDraw = true, .isSubLevelMaxed = true}, View::State::AvailableInDraw},
      {{.isSubLevelMaxed = true}, View::State::LvlUp},
      {{.isSubLevelMaxed = true, .availableForJokers = true}, View::State::LvlUpForJokers},
      {{.subLevel = 2}, View::State::SubLevel},
  };
  for (const auto& one : cases) EXPECT_EQ(View::StateOf(one.level), one.expected);
}

enum class Light : std::uint8_t { Red, Green };
class TrafficLight final : public ElementStateApplier<Light> {};

TEST_F(WidgetsTest, TrainingHasThreeSteps) {
  ComponentClasses::Register<UITrainingProgressBar>();
  const auto bar = Load<UITrainingProgressBar>(R"({ "UITrainingProgressBar": {}, "children": {
    "NullValue": {}, "OneValue": {}, "TwoValue": {}, "ThreeValue": {} } })");
  const auto shown = [&] {
    std::string names;
    for (const auto& step : bar->GetTransform()->Children())
      if (step->GetGameObject()->IsActive()) names += step->Name();
    return names;
  };
  bar->SetValue(2);
  EXPECT_EQ(shown(), "TwoValue");
  // A value beyond the three steps is refused, but the step shown before has already been hidden
  // by then, so no step shows afterwards.
  EXPECT_THROW(bar->SetValue(4), ArgumentOutOfRangeException);
  EXPECT_EQ(shown(), "");
}

TEST_F(WidgetsTest, ElementsTakeOneOfTheirLooks) {
  ComponentClasses::Register<TrafficLight>();
  const auto light = Load<TrafficLight>(R"({
    "Image": {},
    "TrafficLight": { "_states": [
      { "Key": "Red", "State": { "_activeObjects": ["Stop"], "_inactiveObjects": ["Go"],
                                 "_colorModifications": [{ "_target": ".", "_color": [1, 0, 0] }] } },
      { "Key": "Green", "State": { "_activeObjects": ["Go"], "_anchorModifications": [
          { "_target": "Go", "_offsetEnabled": true, "_left": 10, "_right": 20, "_bottom": 5 }] } },
      { "Key": "Green", "State": { "_inactiveObjects": ["Go"] } }] },
    "children": { "Stop": {}, "Go": {} }
  })");
  const auto stop = light->GetTransform()->Find("Stop")->GetGameObject();
  const auto go = light->GetTransform()->Find("Go")->GetGameObject();
  light->ApplyState(Light::Red);
  EXPECT_FALSE(go->IsActive());
  EXPECT_EQ(light->GetComponent<Image>()->GetColor(), (Color{1, 0, 0}));
  light->ApplyState(Light::Green);
  EXPECT_TRUE(go->IsActive());
  // Green says nothing about "Stop", so it stays as Red left it.
  EXPECT_TRUE(stop->IsActive());
  // Left and bottom become the lower corner as they are, while right counts inwards and turns
  // negative: 20 gives -20. The top wasn't given and is 0.
  EXPECT_EQ(go->GetComponent<RectTransform>()->OffsetMin(), (Vector2{10, 5}));
  EXPECT_EQ(go->GetComponent<RectTransform>()->OffsetMax(), (Vector2{-20, 0}));
  go->SetActive(false);
  // Applying the state that is already set does nothing, so an object that was changed by hand
  // isn't put back.
  light->ApplyState(Light::Green);
  EXPECT_FALSE(go->IsActive());
}

TEST_F(WidgetsTest, APressBesideAPanelHidesIt) {
  const auto activator = Load<Button>(R"({ "position": [0, 300], "RectTransform": { "sizeDelta": [100, 100] },
    "Image": {}, "Button": {} })");
  // The four places are the panel itself, its activator 300 above the middle at (960, 840), and
  // twice a spot beside both. Only the spot beside them closes the panel, and only if it is ready
  // for that.
  const struct {
    Vector2 place;
    bool isReady;
    bool staysOpen;
  } cases[] = {
      {{960, 540}, true, true}, {{960, 840}, true, true}, {{100, 100}, true, false}, {{100, 100}, false, true}};
  for (const auto& one : cases) {
    const auto panel = Load<DeselectableComponent>(R"({ "RectTransform": { "sizeDelta": [100, 100] }, "Image": {},
      "DeselectableComponent": {} })");
    panel->activator = activator->GetGameObject();
    panel->readyToDeselect = one.isReady;
    // The panel closes when it loses the selection, so it has to have it first.
    PointerInput::Select(panel->GetGameObject());
    Frames(1, 100ms);
    PointerInput::Move(one.place);
    PointerInput::Press();
    PointerInput::Release();
    EXPECT_EQ(panel->GetGameObject()->IsActive(), one.staysOpen) << one.place.x;
    // Cleared away so that the next panel is alone at the same place.
    Destroy(panel->GetGameObject());
  }
}

TEST_F(WidgetsTest, PanelsEndAsTheyWereAskedForLast) {
  const auto popup = Make<PopupTweenAnimation>();
  std::vector<std::string> log;
  const auto onShown = popup->onShown.Subscribe([&] { log.emplace_back("shown"); });
  const auto onHidden = popup->onHidden.Subscribe([&] { log.emplace_back("hidden"); });
  popup->GetGameObject()->SetActive(true);
  const auto show = popup->Show(false);
  Frames(1, 100ms);
  // Hiding begins while the panel is still on its way in. The earlier task ends as cancelled and
  // its event isn't raised, so "shown" in the log below comes from the immediate Show alone.
  const auto hide = popup->Hide(false);
  Frames(6, 100ms);
  EXPECT_EQ(show.Status(), TaskStatus::Cancelled);
  EXPECT_EQ(hide.Status(), TaskStatus::Succeeded);
  EXPECT_EQ(popup->GetComponentInChildren<CanvasGroup>()->Alpha(), 0);
  popup->Show(true).Forget();
  EXPECT_THAT(std::exchange(log, {}), ElementsAre("hidden", "shown"));

  // Also when it is overtaken between its last step and its event.
  popup->Hide(false).Forget();
  // One long frame brings the fade to its end, but the event is still to come. Showing the panel
  // now has to hold that event back, or a visible panel would be reported as hidden.
  Frames(1, 200ms);
  popup->Show(true).Forget();
  Frames(1, 100ms);
  EXPECT_THAT(log, ElementsAre("shown"));
}

TEST_F(WidgetsTest, HintsTakeTurns) {
  const auto looper = Load<RandomTextLooper>(R"({ "Label": {}, "LocalizedText": {}, "RandomTextLooper": {
    "_localizationTarget": ".", "_showTime": 5, "_localizations": [{ "key": "a" }, { "key": "b" }, { "key": "c" }] } })");
  const auto after = [&](int seconds) {
    Frames(seconds * 4, 250ms);
    return looper->GetComponent<LocalizedText>()->Term();
  };
  const auto first = after(0);
  // At exactly five seconds the first hint is still there; the change comes with a later frame.
  EXPECT_EQ(after(5), first);
  looper->AddHintAsNext("urgent", 2);
  EXPECT_EQ(after(7), "urgent");
  // The braces evaluate from left to right, so one second passes before the second reading and
  // five more before the third. The urgent hint has given way by then, and no ordinary one repeats
  // until all three have had their turn.
  EXPECT_THAT((std::vector{first, after(1), after(5)}), ::testing::UnorderedElementsAre("a", "b", "c"));
}

TEST_F(WidgetsTest, AnimationsKeepTheirTimes) {
  const auto flash = Load<BlendOpacityAnimation>(R"({ "FunImage": {}, "BlendOpacityAnimation": { "_resetTime": 2 } })");
  const auto notice = Load<Animator>(R"({ "Animator": {} })");
  notice->AddBehaviour("Show", New<NotificationShowStateBehaviour>("Hide", 5, 0.5f));
  const auto list = Make<InfiniteScrollRect>();
  const auto content = list->ScrollRect()->Content();
  // Switched off so that the routine alone moves the content.
  list->ScrollRect()->SetEnabled(false);
  list->InitializeContentSize(20, 0, 100, 100);
  const struct {
    const char* what;
    std::function<void()> begin;
    std::function<bool()> isOver;
    // Frames of 250 ms: 12 are 3 seconds, 18 are 4.5, which is the notice's 5 less its 0.5, and 4
    // are the one second asked of the scroll. That scroll ends at -700, as seven items of 100 lie
    // before the one wanted.
    int frames;  // of a quarter of a second
  } cases[] = {
      {"flash", [&] { flash->Animate(), flash->Animate(); },
       [&] { return flash->GetComponent<FunImage>()->BlendOpacity() == 0; }, 12},
      {"notice", [&] { notice->Play("Show"), Frames(1, {}); }, [&] { return notice->State() == "Hide"; }, 18},
      {"scroll", [&] { UIUtils::ScrollToRoutine(7, list->ScrollRect(), list, 1, 0, 0).Forget(); },
       [&] { return content->AnchoredPosition() == Vector2{-700, 0}; }, 4},
  };
  for (const auto& one : cases) {
    one.begin();
    int frames = 0;
    // Gives up after 100 frames, so an animation that doesn't end fails the count instead of
    // running forever.
    for (; frames < 100 && !one.isOver(); ++frames) Frames(1, 250ms);
    EXPECT_EQ(frames, one.frames) << one.what;
  }
}

TEST_F(WidgetsTest, MasksFollowTheirImages) {
  const auto top = Load<RectTransform>(R"({
    "RectTransform": {},
    "children": {
      "Mask": { "FunMask": {}, "RectTransform": { "sizeDelta": [200, 100] } },
      "Image": { "FunImage": { "_mask": "../Mask" }, "RectTransform": { "sizeDelta": [50, 50] } }
    }
  })");
  const auto image = top->Find("Image")->GetComponent<FunImage>();
  const PropertyId toMask("_localToMaskUv");
  // The mask is 200 by 100 around the origin, and its middle is (0.5, 0.5). An image at (50, -25)
  // is a quarter of the width to the right and a quarter of the height down: 0.5 + 50 / 200 = 0.75
  // and 0.5 - 25 / 100 = 0.25.
  for (const auto& [position, expected] : std::vector<std::pair<Vector2, Vector3>>{
           {{0, 0}, {0.5f, 0.5f, 0}}, {{-100, 50}, {0, 1, 0}}, {{50, -25}, {0.75f, 0.25f, 0}}}) {
    image->GetRect()->SetAnchoredPosition(position);
    Frames(1, 100ms);
    // The image's own origin is its middle, so mapping the zero point tells where the image lies
    // on the mask.
    const auto middle = image->RenderedMaterial()->Get<Matrix4>(toMask).TransformPoint({});
    EXPECT_NEAR(middle.x, expected.x, 0.001f);
    EXPECT_NEAR(middle.y, expected.y, 0.001f);
  }
  EXPECT_TRUE(image->RenderedMaterial()->HasKeyword("MASKABLE"));
  EXPECT_TRUE(image->GetCanvas()->PassesUv1);
}

TEST_F(WidgetsTest, TooltipsStayOnTheScreen) {
  const auto keeper = Load<ScreenInboundKeeper>(
      R"({ "RectTransform": { "sizeDelta": [200, 100] }, "ScreenInboundKeeper": { "offsets": { "max": [10, 0] } } })");
  // The tooltip is 200 by 100 around its position. At the left edge its x can't be below 100. At
  // the right it keeps a further 10 units away, 1920 - 100 - 10 = 1810, and at the top it ends at
  // 1080 - 50 = 1030.
  const struct {
    Vector3 wanted;
    Vector3 expected;
  } cases[] = {
      {{500, 500, 0}, {500, 500, 0}},
      {{-50, 500, 0}, {100, 500, 0}},
      {{1900, 1070, 0}, {1810, 1030, 0}},
  };
  for (const auto& one : cases) {
    keeper->GetTransform()->SetPosition(one.wanted);
    keeper->Init();
    keeper->Recalculate();
    Frames(1, 100ms);
    EXPECT_EQ(keeper->GetTransform()->Position(), one.expected);
  }
}

// Each widget works with a default template.
TEST_F(WidgetsTest, WidgetsNeedNoTemplate) {
  std::vector<std::string> errors;
  // Errors in tasks that nobody awaits would pass unnoticed, so they are collected here. The
  // earlier handler is put back before the list goes out of scope, since the new one refers to it.
  const auto earlier =
      UnobservedErrors::SetHandler([&](const std::exception_ptr& error) { errors.push_back(Describe(error)); });
  // Covers what RegisterWidgetClasses adds, so a new widget is included without a change here.
  // Classes without a make function are passed over, as there is nothing to build.
  for (const auto* const one : Widgets())
    if (one->make) Instantiate(MakePlainTemplate(one->type.Name(), one->type), _canvas);
  Frames(5, 100ms);
  UnobservedErrors::SetHandler(earlier);
  EXPECT_THAT(errors, IsEmpty());
}

}  // namespace
}  // namespace game
