/*
 * Tests the critical popups with the game's own templates, through a service and a window list
 * that the fixture writes into a temporary copy of the content. The tests run the frames
 * themselves, so delays and countdowns don't depend on real time. UIServiceCritical, the assets
 * and the global services are shared by the whole process, so what a test sets up there has to be
 * taken down before the next one.
 */
#include "ui/popups/critical_popups.h"

#include <gmock/gmock.h>

#include "features/login/social_login.h"
#include "framework/locators/global_services.h"
#include "framework/testing/fake_clock.h"
#include "platform/device/application.h"
#include "platform/localisation/localisation.h"
#include "platform/localisation/localized_text.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/find.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/ui/picture.h"
#include "platform/ui/plain_looks.h"
#include "platform/ui/ui_classes.h"
#include "ui/popups/loading_screen.h"
#include "ui/popups/popups.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/widgets/widget_classes.h"
#include "ui/windows/ui_service_starter.h"

namespace game {
namespace {

using namespace std::chrono_literals;

// The game's own templates; one of them is so large that it takes a while.
class CriticalPopupsTest : public ::testing::Test {
 protected:
  // The classes are registered and the files changed before the service is instantiated, since its
  // template is read from that folder and built from those classes.
  CriticalPopupsTest() {
    RegisterUIClasses();
    SetPlainLooks();
    RegisterWidgetClasses();
    RegisterWindowClasses();
    LocalizedText::Register();
    // No container is built from it; only what the two calls register elsewhere is of use here.
    ContainerBuilder unused;
    RegisterPopups(unused);
    login::RegisterSocialLogin(unused);  // part of the loading screen
    // An unqualified call that finds std::filesystem::copy through the type of its arguments. The
    // files below are changed in the copy, so the real content stays as it is.
    copy(Application::ContentFolder(), _folder.Path(), std::filesystem::copy_options::recursive);
    const auto slow = _folder.Path() / "Windows/MaintenancePopup.json";
    // Spaces at the end leave the JSON valid and only make it longer to load.
    ReplaceFile(slow, ReadFile(slow) + std::string(100'000, ' '));
    ReplaceFile(_folder.Path() / "Service.json",
                R"({"UIServiceCritical": {"_containersByType": [{"Type": "Standalone", "Container": "Some"}]}})");
    // The service knows just these four windows. The first test relies on UpdateRequiredPopup not
    // being among them, and on the maintenance popup's sortingOrder being the higher one.
    ReplaceFile(_folder.Path() / "Some.json", R"({"_windows": [
      {"type": "MaintenancePopup", "reference": "Windows/MaintenancePopup", "sortingOrder": 10200},
      {"type": "WidgetPopupInfo", "reference": "Windows/WidgetPopupInfo", "sortingOrder": 10100},
      {"type": "UIWaitingServerWidget", "reference": "Windows/UIWaitingServerWidget"},
      {"type": "LoadingScreenMainUIWindowCritical", "reference": "Windows/LoadingScreenMainUIWindowCritical"}]})");
    Assets::UseFolder(_folder.Path());
    _service = Finish(Assets::Instantiate<UIServiceCritical>("Service"), 20ms);
    _service->Initialize(UIWindowsContainerType::Standalone);
  }
  // The assets are pointed back to the real content here because _folder is destroyed right after
  // this body.
  ~CriticalPopupsTest() override {
    FrameLoop::Shutdown();
    Scenes::Clear();
    Assets::UseFolder(Application::ContentFolder());
  }

  const TemporaryFolder _folder;
  Ref<UIServiceCritical> _service;
};

TEST_F(CriticalPopupsTest, OneThatIsShownWhileAllAreLoadedStaysShown) {
  const auto showing = UIServiceCritical::Show<MaintenancePopup>(true);
  // Makes sure that the popup is still loading. Otherwise the prewarming below wouldn't meet a
  // load in progress, and the test would prove nothing.
  ASSERT_FALSE(showing.IsDone());
  Finish(_service->PrewarmAllNotSpawnedWindows(), 20ms);
  const auto popup = Finish(showing, 20ms);
  // Showing and prewarming both asked for this window, yet there must be one instance.
  EXPECT_EQ(_service->GetComponentsInChildren<MaintenancePopup>(true).size(), 1U);
  EXPECT_EQ(UIServiceCritical::Get<WidgetPopupInfo>()->Shown(), false);
  Finish(UIServiceCritical::Show<WidgetPopupInfo>(true), 20ms);
  // The information was shown later, but 10200 lies above 10100, so the maintenance popup is still
  // on top.
  EXPECT_EQ(UIServiceCritical::FindTopWindow([](const auto& one) { return *one.Shown(); }), popup);
  EXPECT_THROW(Finish(UIServiceCritical::Show<UpdateRequiredPopup>(true), 20ms), InvalidOperationException);
}

TEST_F(CriticalPopupsTest, MaintenanceCountsDownByTheBackendsClock) {
  FakeClock clock;
  // The device's clock stands at 24 hours after the epoch, so a countdown that used it would give
  // other texts.
  clock.device = ToEpochMilli(DateTime(24h));
  Finish(MaintenancePopup::ShowUntil(FromEpochMilli(clock.synchronized) + 26h), 20ms);
  // The steps add up. After 0.9 seconds the rest is less than a second away from the text, which
  // stays; after 1.0 it changes to 25:59:59. The last step goes one second past the end, which
  // empties the label.
  const std::pair<std::chrono::milliseconds, std::string> cases[] = {
      {0s, "26:00:00"}, {900ms, "26:00:00"}, {100ms, "25:59:59"}, {26h, ""}};
  for (const auto& [passed, text] : cases) {
    clock.synchronized += passed.count();
    FrameLoop::RunFrame(20ms);
    EXPECT_EQ(TextAt(UIServiceCritical::Get<MaintenancePopup>(), "TimeText"), text);
  }
}

TEST_F(CriticalPopupsTest, AnActionMayFillTheInformationAnew) {
  const auto popup = Finish(UIServiceCritical::Show<WidgetPopupInfo>(false), 20ms);
  std::string done;
  popup->InitText(
      "", "", "", [&] { popup->InitText("", "", "", nullptr, [&] { done += "second"; }); }, [&] { done += "first"; });
  // Accepting runs the action that fills the popup anew, with nothing but a closing action. The
  // first Close runs that one and the second finds none, so "second" is there once, and "first"
  // went with the old text.
  popup->Accept();
  popup->Close();
  popup->Close();
  EXPECT_EQ(done, "second");
}

TEST_F(CriticalPopupsTest, TheLoadingBarFollowsItsSource) {
  const auto bar = Finish(UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false), 20ms)->Logic();
  // The expected number is from + progress * (to - from) in percent: 0.1 + 0.5 * 0.9 = 0.55 gives
  // 55. 12.5 is shown as 12, and a progress above 1 isn't cut off, so 1.5 gives 150.
  const struct {
    float progress, from, to;
    std::string percent;
  } cases[] = {
      {0.5f, 0.1f, 1, "55"}, {0.125f, 0, 1, "12"}, {1, 0, 1, "100"}, {1, 0.5f, 1, "100"}, {1.5f, 0, 1, "150"},
  };
  for (const auto& [progress, from, to, percent] : cases) {
    bar->SetLoading([progress] { return progress; }, from, to);
    FrameLoop::RunFrame(20ms);
    EXPECT_EQ(TextAt(bar, "Percent"), percent);
  }

  // The next loading begins with an empty bar, whatever became of this one.
  bar->SetProgressVisualsVisibility(false);
  Finish(UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(false), 20ms);
  Finish(UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false), 20ms);
  FrameLoop::RunFrame(20ms);
  EXPECT_TRUE(IsShown(bar, "Percent"));
  EXPECT_EQ(TextAt(bar, "Percent"), "0");

  const auto download = New<RemoteAssetsLoadingScreenProgress>();
  bar->SetLoading(download, 0, 0.8f);
  bar->SetEnableAssetLoadingUI(true);
  // The total comes first, then the part that is done. 12.3 of 85 MB is about 14.5 percent, and in
  // a range that ends at 0.8 this makes 11.6, shown as 12.
  for (const auto& [status, text] : {std::pair(DownloadStatus(), "0MB/0 MB 0%"),
                                     std::pair(DownloadStatus{85'000'000, 12'345'678}, "12MB/85 MB 12%")}) {
    download->Report(status);
    FrameLoop::RunFrame(20ms);
    EXPECT_EQ(TextAt(bar, "Download/Status") + " " + TextAt(bar, "Download/Percent"), text);
  }
}

class Divided final : public Implements<ISplitMatchmakingPoolNotification> {
 public:
  bool PoolWasSplit() const override { return true; }
};

TEST_F(CriticalPopupsTest, TheLoadingScreenTellsOfDividedPlayersEachTime) {
  const auto screen = Finish(UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false), 20ms);
  const auto notice = Translate("LoadingTips/LOADING_TIP0");
  // Shows that the notice isn't there without the service, so finding it later means something.
  EXPECT_NE(TextAt(screen, "Hint"), notice);
  ContainerBuilder builder;
  builder.Register<Divided>(Lifetime::Singleton).AsImplementedInterfaces();
  GlobalServices::Initialize(builder.Build());
  // Resets the global services when the test is left, also by an exception, so that later tests
  // don't meet Divided.
  const Subscription services(&GlobalServices::Reset);
  Finish(UIServiceCritical::Hide<LoadingScreenMainUIWindowCritical>(false), 20ms);
  Finish(UIServiceCritical::Show<LoadingScreenMainUIWindowCritical>(false), 20ms);
  EXPECT_EQ(TextAt(screen, "Hint"), notice);
}

TEST_F(CriticalPopupsTest, TheWaitingScreenGoesWithItsHandleAndSparesQuickOperations) {
  Finish(_service->PrewarmAllNotSpawnedWindows(), 20ms);
  // Each look runs a frame first, so the time given to it really passes.
  const auto isShownAfter = [](std::chrono::milliseconds time) {
    FrameLoop::RunFrame(time);
    return *UIServiceCritical::Get<UIWaitingServerWidget>()->Shown();
  };
  // The delay is 100 ms. At 50 ms neither case shows anything; at 110 ms the screen is there only
  // if the operation wasn't over in between.
  for (const bool isQuick : {true, false}) {
    CancellationTokenSource done;
    UIWaitingScreen::ShowAfterDelay(100, done.Token());
    EXPECT_FALSE(isShownAfter(50ms));
    if (isQuick) done.Cancel();
    EXPECT_EQ(isShownAfter(60ms), !isQuick);
  }
  Finish(UIWaitingScreen::Hide(), 20ms);
  {
    // The screen is visible from the first frame on, while the task that yields the handle is
    // still running. The handle then keeps it open, and the end of this block takes it away.
    const auto show = UIWaitingScreen::ShowWithDisposableHide();
    EXPECT_TRUE(isShownAfter(10ms));
    FrameLoop::RunFrame(10ms);
    EXPECT_FALSE(show.IsDone());
    EXPECT_FALSE(UIPicture::ObjectsAt({1, 1}).empty());  // What lies below can't be clicked any more.
    const auto waiting = Finish(show, 20ms);
    EXPECT_TRUE(isShownAfter(1s));
  }
  EXPECT_FALSE(isShownAfter(0s));
}

TEST_F(CriticalPopupsTest, EveryFailureHasItsWords) {
  std::vector payloads{SomethingWentWrongPayload::CustomMatchNotAllPlayersConnected()};
  // Goes through the severities by number, from 0 to the one named here. A severity added behind
  // it is checked only once this limit is moved.
  for (int i = 0; i <= static_cast<int>(SomethingWentWrongSeverity::NoAvaialbleSlotsToInviteToCustomMatches); ++i)
    payloads.emplace_back(static_cast<SomethingWentWrongSeverity>(i));
  for (const auto& one : payloads)
    EXPECT_FALSE(one.Title.empty() || one.Text.empty() || one.ButtonText.empty()) << ToString(one.Severity);
}

}  // namespace
}  // namespace game
