#pragma once

#include <string>
#include <utility>

#include "platform/scene/component.h"

namespace game {

// A sound or a piece of music, by the path that its designers gave it: "event:/Intro/Main". There is no mixer yet: it
// knows whether it plays, and nobody hears it.
class Sound {
 public:
  explicit Sound(std::string path) : _path(std::move(path)) {}

  const std::string& Path() const { return _path; }
  bool IsPlaying() const { return _isPlaying; }
  void Play() { _isPlaying = true; }
  void Stop() { _isPlaying = false; }  // it fades out by itself

 private:
  std::string _path;
  bool _isPlaying = false;
};

// Where in the scene the player hears from.
class SoundListener final : public Component {};

}  // namespace game
