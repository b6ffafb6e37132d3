#include "platform/speakers/speakers.h"

#define AL_ALEXT_PROTOTYPES
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/alext.h>
#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <future>
#include <string>
#include <string_view>

#include "platform/audio/sound_bank.h"
#include "platform/core/detached.h"
#include "platform/device/application.h"
#include "platform/logging/console.h"
#include "platform/speakers/recording.h"
#include "platform/speakers/synthesiser.h"
#include "platform/tasks/background.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"

namespace game {

using namespace std::chrono_literals;

struct Speakers::Device {
  ALCdevice* handle;
  ALCcontext* context;

  ~Device();
};

namespace {

using StoredTrack = Speakers::StoredTrack;

// The gain of the whole, which the sounds' own levels leave to the limiter.
constexpr float kGain = 2;

// A sound server that hangs answers after half a minute, or never. The game stands still for it no longer than that.
constexpr auto kLongestWait = 1s;

// Null where there is none.
std::unique_ptr<Speakers::Device> OpenDevice(ALCdevice* handle, std::vector<ALCint> attributes = {}) {
  if (!handle) return nullptr;
  attributes.insert(attributes.end(), {ALC_OUTPUT_LIMITER_SOFT, ALC_TRUE, ALC_HRTF_SOFT, ALC_FALSE, 0});
  auto device = std::make_unique<Speakers::Device>(handle, alcCreateContext(handle, attributes.data()));
  return device->context ? std::move(device) : nullptr;
}

// Null where there is none.
void* FindInAlsa(const char* function) {
  static void* const library = dlopen("libasound.so.2", RTLD_LAZY);  // the one that OpenAL loads
  return library ? dlsym(library, function) : nullptr;
}

void IgnoreError(const char*, int, const char*, int, const char*, ...) {}  // as ALSA calls it

// Without a sound device, OpenAL and ALSA below it fill the terminal with errors. Whoever looks for the reason sets the
// variable himself, to more than the 0 that a game finds after its restart.
void KeepLibrariesQuiet() {
  setenv("ALSOFT_LOGLEVEL", "0", /*replace=*/0);
  if (std::getenv("ALSOFT_LOGLEVEL") != std::string_view("0")) return;
  void* const setHandler = FindInAlsa("snd_lib_error_set_handler");
  if (setHandler) reinterpret_cast<int (*)(decltype(&IgnoreError))>(setHandler)(&IgnoreError);
}

// OpenAL reads alsoft.conf in the folders of this variable, the last one first, and then the player's own.
void AddSettings() {
  const char* const set = std::getenv("XDG_CONFIG_DIRS");
  const std::string folders = set && *set ? set : "/etc/xdg";
  const auto own = ":" + (Application::ContentFolder() / "Audio").string();
  if (!folders.ends_with(own)) setenv("XDG_CONFIG_DIRS", (folders + own).c_str(), /*replace=*/1);
}

// Where no sound server runs at the first attempt, OpenAL stays with ALSA. That leads to a server which has come since,
// but only once it has read its settings again.
void RefreshAlsa() {
  if (void* const forget = FindInAlsa("snd_config_update_free_global")) reinterpret_cast<int (*)()>(forget)();
}

// Half as large as what the synthesiser makes.
std::vector<std::int16_t> ToIntegers(const std::vector<float>& samples) {
  std::vector<std::int16_t> integers(samples.size());
  std::ranges::transform(samples, integers.begin(), [](float sample) {
    return static_cast<std::int16_t>(std::lrint(std::clamp(sample, -1.f, 1.f) * 32767));
  });
  return integers;
}

StoredTrack RenderTrack(const SoundEvent& event, const SoundTrack& track) {
  if (!track.recording) return {ToIntegers(Synthesiser::Render(event, track)), Synthesiser::kSampleRate};
  auto recording = Recording::Read(*track.recording, event.length);
  if (recording.isDamaged) Console::Warning("The recording {0} is damaged.", track.file);
  float peak = 1e-9f;
  for (const float sample : recording.samples) peak = std::max(peak, std::abs(sample));
  for (float& sample : recording.samples) sample *= std::pow(10.f, track.peakDb / 20) / peak;
  return {ToIntegers(recording.samples), recording.rate};
}

// The samples are too many to be copied on the main thread.
Task<std::vector<std::shared_ptr<const StoredTrack>>> RenderTracks(std::shared_ptr<const SoundEvent> event) {
  return WhenAll(StartAll(event->tracks, [&](const SoundTrack& track) {
    return RunInBackground([event, &track] { return std::make_shared<const StoredTrack>(RenderTrack(*event, track)); });
  }));
}

void Steer(ALuint source, const Voice& voice) {
  alSourcef(source, AL_GAIN, voice.gain);
  alSourcef(source, AL_PITCH, voice.pitch);
  alSource3f(source, AL_POSITION, voice.direction.x, voice.direction.y, -voice.direction.z);  // OpenAL looks along -z
}

auto OrderOf(const auto& voiceOrSource) { return std::pair(voiceOrSource.run, voiceOrSource.track); }

}  // namespace

Speakers::Device::~Device() {
  alcMakeContextCurrent(nullptr);
  const auto close = [device = handle, last = context] {
    if (last) alcDestroyContext(last);
    alcCloseDevice(device);
  };
  RunDetached(close).wait_for(kLongestWait);
}

Task<> Speakers::KeepOpen() {
  constexpr auto kPeriod = 2s;
  KeepLibrariesQuiet();
  AddSettings();
  bool isPaused = false;
  const auto pauses = Application::Pauses().Subscribe([&](bool value) { isPaused = value; });
  std::shared_ptr<Speakers> speakers;
  for (bool isFirst = true;; isFirst = false) {
    auto opening = RunDetached([] {
      RefreshAlsa();
      return OpenDevice(alcOpenDevice(nullptr));
    });
    if (isFirst) opening.wait_for(kLongestWait);  // so that the first music is heard from its beginning
    co_await WaitUntil([&] { return opening.wait_for(0s) == std::future_status::ready; });
    if (auto device = opening.get()) {
      speakers = New<Speakers>(std::move(device));
      speakers->_isPaused = isPaused;
    } else if (isFirst) {
      Console::Log("There is no sound device. The game goes on without sound.");
    }
    do co_await Delay(kPeriod);
    while (speakers && speakers->IsConnected());
    speakers = nullptr;  // before there are others
  }
}

std::shared_ptr<Speakers> Speakers::OpenLoopback() {
  return New<Speakers>(OpenDevice(
      alcLoopbackOpenDeviceSOFT(nullptr),
      {ALC_FORMAT_CHANNELS_SOFT, ALC_STEREO_SOFT, ALC_FORMAT_TYPE_SOFT, ALC_FLOAT_SOFT, ALC_FREQUENCY, kLoopbackRate}));
}

Speakers::Speakers(std::unique_ptr<Device> device) : _device(std::move(device)), _freeSources(Mixer::kMostVoices) {
  alcMakeContextCurrent(_device->context);
  alDistanceModel(AL_NONE);  // the mixer has applied the distance already
  alListenerf(AL_GAIN, kGain);
  alGenSources(static_cast<ALsizei>(_freeSources.size()), _freeSources.data());
  _pauses = Application::Pauses().Subscribe([this](bool isPaused) {
    _isPaused = isPaused;
    if (isPaused) Play({});  // a paused application may have no further frame
  });
  _connection = Mixer::Connect(*this);
}

Speakers::~Speakers() {
  _connection.End();
  for (const auto& source : _sources) End(source);
  alDeleteSources(static_cast<ALsizei>(_freeSources.size()), _freeSources.data());
  for (const auto& [event, buffers] : _buffers) alDeleteBuffers(static_cast<ALsizei>(buffers.size()), buffers.data());
}

bool Speakers::IsConnected() const {
  ALCint isConnected = 0;
  alcGetIntegerv(_device->handle, ALC_CONNECTED, 1, &isConnected);
  return isConnected;
}

std::vector<float> Speakers::Render(int frames) {
  std::vector<float> samples(2 * static_cast<std::size_t>(frames));
  alcRenderSamplesSOFT(_device->handle, samples.data(), frames);
  return samples;
}

void Speakers::Prepare(std::shared_ptr<const SoundEvent> event) {
  const auto isLoop = [](const auto& other) { return other->loops; };
  const auto next = _unprepared.begin() + !_unprepared.empty();
  const auto place = event->loops ? std::find_if_not(next, _unprepared.end(), isLoop) : _unprepared.end();
  _unprepared.insert(place, std::move(event));
  if (!std::exchange(_isPreparing, true)) PrepareAll(SharedOf(this)).Forget();
}

bool Speakers::IsReady(const SoundEvent& event) const {
  return std::ranges::none_of(_unprepared, [&](const auto& other) { return other.get() == &event; });
}

// The task doesn't keep the speakers, so that the device closes when its owner lets go.
Task<> Speakers::PrepareAll(std::weak_ptr<Speakers> weak) {
  for (auto self = weak.lock(); self;) {
    if (self->_unprepared.empty()) {
      self->_isPreparing = false;
      co_return;
    }
    const auto event = self->_unprepared.front();
    self = nullptr;
    auto rendering = RenderTracks(event);
    co_await rendering.Ended();
    self = weak.lock();
    const bool isStillWanted = self && std::erase(self->_unprepared, event) > 0;
    if (!isStillWanted || IsCancellation(rendering.Error())) continue;
    if (rendering.Error())
      Console::Exception(rendering.Error());
    else
      self->Store(*event, co_await std::move(rendering));
  }
}

void Speakers::Store(const SoundEvent& event, const std::vector<std::shared_ptr<const StoredTrack>>& tracks) {
  for (const auto& track : tracks) {
    const auto& [samples, rate] = *track;
    auto& buffer = _buffers[&event].emplace_back();
    alGenBuffers(1, &buffer);
    alBufferData(buffer, AL_FORMAT_MONO16, samples.data(), static_cast<ALsizei>(samples.size() * sizeof(std::int16_t)),
                 rate);
  }
}

void Speakers::Discard(const SoundEvent& event) {
  std::erase_if(_unprepared, [&](const auto& other) { return other.get() == &event; });
  std::erase_if(_sources, [&](const Source& source) {
    if (source.event == &event) End(source);
    return source.event == &event;
  });
  if (const auto buffers = _buffers.extract(&event))
    alDeleteBuffers(static_cast<ALsizei>(buffers.mapped().size()), buffers.mapped().data());
}

void Speakers::Play(std::span<const Voice> voices) {
  if (_isPaused) voices = {};
  const auto order = [](const auto& item) { return OrderOf(item); };
  std::erase_if(_sources, [&](const Source& source) {
    const bool hasEnded = !std::ranges::binary_search(voices, OrderOf(source), {}, order);
    if (hasEnded) End(source);
    return hasEnded;
  });
  _starting.clear();
  alDeferUpdatesSOFT();
  for (const auto& voice : voices) {
    const auto source = std::ranges::lower_bound(_sources, OrderOf(voice), {}, order);
    if (source != _sources.end() && OrderOf(*source) == OrderOf(voice))
      Steer(source->id, voice);
    else if (_buffers.contains(voice.event))
      Begin(voice);
    else
      Hurry(voice.event);
  }
  alProcessUpdatesSOFT();
  // One call, so that the tracks of an event start on the same sample.
  if (!_starting.empty()) alSourcePlayv(static_cast<ALsizei>(_starting.size()), _starting.data());
}

void Speakers::Hurry(const SoundEvent* event) {
  const auto found = std::ranges::find_if(_unprepared, [&](const auto& other) { return other.get() == event; });
  if (found != _unprepared.end() && found != _unprepared.begin()) std::iter_swap(_unprepared.begin() + 1, found);
}

void Speakers::Begin(const Voice& voice) {
  const auto& event = *voice.event;
  if (!event.loops && voice.age >= event.length) return;
  const auto id = _freeSources.back();
  _freeSources.pop_back();
  alSourcei(id, AL_BUFFER, static_cast<ALint>(_buffers.at(&event)[voice.track]));
  alSourcei(id, AL_LOOPING, event.loops);
  alSourcef(id, AL_SEC_OFFSET, static_cast<float>(std::fmod(voice.age, event.length)));
  Steer(id, voice);
  _starting.push_back(id);
  const auto place = std::ranges::lower_bound(_sources, OrderOf(voice), {}, &OrderOf<Source>);
  _sources.insert(place, {voice.run, voice.track, &event, id});
}

void Speakers::End(const Source& source) {
  alSourceStop(source.id);
  alSourcei(source.id, AL_BUFFER, 0);
  _freeSources.push_back(source.id);
}

}  // namespace game
