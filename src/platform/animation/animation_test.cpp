/*
 * Tests tweens, curves and animators by running frames of fixed length and comparing values and
 * calls with worked-out results. Callbacks write words into the shared s_log, and TakeCalls hands
 * them over and empties it, so each check sees only what came since the last. Many tests are
 * tables of steps; in the animator tests a step starts from the state in which the previous one
 * left the object, so their order matters.
 */
#include <gmock/gmock.h>

#include <cmath>

#include "platform/animation/animator.h"
#include "platform/animation/tween.h"
#include "platform/assets/assets.h"
#include "platform/core/unobserved_errors.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/canvas.h"
#include "platform/ui/label.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

std::vector<std::string> s_log;
std::vector<std::string> TakeCalls() { return std::exchange(s_log, {}); }

class AnimationTest : public ::testing::Test {
 protected:
  // The scenes go first, since ending objects may still write to s_log. The handler is removed
  // because a test's handler refers to that test's local variables.
  ~AnimationTest() override {
    Scenes::Clear();
    UnobservedErrors::SetHandler(nullptr);
    s_log.clear();
  }

  // The tween reads and writes _value through this, so one that doesn't end by itself has to be
  // killed before the fixture is gone.
  Tween Change(float to, float seconds) {
    auto tween = TweenTo([this] { return _value; }, [this](float value) { _value = value; }, to, seconds);
    return tween.SetEase(Ease::Linear);
  }
  // The value after each frame, in hundredths.
  std::vector<int> Values(int frames) {
    std::vector<int> values;
    for (int i = 0; i < frames; ++i) {
      Frames(1, 125ms);
      // Rounding to whole hundredths avoids comparing floats: InQuad after 125 ms of 0.5 seconds
      // is 0.25 squared, 0.0625, which becomes 6.
      values.push_back(static_cast<int>(std::lround(_value * 100)));
    }
    return values;
  }

  float _value = 0;
};

TEST_F(AnimationTest, TweensTakeTheirTime) {
  const struct {
    std::string what;
    std::function<Tween()> start;
    // A frame that falls exactly on the end of a loop shows the end value, not the next start:
    // "again" gives 50, 100, 50, 100. With Incremental each loop goes on from the last end, hence
    // 150 and 200. In a sequence a part starts where the one before ended, so Change(3) after
    // Change(1) passes 200 on its way to 300.
    std::vector<int> values;  // eighths of a second
  } cases[] = {
      {"plain", [&] { return Change(1, 0.5f); }, {25, 50, 75, 100, 100, 100}},
      {"eased", [&] { return Change(1, 0.5f).SetEase(Ease::InQuad); }, {6, 25, 56, 100, 100, 100}},
      {"late", [&] { return Change(1, 0.25f).SetDelay(0.25f); }, {0, 0, 50, 100, 100, 100}},
      {"relative, from where it is then",
       [&] {
         // Set after the loop has reset it to 0. The relative target is then 1 + 1, reached over
         // 150 and 200.
         _value = 1;
         return Change(1, 0.25f).SetRelative();
       },
       {150, 200, 200}},
      {"again", [&] { return Change(1, 0.25f).SetLoops(2); }, {50, 100, 50, 100, 100}},
      {"there and back", [&] { return Change(1, 0.25f).SetLoops(3, LoopType::Yoyo); }, {50, 100, 50, 0, 50, 100, 100}},
      {"on and on", [&] { return Change(1, 0.25f).SetLoops(-1, LoopType::Incremental); }, {50, 100, 150, 200, 250}},
      {"at once", [&] { return Change(1, 0); }, {100, 100}},
      {"one after the other",
       [&] { return Sequence().Append(Change(1, 0.25f)).Append(Change(0, 0.25f)); },
       {50, 100, 50, 0, 0}},
      {"with a rest",
       [&] { return Sequence().Append(Change(1, 0.125f)).AppendInterval(0.25f).Append(Change(2, 0.25f)); },
       {100, 100, 100, 150, 200, 200}},
      {"a sequence there and back",
       [&] { return Sequence().Append(Change(1, 0.25f)).Append(Change(3, 0.25f)).SetLoops(2, LoopType::Yoyo); },
       {50, 100, 200, 300, 200, 100, 50, 0, 0}},
      {"a sequence again",
       [&] { return Sequence().Append(Change(1, 0.25f)).Append(Change(3, 0.25f)).SetLoops(2); },
       {50, 100, 200, 300, 50, 100, 200, 300, 300}},
  };
  for (const auto& one : cases) {
    _value = 0;
    auto tween = one.start();
    EXPECT_EQ(Values(static_cast<int>(one.values.size())), one.values) << one.what;
    // Needed for the case that loops without end, which would otherwise go on changing _value in
    // the following cases.
    tween.Kill();
  }
}

TEST_F(AnimationTest, AnEndlessTweenIsAsSmoothAfterAMonth) {
  auto tween = Change(1, 1).SetLoops(-1, LoopType::Yoyo);
  // 30 days are 2,592,000 seconds, an even number of loops, so the value is back at 0. A float of
  // that size has steps of 0.25, and time kept in one would lose frames of 0.125.
  Frames(1, 24h * 30);
  EXPECT_THAT(Values(10), ElementsAre(13, 25, 38, 50, 63, 75, 88, 100, 88, 75));
  tween.Kill();
}

TEST_F(AnimationTest, TweensTellOfTheirProgress) {
  // Keeps only the pointer, which is enough for literals.
  const auto log = [](const char* what) { return [what] { s_log.emplace_back(what); }; };
  const auto listen = [&](Tween tween) {
    return tween.OnStepComplete(log("loop")).OnComplete(log("complete")).OnKill(log("kill"));
  };
  listen(Change(1, 0.25f).SetLoops(2));
  Frames(6, 125ms);
  EXPECT_THAT(TakeCalls(), ElementsAre("loop", "loop", "complete", "kill"));

  // Killed before its first frame, it reports neither a loop nor completion.
  auto killed = listen(Change(1, 0.25f));
  killed.Kill();
  Frames(1, 125ms);
  EXPECT_FALSE(killed.IsActive());
  EXPECT_THAT(TakeCalls(), ElementsAre("kill"));

  auto completed = listen(Change(5, 10));
  // Jumps to the end without a frame, and still reports the loop before the completion.
  completed.Complete();
  EXPECT_EQ(_value, 5);
  EXPECT_THAT(TakeCalls(), ElementsAre("loop", "complete", "kill"));

  // Starts from the 5 left by the tween before. Pausing holds what one frame made of it, and
  // Restart brings back 5 at once.
  auto paused = Change(0, 0.5f);
  Frames(1, 125ms);
  paused.Pause();
  const auto still = _value;
  Frames(1, 125ms);
  EXPECT_EQ(_value, still);
  paused.Restart();
  EXPECT_EQ(_value, 5);
  paused.Kill();

  // The parts take 0.25 and 0.125 seconds, exactly three frames. The callback comes between them,
  // after the completion of the first.
  Sequence().Append(Change(1, 0.25f).OnComplete(log("first"))).AppendCallback(log("between")).Append(Change(2, 0.125f));
  Frames(3, 125ms);
  EXPECT_THAT(TakeCalls(), ElementsAre("first", "between"));

  // Also in loops that are shorter than a frame, and whatever times add up to.
  for (const float first : {0.01f, 0.1f, 0.3f, 0.7f}) {
    for (const float second : {0.02f, 0.1f, 0.2f}) {
      Sequence()
          .AppendCallback(log("begin"))
          .AppendInterval(first)
          .Append(Change(1, second).OnComplete(log("end")))
          .SetLoops(2);
      // 16 frames make 2 seconds, enough for the longest case: two loops of 0.7 + 0.2 are 1.8. The
      // shortest loop takes 0.03, so both fit into one frame and still must make each call once.
      Frames(16, 125ms);
      EXPECT_THAT(TakeCalls(), ElementsAre("begin", "end", "begin", "end")) << first << " " << second;
    }
  }
}

TEST_F(AnimationTest, TweensEndWithWhatTheyChange) {
  const TemporaryFolder texts;
  create_directories(texts.Path() / "Localisation");
  // Supplies the separator that the label's numbers are expected to have.
  ReplaceFile(texts.Path() / "Localisation/English.json", R"({"THOUSANDS_SEPARATOR": ","})");
  Assets::UseFolder(texts.Path());
  for (const auto* const language : {"None", "English"}) Localisation::SetLanguage(language);

  std::vector<std::string> errors;
  UnobservedErrors::SetHandler([&](const std::exception_ptr& error) { errors.push_back(MessageOf(error)); });
  const auto group = GameObject::Create("group")->AddComponent<CanvasGroup>();
  const auto label = GameObject::Create("label")->AddComponent<Label>();
  group->SetAlpha(0);
  FadeTo(group, 1, 0.25f).SetEase(Ease::Linear).OnKill([] { s_log.emplace_back("faded"); });
  CountTo(label, 0, 123'456'789, 0.25f).SetEase(Ease::Linear);
  Frames(1, 125ms);
  EXPECT_EQ(group->Alpha(), 0.5f);
  // Half of 123,456,789 is 61,728,394.5, shown rounded up. The full number checked below wouldn't
  // survive in a float, which turns it into 123,456,792.
  EXPECT_EQ(label->GetText(), "61,728,395");
  // The fade has to end with its object and call OnKill once, while the label's tween runs on. The
  // check of errors at the end also shows that the lost group caused none.
  Destroy(group);
  Frames(1, 125ms);
  EXPECT_EQ(label->GetText(), "123,456,789");
  Frames(1, 125ms);
  EXPECT_THAT(TakeCalls(), ElementsAre("faded"));

  // The tag takes the place of the transform as what KillAll looks for, so only the call with the
  // label ends the tween.
  ScaleTo(label->GetTransform(), 2, 1).SetTag(label).OnKill([] { s_log.emplace_back("killed"); });
  Tween::KillAll(label->GetTransform());
  EXPECT_THAT(TakeCalls(), IsEmpty());
  Tween::KillAll(label);
  EXPECT_THAT(TakeCalls(), ElementsAre("killed"));

  TweenTo([]() -> float { throw InvalidOperationException("no value"); }, [](float) {}, 1, 1);
  Frames(1, 125ms);
  // A second frame shows that the tween ended with its first error: only one is reported.
  Frames(1, 125ms);
  EXPECT_THAT(errors, ElementsAre("no value"));
}

TEST(CurveTest, GoesThroughItsKeys) {
  EXPECT_EQ(AnimationCurve().Evaluate(1), 0);
  // The third number of a key is the slope that leads into it. At 3, halfway between 3 and 0, the
  // values give 1.5 and the slope of -1 over 2 seconds adds 0.25, hence 1.75. Outside the keys the
  // nearest value holds.
  const AnimationCurve curve({{0, 1}, {2, 3}, {4, 0, -1, 0}});
  EXPECT_EQ(curve.Duration(), 4);
  for (const auto& [time, value] :
       std::vector<std::pair<float, float>>{{-1, 1}, {0, 1}, {1, 2}, {2, 3}, {3, 1.75f}, {4, 0}, {9, 0}})
    EXPECT_FLOAT_EQ(curve.Evaluate(time), value) << time;
  for (int i = 0; i <= static_cast<int>(Ease::InOutBounce); ++i) {
    const auto ease = static_cast<Ease>(i);
    EXPECT_NEAR(Evaluate(ease, 0), 0, 0.001f) << ToString(ease);
    EXPECT_NEAR(Evaluate(ease, 1), 1, 0.001f) << ToString(ease);
    if (ToString(ease).starts_with("InOut")) EXPECT_NEAR(Evaluate(ease, 0.5f), 0.5f, 0.001f) << ToString(ease);
  }
  // OutBack overshoots its target before settling, so values above 1 must not be cut off.
  EXPECT_GT(Evaluate(*ParseEnum<Ease>("OutBack"), 0.8f), 1);
}

class Popup final : public Component, public Implements<IAnimationListener> {
 public:
  // Pairs the name of each event with what it calls and the parameter change that sets it off;
  // Finish belongs to the trigger Out.
  void VisitAnimation(AnimationEvents& events) override {
    events("Shown", [] { s_log.emplace_back("shown"); }, {"isShowing", true});
    events("Hidden", [] { s_log.emplace_back("hidden"); }, {"isShowing", false});
    events("Finish", [] { s_log.emplace_back("finished"); }, {"Out"});
  }
};

class ShortState final : public AnimatorBehaviour {
 public:
  void OnStateEnter(Animator&) override { s_log.emplace_back("enter"); }
  // Leaves the state from within its own update. Playing Out also meets the condition of Finish,
  // so the test expects exit and then finished.
  void OnStateUpdate(Animator& animator) override { animator.Play("Out"); }
  void OnStateExit(Animator&) override { s_log.emplace_back("exit"); }
};

TEST_F(AnimationTest, AnimatorsCallWhatTheirClipsWould) {
  const auto object = GameObject::Create("popup");
  const auto animator = object->AddComponent<Animator>();
  object->AddComponent<Popup>();
  animator->AddBehaviour("Show", New<ShortState>());
  constexpr AnimationId kIsShowing("isShowing");
  // Nothing is called by act itself; the calls come with the frame after it. Setting isShowing to
  // the value it already has calls nothing.
  const struct {
    std::string what;
    std::function<void()> act;
    std::vector<std::string> expected;
  } steps[] = {
      {"shows", [&] { animator->SetBool(kIsShowing, true); }, {"shown"}},
      {"does already", [&] { animator->SetBool(kIsShowing, true); }, {}},
      {"in their order",
       [&] {
         animator->SetBool(kIsShowing, false);
         animator->SetTrigger("Out");
       },
       {"hidden", "finished"}},
      {"thought better of it",
       [&] {
         animator->SetTrigger("Out");
         // Both happen before a frame runs, so the trigger is gone before it can take effect.
         animator->ResetTrigger("Out");
       },
       {}},
      {"begins anew",
       [&] {
         animator->SetBool(kIsShowing, true);
         // Drops the change made just before, so shown isn't called.
         animator->Rebind();
       },
       {}},
      {"enters a state", [&] { animator->SetTrigger("Show"); }, {"enter"}},
      {"which ends by itself", [] {}, {"exit", "finished"}},
      {"waits while it is off",
       [&] {
         object->SetActive(false);
         // The change is kept while the object is off, and is acted on in the first frame after it
         // is on again.
         animator->SetBool(kIsShowing, true);
       },
       {}},
      {"and goes on", [&] { object->SetActive(true); }, {"shown"}},
  };
  for (const auto& step : steps) {
    step.act();
    Frames(1, 125ms);
    EXPECT_EQ(TakeCalls(), step.expected) << step.what;
  }
  // Calls the event by name at once, without its trigger and without a frame.
  animator->Call("Finish");
  EXPECT_THAT(TakeCalls(), ElementsAre("finished"));
}

TEST_F(AnimationTest, StatesTakeTheirTimeAndPoseObjects) {
  // The template names these classes, so they have to be registered before it is loaded.
  ComponentClasses::Register<Animator, Popup, RectTransform>();
  // Scales in the poses multiply the 2 that Panel has in the template: a quarter into In gives
  // 0.25 * 2 = 0.5. The layer Glow runs beside it: of the 0.5 seconds after its trigger Out takes
  // 0.25, so Rest needs 0.25 more to reach Finish at 0.5.
  const auto object = Instantiate(LoadTemplate("popup", R"({ "RectTransform": {}, "Popup": {},
    "Animator": { "skipsWhen": "immediately", "states": {
      "In": { "when": { "isShowing": true }, "length": 1, "events": { "Shown": 0.5 }, "poses": [
        { "target": "Panel", "active": true, "from": { "scale": 0 }, "scale": 1, "ease": "Linear" }] },
      "Away": { "when": { "isShowing": false }, "poses": [
        { "target": "Panel", "active": false, "scale": 0, "time": 0.5, "ease": "Linear" }] },
      "Out": { "layer": "Glow", "length": 0.25, "next": "Rest" },
      "Rest": { "layer": "Glow", "events": { "Finish": 0.5 } } } },
    "children": { "Frame": { "children": { "Panel": { "scale": [2, 2, 2] } } } } })"));
  const auto animator = object->GetComponent<Animator>();
  const auto panel = object->GetTransform()->Find("Frame/Panel");
  // No step expects a negative scale, so one number can tell both the scale and that the panel is
  // off.
  constexpr float kInactive = -1;
  const struct {
    std::string what;
    std::function<void()> act;
    float seconds;
    float scale;
    std::vector<std::string> calls;
  } steps[] = {
      {"rests in the state of its first values", [] {}, 0, kInactive, {}},
      {"begins", [&] { animator->SetBool("isShowing", true); }, 0.25f, 0.5f, {}},
      {"calls at the event's time", [] {}, 0.25f, 1, {"shown"}},
      {"goes on beside another layer and an unknown trigger",
       [&] { animator->SetTrigger("Out"), animator->SetTrigger("Wave"); },
       0.5f,
       2,
       {}},
      {"calls once, in the state that follows", [] {}, 0.25f, 2, {"finished"}},
      {"glides from where it is", [&] { animator->SetBool("isShowing", false); }, 0.25f, 1, {}},
      {"calls at the end what has no time", [] {}, 0.25f, kInactive, {"hidden"}},
      {"skips", [&] { animator->SetBool("immediately", true), animator->SetBool("isShowing", true); }, 0, 2, {"shown"}},
      {"forgets when it is deactivated", [&] { object->SetActive(false), object->SetActive(true); }, 0, kInactive, {}},
      {"plays from the middle", [&] { animator->Play("In", 0.75f); }, 0, 1.5f, {}},
  };
  for (const auto& step : steps) {
    step.act();
    // The update without time enters the state that act asked for, so the next one spends all its
    // seconds inside it. With Play from 0.75 the pose is 0.75 * 2 = 1.5, and Shown at 0.5 isn't
    // made up for.
    animator->Update(0);
    animator->Update(step.seconds);
    EXPECT_FLOAT_EQ(panel->GetGameObject()->IsActive() ? panel->LocalScale().x : kInactive, step.scale) << step.what;
    EXPECT_EQ(TakeCalls(), step.calls) << step.what;
  }
}

}  // namespace
}  // namespace game
