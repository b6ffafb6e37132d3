/*
 * Checks through the public interface which voices reach the output, frame by frame. The fixture
 * is itself the output: it loads a small bank, and its Play notes what the mixer hands over. The
 * tests start sounds, run frames of chosen lengths, and compare those notes with what the limits,
 * rests, distances and fades should leave. The mixer is shared by the whole process, so the
 * fixture's destructor undoes what the tests changed.
 */
#include "platform/audio/mixer.h"

#include <gmock/gmock.h>

#include <cmath>
#include <map>
#include <set>
#include <utility>

#include "platform/audio/sound.h"
#include "platform/audio/sound_bank.h"
#include "platform/scene/template.h"
#include "platform/scene/transform.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using Counts = std::map<std::string, int>;
using Starts = std::vector<std::pair<std::string, int>>;

// Fields left out take the defaults of SoundEvent: a length of 1 second, the bus VFX and a limit
// of 4. The shot's limit of 100 leaves only kMostVoices to hold it back.
constexpr auto kBank = R"({"events": {
  "shot": {"range": [10, 100], "most": 100, "tracks": [{}]},
  "answer": {"most": 2, "tracks": [{}]},
  "jingle": {"hush": 20, "tracks": [{}]},
  "call": {"rest": 5, "picks": true, "tracks": [{}, {}, {}]},
  "engine": {"range": [10, 100], "loops": true, "most": 2, "tracks": [{}]},
  "music": {"bus": "Music", "loops": true, "tracks": [{}]}
}})";

// A voice carries no path, so the name is worked out from the fields. An event added to the bank
// needs a trait that sets it apart here.
std::string NameOf(const SoundEvent& event) {
  if (event.loops) return event.range.far > 0 ? "engine" : "music";
  if (event.hush > 0) return "jingle";
  if (event.picks) return "call";
  return event.range.far > 0 ? "shot" : "answer";
}

class MixerTest : public ::testing::Test, public ISoundOutput {
 protected:
  MixerTest() { Mixer::LoadBank("Test", kBank); }
  ~MixerTest() override {
    Mixer::UnloadBank("Test");
    Mixer::SetBusVolume("VFX", 1);
  }

  static void Start(const std::string& path, int times) {
    while (times-- > 0) Sound::PlayOneShot(path);
  }

  // Only heard begins anew with each frame. The gains and tracks keep their last value for a sound
  // that is missing, and runs grows until a test clears it.
  Counts heard;
  std::map<std::string, float> gains;
  std::map<std::string, std::size_t> tracks;
  std::set<std::uint64_t> runs;

 private:
  void Prepare(std::shared_ptr<const SoundEvent>) override {}
  bool IsReady(const SoundEvent&) const override { return true; }
  void Discard(const SoundEvent&) override {}
  void Play(std::span<const Voice> voices) override {
    heard.clear();
    for (const auto& voice : voices) {
      ++heard[NameOf(*voice.event)];
      gains[NameOf(*voice.event)] = voice.gain;
      tracks[NameOf(*voice.event)] = voice.track;
      runs.insert(voice.run);
    }
  }
  // Declared last, so it ends first, while the members that Play writes to still exist.
  Subscription _connection = Mixer::Connect(*this);
};

TEST_F(MixerTest, OfTooManySoundsThoseAreHeardThatMatter) {
  // Without a listener the shots are at distance 0 and at full gain. An answer has no place and is
  // served first, which leaves 63 of the 64 voices for shots.
  const std::pair<Starts, Counts> cases[] = {
      {{{"answer", 1}}, {{"answer", 1}}},
      {{{"answer", 20}}, {{"answer", 2}}},  // the others don't fade out: nobody has heard them
      {{{"shot", 70}}, {{"shot", 64}}},
      {{{"shot", 70}, {"answer", 1}}, {{"answer", 1}, {"shot", 63}}},
      {{{"answer", 1}, {"shot", 70}}, {{"answer", 1}, {"shot", 63}}},
  };
  for (const auto& [starts, expected] : cases) {
    for (const auto& [path, times] : starts) Start(path, times);
    FrameLoop::RunFrame(100ms);
    EXPECT_EQ(heard, expected);
    // This takes the sounds beyond their length of 1 second, so that none is left for the next
    // case.
    FrameLoop::RunFrame(2s);
    FrameLoop::RunFrame(2s);
  }
}

TEST_F(MixerTest, MusicIsSofterWhileAJingleIsHeard) {
  const Sound music("music");
  music.Play();
  // On a bus with a volume of 0 the jingle can't be heard, so the music must keep its gain of 1.
  for (const float volume : {1.f, 0.f}) {
    Mixer::SetBusVolume("VFX", volume);
    Start("jingle", 1);
    // The hush grows by 4 decibels a frame and is at 20 from the fifth on; the jingle is then 0.9
    // seconds old and still playing.
    Frames(9, 100ms);
    EXPECT_NEAR(gains["music"], volume > 0 ? 0.1f : 1, 1e-3) << volume;
    // The jingle ends in the second of these frames, and five more bring the music back.
    Frames(9, 100ms);
    EXPECT_EQ(gains["music"], 1);
  }
}

TEST_F(MixerTest, ACallRestsAndIsNeverTheSameTwiceInARow) {
  std::set<std::size_t> all;
  for (int call = 0; call < 20; ++call) {
    // 3 is no track of the call, so a value left over from the last round can't pass for a new
    // one.
    const auto last = std::exchange(tracks["call"], 3);
    Start("call", 2);
    FrameLoop::RunFrame(2s);
    EXPECT_EQ(heard, (Counts{{"call", 1}}));
    EXPECT_NE(tracks["call"], last);
    all.insert(tracks["call"]);
    // This is 2 seconds into a rest of 5. Three frames of 2 seconds make 6, so the next round may
    // call again.
    Start("call", 1);
    FrameLoop::RunFrame(2s);
    EXPECT_EQ(heard, Counts());
    FrameLoop::RunFrame(2s);
  }
  EXPECT_EQ(all.size(), 3);
}

TEST_F(MixerTest, WhatIsPutInItsPlaceAsItAppearsIsHeardOnceAndFromThere) {
  RegisterSoundClasses();
  std::vector<Vector3> places;
  const auto starts =
      Sound::Starts().Subscribe([&](const std::string&, const Vector3& place) { places.push_back(place); });
  const auto plane = Instantiate(LoadTemplate("Plane", R"({"SoundEmitter": {"event": "shot", "playOnEnable": true}})"));
  // Switched off, moved and on again before any frame has run: the start must wait for the final
  // place and happen only once.
  plane->SetActive(false);
  plane->GetTransform()->SetPosition({40, 0, 0});
  plane->SetActive(true);
  Frames(2);
  EXPECT_THAT(places, ::testing::ElementsAre(Vector3{40, 0, 0}));
}

TEST_F(MixerTest, ALoopFadesOutWhereItsObjectWasLast) {
  RegisterSoundClasses();
  const auto original = LoadTemplate("Car", R"({"SoundEmitter": {"event": "engine"}})");
  const auto useElsewhere = [](Ref<GameObject> car) {  // as pools do
    car->SetActive(false);
    car->GetTransform()->SetPosition({});
    car->SetActive(true);
  };
  // The plus signs turn both lambdas into the same pointer type, without which the braces would
  // not form a list.
  for (const std::function<void(Ref<GameObject>)>& end : {+[](Ref<GameObject> car) { Destroy(car); }, +useElsewhere}) {
    const auto car = Instantiate(original);
    car->GetComponent<SoundEmitter>()->Play();
    Frames(1, 50ms);
    EXPECT_EQ(heard, (Counts{{"engine", 1}}));
    // Beyond the range of 100, so the engine falls silent while it goes on playing.
    car->GetTransform()->SetPosition({200, 0, 0});
    Frames(1, 50ms);
    EXPECT_EQ(heard, Counts());
    end(car);
    // Five frames of 20 ms stay within the fade of 150 ms. If the sound still followed the reused
    // car to the origin, it would be heard here.
    for (int i = 0; i < 5; ++i) {
      Frames(1, 20ms);
      EXPECT_EQ(heard, Counts()) << i;
    }
  }
}

// A vehicle that drives has its engine started again as soon as it is silent.
TEST_F(MixerTest, OfTooManyEnginesTheNearestGoOn) {
  RegisterSoundClasses();
  const auto original = LoadTemplate("Car", R"({"SoundEmitter": {"event": "engine"}})");
  std::vector<Ref<SoundEmitter>> engines;
  // With a limit of 2, the engine at 40 displaces the one at 60, and the one at 200 is refused.
  for (const float place : {60.f, 20.f, 40.f, 200.f}) {
    const auto car = Instantiate(original);
    car->GetTransform()->SetPosition({place, 0, 0});
    engines.push_back(car->GetComponent<SoundEmitter>());
  }
  for (int frame = 0; frame < 60; ++frame) {
    for (const auto& engine : engines)
      if (!engine->IsPlaying()) engine->Play();
    Frames(1, 20ms);
    // From here on only the two engines that go on should add runs; taking turns would give a new
    // number at each restart.
    if (frame == 30) runs.clear();
  }
  EXPECT_EQ(runs.size(), 2);
  EXPECT_TRUE(engines[1]->IsPlaying() && engines[2]->IsPlaying());
  for (const auto& engine : engines) Destroy(engine->GetGameObject());
}

}  // namespace
}  // namespace game
