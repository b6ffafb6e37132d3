#include "platform/media/video_player.h"

#include <gmock/gmock.h>

#include <string>

#include "platform/core/unobserved_errors.h"
#include "platform/scene/scenes.h"
#include "platform/testing/frames.h"
#include "platform/ui/image.h"

namespace game {
namespace {

// Of 64 by 64 pixels, four pictures a second: three red ones, then three blue ones.
constexpr std::string_view kFilm =
    "444b49460000200041563031400040000400000001000000060000000000000026000000000000000000000012000a0a0000"
    "0002afff9b5f30083216100087000002000000001aaad040bcc4ae7c20569ec0160000000100000000000000120032123003"
    "80800000469380000200000080009c50160000000200000000000000120032123004c10002004693800002000000800097c0"
    "1f00000003000000000000001200321b3006c2040400469380000200000080001f6874645eb4043eb86efc16000000040000"
    "0000000000120032123008c4088600469380000200000080009f4015000000050000000000000012003211300ac80d180046"
    "93800002000000800093";

std::string Bytes(std::string_view digits) {
  std::string bytes;
  for (std::size_t i = 0; i < digits.size(); i += 2)
    bytes += static_cast<char>(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
  return bytes;
}

class VideoPlayerTest : public ::testing::Test {
 protected:
  ~VideoPlayerTest() override { Scenes::Clear(); }

  // Runs frames until then; returns the seconds that have passed for the player.
  template <class Condition>
  static float Until(const Condition& condition) {
    const auto start = GameTime::RealNow();
    Finish([](auto isOver) -> Task<> { co_await WaitUntil(isOver); }(condition), kTestFrame);
    return GameTime::RealNow() - start;
  }
  Color32 Shown() const { return _image->GetSprite()->GetTexture()->Pixels()[0]; }

  const Ref<GameObject> _object = GameObject::Create("film");
  const Ref<Image> _image = _object->AddComponent<Image>();
  const Ref<VideoPlayer> _player = _object->AddComponent<VideoPlayer>();
  int _prepared = 0, _ended = 0;
  const Subscription _links[2] = {_player->Prepared.Subscribe([this] { ++_prepared; }),
                                  _player->Ended.Subscribe([this] { ++_ended; })};
};

TEST_F(VideoPlayerTest, ShowsAFilmInItsColoursAndTime) {
  const auto film = New<TextAsset>("film", Bytes(kFilm));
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
}

TEST_F(VideoPlayerTest, ADamagedFilmIsLikeNone) {
  int errors = 0;
  const auto before = UnobservedErrors::SetHandler([&](const std::exception_ptr&) { ++errors; });
  auto bytes = Bytes(kFilm);
  for (std::size_t i = 60; i < bytes.size(); i += 3) bytes[i] = 'x';
  for (const auto& content : {std::string("no film"), bytes}) {
    const auto film = New<TextAsset>("film", content);
    _prepared = errors = 0;
    _player->SetClip(film.get());
    _player->Prepare();
    Until([this] { return _prepared == 1; });
    Frames(1);
    EXPECT_FALSE(_player->HasClip());
    EXPECT_EQ(errors, 1);
  }
  UnobservedErrors::SetHandler(before);
}

}  // namespace
}  // namespace game
