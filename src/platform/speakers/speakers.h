// Plays the mixer's voices through OpenAL for as long as it lives. There is one at a time. While the application is
// paused, minimised or behind a phone call, nothing is heard.
#pragma once

#include <cstdint>
#include <deque>
#include <memory>
#include <unordered_map>
#include <vector>

#include "platform/audio/mixer.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"

namespace game {

// Samples are made in the background, one event at a time and loops first. A sound that starts before its samples are
// there joins in where it has got to.
class Speakers final : public Object, ISoundOutput {
 public:
  static constexpr int kLoopbackRate = 48000;

  // Plays until the frame loop shuts down. When the device is lost, or while there is none, it looks for another one.
  static Task<> KeepOpen();
  // Plays into memory, and only when Render is called.
  static std::shared_ptr<Speakers> OpenLoopback();

  struct Device;
  struct StoredTrack {
    std::vector<std::int16_t> samples;
    int rate;
  };
  explicit Speakers(std::unique_ptr<Device> device);
  ~Speakers() override;

  bool IsPreparing() const { return _isPreparing; }
  std::vector<float> Render(int frames);  // left and right samples in turn

 private:
  struct Source {
    std::uint64_t run;
    std::size_t track;
    const SoundEvent* event;
    unsigned id;
  };

  void Prepare(std::shared_ptr<const SoundEvent> event) override;
  bool IsReady(const SoundEvent& event) const override;
  void Discard(const SoundEvent& event) override;
  void Play(std::span<const Voice> voices) override;

  bool IsConnected() const;
  static Task<> PrepareAll(std::weak_ptr<Speakers> weak);
  void Store(const SoundEvent& event, const std::vector<std::shared_ptr<const StoredTrack>>& tracks);
  void Hurry(const SoundEvent* event);
  void Begin(const Voice& voice);
  void End(const Source& source);

  const std::unique_ptr<Device> _device;
  std::deque<std::shared_ptr<const SoundEvent>> _unprepared;  // the first one is being made
  bool _isPreparing = false;
  std::unordered_map<const SoundEvent*, std::vector<unsigned>> _buffers;  // one for each track
  std::vector<unsigned> _freeSources;
  std::vector<Source> _sources;  // in the order of the voices
  std::vector<unsigned> _starting;
  bool _isPaused = false;
  Subscription _pauses;
  Subscription _connection;
};

}  // namespace game
