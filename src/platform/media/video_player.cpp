#include "platform/media/video_player.h"

#include <chrono>

#include "platform/tasks/frame_loop.h"

namespace game {

void VideoPlayer::Play() {
  _position = 0;
  _state = State::Playing;
}

void VideoPlayer::OnFrame() {
  if (_state == State::Preparing) {
    _state = State::Stopped;
    Prepared.Raise();
  } else if (_state == State::Playing) {
    _position += std::chrono::duration<float>(GameTime::RealFrameDuration()).count();
    if (_position < _length) return;
    _state = State::Stopped;
    Ended.Raise();
  }
}

}  // namespace game
