#pragma once

#include <string>
#include <utility>

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"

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

  // Plays to its end; nobody can stop it.
  static void PlayOneShot(const std::string& path, const Vector3& position = {}) { OneShots().Raise(path, position); }
  static Event<const std::string&, const Vector3&>& OneShots();

 private:
  std::string _path;
  bool _isPlaying = false;
};

// Plays one sound where its object stands.
class SoundEmitter final : public Component {
 public:
  void Play() const;
  void Visit(Fields& fields) override { fields("event", _event); }

 private:
  std::string _event;  // silent without one
};

// Where in the scene the player hears from.
class SoundListener final : public Component {};

}  // namespace game
