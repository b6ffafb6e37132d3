/*
 * Turns the sounds that were started into a list of voices for the output, once per frame. All of
 * it works on one MixerState, whose first use also registers Update for the last phase of the
 * frame. Start lets an instance in after checking rest, earshot and the event's limit. Update then
 * eases the music's loudness, hands over the voices, and only afterwards ages the sounds and drops
 * the stopped ones, so a sound that began in this frame reaches the output at age 0. Without an
 * output the sounds age and end all the same.
 */
#include "platform/audio/mixer.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <random>
#include <ranges>
#include <set>
#include <vector>

#include "platform/audio/sound_instance.h"
#include "platform/logging/console.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

using State = SoundInstance::State;

// A fade runs from 1 to 0 in this time, so a frame of 50 ms takes off a third.
constexpr float kFadeOutSeconds = 0.15f;
constexpr float kHushDecibelsPerSecond = 40;
constexpr auto kMusicBus = "Music";
// A device plays a little behind the frame clock, so a sound is kept for this long beyond its length.
constexpr float kOutputLatencySeconds = 0.05f;

struct Bus {
  float volume = 1;
  bool isMuted = false;
};

struct Ear {
  Vector3 position;
  Quaternion fromWorld;
};

// Kept by path and not in the instance, because PlayOneShot makes a new instance for each start.
struct LastStart {
  double restsUntil = 0;
  std::size_t pick = 0;
};

struct MixerState {
  std::map<std::string, std::shared_ptr<const SoundBank>> banks;
  // The transparent std::less<> lets FindEvent search by string_view without building a string.
  std::map<std::string, std::shared_ptr<const SoundEvent>, std::less<>> events;
  std::map<std::string, Bus> buses;
  std::vector<std::shared_ptr<SoundInstance>> playing;  // in the order of their starts
  float hush = 0;                                       // decibels by which the music is softer at present
  std::vector<Ref<Transform>> listeners;
  std::set<std::string> reportedPaths;
  double now = 0;                               // seconds
  std::map<std::string, LastStart> lastStarts;  // of events that rest or pick, by path
  std::minstd_rand chance;                      // its own, so that sounds don't change what the game draws
  std::uint64_t lastRun = 0;
  ISoundOutput* output = nullptr;
  std::vector<Voice> voices;
  Subscription frames;
};

// Declared ahead because TheMixer registers Update, which itself calls TheMixer.
void Update();

MixerState& TheMixer() {
  // It is never destroyed: scene objects may stop their sounds up to the very end of the program.
  static auto& state = *new MixerState{.frames = FrameLoop::AddListener(FramePhase::Last, &Update)};
  return state;
}

// The bank's own instrument wins; after it the loaded banks are searched in the order of their
// names. The result refers into a bank, so it has to be copied before that bank goes.
const std::vector<SoundLayer>& FindInstrument(const std::string& name, const SoundBank& bank) {
  if (const auto own = bank.instruments.find(name); own != bank.instruments.end()) return own->second;
  for (const auto& [bankName, other] : TheMixer().banks)
    if (const auto found = other->instruments.find(name); found != other->instruments.end()) return found->second;
  throw FormatException(Format("No loaded bank has the instrument {0}.", name));
}

// Copies the layers into the parts, replacing what was there, so that the other bank may be
// unloaded later. It must run while the bank can still be changed.
void ResolveInstruments(SoundBank& bank) {
  for (auto& [path, event] : bank.events)
    for (auto& track : event.tracks)
      for (auto& part : track.parts)
        if (!part.instrument.empty()) part.layers = FindInstrument(part.instrument, bank);
}

// Any track but the last one: nobody says the same thing twice in a row.
std::size_t PickTrack(const SoundEvent& event, std::size_t last, std::minstd_rand& chance) {
  // With 3 tracks and a last of 2, others is 2 and the result is (3 + 0) % 3 = 0 or (3 + 1) % 3 =
  // 1. A single track is handled apart, as it would mean a division by 0. There must be at least
  // one track.
  const auto others = event.tracks.size() - 1;
  return others == 0 ? 0 : (last + 1 + chance() % others) % event.tracks.size();
}

// The default range of 0 to 0 gives no place. Where this holds, far - near, by which AddVoices
// divides, is above 0.
bool HasPlace(const SoundEvent& event) { return event.range.far > event.range.near; }

bool IsAudible(const Bus& bus) { return !bus.isMuted && bus.volume > 0; }

// From 1 to 0.5, a parameter of 0.5 gives 0.75; a parameter of 3 counts as 1 and gives 0.5.
float Factor(const ParameterRange& range, const SoundInstance& sound) {
  if (range.parameter.empty()) return 1;
  return std::lerp(range.from, range.to, std::clamp(sound.Parameter(range.parameter), 0.f, 1.f));
}

Ear EarOf(MixerState& mixer) {
  std::erase(mixer.listeners, nullptr);
  if (mixer.listeners.empty()) return {};
  return {mixer.listeners.back()->Position(), mixer.listeners.back()->Rotation().Inverse()};
}

// In world axes; only AddVoices turns it into the listener's. Once the followed transform is gone,
// the position that Advance noted last takes over.
Vector3 OffsetOf(const SoundInstance& sound, const Ear& ear) {
  return (sound.followed ? sound.followed->Position() : sound.position) - ear.position;
}

// Says whether there is room now. Whoever wants a loop to be heard starts it again when it has given way: by age they
// would do so in turns, frame after frame. So the farthest one gives way, or doesn't start.
bool MakeRoomFor(const SoundInstance& sound, MixerState& mixer) {
  const auto& event = *sound.event;
  // Sounds that are fading out don't count, so for a moment more than the limit can be heard.
  const auto isSame = [&](const auto& other) { return other->event.get() == &event && other->state == State::Playing; };
  if (std::ranges::count_if(mixer.playing, isSame) < event.most) return true;
  // The list is in the order of starts, so the first match is the oldest.
  auto given = std::ranges::find_if(mixer.playing, isSame);
  if (event.loops && HasPlace(event)) {
    const auto ear = EarOf(mixer);
    // Other events get -1, below any real distance, so the maximum is a sound of this event.
    const auto distance = [&](const auto& other) { return isSame(other) ? Length(OffsetOf(*other, ear)) : -1; };
    given = std::ranges::max_element(mixer.playing, {}, distance);
    // At equal distance the newcomer is refused too, or two engines side by side would keep
    // replacing each other.
    if (Length(OffsetOf(sound, ear)) >= distance(*given)) return false;
  }
  // One of this frame hasn't been heard yet. Fading out, a whole army's answers would add up to a bang.
  (*given)->Stop((*given)->age == 0 ? StopMode::Immediate : StopMode::AllowFadeOut);
  return true;
}

void AddVoices(const SoundInstance& sound, const Ear& ear, MixerState& mixer) {
  const auto& event = *sound.event;
  const auto& bus = mixer.buses[event.bus];
  float gain = bus.isMuted ? 0 : bus.volume * sound.volume * sound.fade;
  // A hush of 20 decibels makes a factor of 0.1.
  if (event.bus == kMusicBus) gain *= std::pow(10.f, -mixer.hush / 20);
  Vector3 direction;
  if (HasPlace(event)) {
    const auto [near, far] = event.range;
    const auto offset = OffsetOf(sound, ear);
    // With a range of 10 to 100, a sound at 40 gets 60 / 90, about 0.67; closer than 10 it is
    // clamped to 1.
    gain *= std::clamp((far - Length(offset)) / (far - near), 0.f, 1.f);
    direction = Normalized(ear.fromWorld * offset);
  }
  const auto count = event.picks ? 1 : event.tracks.size();
  // Silent sounds take up no voices. An event whose tracks don't all fit is left out whole, though
  // a smaller one may still find room after it.
  if (gain <= 0 || mixer.voices.size() + count > Mixer::kMostVoices) return;
  for (std::size_t i = 0; i < event.tracks.size(); ++i) {
    if (event.picks && i != sound.pick) continue;
    const auto& track = event.tracks[i];
    mixer.voices.push_back({sound.run, &event, i, sound.age, gain * Factor(track.gainBy, sound),
                            sound.pitch * Factor(track.pitchBy, sound), direction});
  }
}

void PlayVoices(MixerState& mixer) {
  const auto ear = EarOf(mixer);
  // Where there are too many, those without a place go first: music, voices and the interface. Then the newest, since
  // the others are dying away.
  mixer.voices.clear();
  for (const bool hasPlace : {false, true})
    for (const auto& sound : mixer.playing | std::views::reverse)
      if (sound->state != State::Stopped && HasPlace(*sound->event) == hasPlace) AddVoices(*sound, ear, mixer);
  // They were gathered newest first, but the output expects them in ascending order.
  std::ranges::sort(mixer.voices, {}, [](const Voice& voice) { return std::pair(voice.run, voice.track); });
  mixer.output->Play(mixer.voices);
}

void Advance(SoundInstance& sound, float seconds) {
  // Age counts seconds of the event, not of the clock: at a pitch of 2 a sound is over in half the
  // time.
  sound.age += seconds * sound.pitch;
  if (sound.followed) sound.position = sound.followed->Position();  // where it fades out once that is gone
  if (sound.state == State::FadingOut) sound.fade -= seconds / kFadeOutSeconds;
  const bool isOver = !sound.event->loops && sound.age > sound.event->length + kOutputLatencySeconds;
  if (isOver || sound.fade <= 0) sound.state = State::Stopped;
}

// The strongest hush counts, not the sum. A sound that is fading out or on a silent bus no longer
// holds the music down.
void Hush(MixerState& mixer, float seconds) {
  float hush = 0;
  for (const auto& sound : mixer.playing)
    if (sound->state == State::Playing && IsAudible(mixer.buses[sound->event->bus]))
      hush = std::max(hush, sound->event->hush);
  // At 100 ms a frame this is 4 decibels, so a hush of 20 is reached in the fifth frame.
  const float step = kHushDecibelsPerSecond * seconds;
  mixer.hush = std::clamp(hush, mixer.hush - step, mixer.hush + step);
}

void Update() {
  auto& mixer = TheMixer();
  const float seconds = GameTime::Delta();
  mixer.now += seconds;
  Hush(mixer, seconds);
  if (mixer.output) PlayVoices(mixer);
  for (const auto& sound : mixer.playing) {
    // Only the list itself still holds the instance, so no handle is left that could stop the
    // loop. Copying the pointer in this loop would break the test.
    const bool isForgotten = sound.use_count() == 1;
    if (isForgotten && sound->event->loops) sound->Stop(StopMode::AllowFadeOut);
    Advance(*sound, seconds);
  }
  std::erase_if(mixer.playing, [](const auto& sound) { return sound->state == State::Stopped; });
}

}  // namespace

void Mixer::LoadBank(const std::string& name, std::string_view json) { LoadBank(name, SoundBank::FromText(json)); }

void Mixer::LoadBank(const std::string& name, SoundBank loaded) {
  const auto bank = std::make_shared<SoundBank>(std::move(loaded));
  // This may throw, so it comes before anything is replaced: after a failure the old bank of this
  // name is still in use.
  ResolveInstruments(*bank);
  UnloadBank(name);
  auto& mixer = TheMixer();
  mixer.banks[name] = bank;
  for (const auto& [path, event] : bank->events) {
    // The pointer leads to the event but shares ownership of the whole bank, so an instance that
    // holds an event keeps it valid after unloading.
    const auto& shared = mixer.events[path] = {bank, &event};
    if (mixer.output) mixer.output->Prepare(shared);
  }
}

void Mixer::UnloadBank(const std::string& name) {
  auto& mixer = TheMixer();
  // The extracted node keeps the bank alive until the function returns, while its events are still
  // being used below.
  const auto bank = mixer.banks.extract(name);
  if (!bank) return;
  for (const auto& [path, event] : bank.mapped()->events) {
    for (const auto& sound : mixer.playing)
      if (sound->event.get() == &event) sound->Stop(StopMode::Immediate);
    // A bank loaded later may have taken over this path; its event has to stay.
    if (FindEvent(path).get() == &event) mixer.events.erase(path);
    if (mixer.output) mixer.output->Discard(event);
  }
}

bool Mixer::IsBankReady(const std::string& name) {
  const auto& mixer = TheMixer();
  const auto bank = mixer.banks.find(name);
  // Without the bank or an output there is nothing to wait for.
  if (bank == mixer.banks.end() || !mixer.output) return true;
  return std::ranges::all_of(bank->second->events, [&](const auto& entry) {
    const auto& event = entry.second;
    return !event.loops || event.bus != kMusicBus || mixer.output->IsReady(event);
  });
}

// A bus that nobody has named before is created here with a volume of 1.
float Mixer::BusVolume(const std::string& bus) { return TheMixer().buses[bus].volume; }

void Mixer::SetBusVolume(const std::string& bus, float volume) { TheMixer().buses[bus].volume = volume; }

void Mixer::MuteBus(const std::string& bus, bool isMuted) { TheMixer().buses[bus].isMuted = isMuted; }

Subscription Mixer::Connect(ISoundOutput& output) {
  auto& mixer = TheMixer();
  mixer.output = &output;
  // Events loaded before the output came are announced here, later ones by LoadBank.
  for (const auto& [path, event] : mixer.events) output.Prepare(event);
  return Subscription([] { TheMixer().output = nullptr; });
}

std::shared_ptr<const SoundEvent> Mixer::FindEvent(std::string_view path) {
  const auto& events = TheMixer().events;
  const auto found = events.find(path);
  return found == events.end() ? nullptr : found->second;
}

void Mixer::Start(const std::shared_ptr<SoundInstance>& instance) {
  auto& mixer = TheMixer();
  // A restarted instance must not count against its own limit, and it moves to the end of the list
  // as the newest. Every early return below leaves it stopped.
  std::erase(mixer.playing, instance);
  instance->state = State::Stopped;
  // Looked up anew at each start, so a handle made before its bank was loaded works afterwards.
  instance->event = FindEvent(instance->path);
  if (!instance->event) {
    if (!mixer.banks.empty() && mixer.reportedPaths.insert(instance->path).second)
      Console::Warning("No loaded bank has the sound {0}", instance->path);
    return;
  }
  const auto& event = *instance->event;
  if (event.rest > 0 || event.picks) {
    auto& last = mixer.lastStarts[instance->path];
    // A call too far away to be heard must not begin the rest, or it would silence a nearer one.
    const bool isOutOfEarshot = HasPlace(event) && Length(OffsetOf(*instance, EarOf(mixer))) >= event.range.far;
    if (mixer.now < last.restsUntil || isOutOfEarshot) return;
    last.restsUntil = mixer.now + event.rest;
    instance->pick = last.pick = PickTrack(event, last.pick, mixer.chance);
  }
  if (!MakeRoomFor(*instance, mixer)) return;
  instance->state = State::Playing;
  // A new number for each start lets the output tell a restart from a sound that goes on.
  instance->run = ++mixer.lastRun;
  instance->age = 0;
  instance->fade = 1;
  // A pitch of 1 with a vary of 0.1 gives 0.9 to 1.1.
  instance->pitch = event.pitch + event.vary * std::uniform_real_distribution<float>(-1, 1)(mixer.chance);
  mixer.playing.push_back(instance);
}

void Mixer::AddListener(Ref<Transform> listener) { TheMixer().listeners.push_back(listener); }

void Mixer::RemoveListener(Ref<Transform> listener) { std::erase(TheMixer().listeners, listener); }

}  // namespace game
