// The banks, the buses and the sounds that are playing. At the end of every frame the mixer tells its output what is
// to be heard. Main thread only.
#pragma once

#include <cstdint>
#include <memory>
#include <span>
#include <string>
#include <string_view>

#include "platform/core/subscription.h"
#include "platform/scene/math.h"
#include "platform/scene/ref.h"

namespace game {

class Transform;
struct SoundBank;
struct SoundEvent;
struct SoundInstance;

// One track of a playing sound, as the listener hears it in this frame.
struct Voice {
  std::uint64_t run;  // equal for the tracks of one start of a sound
  const SoundEvent* event;
  std::size_t track;
  double age;  // seconds into the event
  float gain;
  float pitch;
  Vector3 direction;  // x is to the listener's right and z ahead; zero for a sound without a place
};

// Makes voices audible.
class ISoundOutput {
 public:
  virtual ~ISoundOutput() = default;
  virtual void Prepare(std::shared_ptr<const SoundEvent> event) = 0;  // its bank has been loaded
  virtual bool IsReady(const SoundEvent& event) const = 0;            // whether it can be heard from its beginning
  virtual void Discard(const SoundEvent& event) = 0;                  // its bank has been unloaded
  // The voices are in ascending order of run and track. Those of the last frame that are missing have ended.
  virtual void Play(std::span<const Voice> voices) = 0;
};

class Mixer {
 public:
  static constexpr std::size_t kMostVoices = 64;

  // Raises a FormatException when the text is not a bank. Loading a name again replaces that bank.
  static void LoadBank(const std::string& name, std::string_view json);
  static void LoadBank(const std::string& name, SoundBank bank);  // with its recordings
  // Whether its music can begin. Other sounds join in as soon as they can.
  static bool IsBankReady(const std::string& name);
  static void UnloadBank(const std::string& name);  // stops its sounds

  // A bus is named as events name it: "Music".
  static float BusVolume(const std::string& bus);
  static void SetBusVolume(const std::string& bus, float volume);
  static void MuteBus(const std::string& bus, bool isMuted);

  // The output is used until the subscription ends.
  static Subscription Connect(ISoundOutput& output);

 private:
  friend class Sound;
  friend class SoundListener;

  static std::shared_ptr<const SoundEvent> FindEvent(std::string_view path);
  static void Start(const std::shared_ptr<SoundInstance>& instance);
  static void AddListener(Ref<Transform> listener);
  static void RemoveListener(Ref<Transform> listener);
};

}  // namespace game
