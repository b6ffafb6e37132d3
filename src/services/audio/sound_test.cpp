// The game's own banks, heard through the loopback device.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <cmath>
#include <ctime>
#include <fstream>
#include <regex>
#include <span>

#include "framework/assets/asset_provider.h"
#include "framework/testing/test_log.h"
#include "platform/audio/sound_bank.h"
#include "platform/device/application.h"
#include "platform/lockstep/input.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/speakers/recording.h"
#include "platform/speakers/speakers.h"
#include "platform/speakers/synthesiser.h"
#include "platform/storage/files.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "services/audio/battle_music_player.h"
#include "services/audio/entity_audio.h"
#include "simulation/combat/events.h"
#include "simulation/flow/battle_rules.h"
#include "simulation/testing/test_battle.h"

namespace game {
namespace {

using namespace std::chrono_literals;
using ::testing::AllOf;
using ::testing::HasSubstr;

// In decibels. A peak of -90 is an amplitude of about 0.00003, roughly one step of a 16-bit
// sample.
constexpr double kSilence = -90;

std::vector<std::filesystem::path> FilesBelow(const std::filesystem::path& folder) {
  std::vector<std::filesystem::path> files;
  for (const auto& entry : std::filesystem::recursive_directory_iterator(folder))
    if (entry.is_regular_file()) files.push_back(entry.path());
  return files;
}

// An empty span gives 0.
float Loudest(std::span<const float> samples) {
  float loudest = 0;
  for (const float sample : samples) loudest = std::max(loudest, std::abs(sample));
  return loudest;
}

// Levels are in decibels.
struct Heard {
  // The two channels are mean power over the whole time, while the peak is the largest single
  // sample of either.
  double left = 0;
  double right = 0;
  double peak = 0;
};

// One object plays two parts: it gives the wrapper a fixed address, so that no test depends on
// stored preferences, and it takes the callbacks of the asset provider.
class FixedAddresses final : public Implements<IMusicProtoConfigCache, IAssetProviderAnalyticsCallbacks> {
  std::string PreloaderBankContainerAddress() override { return ""; }
  std::string MusicConfigAddress() override { return "MusicConfig"; }
  std::string PreloaderEventReference() override { return ""; }
  void CacheData() override {}
  void OnRemoteAssetsPreloadStarted(std::int64_t, const std::string&) override {}
  void OnRemoteAssetsPreloadFailed(const std::exception_ptr&, const std::string&) override {}
  void OnRemoteAssetsPreloadFinished(std::int64_t, const std::string&, TimeSpan) override {}
};

class SoundTest : public ::testing::Test {
 protected:
  // The order matters: the classes are registered and the folder is set before the first asset is
  // loaded. The log is cleared so that a test reads only its own messages.
  SoundTest() {
    TestLog::Install().Clear();
    RegisterAudioClasses();
    Assets::UseFolder(Application::ContentFolder());
    Finish(_config->Initialize());
    Load("Audio/MasterBanks");
    for (const auto bus : {AudioBus::Music, AudioBus::VFX}) AudioVolumeHelper::SetVolume(bus, 1);
  }
  ~SoundTest() override {
    // This body runs before the members are destroyed, so the speakers are still there while the
    // loader and the scenes are cleaned up.
    _loader->Dispose();
    Scenes::Clear();
    FrameLoop::Shutdown();
  }

  // Returns only when the speakers have finished preparing, so that a level measured afterwards
  // doesn't depend on how fast that went.
  void Load(const std::string& container) {
    Finish(_loader->LoadBanks(AssetReference<AudioBankRefContainer>(container), {}));
    while (_speakers->IsPreparing()) Finish(Start([]() -> Task<> { co_await DelayFrames(2); }));
  }

  // Runs the game in frames of 20 ms and measures what the speakers give out, so 1200 ms are 60
  // frames and any remainder is dropped. The time must be at least 20 ms, because the sums are
  // divided by the number of samples.
  Heard Listen(std::chrono::milliseconds time, const std::function<void(int frame)>& eachFrame = nullptr) {
    // The tiny start values keep the logarithm finite: complete silence has a peak of -240 dB
    // instead of minus infinity.
    double power[2] = {1e-12, 1e-12}, peak = 1e-12, count = 0;
    for (int frame = 0; frame < time / 20ms; ++frame) {
      // Called before the frame runs, so a sound that it starts can be heard in the same frame.
      if (eachFrame) eachFrame(frame);
      FrameLoop::RunFrame(20ms);
      const auto samples = _speakers->Render(Speakers::kLoopbackRate / 50);
      for (std::size_t i = 0; i < samples.size(); ++i) {
        // The samples of the two channels alternate, left at even indices and right at odd ones.
        power[i % 2] += samples[i] * samples[i];
        peak = std::max<double>(peak, std::abs(samples[i]));
      }
      count += samples.size() / 2;
    }
    // Power takes the factor 10 and amplitude 20, which puts both on the same scale. A peak above
    // 0 dB is a sample beyond 1.
    return {10 * std::log10(power[0] / count), 10 * std::log10(power[1] / count), 20 * std::log10(peak)};
  }

  // Declared before _config, which is built from it, since members are initialised in this order.
  const std::shared_ptr<FixedAddresses> _fixed = New<FixedAddresses>();
  const std::shared_ptr<IMusicConfig> _config = New<MusicConfigWrapper>(New<AddressedAssetProvider>(_fixed), _fixed);
  const std::shared_ptr<AddressedAudioBankLoader> _loader = New<AddressedAudioBankLoader>();
  const std::shared_ptr<Speakers> _speakers = Speakers::OpenLoopback();
};

TEST_F(SoundTest, AShotIsHeardWhereTheListenerSeesIt) {
  Load("Audio/DefaultBanks");
  const auto camera = GameObject::Create("Camera");
  camera->AddComponent<SoundListener>();
  camera->GetTransform()->SetPosition({500, 0, 0});
  camera->GetTransform()->SetRotation(Quaternion::FromAngles({0, 180, 0}));  // +x is on its left
  const auto shot = [&](const Vector3& position) {
    Sound::PlayOneShot("event:/Weapons/Rifle", position);
    return Listen(1200ms);
  };

  // The listener stands at x = 500 and looks along -z, so this shot is 20 to its left and 30
  // ahead. The next is its mirror image.
  const auto left = shot({520, 0, -30});
  EXPECT_GT(left.left, left.right + 10);
  const auto right = shot({480, 0, -30});
  EXPECT_GT(right.right, right.left + 10);
  // The same direction at 190 instead of 30 must cost more than 10 dB, and at 250 the shot is out
  // of earshot.
  EXPECT_LT(shot({500, 0, -190}).peak, shot({500, 0, -30}).peak - 10);
  EXPECT_LT(shot({500, 0, -250}).peak, kSilence);
  AudioVolumeHelper::Mute(AudioBus::VFX, true);
  EXPECT_LT(shot({500, 0, -30}).peak, kSilence);
  // The mute belongs to the bus and not to this test's objects, so it is taken back here.
  AudioVolumeHelper::Mute(AudioBus::VFX, false);
}

TEST_F(SoundTest, ALoopEndsWithItsEmitterOrItsLastHandle) {
  Load("Audio/DefaultBanks");
  const auto emitter = GameObject::Create("Site")->AddComponent<SoundEmitter>();
  emitter->SetEvent("event:/Construction/Process");
  Sound handle("event:/Weapons/Flame");
  // Each case is a way to start a loop and a way to end it without calling Stop: the emitter's
  // object is switched off, or the only handle is replaced by an empty one.
  const std::pair<std::function<void()>, std::function<void()>> cases[] = {
      {[&] { emitter->Play(); }, [&] { emitter->GetGameObject()->SetActive(false); }},
      {[&] { handle.Play(); }, [&] { handle = {}; }},
  };
  for (const auto& [start, end] : cases) {
    start();
    // Neither these five seconds nor the 300 ms after the end are judged. They let the loop settle
    // and then die away.
    Listen(5s);
    EXPECT_GT(Listen(1s).peak, -40);
    end();
    Listen(300ms);
    EXPECT_LT(Listen(1s).peak, kSilence);
  }
}

TEST_F(SoundTest, AnEngineThatStartsAgainOnTheWayIsAsLoudAsBefore) {
  Load("Audio/DefaultBanks");
  const auto vehicle = Instantiate(LoadTemplate("Vehicle", R"({"VehicleEngineAudioComponent": {}, "children": {
      "EngineEmitter": {"SoundEmitter": {"event": "event:/Vehicles/Engine"}},
      "EngineStartTrigger": {"SoundParameterTrigger": {"emitter": "../EngineEmitter", "parameters": {"Load": 1}}}}})"));
  // The engine is updated in every frame with the same values, so after the first frame the
  // component sees no change of load.
  const auto drive = [&] {
    const auto engine = vehicle->GetComponent<VehicleEngineAudioComponent>();
    return Listen(2s, [&](int) { engine->UpdateEngineAudio(1, 0); }).left;
  };
  const auto before = drive();
  // The emitter is stopped behind the component's back, whose remembered load stays as it was. The
  // second drive is as loud only if the new sound gets its Load parameter too.
  vehicle->GetComponentInChildren<SoundEmitter>()->Stop();  // as when it gives way to nearer ones
  EXPECT_NEAR(drive(), before, 3);
}

TEST_F(SoundTest, APausedApplicationIsSilentAndALoopGoesOnAfterwards) {
  Load("Audio/DefaultBanks");
  Sound flame("event:/Weapons/Flame");
  flame.Play();
  Listen(5s);
  Application::Pauses().Raise(true);
  Listen(300ms);
  EXPECT_LT(Listen(1s).peak, kSilence);
  // Play isn't called again: the sound heard next is the loop from before the pause.
  Application::Pauses().Raise(false);
  EXPECT_GT(Listen(1s).peak, -40);
}

TEST_F(SoundTest, MusicIsHeardFromItsFirstBeatOn) {
  // Calls the loader directly, because Load would also wait for the speakers to be ready. The
  // first 100 ms have to be audible without that wait.
  Finish(_loader->LoadBanks(AssetReference<AudioBankRefContainer>("Audio/CoastlaneBanks"), {}));
  const Sound music("event:/MUSIC/Coastlane");
  music.Play();
  EXPECT_GT(Listen(100ms).peak, -50);
}

TEST_F(SoundTest, MusicThatStartsDuringAStopPlaysOn) {
  Load("Audio/LobbyBanks");
  const std::shared_ptr<IMusicPlayer> player = New<MusicPlayer>(_loader, _config);
  player->Play("event:/MUSIC/Usa").Forget();
  Listen(2s);
  // The task is kept, to see below that the stop runs to its end although other music has begun.
  const auto stop = player->Stop();
  // With a fade of one second the old piece is still at about 0.7 of its volume here, so the next
  // Play falls into the middle of the stop.
  Listen(300ms);
  player->Play("event:/MUSIC/Germany").Forget();
  Listen(2s);
  EXPECT_TRUE(stop.IsDone());
  // Had the stop worked on whatever is current when it ends, it would have silenced this second
  // piece.
  EXPECT_GT(Listen(1s).peak, -30);
  player->Stop().Forget();
  Listen(1200ms);
  EXPECT_LT(Listen(1s).peak, kSilence);
}

TEST_F(SoundTest, DamageBringsTheFightTrackInAndQuietTakesItOut) {
  const auto music = *_config->TryResolveMapMusicData("Coastlane");
  Load(music.containerRef.Address());
  const auto player = New<BattleMusicPlayer>(_loader, _config);
  const auto rules = std::make_shared<simulation::BattleRules>(simulation::test::LoadAssets());
  lockstep::BattleStart start{2, lockstep::ToBytes(simulation::test::MakeConfig())};
  // Time is advanced by hand, so the battle does nothing by itself while the music is measured.
  const auto runner = lockstep::SessionRunner::StartGame(rules, std::make_shared<lockstep::LocalInputSource>(start), {},
                                                         lockstep::DeltaTimeType::Manual);
  runner->Advance({});
  player->Play(music.eventRef, music.paramRef, {}).Forget();
  Listen(6s);

  simulation::EventOnDamage damage;
  // Searches the registered events for the number of this type. The event must be registered, or
  // the loop finds no end.
  for (damage.id = 0; rules->events.TypeOf(damage.id) != Type::Of<simulation::EventOnDamage>();) ++damage.id;
  // The event goes straight to the listeners, with no shot or victim in the simulation.
  lockstep::SessionRunner::Events()->Dispatch(damage, rules->events);
  Listen(2s);
  const auto fight = Listen(10s);
  Listen(70s);  // The music repeats every 80 s, so the same bars are compared.
  // The first measurement starts 2 s after the damage and this one 10 + 70 = 80 s later, with no
  // further damage between. The fight track has to account for at least 1.5 dB.
  EXPECT_GT(fight.left, Listen(10s).left + 1.5);
  player->Dispose();
}

TEST_F(SoundTest, AFullBattleDoesNotClip) {
  Load("Audio/DefaultBanks");
  Load("Audio/CoastlaneBanks");
  const Sound music("event:/MUSIC/Coastlane");
  music.SetParameter("BattleMode", 1);
  music.Play();
  // The numbers are frames of 20 ms: a rifle every 2 frames is 25 shots a second, a large
  // explosion every 40 is one in 0.8 s. In frame 0 all of them start together, which is the
  // hardest moment.
  const std::pair<const char*, int> framesBetween[] = {
      {"Weapons/Rifle", 2},   {"Weapons/MachineGun", 1},   {"Weapons/HeavyMachineGun", 3}, {"Weapons/Cannon", 15},
      {"Weapons/Rocket", 9},  {"Weapons/HeavyCannon", 20}, {"Explosions/Small", 10},       {"Explosions/Large", 40},
      {"Deaths/Vehicle", 35}, {"Deaths/Infantry", 6}};
  const auto heard = Listen(10s, [&](int frame) {
    for (const auto& [name, between] : framesBetween)
      if (frame % between == 0) Sound::PlayOneShot(Format("event:/{0}", name), {frame % 7 * 10.f - 30, -30, 30});
  });
  // Guards the other check: a battle that is hardly audible would never clip.
  EXPECT_GT(heard.left, -25);
  EXPECT_LT(heard.peak, 0.01);  // Samples are floats: only the limiter keeps them there.
}

TEST_F(SoundTest, ARecordingThatIsMissingOrDamagedIsSilentAndTheOthersAreHeard) {
  // Read before the assets are pointed at the temporary folder, while the content folder is still
  // plainly in use.
  const auto sound = ReadFile(Application::ContentFolder() / "Audio/Voices/usa_crew/Select1.opus");
  const TemporaryFolder folder;
  ReplaceFile(folder.Path() / "Sound.opus", sound);
  // The first 60 bytes are a genuine beginning, so the damage shows only when the file is read
  // further.
  ReplaceFile(folder.Path() / "Damaged.opus", sound.substr(0, 60));
  ReplaceFile(folder.Path() / "Banks.json", R"({"Name": "Banks", "BankRefs": ["Bank"]})");
  ReplaceFile(folder.Path() / "Bank.json", R"({"events": {"sound": {"tracks": [{"file": "Sound.opus"}]},
      "damaged": {"tracks": [{"file": "Damaged.opus"}]}, "missing": {"tracks": [{"file": "Missing.opus"}]}}})");
  Assets::UseFolder(folder.Path());
  Load("Banks");
  // The audible sound comes last, so that none of it is left over while the other two are
  // measured.
  const std::pair<const char*, bool> cases[] = {{"damaged", false}, {"missing", false}, {"sound", true}};
  for (const auto& [path, isHeard] : cases) {
    Sound::PlayOneShot(path);
    EXPECT_EQ(Listen(1s).peak > kSilence, isHeard) << path;
  }
  EXPECT_THAT(TestLog::Install().Text(), AllOf(HasSubstr("Damaged.opus"), HasSubstr("Missing.opus")));
}

TEST(RecordingTest, HoldsNoMoreThanWasAskedForWhateverIsInTheFile) {
  const auto file = ReadFile(Application::ContentFolder() / "Audio/Voices/usa_crew/Select1.opus");
  // The second argument is a length in seconds. Ten are enough for the whole recording, whose
  // sample count is the bound for the shortened files below.
  const auto whole = Recording::Read(file, 10);
  EXPECT_FALSE(whole.isDamaged);
  EXPECT_EQ(whole.rate, 16000);
  // Inverts one byte at a time, at each position in the file, and also cuts the file there,
  // beginning with an empty one.
  for (std::size_t i = 0; i < file.size(); ++i) {
    auto changed = file;
    changed[i] = static_cast<char>(~changed[i]);
    const auto recording = Recording::Read(changed, 0.1f);
    // A tenth of a second at 16000 is 1600 samples, and one more is allowed for rounding. The rate
    // is taken from the result, since the changed byte may have altered it.
    EXPECT_LE(std::ssize(recording.samples), recording.rate / 10 + 1) << i;
    EXPECT_LE(Recording::Read(file.substr(0, i), 10).samples.size(), whole.samples.size()) << i;
  }
}

// Gives the samples of a track from its recording, or from the synthesiser if it names no file. A
// recording may not be longer than its event: 2 s at 16000 leave room for 32000 samples.
std::vector<float> SamplesOf(const SoundEvent& event, const SoundTrack& track) {
  if (track.file.empty()) return Synthesiser::Render(event, track);
  const auto recording = Recording::Read(ReadFile(Application::ContentFolder() / track.file), 100);
  EXPECT_FALSE(recording.isDamaged) << track.file;
  const auto most = static_cast<std::size_t>(event.length * static_cast<float>(recording.rate));
  EXPECT_LE(recording.samples.size(), most) << track.file << " is cut off";
  return recording.samples;
}

TEST(SoundContentTest, EveryPathThatIsNamedIsInABankAndEveryLoopIsSeamless) {
  const auto content = Application::ContentFolder();
  const auto master = SoundBank::FromText(ReadFile(content / "Audio/Banks/Master.json"));
  // Collects the paths of all banks for the search at the end. A path that is already in it stands
  // in two banks, or twice, and fails.
  std::set<std::string> known;
  for (const auto& file : FilesBelow(content / "Audio/Banks")) {
    auto bank = SoundBank::FromText(ReadFile(file));
    // The banks may use the instruments of the master bank. Insert leaves existing keys alone, so
    // a bank's own instrument of the same name wins.
    bank.instruments.insert(master.instruments.begin(), master.instruments.end());
    for (auto& [path, event] : bank.events) {
      EXPECT_TRUE(known.insert(path).second) << path;
      for (auto& track : event.tracks) {
        for (auto& part : track.parts)
          if (!part.instrument.empty()) part.layers = bank.instruments.at(part.instrument);
        // Must come after the loop above, which gives the parts that name an instrument their
        // layers. An unknown instrument makes at() throw and fails the test.
        const auto samples = SamplesOf(event, track);
        // The largest jump between neighbouring samples is the measure for the seam: if it is 0.2,
        // the jump from the last sample back to the first must stay below 0.1 to pass unnoticed.
        float steepest = 0;
        for (std::size_t i = 1; i < samples.size(); ++i)
          steepest = std::max(steepest, std::abs(samples[i] - samples[i - 1]));
        // A track whose samples hardly move is silent, and would pass the seam check for nothing.
        EXPECT_GT(steepest, 1e-4f) << path;
        if (event.loops)
          EXPECT_LT(std::abs(samples.back() - samples[0]), steepest / 2) << path;
        else if (event.range.far > 0)  // What has died away would keep others from being heard.
          EXPECT_GT(Loudest({samples.end() - samples.size() / 4, samples.end()}), Loudest(samples) / 1000) << path;
        // For listening by hand: with this variable set, each synthesised track is written as raw
        // 32-bit floats. The first 7 characters, "event:/", are dropped and the track's index is
        // added, so track 0 of event:/Weapons/Rifle becomes Weapons_Rifle0.f32.
        if (const char* const folder = std::getenv("GAME_SOUND_FOLDER"); folder && track.file.empty())
          std::ofstream(Format("{0}/{1}{2}.f32", folder, std::regex_replace(path.substr(7), std::regex("/"), "_"),
                               &track - event.tracks.data()))
              .write(reinterpret_cast<const char*>(samples.data()), std::ssize(samples) * 4);
      }
    }
  }

  // The sources are expected in src beside the content folder.
  for (const auto& folder : {content, content.parent_path() / "src"}) {
    for (const auto& file : FilesBelow(folder)) {
      const auto kind = file.extension();
      const auto name = file.stem().string();
      // Tests and benchmarks are left out, as they may name paths that no bank has.
      if ((kind != ".json" && kind != ".cpp") || name.ends_with("_test") || name.ends_with("_bench")) continue;
      const auto text = ReadFile(file);
      for (auto at = text.find("\"event:/"); at != std::string::npos; at = text.find("\"event:/", at + 1)) {
        // Takes what stands between the quotes. With the opening one at 10 and the closing one at
        // 31, the path starts at 11 and has 20 characters. A path that is put together at run time
        // from such a literal would be reported as unknown.
        const auto path = text.substr(at + 1, text.find('"', at + 1) - at - 1);
        EXPECT_TRUE(known.contains(path)) << path << " in " << file;
      }
    }
  }
}

}  // namespace
}  // namespace game
