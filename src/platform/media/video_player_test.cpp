/*
 * Plays a short film in frames that the tests run themselves, and checks the colours shown, the
 * time taken and the events raised. The fixture puts an image and a player on one object and
 * counts Prepared and Ended. Decoding happens on another thread, so the tests wait for a condition
 * or for the worker before they look.
 */
#include "platform/media/video_player.h"

#include <gmock/gmock.h>

#include <string>
#include <thread>
#include <utility>

#include "platform/core/unobserved_errors.h"
#include "platform/scene/scenes.h"
#include "platform/tasks/background.h"
#include "platform/testing/frames.h"
#include "platform/testing/small_film.h"
#include "platform/ui/image.h"

namespace game {
namespace {

class VideoPlayerTest : public ::testing::Test {
 protected:
  ~VideoPlayerTest() override { Scenes::Clear(); }

  // Runs frames until then; returns the seconds that have passed for the player.
  template <class Condition>
  static float Until(const Condition& condition) {
    const auto start = GameTime::Now();
    // The condition is a parameter and not a capture: parameters are copied into the coroutine's
    // frame, while captures would die with the lambda.
    Finish([](auto isOver) -> Task<> { co_await WaitUntil(isOver); }(condition), kTestFrame);
    return static_cast<float>(GameTime::Now() - start);
  }
  Color32 Shown() const { return _image->GetSprite()->GetTexture()->Pixels()[0]; }

  // The image is added before the player, which looks for it on the same object when it wakes.
  const Ref<GameObject> _object = GameObject::Create("film");
  const Ref<Image> _image = _object->AddComponent<Image>();
  const Ref<VideoPlayer> _player = _object->AddComponent<VideoPlayer>();
  int _prepared = 0, _ended = 0;
  const Subscription _links[2] = {_player->Prepared.Subscribe([this] { ++_prepared; }),
                                  _player->Ended.Subscribe([this] { ++_ended; })};
};

TEST_F(VideoPlayerTest, ShowsAFilmInItsColoursAndTime) {
  const auto film = New<TextAsset>("film", SmallFilm());
  _player->SetClip(film.get());
  _player->Prepare();
  Until([this] { return _prepared == 1; });
  EXPECT_GT(Shown().r, 250);
  EXPECT_LT(Shown().b, 5);
  for (int time = 1; time <= 2; ++time) {  // it can be played again
    _player->Play();
    EXPECT_NEAR(Until([&] { return _ended == time; }), 1.5f, 0.04f);
    EXPECT_NEAR(Shown().r, 0x20, 3);
    EXPECT_NEAR(Shown().g, 0x60, 3);
    EXPECT_NEAR(Shown().b, 0xC0, 3);
  }
  _player->Play();
  Until([this] { return _player->Progress() > 0.5f; });
  Scenes::TellPause(true);
  Frames(100);
  Scenes::TellPause(false);
  // The player skips the first frame after a pause; otherwise this hour would count and end the
  // film.
  FrameLoop::RunFrame(std::chrono::hours(1));  // it has slept meanwhile
  EXPECT_TRUE(_player->IsPlaying());
  EXPECT_LT(_player->Progress(), 0.6f);
  _player->SetClip(film.get());  // another film takes its place
  _player->Play();
  // The player's time stands still until the new reel's first picture has told its length, but the
  // frames until then count here.
  EXPECT_NEAR(Until([&] { return _ended == 3; }), 1.5f, 0.5f);  // its first picture may take a while on a busy machine
  Frames(10);
  EXPECT_EQ(_ended, 3);
  _player->Play();
  Frames(1);
  Destroy(_object);  // while its next picture is decoded
  Frames(10);
}

TEST_F(VideoPlayerTest, AFrameThatHasTakenLongLeadsAFilmNeitherAheadNorBack) {
  const auto film = New<TextAsset>("film", SmallFilm());
  _player->SetClip(film.get());
  _player->Prepare();
  Until([this] { return _prepared == 1; });
  // Waits for the worker after each frame, so that the result doesn't depend on the machine's
  // speed.
  const auto run = [](std::chrono::milliseconds length) {
    FrameLoop::RunFrame(length);
    while (IsWorkingInBackground()) std::this_thread::yield();
  };
  // The player asks for its position plus the frame's length, of which at most 50 ms count: 600
  // gives 650, before the change, and 720 gives 770, after it. The next frame alone would give 721
  // + 1 = 722, so the picture would turn back if the player didn't keep the latest moment it asked
  // for.
  for (const auto& [milliseconds, isBlue] : {std::pair(600, false), {720, true}}) {  // The change is at 750.
    _player->Play();
    run(std::chrono::milliseconds(milliseconds));
    for (int frame = 0; frame < 10; ++frame) {
      run(std::chrono::milliseconds(1));
      EXPECT_EQ(Shown().b > 100, isBlue) << milliseconds << " + " << frame;
    }
  }
}

TEST_F(VideoPlayerTest, AFilmThatCannotBeReadIsLikeNone) {
  int errors = 0;
  const auto before = UnobservedErrors::SetHandler([&](const std::exception_ptr&) { ++errors; });
  const auto film = SmallFilm();
  const auto changed = [&](std::size_t place, std::string_view bytes) {
    return std::string(film).replace(place, bytes.size(), bytes);
  };
  constexpr std::size_t kSizeInThirdPicture = 131;
  const struct {
    std::string content;
    bool isPrepared;  // its first picture can be seen
  } cases[] = {{"no film", false},
               {film.substr(0, 60), false},
               {changed(12, "\xFF\xFF\xFF\xFF"), false},    // its size
               {changed(12, "\x20"), false},                // that of its pictures is another one
               {changed(16, std::string(8, '\0')), false},  // its rate
               {changed(kSizeInThirdPicture, "\x7F"), true}};
  for (int row = 0; const auto& [content, isPrepared] : cases) {
    const auto asset = New<TextAsset>("film", content);
    _prepared = _ended = errors = 0;
    _player->SetClip(asset.get());
    _player->Prepare();
    Until([this] { return _prepared == 1; });
    EXPECT_EQ(_player->HasClip(), isPrepared) << row;
    _player->Play();
    Until([this] { return _ended == 1; });
    Frames(10);
    EXPECT_FALSE(_player->HasClip()) << row;
    // The first error drops the clip, so no second one follows, whether the film fails while it is
    // prepared or while it plays.
    EXPECT_EQ(std::tuple(_prepared, _ended, errors), std::tuple(1, 1, 1)) << row;
    ++row;
  }
  UnobservedErrors::SetHandler(before);
}

}  // namespace
}  // namespace game
