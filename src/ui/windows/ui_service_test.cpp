/*
 * Drives a real UIService through simulated frames, with windows made from small JSON templates in
 * a temporary folder. The probe windows write their hook calls to s_calls and carry out what
 * s_plan holds, so that a test can make a hook fail, wait or ask for another operation. Two long
 * random tests repeat their requests on the Model and compare the service with it in ExpectAsIn;
 * the others look at single situations. s_calls and s_plan are shared by all windows and outlive a
 * test, so the fixture empties them when it goes.
 */
#include "ui/windows/ui_service.h"

#include <gmock/gmock.h>

#include <deque>
#include <random>

#include "framework/logging/log_manager.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/ui_classes.h"
#include "ui/input/input_actions.h"
#include "ui/tooltips/tooltips.h"
#include "ui/widgets/widget_classes.h"
#include "ui/windows/critical_service.h"
#include "ui/windows/fade_screen.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"
#include "ui/windows/ui_object.h"
#include "ui/windows/ui_service_starter.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::HasSubstr;
using ::testing::ThrowsMessage;

// Runs frames until the task ends and returns its result, or throws its error. The first 100
// frames last 20 ms each, two seconds in all; later ones last a second, so that a hook that never
// ends is given up after few frames. A task still open after 1001 frames is a TimeoutException;
// one that is done already costs no frame.
template <class T>
auto FinishSoon(const Task<T>& task) {
  for (int frame = 0; !task.IsDone(); ++frame) {
    if (frame > 1000) throw TimeoutException("The task doesn't end.");
    FrameLoop::RunFrame(frame < 100 ? 20ms : 1000ms);
  }
  return task.Result();
}

std::vector<std::string> s_calls;

// What the next call of a hook of that name does.
struct {
  // Empty while nothing is planned. Run empties it when it takes the plan, which is how a test
  // learns that the hook was reached.
  std::string name;
  std::function<Task<>()> act;
} s_plan;

// Not a coroutine: it throws while the hook is being called, before there is a task that could
// carry the error.
Task<> Fail() { throw InvalidOperationException("The hook failed."); }

// The random tests pick by position, so the order matters: only 0, 1, 4 and 5 return tasks and can
// wait, while 2, 3 and 6 must be done at once.
constexpr const char* kHooks[] = {"before show", "show", "before hide", "hide", "before close", "focus", "close"};

class ProbeWindow : public UIWindow {
 public:
  bool OpenPreviousWindow() const override { return opensPrevious; }
  bool opensPrevious = true;
  // Above 0, the window picks this order itself before it is shown; 0 leaves the numbering to the
  // service.
  int ownOrder = 0;

 protected:
  void OnAwake() override {
    // Logged only when planned, so the call lists that tests expect needn't tell whether a window
    // was made anew.
    if (s_plan.name == "awake") RunNow("awake");
  }
  Task<> OnBeforeShow() override {
    if (ownOrder > 0) SetSortingOrder(ownOrder);
    return Run("before show");
  }
  Task<> OnShow() override { return Run("show"); }
  void OnBeforeHide() override { RunNow("before hide"); }
  void OnHide() override { RunNow("hide"); }
  Task<> OnBeforeCloseAsync() override { return Run("before close"); }
  Task<> OnFocusReturnAsync() override { return Run("focus"); }
  void OnClose() override { RunNow("close"); }

 private:
  Task<> Run(const std::string& name) {
    s_calls.push_back(Name() + " " + name);
    // The plan is taken out before it runs. If it opens another window from "show", that window's
    // own show finds no plan and the chain ends after one link.
    return s_plan.name == name ? std::exchange(s_plan, {}).act() : CompletedTask();
  }
  // For hooks that return nothing. The result is read at once, so a failing plan throws here, and
  // one that waits has no place in them.
  void RunNow(const std::string& name) { Run(name).Result(); }
};

struct Home final : ProbeWindow {};
struct Shop final : ProbeWindow {};
struct Troops final : ProbeWindow, Implements<IUIWindowInputSwitchTab> {
  void SwitchTab() override { s_calls.push_back("tab"); }
};
struct Offer final : ProbeWindow {};  // the last three are popups
struct Reward final : ProbeWindow {};
struct Question final : ProbeWindow {};
// Four windows that can't be made: the template is cut short, holds no window, lies at an address
// without a file, or is in no catalogue.
struct Damaged final : UIWindow {};
struct Hollow final : UIWindow {};
struct Lost final : UIWindow {};
struct Unlisted final : UIWindow {};
struct Alarm final : UIWindowCritical {
  bool canClose = false;
  bool CanCloseByEsc() const override { return canClose; }
};
struct Notice final : RawLightUIWindow<Notice> {
  bool RunOutOfUiServiceHistory() const override { return isOutOfHistory; }
  bool isOutOfHistory = true;
};

// Ten thousand steps would say a lot. Loggers are made when they are first used, so this stands before all tests.
class QuietLogs final : public ::testing::Environment, public Implements<ILogManager, ILogger> {
 public:
  void SetUp() override { LogManager::SetImplementation(New<QuietLogs>()); }
  std::shared_ptr<ILogger> GetLogger(const std::string& category) override {
    const bool isQuiet = category == "UIService" || category == "UIWindow";
    return isQuiet ? SharedOf<ILogger>(this) : DefaultEngineLogManager().GetLogger(category);
  }
  std::string GetLogs(std::int64_t) override { return {}; }
  std::string GetBackupLogs(std::int64_t) override { return {}; }
  bool IsEnabled(LogLevel) const override { return false; }
  void Log(LogLevel, const std::string&, const std::exception_ptr&) override {}
};
// GoogleTest deletes the environments it is given, so the log manager gets a second object, made
// in SetUp.
const auto* const s_quietLogs = ::testing::AddGlobalTestEnvironment(new QuietLogs);

// What the service should come to, worked out in the plainest way.
struct Model {
  struct Place {
    // Set for a window on the stack and empty for one beside it, which has raw instead.
    Type type;
    Ref<Notice> raw;
  };
  std::vector<Place> all;  // the lowest first

  static bool IsPopup(Type type) {
    return type == Type::Of<Offer>() || type == Type::Of<Reward>() || type == Type::Of<Question>();
  }
  std::vector<Type> Stack() const {
    std::vector<Type> stack;
    for (const auto& one : all)
      if (one.type) stack.push_back(one.type);
    return stack;
  }
  // Asking for the current class again changes nothing, even with a notice above it. A class
  // further down gets a second place: Home, Shop and then Home make three entries.
  void Open(Type type) {
    if (Stack().empty() || Stack().back() != type) all.push_back({type, {}});
  }
  // Takes out the highest place of the class, then joins two equal neighbours that this brings
  // together. From Home, Shop, Home, closing Shop leaves Home twice in a row, and the lower one
  // goes.
  void Remove(Type type) {
    const auto found = std::ranges::find(all.rbegin(), all.rend(), type, &Place::type);
    if (found == all.rend()) return;
    all.erase(found.base() - 1);
    // below is the last stack entry passed, or the end while there is none. Notices in between are
    // skipped, so they don't keep equal classes apart.
    for (auto below = all.end(), one = all.begin(); one != all.end(); ++one) {
      if (!one->type) continue;
      if (below != all.end() && below->type == one->type) {
        // One removal brings at most one pair together, and the erase makes both iterators
        // invalid, so the search ends here.
        all.erase(below);
        return;
      }
      below = one;
    }
  }
  // From the top down to the first that isn't a popup, that one included, so the front is the
  // current window. Home, Shop, Offer, Reward give Reward, Offer, Shop.
  std::vector<Type> Seen() const {
    std::vector<Type> seen;
    const auto stack = Stack();
    for (auto one = stack.rbegin(); one != stack.rend(); ++one) {
      seen.push_back(*one);
      if (!IsPopup(*one)) break;
    }
    return seen;
  }
};

class UIServiceTest : public ::testing::Test {
 protected:
  UIServiceTest() {
    RegisterUIClasses();
    RegisterWidgetClasses();
    RegisterWindowClasses();
    SetPlainLooks();
    ComponentClasses::Register<Home, Shop, Troops, Offer, Reward, Question, Damaged, Hollow, Lost, Unlisted, Alarm,
                               Notice>();
    std::vector<UIWindows::WindowSettings> windows;
    // The second text is "popup" or further components for the template; the latter must begin
    // with a comma, as they follow the window's own entry in the JSON.
    for (const auto& [name, fields] : std::vector<std::pair<std::string, std::string>>{
             {"UIBlackBackground", ""},
             {"Home", ""},
             {"Shop", R"(, "OnShowFadeCallComponent": {}, "OnCloseFadeCallComponent": {})"},
             {"Troops", R"(, "UIWindowFade": {})"},
             {"Offer", "popup"},
             {"Reward", "popup"},
             {"Question", "popup"}}) {
      const bool isPopup = fields == "popup";
      ReplaceFile(_folder.Path() / (name + ".json"), "{\"" + name + R"(": {"_back": "Back", "_needBlackBackground": )" +
                                                         (isPopup ? "true}" : "false}") + (isPopup ? "" : fields) +
                                                         R"(, "children": {"Back": {"UIBackButton": {}}}})");
      if (name != "Home")  // It is found by its class's name.
        windows.push_back({ClassReference(name), AssetReferenceUIWindow(name), {}});
    }
    ReplaceFile(_folder.Path() / "Damaged.json", R"({"Damaged": )");
    ReplaceFile(_folder.Path() / "Hollow.json", "{}");
    for (const auto* const name : {"Damaged", "Hollow"})
      windows.push_back({ClassReference(name), AssetReferenceUIWindow(name), {}});
    windows.push_back({ClassReference("Lost"), AssetReferenceUIWindow("Nowhere"), {}});
    Assets::UseFolder(_folder.Path());

    const auto fade = GameObject::Create<RectTransform>("Fade")->AddComponent<UIFadeScreen>();
    _fade = fade->GetComponent<CanvasGroup>();
    FinishSoon(fade->Hide());
    _container = GameObject::Create("Windows")->GetTransform();
    _blocker = GameObject::Create<RectTransform>("Blocker")->AddComponent<Canvas>();
    std::vector<std::shared_ptr<IUIControllerEvent>> events{std::make_shared<OnWindowOpened>(),
                                                            std::make_shared<OnWindowClosed>(),
                                                            std::make_shared<UIElementAdded>(),
                                                            std::make_shared<UIElementActivityChanged>(),
                                                            std::make_shared<UIElementHiddenStateChanged>(),
                                                            std::make_shared<UIElementInteractiveStateChanged>()};
    _service = New<UIService>(_container, _blocker, New<Dispatcher<IUIControllerEvent>>(events),
                              [this] { return _generations; });
    FinishSoon(_service->InitWindows(windows));
  }
  ~UIServiceTest() override {
    s_calls.clear();
    // A leftover plan may refer to locals of the finished test and would outlive this fixture, so
    // it goes before the service does.
    s_plan = {};
    _service = nullptr;
    FrameLoop::Shutdown();  // hooks that never end
    Scenes::Clear();
  }

  // The names come in the order of kWindows, not of the stack, each with a space behind it: "Home
  // Offer ".
  static std::string Seen() {
    std::string seen;
    for (const auto type : kWindows)
      if (const auto window = UIService::TryGetLoadedWindow(type); window && window->Shown())
        seen += window->Name() + " ";
    return seen;
  }

  // Compares what can be seen from outside with the model, once the service is at rest. It also
  // empties s_calls, whose content is told only if a check fails.
  void ExpectAsIn(const Model& model) const {
    std::string stack;
    for (const auto& one : model.all) stack += (one.type ? one.type.Name() : "-") + " ";
    SCOPED_TRACE("should be " + stack);
    std::string calls;
    for (const auto& one : std::exchange(s_calls, {})) calls += one + ", ";
    SCOPED_TRACE(calls);
    const auto seen = model.Seen();
    for (const auto one : kWindows) {
      const auto window = UIService::TryGetLoadedWindow(one);
      const bool isSeen = window && window->Shown() && window->GetComponent<Canvas>()->IsActiveAndEnabled();
      ASSERT_EQ(isSeen, std::ranges::count(seen, one) > 0) << one.Name();
      const auto group = isSeen ? window->GetComponent<CanvasGroup>() : nullptr;
      ASSERT_TRUE(!group || (group->Alpha() == 1 && group->IsInteractable())) << one.Name();
    }
    ASSERT_EQ(UIService::GetCurrentWindowType(), seen.empty() ? Type() : seen.front());
    ASSERT_FALSE(_blocker->IsEnabled() || _fade->BlocksPointers());

    int order = 0;
    for (auto one = model.all.begin(); one != model.all.end(); ++one) {
      // A class has one window however often it stands there, and that window is numbered for its
      // highest place, so lower places are passed over.
      if (one->type &&
          std::any_of(one + 1, model.all.end(), [&](const auto& later) { return later.type == one->type; }))
        continue;
      const auto next = one->raw ? one->raw->SortingOrder() : UIService::TryGetLoadedWindow(one->type)->SortingOrder();
      ASSERT_GT(next, order);
      order = next;
    }
    // Orders must not creep up over thousands of steps. The limit is ten for each place plus 2000,
    // so five places may reach 2050.
    ASSERT_LE(order, 10 * static_cast<int>(model.all.size() + 200));

    // The dimming background is there only for a popup on top, inside that popup and as its first
    // child, so that it is drawn behind the content.
    const auto background = UIService::TryGetLoadedWindow<UIBlackBackground>();
    const bool isDimmed = !seen.empty() && Model::IsPopup(seen.front());
    ASSERT_EQ(background && background->Shown(), isDimmed);
    if (isDimmed) {
      ASSERT_EQ(background->GetTransform()->Parent(), UIService::TryGetCurrentWindow()->GetTransform());
      ASSERT_EQ(background->GetTransform()->SiblingIndex(), 0);
    }
  }

  static constexpr Type kWindows[] = {Type::Of<Home>(),  Type::Of<Shop>(),   Type::Of<Troops>(),
                                      Type::Of<Offer>(), Type::Of<Reward>(), Type::Of<Question>()};

  TemporaryFolder _folder;
  Ref<CanvasGroup> _fade;
  Ref<Transform> _container;
  Ref<Canvas> _blocker;
  std::shared_ptr<UIService> _service;
  // Asked for at each call through the service's function, so a test may change it after the
  // service is made.
  int _generations = 5;
};

TEST_F(UIServiceTest, StaysRightWhateverHappens) {
  std::mt19937 random(7);
  const auto below = [&](int end) { return std::uniform_int_distribution(0, end - 1)(random); };
  Model model;
  for (int step = 0; step < 10'000; ++step) {
    const auto type = kWindows[below(6)];
    const auto other = kWindows[below(6)];
    std::string what;
    s_plan = {};
    std::function<void()> then = [] {};
    switch (below(20)) {
      case 0:
      case 1:
      case 2:
        s_plan = {kHooks[below(7)], &Fail};
        what = "failing " + s_plan.name + ", ";
        break;
      case 3: s_plan = {kHooks[below(2) ? 0 : 4], []() -> Task<> { co_await DelayFrames(3); }}; break;
      case 4:
        // Such a hook costs many frames until it is given up, so it is planned in one of 400
        // steps, about 25 times in all.
        if (below(20) > 0) break;
        s_plan = {kHooks[below(2) ? 1 : 4], []() -> Task<> { co_await WaitUntil([] { return false; }); }};
        what = "endless " + s_plan.name + ", ";
        break;
      case 5:
        s_plan = {"before close", [other]() -> Task<> { co_await UIService::CloseWindow(other, false); }};
        what = "closing " + other.Name() + " in a hook, ";
        // Kept for later: the request made in the hook is served after the one that is running, so
        // the model must follow in that order, and only if the hook was reached.
        then = [&model, other] { model.Remove(other); };
        break;
      case 6:
        s_plan = {"show", [other]() -> Task<> { co_await UIService::OpenWindow(other, false); }};
        what = "opening " + other.Name() + " in a hook, ";
        then = [&model, other] { model.Open(other); };
        break;
      default: break;
    }
    const auto finishPlan = [&] {
      // An untouched plan keeps its name; then the nested request was not made and must not reach
      // the model.
      if (s_plan.name.empty()) then();  // the hook has run
    };

    const auto choice = below(20);
    if (choice < 9) {
      what += "open " + type.Name();
      const auto opening = UIService::OpenWindow(type, below(2) == 0);
      if (below(4) == 0 && UIService::IsBusy())
        UIService::CloseCurrentWindow(true).Forget();  // too early: nothing happens
      // A failing hook may or may not spoil the opening; the model follows the outcome, and a
      // failed opening must leave the stack as it was.
      try {
        FinishSoon(opening);
        model.Open(type);
      } catch (const InvalidOperationException&) {
      }
    } else if (choice < 14) {
      what += "close the current one";
      if (!model.Stack().empty()) {
        // Nothing is caught here: a close has to succeed even when one of the hooks fails.
        FinishSoon(UIService::CloseCurrentWindow(below(2) == 0));
        model.Remove(model.Stack().back());
      }
    } else if (choice < 17) {
      what += "close " + type.Name();
      FinishSoon(UIService::CloseWindow(type, below(2) == 0));
      model.Remove(type);
    } else if (choice < 18) {
      what += "open beside";
      const auto notice = GameObject::Create<RectTransform>("Notice", _container)->AddComponent<Notice>();
      FinishSoon(notice->ShowView({}, true));
      model.all.push_back({{}, notice});
    } else if (const auto raw = std::ranges::find_if(model.all, [](const auto& one) { return !one.type; });
               raw != model.all.end()) {
      what += "close beside";
      const auto notice = raw->raw;
      FinishSoon(notice->HideView({}, true));
      Destroy(notice->GetGameObject());
      model.all.erase(raw);
    } else if (below(10) == 0) {
      what += "unload all";
      FinishSoon(UIService::UnloadAllWindows());
      // Notices beside the stack outlive this and keep their places.
      std::erase_if(model.all, [](const auto& one) { return static_cast<bool>(one.type); });
    }
    finishPlan();
    FrameLoop::RunFrame(20ms);  // what waited begins
    while (UIService::IsBusy() || _fade->Alpha() > 0) FrameLoop::RunFrame(20ms);

    SCOPED_TRACE(Format("step {0}: {1}", step, what));
    ASSERT_NO_FATAL_FAILURE(ExpectAsIn(model));
  }
}

// Requests don't wait for one another here: those of a burst come a frame or two apart, or in the same one.
TEST_F(UIServiceTest, RequestsThatOverlapAreServedInTheirOrder) {
  std::mt19937 random(11);
  const auto below = [&](int end) { return std::uniform_int_distribution(0, end - 1)(random); };
  Model model;
  std::string asked;
  struct Request {
    std::function<void()> effect;  // on the model, unless it fails
    Task<> task;
  };
  // A hook may ask for something while ask still holds its reference, and a deque keeps references
  // valid when it grows at the end.
  std::deque<Request> requests;
  std::deque<Ref<Notice>> notices;
  const auto ask = [&](const std::string& what, std::function<void()> effect, std::function<Task<>()> begin) {
    asked += what + ", ";
    auto& request = requests.emplace_back(Request{std::move(effect)});  // before what its hooks ask for
    return request.task = Start(std::move(begin));
  };
  const auto open = [&](Type type) {
    return ask(
        "open " + type.Name(), [&, type] { model.Open(type); },
        [&, type]() -> Task<> { co_await UIService::OpenWindow(type, below(2) == 0); });
  };
  const auto close = [&](Type type) {
    return ask(
        "close " + type.Name(), [&, type] { model.Remove(type); },
        [&, type] { return UIService::CloseWindow(type, below(2) == 0); });
  };
  // Uses the fade screen at the same time as the service, without waiting in its line; in the end
  // the screen must be clear again.
  const auto fade = []() -> Task<> {
    co_await UIFadeScreen::Instance()->Show().Ended();
    co_await UIFadeScreen::Instance()->Hide().Ended();
  };
  // These notices hide nothing and aren't in the model, so their requests have no effect to apply.
  const auto showNotice = [&] {
    notices.push_back(GameObject::Create<RectTransform>("Notice", _container)->AddComponent<Notice>());
    return notices.back()->ShowView({}, true);
  };
  const auto hideNotice = [&]() -> Task<> {
    if (notices.empty()) co_return;
    const auto notice = notices.front();
    // Taken out before the wait, so that another hide that overlaps with this one gets the next
    // notice.
    notices.pop_front();
    co_await notice->HideView({}, true);
    Destroy(notice->GetGameObject());
  };

  // Counts requests, not rounds: each round asks for one to five, and hooks may add to them
  // uncounted. The last round may go slightly past the limit, from 9999 to 10,004 at most.
  for (int count = 0; count < 10'000;) {
    const auto other = kWindows[below(6)];
    // One plan for a whole burst, taken by the first hook of that name. The last three wait for a
    // further request inside the hook, which would never end if that request waited for the hook's
    // own operation.
    const decltype(s_plan) plans[] = {
        {},
        {kHooks[below(7)], &Fail},
        {kHooks[below(2) ? 0 : 4], []() -> Task<> { co_await DelayFrames(3); }},
        {"show", [&] { return open(other); }},
        {"before close", [&] { return open(other); }},
        {"focus", [&] { return close(other); }},
    };
    s_plan = plans[below(6)];
    asked = s_plan.name + ": ";
    for (int left = 1 + below(5); left > 0; --left, ++count) {
      // Out of 40: 16 openings, 15 closings, 2 fades, 2 notices shown and 4 hidden, 1 unloading.
      // Hiding is likelier than showing, so few notices pile up.
      const auto choice = below(40);
      if (choice < 16)
        open(kWindows[below(6)]).Forget();
      else if (choice < 31)
        close(kWindows[below(6)]).Forget();
      else if (choice < 33)
        ask("fade", nullptr, fade).Forget();
      else if (choice < 35)
        ask("open beside", nullptr, showNotice).Forget();
      else if (choice < 39)
        ask("close beside", nullptr, hideNotice).Forget();
      else
        ask("unload all", [&] { model.all.clear(); }, &UIService::UnloadAllWindows).Forget();
      Frames(below(3), 100ms);
    }
    // All must stay at rest for five frames on end, as a request that waited may begin a frame
    // after the last one ended. 90 frames of 100 ms are nine seconds.
    for (int quiet = 0, frames = 0; quiet < 5; ++frames) {
      ASSERT_LT(frames, 90) << asked;  // sooner than a hook is given up
      FrameLoop::RunFrame(100ms);
      const bool isDone = std::ranges::all_of(requests, [](const auto& one) { return one.task.IsDone(); });
      quiet = isDone && !UIService::IsBusy() && _fade->Alpha() == 0 ? quiet + 1 : 0;
    }
    // The model hears of the requests only now, in the order they were made, nested ones included.
    // One that failed has no effect, and the planned failure is the only error allowed.
    for (const auto& [effect, task] : std::exchange(requests, {})) {
      if (const auto error = task.Error())
        ASSERT_EQ(MessageOf(error), "The hook failed.") << asked;
      else if (effect)
        effect();
    }
    SCOPED_TRACE(Format("request {0}: {1}", count, asked));
    ASSERT_NO_FATAL_FAILURE(ExpectAsIn(model));
  }
}

TEST_F(UIServiceTest, WindowsThatCannotBeMadeSayWhyAndLeaveNothing) {
  FinishSoon(UIService::OpenWindow<Home>(false));
  const auto windows = _container->ChildCount();
  // Only the last case reaches this plan: the four before it fail earlier and aren't probe
  // windows. Home is open already.
  s_plan = {"awake", &Fail};
  const std::pair<Type, std::string> cases[] = {
      {Type::Of<Unlisted>(), "There is no template for the window Unlisted."},
      {Type::Of<Lost>(), "\"Nowhere\": There is nothing at this address."},
      {Type::Of<Damaged>(), "Can't load the GameObject \"Damaged\""},
      {Type::Of<Hollow>(), "The template \"Hollow\" holds no UIWindow."},
      {Type::Of<Offer>(), "The hook failed."},
  };
  for (const auto& [type, message] : cases) {
    EXPECT_THAT([type] { FinishSoon(UIService::OpenWindow(type, true)); },
                ThrowsMessage<Exception>(HasSubstr(message)));
    FrameLoop::RunFrame(20ms);
    EXPECT_EQ(_container->ChildCount(), windows) << message;
    ExpectAsIn({{{Type::Of<Home>(), {}}}});
  }
}

TEST_F(UIServiceTest, AWindowThatFailsToOpenGivesBackWhatItHasTaken) {
  s_plan = {"show", &Fail};
  EXPECT_THROW(FinishSoon(UIService::OpenWindow<Offer>(true)), InvalidOperationException);
  // A failed show is undone by hiding alone, without "before close" and "close".
  EXPECT_THAT(s_calls, ElementsAre("Offer before show", "Offer show", "Offer before hide", "Offer hide"));
}

TEST_F(UIServiceTest, AWindowMayLeaveThoseBelowItHidden) {
  const std::pair<Task<> (*)(), std::string> cases[] = {
      {[] { return UIService::CloseCurrentWindow(true); }, ""},
      {[] { return UIService::CloseWindow<Shop>(true); }, ""},
      {[] { return UIService::CloseLightWindow(Type::Of<Shop>(), true); }, "Home "},
      {[] { return UIService::Switch<Troops>(true); }, "Troops "},
  };
  for (const auto& [close, seen] : cases) {
    FinishSoon(UIService::OpenWindow<Home>(false));
    // Home lies below, hidden by Shop. A plain close leaves it so; a light close brings it back in
    // spite of the flag, and a switch shows just the new window.
    FinishSoon(UIService::OpenWindow<Shop>(false))->opensPrevious = false;
    FinishSoon(close());
    EXPECT_EQ(Seen(), seen);
  }
}

TEST_F(UIServiceTest, WindowsBesideTheStackCoverTheCurrentOneForAWhile) {
  const struct {
    bool isOverPopup, isPopup, isOutOfHistory;
    std::string failing, seen;
  } cases[] = {
      {false, false, false, "", ""},
      {false, true, false, "", "Home "},
      {true, true, false, "", "Home "},
      {true, false, true, "", "Home Offer "},
      {false, false, false, "before hide", ""},
      {false, false, false, "before show", ""},
  };
  for (const auto& [isOverPopup, isPopup, isOutOfHistory, failing, seen] : cases) {
    FinishSoon(UIService::UnloadAllWindows());
    FinishSoon(UIService::OpenWindow<Home>(false));
    if (isOverPopup) FinishSoon(UIService::OpenWindow<Offer>(false));
    const auto before = Seen();
    const auto notice = Instantiate(LoadTemplate("Notice", Format(R"({{"Notice": {{"_needBlackBackground": {0}}}}})",
                                                                  isPopup ? "true" : "false")),
                                    _container)
                            ->GetComponent<Notice>();
    notice->isOutOfHistory = isOutOfHistory;
    // Notice isn't a probe window, so the failing hook is one of Home's: "before hide" when it is
    // covered, "before show" when it comes back. Neither may change what is seen. An empty name
    // matches no hook.
    s_plan = {failing, &Fail};
    FinishSoon(notice->ShowView({}, true));
    EXPECT_EQ(Seen(), seen);
    // Ten for each window: the notice gets 20 over Home alone and 30 over Home and Offer.
    EXPECT_EQ(notice->SortingOrder(), isOverPopup ? 30 : 20);
    FinishSoon(notice->HideView({}, true));
    EXPECT_EQ(Seen(), before);
    EXPECT_FALSE(notice->Shown());
  }
}

TEST_F(UIServiceTest, WhatLiesBelowAWindowBesideTheStackComesBackWithIt) {
  for (const bool isPopup : {false, true}) {
    FinishSoon(UIService::UnloadAllWindows());
    FinishSoon(UIService::OpenWindow<Home>(false));
    FinishSoon(UIService::OpenWindow<Offer>(false));
    FinishSoon(UIService::OpenWindow<Shop>(false));
    const auto notice = Instantiate(LoadTemplate("Notice", Format(R"({{"Notice": {{"_needBlackBackground": {0}}}}})",
                                                                  isPopup ? "true" : "false")),
                                    _container)
                            ->GetComponent<Notice>();
    notice->isOutOfHistory = false;
    FinishSoon(notice->ShowView({}, true));
    // Offer becomes the current window and is covered in its turn, while Home below it can be
    // seen. Both kinds of notice do this.
    FinishSoon(UIService::CloseWindow<Shop>(true));
    EXPECT_EQ(Seen(), "Home ") << isPopup;
    FinishSoon(notice->HideView({}, true));
    EXPECT_EQ(Seen(), "Home Offer ") << isPopup;
  }
}

// The uppermost is a message that hides nothing.
TEST_F(UIServiceTest, OfTwoWindowsBesideTheStackOneIsEnoughToCoverTheCurrentOne) {
  FinishSoon(UIService::OpenWindow<Home>(false));
  const auto original = LoadTemplate("Notice", R"({"Notice": {}})");
  std::vector<Ref<Notice>> notices;
  for (const bool isOutOfHistory : {false, false, true}) {
    notices.push_back(Instantiate(original, _container)->GetComponent<Notice>());
    notices.back()->isOutOfHistory = isOutOfHistory;
    FinishSoon(notices.back()->ShowView({}, false));
  }
  // The first notice still covers Home. Once it is gone too, the third can't keep Home hidden,
  // though it is the uppermost.
  FinishSoon(notices[1]->HideView({}, false));
  EXPECT_EQ(Seen(), "");
  FinishSoon(notices[0]->HideView({}, false));
  EXPECT_EQ(Seen(), "Home ");
}

TEST_F(UIServiceTest, AWindowBesideTheStackCanBeClosedAtAnyMomentOfItsShow) {
  FinishSoon(UIService::OpenWindow(Type::Of<Troops>(), false));
  const auto troops = UIService::TryGetCurrentWindow();
  // From a close before the first frame up to one after 39 frames, 780 ms, in steps of a frame, so
  // that the close meets the fades at different points.
  for (int framesUntilClose = 0; framesUntilClose < 40; ++framesUntilClose) {
    SCOPED_TRACE(framesUntilClose);
    const auto notice = Instantiate(LoadTemplate("Notice", R"({"Notice": {}, "UIWindowFade": {}})"), _container)
                            ->GetComponent<Notice>();
    notice->isOutOfHistory = false;
    const auto showing = notice->ShowView({}, true);
    Frames(framesUntilClose, 20ms);
    FinishSoon(notice->HideView({}, true));
    // The show that was cut short must end as well, or whoever awaits it would hang.
    FinishSoon(showing);
    EXPECT_TRUE(troops->Shown() && troops->GetComponent<Canvas>()->IsActiveAndEnabled());
    EXPECT_EQ(troops->GetComponent<CanvasGroup>()->Alpha(), 1);
    EXPECT_FALSE(notice->Shown());
    Destroy(notice->GetGameObject());
  }
}

// A state may give way to one with the same window before it has closed it.
TEST_F(UIServiceTest, AWindowBesideTheStackCanBeShownAgainAtAnyMomentOfItsEnd) {
  FinishSoon(UIService::OpenWindow(Type::Of<Troops>(), false));
  const auto troops = UIService::TryGetCurrentWindow();
  const auto notice =
      Instantiate(LoadTemplate("Notice", R"({"Notice": {}, "UIWindowFade": {}})"), _container)->GetComponent<Notice>();
  notice->isOutOfHistory = false;
  for (int framesUntilShow = 0; framesUntilShow < 40; ++framesUntilShow) {
    SCOPED_TRACE(framesUntilShow);
    FinishSoon(notice->ShowView({}, true));
    const auto hiding = notice->HideView({}, true);
    Frames(framesUntilShow, 20ms);
    FinishSoon(notice->ShowView({}, true));
    FinishSoon(hiding);
    EXPECT_TRUE(notice->Shown() && notice->GetComponent<Canvas>()->IsActiveAndEnabled());
    EXPECT_EQ(notice->GetComponent<CanvasGroup>()->Alpha(), 1);
    EXPECT_FALSE(troops->Shown());
    // Its place must still count as taken; the older hide, ending late, may not free it.
    EXPECT_EQ(UIService::CurrentSortingOrder(), notice->SortingOrder());
    FinishSoon(notice->HideView({}, true));
    EXPECT_FALSE(notice->Shown());
    EXPECT_TRUE(troops->Shown() && troops->GetComponent<Canvas>()->IsActiveAndEnabled());
    EXPECT_EQ(troops->GetComponent<CanvasGroup>()->Alpha(), 1);
  }
}

TEST_F(UIServiceTest, AWindowThatHasChosenItsPlaceKeepsIt) {
  FinishSoon(UIService::OpenWindow<Home>(false));
  FinishSoon(UIService::PreloadWindow<Offer>())->ownOrder = 9801;
  const auto offer = FinishSoon(UIService::OpenWindow<Offer>(false));
  const auto question = FinishSoon(UIService::OpenWindow<Question>(false));
  EXPECT_GT(question->SortingOrder(), 9801);
  FinishSoon(UIService::CloseCurrentWindow(false));
  EXPECT_EQ(offer->SortingOrder(), 9801);
}

TEST_F(UIServiceTest, WindowsHearInTurn) {
  FinishSoon(UIService::OpenWindow<Home>(true));
  s_calls.clear();
  const auto offer = FinishSoon(UIService::OpenWindow<Offer>(true, "MainMenu"));
  EXPECT_EQ(offer->Source(), "MainMenu");
  EXPECT_THAT(std::exchange(s_calls, {}), ElementsAre("Offer before show", "Offer show"));
  FinishSoon(UIService::CloseCurrentWindow(true));
  // Home is back before Offer hides, so there is no moment with neither of them. Opening Troops
  // below works the same way round, the new window first.
  EXPECT_THAT(std::exchange(s_calls, {}), ElementsAre("Offer before close", "Home focus", "Home before show",
                                                      "Home show", "Offer before hide", "Offer hide", "Offer close"));
  FinishSoon(UIService::OpenWindow<Troops>(true));
  EXPECT_THAT(std::exchange(s_calls, {}),
              ElementsAre("Troops before show", "Troops show", "Home before hide", "Home hide"));
}

TEST_F(UIServiceTest, OldWindowsAreUnloaded) {
  _generations = 1;
  // Shop sees three others opened after it and Troops two, both more than one. Troops stays
  // because a state uses it, and Home because it is open.
  for (const auto type : {Type::Of<Shop>(), Type::Of<Troops>(), Type::Of<Home>(), Type::Of<Offer>()}) {
    FinishSoon(UIService::OpenWindow(type, false));
    if (type != Type::Of<Home>()) FinishSoon(UIService::CloseCurrentWindow(false));
    if (type == Type::Of<Troops>()) UIService::TryGetLoadedWindow(type)->SetUsedInState(true);
  }
  EXPECT_FALSE(UIService::TryGetLoadedWindow<Shop>());
  EXPECT_TRUE(UIService::TryGetLoadedWindow<Troops>());
  // Without its state Troops is too old, but it goes only with the next opening or closing.
  UIService::TryGetLoadedWindow<Troops>()->SetUsedInState(false);
  UIService::UnloadWindow(Type::Of<Home>());   // it is open
  UIService::UnloadWindow(Type::Of<Offer>());  // and this one is wanted again before it goes
  const auto offer = FinishSoon(UIService::OpenWindow<Offer>(false));
  FrameLoop::RunFrame(20ms);
  EXPECT_TRUE(offer && UIService::TryGetLoadedWindow<Home>());
  EXPECT_FALSE(UIService::TryGetLoadedWindow<Troops>());
}

// It may be fetched in time, and shown only after others have come and gone.
TEST_F(UIServiceTest, AFetchedWindowStaysUntilItIsShown) {
  // With 0, one other opening is enough to unload a window that is neither open nor fetched.
  _generations = 0;
  FinishSoon(UIService::OpenWindow<Home>(false));
  // The second visit shows that fetching keeps a window anew after it was shown and closed.
  for (int visits = 0; visits < 2; ++visits) {
    const auto shop = FinishSoon(UIService::PreloadWindow<Shop>());
    for (int others = 0; others < 2; ++others) {
      FinishSoon(UIService::OpenWindow<Troops>(false));
      FinishSoon(UIService::CloseCurrentWindow(false));
    }
    ASSERT_TRUE(shop);
    FinishSoon(UIService::OpenWindow<Shop>(false));
    FinishSoon(UIService::CloseCurrentWindow(false));
  }
  FinishSoon(UIService::OpenWindow<Troops>(false));
  EXPECT_FALSE(UIService::TryGetLoadedWindow<Shop>());
}

// Only its own state would close such a window. It may also be asked for just when that state is being left.
TEST_F(UIServiceTest, AWindowClosesWithTheStateThatItWasOpenedIn) {
  const auto use = [](Type type) {
    FinishSoon(UIService::OpenWindow(type, false));
    return UIService::TryGetLoadedWindow(type);
  };
  for (const bool isAskedForTooLate : {false, true}) {
    SCOPED_TRACE(isAskedForTooLate);
    FinishSoon(UIService::UnloadAllWindows());
    const auto home = use(Type::Of<Home>());
    home->SetUsedInState(true);
    // The visit is over before the windows below are asked for. They still belong to it and must
    // close as those of a state that is left.
    if (isAskedForTooLate) home->SetUsedInState(false);
    const auto question = GameObject::Create<RectTransform>("Notice", _container)->AddComponent<Notice>();
    FinishSoon(question->ShowView({}, true));
    // The notice on top is used by no state, so Offer belongs to Home's.
    FinishSoon(UIService::OpenWindow<Offer>(false));
    FinishSoon(question->HideView({}, true));
    FinishSoon(UIService::OpenWindow<Question>(false));
    if (!isAskedForTooLate) {
      FinishSoon(UIService::PreloadWindow<Reward>())->SetUsedInState(true);  // a state on top of the other one
      FinishSoon(UIService::OpenWindow<Reward>(false))->SetUsedInState(false);
      FinishSoon(UIService::CloseWindow<Reward>(false));
      EXPECT_EQ(Seen(), "Home Offer Question ");
      home->SetUsedInState(false);
    }
    // The next state takes over. The frames give the service time to close Offer and Question
    // below Troops, which can be seen only when Troops has gone.
    FinishSoon(UIService::PreloadWindow<Troops>())->SetUsedInState(true);
    FinishSoon(UIService::OpenWindow<Troops>(false));
    Frames(20, 20ms);
    FinishSoon(UIService::CloseWindow<Troops>(false));
    EXPECT_EQ(Seen(), "Home ");
  }

  const auto beside = GameObject::Create<RectTransform>("Notice", _container)->AddComponent<Notice>();
  beside->SetUsedInState(true);
  FinishSoon(beside->ShowView({}, true));
  // The notice has the keys now, so the token follows its state and not Home's; opening Offer
  // above it must not cancel the token.
  const auto untilLeft = UIService::UntilLeft();
  FinishSoon(UIService::OpenWindow<Offer>(false));
  EXPECT_FALSE(untilLeft.IsCancelled());
  beside->SetUsedInState(false);
  FinishSoon(beside->HideView({}, true));
  Frames(20, 20ms);
  EXPECT_TRUE(untilLeft.IsCancelled());
  EXPECT_EQ(Seen(), "Home ");
}

TEST_F(UIServiceTest, ElementsFollowTheirId) {
  constexpr auto kShop = UIElementId::MainMenu_ShopBtn;
  const auto button = GameObject::Create<RectTransform>("Shop")->AddComponent<UIButton>();
  const auto element = button->GetGameObject()->AddComponent<UIObject>();
  element->UpdateId(kShop);
  EXPECT_EQ(UIService::TryGetUIObject(kShop), element);
  UIService::HideUIElement(kShop);
  // Hiding isn't counted: one ShowUIElement undoes both.
  UIService::HideUIElement(kShop);
  EXPECT_FALSE(element->GetGameObject()->IsActive());
  const auto later = GameObject::Create<RectTransform>("Later")->AddComponent<UIObject>();
  // The id is still hidden, so an element that takes it later vanishes at once.
  later->UpdateId(kShop);
  EXPECT_FALSE(later->GetGameObject()->IsActive());
  UIService::ShowUIElement(kShop);
  EXPECT_TRUE(element->GetGameObject()->IsActive() && later->GetGameObject()->IsActive());

  const auto locked = std::array{kShop};
  UIService::SetInteractUIElements(locked, false);
  // A lock outlasts code that enables the button: a frame later it is off again.
  button->SetInteractable(true);
  FrameLoop::RunFrame(20ms);
  EXPECT_FALSE(button->Interactable());
  UIService::SetInteractUIElements(locked, true);
  Destroy(element->GetGameObject());
  FrameLoop::RunFrame(20ms);
  EXPECT_EQ(UIService::TryGetUIObject(kShop), later);
  EXPECT_EQ(ToString(UIElementId::BootCamp_Reward1), "BootCamp_Reward1");
}

TEST_F(UIServiceTest, KeysAreForTheWindowOnTop) {
  const auto critical = Instantiate(LoadTemplate("Critical", R"({
    "UIServiceCritical": { "_prewarmedWindows": [{ "TypeReference": "Alarm", "Instance": "Alarm" }] },
    "children": { "Alarm": { "Alarm": {} } } })"));
  critical->GetComponent<UIServiceCritical>()->Initialize(UIWindowsContainerType::Standalone);
  const auto alarm = critical->GetComponentInChildren<Alarm>();
  alarm->SetSortingOrder(10'000);
  const auto keys = New<UIInputActions>(New<InputActions>());
  const auto controller = New<UIInputController>(keys, New<TooltipSystemWrapper>());
  FinishSoon(controller->OnStart({}, {}, {}, {}));
  const auto press = [](Key key) {
    Keyboard::Press(key);
    Keyboard::Release(key);
    Frames(20, 20ms);
    return UIService::GetCurrentWindowType().Name();
  };
  int closings = 0;
  for (const auto type : {Type::Of<Home>(), Type::Of<Troops>()}) FinishSoon(UIService::OpenWindow(type, false));
  // Stands for an open list above Troops. Offer, opened later, comes before it, so Escape reaches
  // the list only once Offer is closed.
  auto openList = keys->OnCloseWindow([&] { ++closings; }, false);
  FinishSoon(UIService::OpenWindow(Type::Of<Offer>(), false));
  EXPECT_EQ(press(Key::Escape), "Offer");  // no tutorial is completed
  keys->Enable();
  FinishSoon(alarm->Show(false));
  EXPECT_EQ(press(Key::Escape), "Offer");
  // Alarm refused the Escape before yet kept it from Offer; now it takes the next one and closes.
  alarm->canClose = true;
  EXPECT_EQ(press(Key::Escape), "Offer");
  EXPECT_EQ(alarm->Shown(), false);
  EXPECT_EQ(press(Key::Escape), "Troops");
  EXPECT_EQ(closings, 0);
  press(Key::Escape);
  EXPECT_EQ(closings, 1);
  openList.End();

  // One beside the stack has it from when it begins to appear until it begins to go.
  const auto notice =
      Instantiate(LoadTemplate("Notice", R"({"Notice": {}, "UIWindowFade": {}})"), _container)->GetComponent<Notice>();
  const auto onClose = notice->OnCloseClick.Subscribe([&] {
    ++closings;
    notice->HideView({}, true).Forget();
  });
  notice->ShowView({}, true).Forget();
  // Pressed without a frame since the show began: the notice has the keys already and hides
  // itself.
  Keyboard::Press(Key::Escape);
  Keyboard::Release(Key::Escape);
  EXPECT_EQ(press(Key::Escape), "Troops");  // which comes back just now
  EXPECT_EQ(press(Key::Escape), "Home");
  EXPECT_EQ(closings, 2);
  openList = keys->OnCloseWindow([&] { ++closings; }, false);
  // Shown twice and hidden once: the keys must go back to the list, and the notice may not claim
  // them for its first show.
  for (int popups = 0; popups < 2; ++popups) FinishSoon(notice->ShowView({}, true));
  FinishSoon(notice->HideView({}, true));
  EXPECT_EQ(press(Key::Escape), "Home");
  EXPECT_EQ(closings, 3);
  openList.End();
  FinishSoon(UIService::OpenWindow(Type::Of<Troops>(), false));
  s_calls.clear();
  press(Key::Tab);
  press(Key::RightArrow);  // it has no pages
  EXPECT_THAT(s_calls, ElementsAre("tab"));
  // After the stop Escape is no longer heard, so Troops stays.
  FinishSoon(controller->OnStop({}));
  EXPECT_EQ(press(Key::Escape), "Troops");
}

// A state may end while its window is still appearing, and the next one may want it back.
TEST_F(UIServiceTest, OfOverlappingAnimationsTheLastOneCounts) {
  const auto window = FinishSoon(UIService::PreloadWindow<Troops>());
  const auto fade = window->GetComponent<UIWindowFade>();
  const auto group = window->GetComponent<CanvasGroup>();
  const auto screen = UIFadeScreen::Instance();
  for (const bool isShownInTheEnd : {true, false}) {
    // The last animation begins 0 to 14 frames, up to 280 ms, after the others, and gets 400 ms to
    // end.
    for (int frames = 0; frames < 15; ++frames) {
      // To end shown, an animated show is overtaken by a hide and then by another show; to end
      // hidden, a show without animation is followed by a hide. The fade screen is turned round at
      // the same moments.
      fade->PlayShowAnimation(isShownInTheEnd).Forget();
      if (isShownInTheEnd) fade->PlayHideAnimation(true).Forget();
      (isShownInTheEnd ? screen->Hide() : screen->Show()).Forget();
      Frames(frames, 20ms);
      (isShownInTheEnd ? fade->PlayShowAnimation(true) : fade->PlayHideAnimation(true)).Forget();
      (isShownInTheEnd ? screen->Show() : screen->Hide()).Forget();
      Frames(20, 20ms);
      EXPECT_EQ(group->Alpha(), isShownInTheEnd ? 1 : 0);
      EXPECT_EQ(window->GetComponent<Canvas>()->IsActiveAndEnabled(), isShownInTheEnd);
      EXPECT_EQ(_fade->Alpha(), isShownInTheEnd ? 1 : 0) << frames;
      EXPECT_EQ(_fade->BlocksPointers(), isShownInTheEnd) << frames;
    }
  }
}

}  // namespace
}  // namespace game
