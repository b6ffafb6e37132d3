// For tests: the window service with the game's own content, popups and keys.
#pragma once

#include <gtest/gtest.h>

#include <cstdlib>
#include <thread>

#include "framework/assets/view_loader.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/http/analytic_tech_stream.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/pools/pooling_installer.h"
#include "framework/state_machine/state_runner.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/scenes.h"
#include "platform/screen_check/screen_check.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/find.h"
#include "platform/testing/frames.h"
#include "platform/testing/painter.h"
#include "platform/ui/keyboard.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/ui_classes.h"
#include "ui/input/ui_input_actions.h"
#include "ui/popups/popups.h"
#include "ui/widgets/widget_classes.h"
#include "ui/windows/ui_input_controller.h"
#include "ui/windows/ui_service.h"
#include "ui/windows/ui_service_starter.h"

namespace game {

// Builds the container, the windows, popups and input before each test and tears them down after
// it. Tests drive it from outside: they run frames until something holds, click parts by path,
// press keys and look for visible windows. Services, scenes and screen size are global, so the
// destructor resets them for the next test.
class InterfaceTest : public ::testing::Test {
 protected:
  class Catalogue final : public Implements<IWindowCatalogue> {
   public:
    std::string KeyOf(Type windowClass) const override { return UIService::ReferenceOf(windowClass).Address(); }
  };

  // Keeps the names of events instead of sending them. It is registered as itself too, so a test
  // can resolve it and read what was sent.
  class TechStream final : public Implements<IAnalyticTechStream> {
   public:
    Task<> Initialize() override { return CompletedTask(); }
    std::vector<std::string> sent;

   private:
    void SendEvent(MetricEvent metric) override { sent.push_back(metric.name); }
  };

  explicit InterfaceTest(void (*registerMore)(ContainerBuilder&) = nullptr) {
    Assets::UseFolder(Application::ContentFolder());
    RegisterUIClasses();
    Localisation::TakeUnknownTerms();  // those of earlier tests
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
    // No config is loaded here: this function hands out null, and whatever asks it must cope with
    // that.
    builder.RegisterFunction<std::shared_ptr<protomodel::config::Config>()>([] { return nullptr; });
    PoolingInstaller::RegisterDefaultPoolStrategy(builder);
    builder.Register<Catalogue>(Lifetime::Singleton).AsImplementedInterfaces();
    RegisterInput(builder);
    builder.Register<TechStream>(Lifetime::Singleton).AsSelf().AsImplementedInterfaces();
    RegisterWindows(builder);
    RegisterPopups(builder);
    RegisterStateRunner(builder);
    // Comes after the standard registrations and before the container is built, the last moment at
    // which a test can add its own.
    if (registerMore) registerMore(builder);
    _services = builder.Build();
    // Set before the windows are initialised, so that code run from there can already look
    // services up globally.
    GlobalServices::Initialize(_services);
    const auto windows = _services->Resolve<UIServiceStarterInitializer>();
    // A constructor can't await, so Finish runs frames until each task is done. The window pool is
    // filled after the service itself is ready.
    Finish(windows->Initialize());
    Finish(windows->InitializeWindowPool(UIWindowsContainerType::Standalone));
    _services->Resolve<IUIInputActions>()->Enable();
    _closeKey = _services->Resolve<IUIInputActions>()->OnCloseWindow(&PressCloseKeyOfTopWindow);
  }
  ~InterfaceTest() override {
    _services->Dispose();
    Scenes::Clear();
    GlobalServices::Reset();
    // Undoes a size that a test may have set, since the screen outlives the fixture.
    Screen::SetSize({1920, 1080});
  }

  // Files are read on other threads.
  static void RunUntil(const std::function<bool()>& isDone) {
    // The condition is checked before the first frame, so one that already holds costs no frame.
    for (int frame = 0; !isDone(); ++frame) {
      // Gives up after about 100,000 frames. At 20 ms each that is some 2,000 seconds of game
      // time, and at least 100 seconds of real time through the sleep below.
      if (frame > 100'000) throw TimeoutException("It doesn't come to that.");
      FrameLoop::RunFrame(std::chrono::milliseconds(20));
      // Game time is simulated, but file reading needs real time; without the sleep the frames
      // could run out before a read ends.
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
  }

  template <class T>
  static T Finish(const Task<T>& task) {
    RunUntil([&] { return task.IsDone(); });
    return task.Result();
  }

  // Takes payload and result types from the controller, so a test names one class. The caller runs
  // and disposes of the runner; Run does both.
  template <class TController>
  auto Create() {
    using Contract = IControllerWithPayloadAndReturn<typename TController::Payload, typename TController::Result>;
    return ControllersTreeBootstrap::Create(std::shared_ptr<Contract>(_services->Resolve<TController>()));
  }
  template <class TController>
  auto Run(typename TController::Payload payload, CancellationToken token = {}) {
    return RunToDispose(Create<TController>(), std::move(payload), std::move(token));
  }

  // A window of that class that can be seen.
  template <class T>
  static Ref<T> Find() {
    // Inactive canvases are passed over, so an empty result also means a window that exists but is
    // hidden. The component must sit on the canvas's own object.
    for (const auto* const canvas : Canvas::All())
      if (canvas->IsActiveAndEnabled())
        if (const auto window = canvas->GetComponent<T>()) return window;
    return {};
  }

  // Clicks the middle of a part, found from two opposite corners: (100, 200) and (300, 260) give
  // (200, 230). A path that starts with "Background" is clicked at (5, 5) instead, as other parts
  // may cover its middle.
  static void Click(Ref<Component> window, const std::string& path) {
    const auto corners = PartAt<RectTransform>(window, path)->WorldCorners();
    const bool isBackground = path.starts_with("Background");
    PointerInput::Move(isBackground ? Vector2{5, 5}
                                    : Vector2{(corners[0].x + corners[2].x) / 2, (corners[0].y + corners[2].y) / 2});
    PointerInput::Press();
    PointerInput::Release();
  }

  // Runs no frame itself; effects that take frames need RunUntil afterwards.
  static void Escape() {
    Keyboard::Press(Key::Escape);
    Keyboard::Release(Key::Escape);
  }

  // With GAME_PICTURE_FOLDER set, the screen is painted there.
  static void Paint(const std::string& name) {
    if (const auto* const folder = std::getenv("GAME_PICTURE_FOLDER"))
      Painter().Save(Format("{0}/{1}.png", folder, name));
  }

  std::shared_ptr<Resolver> _services;

 private:
  // Declared after the services, so it is destroyed before the fixture lets go of them.
  Subscription _closeKey;
};

}  // namespace game
