/*
 * Tests the scene helpers on small trees built from JSON or by hand, together with the
 * interception maths, bounds and rich text. The fixture clears the scenes after each of its tests,
 * so objects don't leak into the next; the rich text tests need no scene and do without it.
 * Expected values are worked out by hand.
 */
#include "framework/scene/scene_extensions.h"

#include <gmock/gmock.h>

#include "framework/scene/render_extensions.h"
#include "framework/scene/rich_text.h"
#include "framework/scene/vector_extensions.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using ::testing::ElementsAre;

class ButtonView final : public Component {};

class SceneExtensionsTest : public ::testing::Test {
 protected:
  ~SceneExtensionsTest() override { Scenes::Clear(); }

  static Ref<GameObject> Make(std::string_view json) { return Instantiate(LoadTemplate("Root", json)); }
  static std::vector<std::string> Names(const std::vector<Ref<Transform>>& all) {
    std::vector<std::string> names;
    for (const auto& one : all) names.push_back(one->Name());
    return names;
  }
};

TEST_F(SceneExtensionsTest, FindsItsWay) {
  const auto root = Make(R"({"children": {
    "Panel": {"children": {"Red1": {"children": {"RedDeep": {}}}, "Button": {}}},
    "RedCard": {}, "slot_red": {}, "RedSlot": {}
  }})");
  const auto top = root->GetTransform();
  const auto button = FindChildByRecursion(top, "Button")->GetGameObject()->AddComponent<ButtonView>();
  EXPECT_EQ(GetPath(button), "Root/Panel/Button/ButtonView");
  EXPECT_EQ(GetPath(button->GetGameObject()), "Root/Panel/Button/");
  EXPECT_EQ(GetPath(Ref<GameObject>()), "");
  EXPECT_EQ(FindChildByRecursion(top, "Panel/Button"), button->GetTransform());
  // The matches among the direct children come first, then those below Panel. "slot_red" is
  // missing because this search minds the case.
  EXPECT_THAT(Names(FindChildrenByRecursion(top, "Red")), ElementsAre("RedCard", "RedSlot", "Red1", "RedDeep"));

  std::vector<Ref<Transform>> slots;
  // This filter ignores case and the order of words, and the double space does no harm.
  EXPECT_THAT(Names(GetComponentsInChildren(root, slots, false, "Red  Slot")), ElementsAre("slot_red", "RedSlot"));
  DestroyChildren(top, 1, 1);
  // The destroyed children are looked for only after a frame has run.
  FrameLoop::RunFrame({});
  EXPECT_THAT(Names(top->Children()), ElementsAre("Panel", "RedSlot"));
  // The list still holds the destroyed "slot_red", so it is searched anew and the new filter
  // applies. Had all its entries been alive, the old list would have come back as it was.
  EXPECT_THAT(Names(GetComponentsInChildren(root, slots, false, "slot")), ElementsAre("RedSlot"));
}

TEST_F(SceneExtensionsTest, SwitchesOnlyWhatStandsOtherwise) {
  const auto parent = GameObject::Create("parent");
  const auto child = GameObject::Create("child", parent->GetTransform());
  int calls = 0;
  const auto count = [&] { ++calls; };
  SetActiveFast(parent, true, count);
  SetActiveFast(parent, false, count);
  SetActiveFast(child, true, count);  // hidden by its parent only
  // The parent is off already, so only the child is switched: the second call after the one for
  // the parent above.
  SetActiveFast(std::vector{parent, child}, false, count);
  EXPECT_EQ(calls, 2);
}

TEST_F(SceneExtensionsTest, ShotsMeetTheirTargets) {
  // A time of 0 stands for no meeting, and is expected for a target at rest too. In the crossing
  // case the shot flies 5t and the target is sqrt(64 + 9t²) away, so 16t² = 64 and t = 2. At equal
  // speeds the squares cancel: coming nearer, 12 - 3t = 3t gives 2, while crossing leaves no
  // solution.
  const struct {
    float speed;
    Vector3 position;
    Vector3 velocity;
    float time;
  } cases[] = {
      {10, {5, 0, 0}, {}, 0},          // at rest
      {2, {10, 0, 0}, {-3, 0, 0}, 2},  // comes nearer
      {2, {10, 0, 0}, {3, 0, 0}, 0},   // faster than the shot
      {5, {0, 8, 0}, {3, 0, 0}, 2},    // crosses
      {3, {12, 0, 0}, {-3, 0, 0}, 2},  // as fast as the shot
      {3, {0, 12, 0}, {3, 0, 0}, 0},   // and never nearer
  };
  for (const auto& one : cases)
    EXPECT_NEAR(FirstOrderInterceptTime(one.speed, one.position, one.velocity), one.time, 0.001f);
  // After 2 seconds the target has moved by 6 to (6, 8, 0), which is 10 away and just what a shot
  // of speed 5 covers.
  EXPECT_EQ(FirstOrderIntercept({}, {}, 5, {0, 8, 0}, {3, 0, 0}), (Vector3{6, 8, 0}));
}

TEST_F(SceneExtensionsTest, MeasuresWhatIsDrawn) {
  const auto house = GameObject::Create("House");
  house->GetTransform()->SetPosition({10, 0, 0});
  EXPECT_EQ(GetBounds(house), (Bounds{{10, 0, 0}, {}}));
  const auto roof = GameObject::Create("Roof", house->GetTransform());
  roof->GetTransform()->SetLocalPosition({0, 4, 0});
  roof->GetTransform()->SetLocalScale({2, 1, 1});
  // The centre lands at 10 + 0 in x and 0 + 4 + 1 in y; the scale doubles the extent in x from 3
  // to 6.
  roof->AddComponent<ObjectRenderer>()->SetLocalBounds({{0, 1, 0}, {3, 1, 2}});
  EXPECT_EQ(GetRenderBounds(house), Bounds());
  EXPECT_EQ(GetRenderBounds(roof), (Bounds{{10, 5, 0}, {6, 1, 2}}));
  // The roof spans 4 to 6 in height and the house stands at 0, so the box runs from 0 to 6: centre
  // 3, extent 3.
  EXPECT_EQ(GetBounds(house), (Bounds{{10, 3, 0}, {6, 3, 2}}));  // from the ground to the ridge
}

TEST(RichTextTest, WritesColours) {
  EXPECT_EQ(ToBoldWithColor("Win", {1, 0.5, 0}), "<b><color=#FF8000>Win</color></b>");
  EXPECT_EQ(ToHex({1, 0.5, 0}), "ff8000");
  // Channels out of range are clamped, 2 to ff and -1 to 00; an opacity of 0.2 is 51 of 255, or
  // 33.
  EXPECT_EQ(ToHex({2, 0.5, -1, 0.2f}, true), "ff800033");
}

TEST(RichTextTest, StripsTags) {
  std::vector<std::string> bold = {"Win"};
  const std::pair<std::string, std::string> cases[] = {
      {ToBoldWithColor(bold, {1, 0, 0}).front(), "Win"},
      {"", ""},
      {"1 < 2", "1 < 2"},
      {"2 > 1<>", "2 > 1"},
      {"a<<b>>c", "a>c"},
      {"1 <\n2 > 0<br>", "1 <\n2 > 0"},
  };
  // The overload for lists rewrites its argument, so bold itself has held the tags since the cases
  // were built.
  EXPECT_EQ(bold.front(), "<b><color=#FF0000>Win</color></b>");
  for (const auto& [text, plain] : cases) EXPECT_EQ(StripRichTextTags(text), plain);
}

}  // namespace
}  // namespace game
