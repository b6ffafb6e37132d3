// Sounds and music, by the paths that their designers gave them:
//
//   Sound::PlayOneShot("event:/META/MetaTap");
//
//   _search = Sound("event:/UI/search_time");
//   _search.Play();
//
// They live on the frame clock, whether or not there is a device to hear them. Main thread only.
#pragma once

#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>

#include "platform/core/event.h"
#include "platform/scene/component.h"
#include "platform/scene/math.h"
#include "platform/tasks/task.h"

namespace game {

struct SoundInstance;

enum class StopMode : std::uint8_t { AllowFadeOut, Immediate };

// A handle to one instance of an event; copies stand for the same instance. When the last handle goes, a loop fades
// out and any other sound plays to its end. A handle to nothing, or to an event that no loaded bank has, is silent.
class Sound {
 public:
  Sound() = default;
  explicit Sound(std::string path);

  static bool Exists(std::string_view path);
  static void PlayOneShot(const std::string& path, const Vector3& position = {});
  // Raised with the path and the position at every start, also for an event that no bank has.
  static Event<const std::string&, const Vector3&>& Starts();

  explicit operator bool() const { return _instance != nullptr; }
  bool operator==(const Sound&) const = default;

  void Play() const;  // from the beginning, also when it is playing
  void Stop(StopMode mode = StopMode::AllowFadeOut) const;
  bool IsPlaying() const;  // false from the call of Stop on
  bool Loops() const;

  float Volume() const;
  void SetVolume(float volume) const;
  float Parameter(std::string_view name) const;  // 0 until it is set
  void SetParameter(std::string_view name, float value) const;
  void SetPosition(const Vector3& position) const;
  void Follow(Ref<Transform> transform) const;

 private:
  std::shared_ptr<SoundInstance> _instance;
};

// Plays one event where its object stands. A loop follows the object and ends when the emitter is disabled.
class SoundEmitter final : public Component {
 public:
  void SetEvent(std::string path) { _event = std::move(path); }

  void Play();  // a loop that is playing goes on; any other sound overlaps the one before
  void Stop() const { _sound.Stop(); }
  bool IsPlaying() const { return _sound.IsPlaying(); }
  void SetParameter(std::string_view name, float value) const { _sound.SetParameter(name, value); }

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  Task<> PlayInPlace();

  std::string _event;  // the emitter is silent without one
  bool _playOnEnable = false;
  bool _playsSoon = false;
  Sound _sound;
};

// Sets parameters of the sound that an emitter is playing.
class SoundParameterTrigger final : public Component {
 public:
  void Trigger() const;
  void Visit(Fields& fields) override;

 private:
  Ref<SoundEmitter> _emitter;
  std::map<std::string, float> _parameters;
};

// Where the player hears from, facing along the object's z axis. The listener that was enabled last is the one in use.
class SoundListener final : public Component {
 protected:
  void OnEnable() override;
  void OnDisable() override;
};

void RegisterSoundClasses();

}  // namespace game
