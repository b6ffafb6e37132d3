#pragma once

#include "platform/core/event.h"
#include "platform/scene/component.h"

namespace game {

// Plays a clip. There is no decoder yet: a clip is known by its length only, and nothing of it is seen.
class VideoPlayer final : public Component {
 public:
  Event<> Prepared;
  Event<> Ended;

  void Prepare() { _state = State::Preparing; }
  void Play();
  void Stop() { _state = State::Stopped; }
  bool IsPlaying() const { return _state == State::Playing; }
  bool HasClip() const { return _length > 0; }

  void Visit(Fields& fields) override { fields("length", _length); }

 protected:
  void OnFrame() override;

 private:
  enum class State : std::uint8_t { Stopped, Preparing, Playing };

  float _length = 0;  // seconds
  float _position = 0;
  State _state = State::Stopped;
};

}  // namespace game
