/*
 * Records a session as a series of small screen pictures, for a limited time and only while the
 * feature flag is set. The controller sets the recorder up, starts it, tags the session with the
 * player's tag as soon as the profile has one, waits, and stops it. The recorder itself runs a
 * loop that ends through its cancellation token. Set-up must come before the other recorder calls,
 * since it chooses the folder they write to.
 */
#include "services/integrations/game_recorder_controller.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/logging/log_manager.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/graphics/texture.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/screen.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game {
namespace {

// Used when the configuration has no recorder settings.
constexpr int kUsualMinutes = 30;

const LoggerOf<GameRecorderController> s_log;

// Turns any exception of a recorder call into a log entry and false, so that the controller
// carries on.
bool Succeeds(std::string_view what, const std::function<void()>& call) {
  try {
    call();
    return true;
  } catch (...) {
    s_log.Error(std::current_exception(), "Error on recorder {0}", what);
    return false;
  }
}

std::shared_ptr<Texture> Shrunk(const Texture& picture) {
  constexpr int kWidth = 320;
  // A whole-number step: a width of 1920 gives 6 and a picture 320 wide, 1000 gives 3 and 333, and
  // anything under 640 keeps its size.
  const int step = std::max(1, picture.Width() / kWidth);
  Texture::Picture small{.width = picture.Width() / step, .height = picture.Height() / step};
  for (int y = 0; y < small.height; ++y)
    for (int x = 0; x < small.width; ++x) {
      const int source = (y * picture.Width() + x) * step;
      small.pixels.push_back(picture.Pixels()[source]);
    }
  return New<Texture>("Recording", std::move(small));
}

}  // namespace

void PictureSessionRecorder::SetUp(std::optional<int> framesPerSecond) {
  _folder = Application::PersistentDataFolder() / "Recording";
  std::filesystem::remove_all(_folder);
  std::filesystem::create_directories(_folder);
  // At least 1, because the recording loop divides by it.
  _framesPerSecond = std::max(1, framesPerSecond.value_or(1));
  _pictureCount = 0;
}

void PictureSessionRecorder::StartRecording() {
  // Cancels a loop that is still running, so that two never share the picture counter, and leaves
  // a fresh source for the new one.
  std::exchange(_recording, {}).Cancel();
  Record(_recording.Token()).Forget();
}

void PictureSessionRecorder::SetUserIdentifier(const std::string& id) { ReplaceFile(_folder / "user.txt", id); }

Task<> PictureSessionRecorder::Record(CancellationToken token) {
  for (;;) {
    co_await Delay(std::chrono::milliseconds(1000 / _framesPerSecond), token);
    const auto file = _folder / Format("{0:D5}.png", _pictureCount++);
    // The capture, shrinking and encoding happen while the lambda is built, before the background
    // work begins; only the file is written there. The wait for it adds to the delay, so the real
    // rate is below the one asked for.
    co_await RunInBackground([file, png = Shrunk(*Screen::Capture())->ToPng()] { ReplaceFile(file, png); });
  }
}

Task<> GameRecorderController::StartRecording(CancellationToken token) {
  const bool isEnabled = _featureFlags->IsActive(FeatureNames::featureSessionRecordingEnabled);
  s_log.Information("{0} featureEnabled={1} startRecord={2}", "Initialize", isEnabled, true);
  if (!isEnabled) co_return;

  const auto settings = MetaServer::Config()->common.OrEmpty().recorderSettings;
  const auto rate = settings ? std::optional(settings->recordingFps) : std::nullopt;
  // A failed set-up skips the start, but the steps below still run.
  if (Succeeds("initialization", [&] { _recorder->SetUp(rate); }) &&
      Succeeds("start recording", [this] { _recorder->StartRecording(); }))
    s_log.Information("Recorder initialized and record start fps={0}", rate.value_or(0));
  // Subscribed before the current profile is looked at, which may still lack a tag; TagWith then
  // returns, and a later event supplies it.
  MetaServer::Subscribe<ProfileChangedEvent>(this, [this](const auto& event) { TagWith(event.profile.get()); });
  TagWith(MetaServer::Profile().get());

  const std::chrono::minutes duration(settings ? settings->durationMinutes : kUsualMinutes);
  s_log.Information("{0} duration={1}", "StopAfterDelay", duration.count());
  // Cancellation ends this wait early instead of skipping what follows, so the subscription is
  // removed and the recorder stopped either way.
  co_await WaitUntil([&] { return token.IsCancelled(); }, duration);
  MetaServer::Unsubscribe<ProfileChangedEvent>(this);
  s_log.Information("{0} featureEnabled={1}", "Stop", isEnabled);
  if (Succeeds("stop recording", [this] { _recorder->StopRecording(); })) s_log.Information("Recorder stop recording");
}

void GameRecorderController::TagWith(const protomodel::player::Profile* profile) {
  if (!profile || IsBlank(profile->Tag()))
    return s_log.Information("Recorder ProfileChanged but user haven't initialized yet");
  // Profile changes that keep the tag end here, so the recorder is not called for each of them.
  if (profile->Tag() == _tag) return;
  _tag = profile->Tag();
  if (Succeeds("set user", [&] { _recorder->SetUserIdentifier(_tag); }))
    s_log.Information("Recorder set user {0}", _tag);
}

}  // namespace game
