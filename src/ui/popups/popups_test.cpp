#include "ui/popups/popups.h"

#include <gmock/gmock.h>

#include <cstdlib>
#include <thread>

#include "framework/controllers_tree/controllers_tree.h"
#include "framework/logging/log_manager.h"
#include "framework/pools/pooling_installer.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/painter.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/ui_classes.h"
#include "ui/popups/confirmation.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popup_message.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/vertical_buttons.h"
#include "ui/widgets/widget_classes.h"
#include "ui/windows/ui_service.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

void Frames(int count) {
  while (count-- > 0) FrameLoop::RunFrame(50ms);
}

template <class T>
auto Finish(const Task<T>& task) {
  for (int frame = 0; !task.IsDone(); ++frame) {
    if (frame > 5000) throw TimeoutException("The task doesn't end.");
    FrameLoop::RunFrame(20ms);
    std::this_thread::sleep_for(1ms);
  }
  return task.Result();
}

class Catalogue final : public Implements<IWindowCatalogue> {
 public:
  std::string KeyOf(Type windowClass) const override { return UIService::ReferenceOf(windowClass).Address(); }
};

class TechStream final : public Implements<IAnalyticTechStream> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
  std::vector<std::string> sent;

 private:
  void SendEvent(MetricEvent metric) override { sent.push_back(metric.name); }
};

class PopupsTest : public ::testing::Test {
 protected:
  PopupsTest() {
    RegisterUIClasses();
    SetPlainLooks();
    RegisterWidgetClasses();
    LocalizedText::Register();
    PoolingInstaller::RegisterComponents();
    ContainerBuilder builder;
    builder.RegisterFunction<std::shared_ptr<ILogger>(Type)>(
        [](Type type) { return LogManager::GetLogger(type.Name()); });
    builder.RegisterFunction<std::shared_ptr<IAssetProvider>()>([] { return New<AddressedAssetProvider>(nullptr); });
    builder.RegisterFactory<IAssetProvider>(Lifetime::Transient,
                                            [](Resolver&) { return New<AddressedAssetProvider>(nullptr); });
    builder.RegisterFunction<std::shared_ptr<protomodel::config::Config>()>([] { return nullptr; });
    PoolingInstaller::RegisterDefaultPoolStrategy(builder);
    builder.Register<Catalogue>(Lifetime::Singleton).AsImplementedInterfaces();
    builder.Register<UIInputActions>(Lifetime::Singleton).As<IUIInputActions>();
    builder.Register<TechStream>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
    RegisterWindows(builder);
    RegisterPopups(builder);
    _services = builder.Build();
    const auto windows = _services->Resolve<UIServiceStarterInitializer>();
    Finish(windows->Initialize());
    Finish(windows->InitializeWindowPool(UIWindowsContainerType::Standalone));
    _services->Resolve<IUIInputActions>()->Enable();
  }
  ~PopupsTest() override {
    _services->Dispose();
    Scenes::Clear();
    Screen::SetSize({1920, 1080});
  }

  template <class TController>
  auto Run(typename TController::Payload payload, CancellationToken token = {}) {
    using Contract = IControllerWithPayloadAndReturn<typename TController::Payload, typename TController::Result>;
    const auto runner = ControllersTreeBootstrap::Create(std::shared_ptr<Contract>(_services->Resolve<TController>()));
    return RunToDispose(runner, std::move(payload), std::move(token));
  }

  // One that can be seen.
  template <class T>
  static Ref<T> Find() {
    for (const auto* const canvas : Canvas::All())
      if (canvas->IsActiveAndEnabled())
        if (const auto window = canvas->GetComponent<T>()) return window;
    return {};
  }

  static void Click(Ref<Component> window, const std::string& path) {
    const auto corners = window->GetTransform()->Find(path)->As<RectTransform>()->WorldCorners();
    const bool isBackground = path == "Background";
    PointerInput::Move(isBackground ? Vector2{5, 5}
                                    : Vector2{(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2});
    PointerInput::Press();
    PointerInput::Release();
  }

  static void Escape() {
    Keyboard::Press(Key::Escape);
    Keyboard::Release(Key::Escape);
  }

  std::shared_ptr<Resolver> _services;
};

// How the player ends a popup, and what becomes of it.
TEST_F(PopupsTest, QuestionsWaitForTheirAnswer) {
  std::vector<std::string> log;
  const auto note = [&log](const char* what) { return [&log, what] { log.push_back(what); }; };
  const auto act = [&log](const char* what) {
    return [&log, what]() -> Task<> {
      log.push_back(what);
      co_await DelayFrames(3);
      log.push_back("done");
    };
  };
  const struct {
    std::string element;  // escape when there is none
    bool isBackgroundOn;
    std::vector<std::string> expected;
  } cases[] = {
      {"Panel/Buttons/AcceptGreen", true, {"accept", "done"}},
      {"Panel/Buttons/Cancel", true, {"cancel", "done", "close"}},
      {"Background", true, {"cancel", "done", "close"}},
      {"", true, {"close"}},
      {"", false, {"close"}},
  };
  for (const auto& one : cases) {
    SCOPED_TRACE(one.element);
    const auto answer = Run<ConfirmationState>({.TitleText = "Sure?",
                                                .AcceptButton = {"Yes", act("accept"), ButtonStyle::Green},
                                                .CancelButton = {"No", act("cancel")},
                                                .OnCloseAction = note("close"),
                                                .SortingOrder = 700,
                                                .DisableBackgroundCloseAction = !one.isBackgroundOn});
    Frames(10);
    const auto window = Find<ConfirmPopupUIWindow>();
    EXPECT_EQ(window->SortingOrder(), 700);
    if (!one.isBackgroundOn) Click(window, "Background");
    for (int taps = 0; taps < 2; ++taps)  // the second one comes too early
      if (one.element.empty())
        Escape();
      else
        Click(window, one.element);
    EXPECT_EQ(Finish(answer), StateMachineInstruction::GoBack);
    EXPECT_EQ(std::exchange(log, {}), one.expected);
    EXPECT_FALSE(Find<ConfirmPopupUIWindow>());
    Escape();
  }

  CancellationTokenSource leaving;
  const auto left = Run<ConfirmationState>({.OnCloseAction = note("close")}, leaving.Token());
  Frames(10);
  leaving.Cancel();
  Frames(10);
  EXPECT_TRUE(IsCausedByCancellation(left.Error()));
  EXPECT_THAT(log, IsEmpty());
}

TEST_F(PopupsTest, ActionsTakeTheButtonsOfTheirStyle) {
  std::string chosen;
  const auto action = [&](const char* name, ButtonStyle style = ButtonStyle::Default) {
    return ButtonConfig{name,
                        [&chosen, name] {
                          chosen += name;
                          return CompletedTask();
                        },
                        style};
  };
  const auto popup =
      Run<VerticalButtonsController>({.Buttons = {action("a"), action("b"), action("c", ButtonStyle::Ads)},
                                      .OnCloseAction = [&] { chosen += "closed "; }});
  Frames(10);
  const auto window = Find<VerticalButtonsWindow>();
  EXPECT_FALSE(window->GetTransform()->Find("Panel/Third")->GetGameObject()->IsActive());
  Click(window, "Panel/Second");
  Finish(popup);
  EXPECT_EQ(chosen, "closed b");
}

TEST_F(PopupsTest, FailuresAreToldAndReported) {
  const auto popup = Run<SomethingWentWrongController>(
      SomethingWentWrongPayload(SomethingWentWrongSeverity::CustomMatchJoinRoomFailed, "it is full"));
  Frames(10);
  const auto window = Find<UIWidgetPopupSomethingWentWrong>();
  EXPECT_EQ(window->GetTransform()->Find("Panel/Text")->GetComponent<Label>()->GetText(),
            "The room couldn't be joined: it is full");
  Click(window, "Panel/Accept");
  Finish(popup);
  EXPECT_THAT(_services->Resolve<TechStream>()->sent, ElementsAre("somethingWentWrongPopupShow"));
}

// With GAME_PICTURE_FOLDER set, every popup is painted there.
TEST_F(PopupsTest, TextsHaveTheirRoom) {
  for (const auto& size : {Vector2{1334, 750}, {1920, 1080}, {1024, 768}, {390, 844}}) {
    Screen::SetSize(size);
    const auto look = [&](Ref<Component> window) {
      Frames(20);
      if (const auto* const folder = std::getenv("GAME_PICTURE_FOLDER"))
        Painter().Save(Format("{0}/{1} {2}.png", folder, window->Name(), static_cast<int>(size.x)));
      std::vector<Rect> places;
      for (const auto& label : window->GetComponentsInChildren<Label>()) {
        const auto& rect = *label->GetRect();
        EXPECT_LE(label->PreferredHeight(rect.Size().x), rect.Size().y + 1) << label->GetText();
        const auto corners = rect.WorldCorners();
        const Rect place{corners[0].x, corners[0].y, corners[2].x - corners[0].x, corners[2].y - corners[0].y};
        EXPECT_TRUE((Rect{0, 0, size.x, size.y}.Contains(place.Min()))) << label->GetText();
        EXPECT_GE(label->FontSize() * window->GetComponent<Canvas>()->ScaleFactor(), 8) << label->GetText();
        for (const auto& other : places)
          EXPECT_FALSE(place.x < other.x + other.width && other.x < place.x + place.width &&
                       place.y < other.y + other.height && other.y < place.y + place.height)
              << label->GetText();
        if (!label->GetText().empty()) places.push_back(place);
      }
    };
    const auto message = Run<PopupMessageController>(
        {.HeaderText = "Room closed",
         .ContentText = "The host has left the room, so the match can't begin. You can look for another one, or open a "
                        "room of your own and invite your friends.",
         .ButtonText = "Got it"});
    look(Find<PopupMessageUIWindow>());
    Escape();
    Finish(message);
    const auto question = Run<ConfirmationState>(ConfirmationStatePayload::AbandonCustomMatch({}));
    look(Find<ConfirmPopupUIWindow>());
    Escape();
    Finish(question);
    for (const auto* const name :
         {"MaintenancePopup", "UpdateRequiredPopup", "ConcurrentAccessPopup", "NotEnoughRAMPopup",
          "PayForPurchaseUIWindow", "LoadingScreenMainUIWindowCritical"}) {
      const auto window = Finish(Assets::Instantiate<UIWindowCritical>(std::string("Windows/") + name));
      if (const auto screen = window->GetComponent<LoadingScreenMainUIWindowCritical>()) {
        screen->Logic()->SetProgressVisualsVisibility(true);
        screen->Logic()->SetLoading([] { return 0.5f; }, 0.1f, 1);
      }
      Finish(window->Show(true));
      look(window);
      Destroy(window->GetGameObject());
    }
  }
}

}  // namespace
}  // namespace game
