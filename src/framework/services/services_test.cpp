/*
 * Checks version parsing, the names of Android devices, the corrected time and the events at the
 * application's end. The time tests replace the device's clock with one computed from two fields,
 * the uptime and how far the clock was set forward, so hours pass without waiting. They then
 * compare the service's time with the true one after logins, clock changes and sleep.
 */
#include <gmock/gmock.h>

#include <limits>
#include <map>

#include "framework/services/android_device_info.h"
#include "framework/services/corrected_time.h"
#include "platform/core/container.h"
#include "platform/core/unobserved_errors.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using namespace std::chrono_literals;

TEST(DeviceInfoTest, ParsesVersions) {
  // The last text splits at its dots into "Windows 10 (10", "0" and "19045) 64bit". Neither the
  // first nor the last is purely a number, so the whole version is 0.0.0. A fourth part is
  // ignored.
  const std::pair<std::string, OsVersion> cases[] = {{"", {}},
                                                     {"13", {13}},
                                                     {"8.1.0", {8, 1, 0}},
                                                     {"12.x.3", {12, 0, 3}},
                                                     {"1.2.3.4", {1, 2, 3}},
                                                     {"Windows 10 (10.0.19045) 64bit", {}}};
  for (const auto& [text, version] : cases) EXPECT_EQ(OsVersionParser::Parse(text), version) << text;
}

// Answers fields and settings alike from one map with keys of the form class.name. A key that no
// test has set gives an empty text.
class FakeAndroid final : public Implements<IAndroidBridge> {
 public:
  std::string StaticString(std::string_view className, std::string_view field) override {
    return values[std::string(className) + "." + std::string(field)];
  }
  std::string Setting(std::string_view className, std::string_view name) override {
    return StaticString(className, name);
  }
  std::int64_t ElapsedRealtime() override { return 0; }
  std::int64_t TotalMemory() override { return 0; }
  bool IsPowerSaveMode() override { return false; }

  std::map<std::string, std::string> values;
};

TEST(DeviceInfoTest, NamesAnAndroidDevice) {
  const auto android = New<FakeAndroid>();
  const auto info = New<AndroidDeviceInfo>(android);
  // Set before the first question, because the parsed version is kept from then on.
  android->values["android/os/Build$VERSION.RELEASE"] = "8.1";
  EXPECT_EQ(info->GetNumericOsVersion(), (OsVersion{8, 1}));

  // The maker is cut off only when more text follows it, and its case doesn't matter: "foo X2"
  // becomes "X2", while "FOO" stays whole.
  const struct {
    std::string manufacturer, model, name;
  } models[] = {{"Foo", "AB-100", "AB-100"}, {"Foo", "foo X2", "X2"}, {"Foo", "FOO", "FOO"}, {"", "X2", "X2"}};
  for (const auto& [manufacturer, model, name] : models) {
    android->values = {{"android/os/Build.MANUFACTURER", manufacturer}, {"android/os/Build.MODEL", model}};
    EXPECT_EQ(info->GetDeviceModelName(), name);
  }

  EXPECT_EQ(info->GetDeviceName(), "");
  // Goes from the least to the most preferred source. Earlier answers stay in the map, so each
  // round shows that the new one beats them.
  for (const std::string better : {"Secure.device_name", "Secure.bluetooth_name", "System.bluetooth_name"}) {
    android->values["android/provider/Settings$" + better] = better;
    EXPECT_EQ(info->GetDeviceName(), better);
  }
}

// A device whose clock its user can set, while its uptime tells the truth.
class TimeTest : public ::testing::Test {
 protected:
  class Probe final : public StandaloneDeviceInfo {
   public:
    explicit Probe(const std::chrono::milliseconds& uptime) : _uptime(uptime) {}
    std::int64_t GetSystemUptime() override { return _uptime.count(); }

   private:
    // A reference to the fixture's field, so that a test which raises the uptime is noticed by the
    // service at once.
    const std::chrono::milliseconds& _uptime;
  };

  TimeTest() {
    // Has to come before the service is built, since its constructor already reads the clock to
    // find the boot time.
    DeviceClock::Replace([this] { return TrueTime() + setForward; });
    ContainerBuilder builder;
    RegisterApplicationLifecycleNotifier(builder);
    RegisterTimeService(builder);
    builder.RegisterInstance<IDeviceInfo>(New<Probe>(uptime));
    container = builder.Build();
    service = std::dynamic_pointer_cast<TimeService>(container->Resolve<ITimeService>());
  }
  // The replaced clock captures this fixture and must not outlive it.
  ~TimeTest() override { DeviceClock::Replace(nullptr); }

  // Advances with the uptime alone; setForward doesn't touch it, as it stands for the user's
  // changes to the clock.
  DateTime TrueTime() const { return FromEpochMilli(1'700'000'000'000) + uptime; }
  TimeSpan Ahead() const { return service->GetCurrentUtcTime() - TrueTime(); }
  void LogIn(std::chrono::milliseconds serverAhead) const {
    service->SynchronizeWithServerResponseTime(ToEpochMilli(TrueTime() + serverAhead));
  }

  std::chrono::milliseconds uptime = 1h;
  std::chrono::milliseconds setForward{};
  std::shared_ptr<Resolver> container;
  std::shared_ptr<TimeService> service;
};

TEST_F(TimeTest, FollowsTheBackendsClock) {
  int synchronizations = 0;
  const auto subscription = service->TimeSynchronizedWithServer.Subscribe([&] { ++synchronizations; });
  // A server time of 0 is no time and must leave the service unsynchronized.
  service->SynchronizeWithServerResponseTime(0);
  EXPECT_FALSE(service->IsTimeSynchronizedWithServer());

  // The rows build on one another. The third differs from the offset in force by 40 ms and is
  // ignored, the fourth by 100 ms and is taken. In the fifth the clock's jump of an hour explains
  // the new difference completely, so no event follows.
  const struct {
    std::chrono::milliseconds clockSetForward, serverAhead, ahead;
    int synchronizations;
  } logins[] = {
      {0ms, 150ms, 0ms, 1},  // the network's delay may be as long
      {0ms, 10'000ms, 10'000ms, 2},
      {0ms, 10'040ms, 10'000ms, 2},
      {0ms, 10'100ms, 10'100ms, 3},
      {1h, 10'100ms, 10'100ms, 3},            // set just before, when nobody has noticed yet
      {1h, 1h + 10'100ms, 1h + 10'100ms, 4},  // set together with the backend's
  };
  for (const auto& login : logins) {
    setForward += login.clockSetForward;
    LogIn(login.serverAhead);
    EXPECT_EQ(Ahead(), login.ahead);
    // Login has already measured the boot time, so measuring it again must not change the result.
    service->UpdateActualBootTime(uptime.count());
    EXPECT_EQ(Ahead(), login.ahead);
    EXPECT_EQ(synchronizations, login.synchronizations);
  }
}

TEST_F(TimeTest, StandsWhenTheDevicesClockIsSet) {
  const auto controller = container->Resolve<UpdateBootTimeController>();
  CancellationTokenSource run;
  controller->OnStart({}, nullptr, nullptr, run.Token()).Result();
  const auto execution = controller->Execute(nullptr, nullptr, run.Token());
  setForward = 1h;
  EXPECT_EQ(Ahead(), 1h);
  // Longer than the controller's delay of 250 ms, so its loop runs once more and cancels the jump
  // that was still visible above.
  FrameLoop::RunFrame(300ms);
  EXPECT_EQ(Ahead(), 0h);

  setForward = -24h;
  // Sleep moves the clock and the uptime alike and so leaves the boot time as it was; only the
  // changed setting needs correcting. No frame runs here, so the pause event alone must bring the
  // update.
  uptime += 8h;  // asleep
  Application::Pauses().Raise(false);
  EXPECT_EQ(Ahead(), 0h);

  controller->OnStop(run.Token()).Result();
  // Once stopped, the controller misses this change. The correction of 24 hours for the earlier
  // setting stays in force and puts the time ahead.
  setForward = 0h;
  Application::Pauses().Raise(true);
  EXPECT_EQ(Ahead(), 24h);
  run.Cancel();
  // The loop sees the cancelled token only after its delay has passed.
  FrameLoop::RunFrame(300ms);
  EXPECT_EQ(execution.Status(), TaskStatus::Succeeded);
}

TEST_F(TimeTest, DatesBeyondTheCalendarDontComeRoundAgain) {
  using Limits = std::numeric_limits<std::int64_t>;
  EXPECT_EQ(GetRemainTime(*service, ToEpochMilli(TrueTime() + 90s)), 90s);
  // A difference that wrapped around would turn this long past date into one far ahead.
  EXPECT_LT(GetRemainTime(*service, Limits::min()), 0s);
  service->SynchronizeWithServerResponseTime(Limits::max());
  uptime += 1h;
  EXPECT_GT(Ahead(), 24h);
  EXPECT_LT(GetRemainTime(*service, Limits::min()), 0s);
}

TEST_F(TimeTest, MovesForwardOnly) {
  // Nothing has been added yet, so the negative amount is held at zero.
  service->AddForwardTime(-5s);
  EXPECT_EQ(Ahead(), 0s);
  service->AddForwardTime(60s);
  EXPECT_EQ(Ahead(), 60s);
  service->ResetForwardTime();
  EXPECT_EQ(Ahead(), 0s);
}

// A service that fails to say goodbye doesn't keep others' data from being written.
TEST(ApplicationLifecycleNotifierTest, AFailingHandlerDoesNotKeepTheApplicationFromClosing) {
  const auto notifier = New<ApplicationLifecycleNotifier>();
  std::vector<std::string> calls;
  const auto handler = UnobservedErrors::SetHandler([&](const auto& error) { calls.push_back(MessageOf(error)); });
  const auto quit = notifier->ApplicationQuit().Subscribe([] { throw Exception("failed"); });
  const auto close = Application::Closes().Subscribe([&] { calls.push_back("closed"); });
  Application::Quit();
  // Puts the former handler back before the check, as the one above refers to local variables.
  UnobservedErrors::SetHandler(handler);
  EXPECT_THAT(calls, ::testing::ElementsAre("failed", "closed"));
}

}  // namespace
}  // namespace game
