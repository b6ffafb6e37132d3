#include "platform/media/video_player.h"

#include <algorithm>
#include <exception>
#include <optional>
#include <utility>

#include "platform/media/film.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"

namespace game {
namespace {

constexpr float kLongestNextFrame = 0.05f;  // seconds, however long the last one took

}  // namespace

// What a worker uses, even when the player is gone meanwhile.
struct VideoPlayer::Reel {
  std::string file;  // a copy, because the asset has to end on the main thread
  std::optional<Film> film;
  std::vector<Color32> pixels;
};

void VideoPlayer::OnWake() {
  if (!_picture) Hide();
}

void VideoPlayer::Hide() {
  if (const auto image = GetComponent<Image>()) image->AwaitSprite();
}

void VideoPlayer::SetClip(Ref<TextAsset> clip) {
  Stop();
  Hide();
  _clip = clip;
  if (!clip) _picture = nullptr;
  _reel = nullptr;
  _isDecoding = false;
  _seconds = 0;
  _position = _shown = 0;
}

void VideoPlayer::Prepare() {
  _state = State::Preparing;
  _position = _shown = 0;
}

void VideoPlayer::Play() {
  _state = State::Playing;
  _position = _shown = 0;
}

float VideoPlayer::Progress() const { return _seconds > 0 ? std::min(_position / _seconds, 1.0f) : 0; }

// A film stands still while the application is paused. The frame after that may be as long as the pause.
void VideoPlayer::OnPause(bool isPaused) {
  _isPaused = isPaused;
  _wasPaused = true;
}

void VideoPlayer::OnFrame() {
  if (_state == State::Stopped || std::exchange(_wasPaused, _isPaused) || _isPaused) return;
  if (!HasClip()) return Finish();
  if (!_reel) _reel = std::make_shared<Reel>(Reel{_clip->Content(), {}, {}});
  const auto frame = _state == State::Playing && _seconds > 0 ? GameTime::Delta() : 0;  // the first picture is due
  _position += frame;
  if (_seconds > 0 && _position >= _seconds) return Finish();
  if (_isDecoding) return;
  // Never back to an earlier picture, as after a frame that took long.
  _shown = std::max(_shown, _position + std::min(frame, kLongestNextFrame));
  ShowPicture(_shown).Forget();
}

// Another thread decodes. When it doesn't keep up, pictures are left out: the film keeps its time.
Task<> VideoPlayer::ShowPicture(float second) {
  const auto reel = _reel;
  _isDecoding = true;
  std::exception_ptr error;
  bool isNew = false;
  try {
    isNew = co_await RunInBackground([reel, second] {
      if (!reel->film) reel->film.emplace(reel->file);
      return reel->film->TryGetPicture(second, reel->pixels);
    });
  } catch (...) {
    error = std::current_exception();
  }
  if (reel != _reel) co_return;
  _isDecoding = false;
  if (error && IsCancellation(error)) std::rethrow_exception(error);  // the film is sound, but the game ends
  if (error) {
    const auto state = _state;
    SetClip(nullptr);
    _state = state;
    Finish();
    std::rethrow_exception(error);
  }
  _seconds = reel->film->Seconds();
  if (isNew) Show(*reel);
  if (_state == State::Preparing) Finish();
}

void VideoPlayer::Show(Reel& reel) {
  if (!_picture ||
      _picture->Size() != Vector2{static_cast<float>(reel.film->Width()), static_cast<float>(reel.film->Height())})
    _picture = New<Sprite>("Film", New<Texture>("Film", reel.film->Width(), reel.film->Height()));
  _picture->GetTexture()->Exchange(reel.pixels);
  GetComponent<Image>()->SetSprite(_picture.get());
}

void VideoPlayer::Finish() {
  const auto state = std::exchange(_state, State::Stopped);
  if (state != State::Stopped) (state == State::Playing ? Ended : Prepared).Raise();
}

}  // namespace game
