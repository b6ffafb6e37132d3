/*
 * Tests the loading of scenes, the spawning of objects for events, the fetching of the asset
 * catalogue and the background downloads. The fixture writes small JSON files to a temporary
 * folder, points the assets at it and registers one fake object for several global services. The
 * tests start coroutines, finish them or run frames by hand, and then compare what the fakes have
 * recorded. Loader, services and scenes are shared by the whole process, so a test has to leave
 * them as the next one expects them.
 */
#include <gmock/gmock.h>

#include <thread>

#include "framework/locators/global_services.h"
#include "framework/testing/fake_clock.h"
#include "platform/assets/assets.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"
#include "platform/testing/test_server.h"
#include "protomodel/battlepass/battlePass.proto.h"
#include "protomodel/runtime/json.h"
#include "protomodel/visual/environmentVisual.proto.h"
#include "services/scenes/map_visuals.h"
#include "services/scenes/remote_assets_initialization.h"
#include "services/scenes/remote_assets_shadow_loader.h"
#include "services/scenes/scene_loader.h"
#include "services/scenes/scene_names.h"

namespace game {
namespace {

using protomodel::config::Config;
using protomodel::player::Profile;
using ::testing::ElementsAre;
using ::testing::IsEmpty;

// Everything around the scene loader, and what it hears.
class Surroundings final : public Implements<ISceneLoadingScreen, ILoadingFunnelStageSetter, IRemoteAssetsShadowLoader,
                                             IRemoteAssetsShadowLoaderAnalytics, IDownloadProgress> {
 public:
  // Calls the progress function at once, so that one which can't be called yet fails here. The
  // last part of the entry reads "False" as long as the progress is at most 1.
  void SetLoading(std::function<float()> progress, float from, float to) override {
    log.push_back(Format("bar {0}-{1} {2}", from, to, progress() > 1));
  }
  // Hands itself out as the receiver of the progress, whose reports it ignores.
  std::shared_ptr<IDownloadProgress> ShowDownload(float from, float to) override {
    log.push_back(Format("download {0}-{1}", from, to));
    return SharedOf(this);
  }
  void HideDownload() override { log.emplace_back("hide"); }
  // Stays open for a frame, so the loader really has to wait for the popup before it tries again.
  Task<> ShowDownloadFailure() override {
    log.emplace_back("popup");
    co_await NextFrame();
  }
  void SetCurrentStage(LoadingFunnelStage stage) override { stages.push_back(stage); }
  void AddTime(LoadingFunnelStage, std::int64_t) override {}
  void Report(const DownloadStatus&) override {}
  void RemoteAssetsDownloadingProgressTracking(const std::string& place) override { log.push_back(place); }
  // The same counter decides whether a download is needed: at 0 everything counts as loaded.
  Task<bool> AreAllResourcesLoaded() override { return FromResult(failures == 0); }
  Subscription SubscribeOnLoadProgress(std::shared_ptr<IDownloadProgress>) override { return {}; }
  Task<> LoadAllRemoteAssets(CancellationToken) override {
    // The counter is compared before it falls. Starting from 3, the first two calls throw and the
    // third succeeds and leaves 0, which AreAllResourcesLoaded then reads as complete.
    if (failures-- > 1) throw Exception("lost");
    co_return;
  }

  std::vector<std::string> log;
  std::vector<LoadingFunnelStage> stages;
  int failures = 0;
};

class ScenesTest : public ::testing::Test {
 protected:
  // Coastlane lies where the catalogue finds it, with "_Scene" behind its name, and Lootbox in the
  // application's own folder, so both sources are covered. Broken is cut off after its first brace
  // to make the parsing fail.
  ScenesTest() {
    RegisterSceneObjects();
    Write("Coastlane_Scene.json", R"({"children": {"Sea": {}}})");
    Write("Scenes/Lootbox.json", R"({"children": {"Box": {}}})");
    Write("Scenes/Broken.json", "{");
    Write("Tree.json", "{}");
    Write("Snowman.json", "{}");
    Assets::UseFolder(_folder.Path());
    ContainerBuilder builder;
    // One object answers for each interface it implements, so the entries in its log keep their
    // order across the services.
    builder.RegisterInstance(around).AsImplementedInterfaces();
    GlobalServices::Initialize(builder.Build());
  }
  // The body runs before the members are destroyed, so the folder is still there while the
  // services and the scenes go.
  ~ScenesTest() override {
    GlobalServices::Reset();
    Scenes::Clear();
  }
  void Write(const std::string& file, const std::string& content) {
    // Needed for names with a folder in them, such as "Scenes/Lootbox.json".
    create_directories((_folder.Path() / file).parent_path());
    ReplaceFile(_folder.Path() / file, content);
  }

  TemporaryFolder _folder;
  std::shared_ptr<Surroundings> around = New<Surroundings>();
  SceneLoader& loader = SceneLoader::Instance();
};

// Covers a whole run, a repeated load, an unload with a second run beside it, and a run that
// fails.
TEST_F(ScenesTest, StepsRunInTheirOrder) {
  bool isDone = false;
  loader.LoadScene("Coastlane", 0.2f, 0.8f).LoadScene("Lootbox").LoadScene("Nowhere").SetActiveScene("Coastlane");
  // The action is itself a step, so the loader is busy while it runs and must refuse the scene.
  // IsBusy then gives true, which also proves that the action was reached after the unknown scene
  // "Nowhere".
  const auto run = loader.SetAction([&] { isDone = loader.LoadScene("Refused").IsBusy(); }).Execute();
  Finish(run);
  EXPECT_TRUE(isDone);
  EXPECT_FALSE(loader.IsBusy());
  EXPECT_EQ(Scenes::Active()->Name(), "Coastlane");
  EXPECT_TRUE(Scenes::Find("Lootbox"));
  using enum LoadingFunnelStage;
  // Five stages belong to Coastlane, which is downloaded first, three to Lootbox, two to
  // "Nowhere", which ends as invalid without ending the run, and two to the activation. The
  // exchange empties the list for the next check.
  EXPECT_THAT(
      std::exchange(around->stages, {}),
      ElementsAre(SceneDownloadingAssetStarted, SceneDownloadingAssetFinished, SceneValidation, SceneLoadingStarted,
                  SceneLoadingFinished, SceneValidation, SceneLoadingStarted, SceneLoadingFinished, SceneValidation,
                  SceneInvalid, SceneActivationStarted, SceneActivationFinished));
  // Of the three loads just the first has a range, so there is one bar.
  EXPECT_THAT(around->log, ElementsAre("bar 0.2-0.8 False"));

  Finish(loader.LoadScene("Coastlane").LoadScene("Lootbox", 0, 1).Execute());  // they are there
  EXPECT_THAT(around->stages, IsEmpty());
  // The second unload of Coastlane finds nothing to unload and must not fail the run.
  const auto unload = loader.UnloadScene("Coastlane").UnloadScene("Lootbox").UnloadScene("Coastlane").Execute();
  EXPECT_TRUE(loader.IsBusy());
  // The first run is still under way, so this one returns at once and leaves its steps alone.
  Finish(loader.Execute());  // logs an error
  Finish(unload);
  EXPECT_FALSE(Scenes::Find("Coastlane") || Scenes::Find("Lootbox"));

  EXPECT_THROW(Finish(loader.LoadScene("Broken").LoadScene("Lootbox").Execute()), Exception);
  EXPECT_FALSE(loader.IsBusy());
  // Had the failed run kept its remaining step, this one would load Lootbox.
  Finish(loader.Execute());
  EXPECT_FALSE(Scenes::Find("Lootbox"));
  EXPECT_TRUE(SceneName::IsBattleScene("Coastlane_Chapter1"));
  EXPECT_FALSE(SceneName::IsBattleScene("UnitsShow"));
}

// With 3 in the counter two downloads fail and the third succeeds.
TEST_F(ScenesTest, FailedDownloadsAreTriedAgain) {
  around->failures = 3;
  Finish(loader.LoadScene("Lootbox", 0.5f, 1).Execute());
  // The download has its own range and is shown once for the three attempts, with a popup after
  // each of the two failures. The scene's bar follows when the download is hidden.
  EXPECT_THAT(around->log, ElementsAre("LoadHangar", "download 0-0.8", "popup", "popup", "hide", "bar 0.5-1 False"));
  EXPECT_TRUE(Scenes::Find("Lootbox"));
}

class Visual final : public Implements<IMapVisualConfig> {
 public:
  const SceneVisualConfig* TryGetSceneVisualConfig(const std::string&) const override { return nullptr; }
  // Replaces "tree" alone; for other ids the spawner has to fall back to its default prefab.
  std::optional<AssetReferenceGameObjectAdapter> FindSceneObject(const std::string& id) const override {
    return id == "tree" ? std::optional(AssetReferenceGameObjectAdapter("Snowman")) : std::nullopt;
  }
};

TEST_F(ScenesTest, SceneObjectsFollowTheEvents) {
  // The first event has no environment and the second names a visual that the factory below
  // doesn't know, so the search must go on to the third.
  auto profile = std::make_shared<Profile>(protomodel::FromJson<Profile>(
      R"({"eventsCollection": {"activeEvents": [{"id": "unknown"}, {"id": "plain"}, {"id": "winter"}]}})"));
  auto config = std::make_shared<Config>(protomodel::FromJson<Config>(
      R"({"eventEnvironments": {"plain": {"MapsVisual": "none"}, "winter": {"MapsVisual": "snow"}}})"));
  // The functions capture the locals by reference, so later changes to the profile and the
  // configuration show in the next spawn.
  MapVisualHelper::Initialize([&] { return profile; }, [&] { return config; },
                              [](const std::string& id) { return id == "snow" ? New<Visual>() : nullptr; });
  SceneGraphicTierPropsLoader::SetTier([] { return PresetTier::High; });
  // Doubled braces stand for single ones in the format, so "tree" gives {"SceneObjectSpawner":
  // {"_id": "tree", "_defaultPrefab": ["Tree"]}}.
  for (const std::string id : {"tree", "house"})
    Write(id + ".json", Format(R"({{"SceneObjectSpawner": {{"_id": "{0}", "_defaultPrefab": ["Tree"]}}}})", id));
  Write("Props.json", R"({"SceneGraphicTierPropsLoader": {"_props": [
    {"Tier": "High", "Asset": ["Tree"]}, {"Tier": "Low", "Asset": ["Snowman"]}, {"Tier": "High"}]}})");
  // Names the folder again now that it holds the new files.
  Assets::UseFolder(_folder.Path());
  const auto spawn = [](const std::string& id) {
    const auto spot = Finish(Assets::Instantiate<SceneObjectSpawner>(id));
    // An empty name means that the spot has spawned nothing.
    return spot->spawnedGO ? spot->spawnedGO->Name() : "";
  };
  EXPECT_EQ(spawn("tree"), "Snowman");
  EXPECT_EQ(spawn("house"), "Tree");
  profile->eventsCollection.Clear();
  EXPECT_EQ(spawn("tree"), "Tree");
  // With no event active, the environment set for the whole configuration takes over.
  config->environmentVisual.Set().MapsVisual = "snow";
  EXPECT_EQ(spawn("tree"), "Snowman");

  Finish(Assets::Instantiate("Props"));
  // Counted before the frame in which the props appear. Of the three entries one adds a child:
  // "Low" is the wrong tier, and the last has the right tier but no asset.
  const auto before = Scenes::Active()->GetTransform()->ChildCount();
  FrameLoop::RunFrame({});
  EXPECT_EQ(Scenes::Active()->GetTransform()->ChildCount(), before + 1);
  // The registered functions refer to locals of this test and must be gone before it returns. A
  // failed EXPECT doesn't leave the function, so these lines are still reached.
  MapVisualHelper::Initialize({}, {}, {});
  SceneGraphicTierPropsLoader::SetTier({});
}

TEST_F(ScenesTest, ACatalogueThatIsMissingDoesntStopTheStart) {
  int requests = 0;
  // Two answers of 404 and then a catalogue, so the third request is the last one that the limit
  // allows.
  TestServer server([&](const std::string&) {
    return ++requests < 3 ? TestServer::Answer("404 Not Found", "") : TestServer::Answer("200 OK", "{}");
  });
  const auto remote = New<RemoteAssetsInitialization>(RemoteAssetsSettings{server.url + "/", ServerType::Production});
  Finish(remote->Initialize());
  EXPECT_EQ(requests, 3);
  EXPECT_EQ(RemoteAssetsInitialization::MaxRetryCount, 3);
  EXPECT_THAT(server.lastRequest, ::testing::StartsWith("GET /vyx-client-remote-assets/main/"));
  // Settings without an address must not keep the start waiting or make it fail.
  Finish(New<RemoteAssetsInitialization>(RemoteAssetsSettings{})->Initialize());
  const std::pair<ServerType, const char*> branches[] = {
      {ServerType::PreProduction, "main"}, {ServerType::Beta, "develop"}, {ServerType::Custom, "develop"}};
  for (const auto& [type, branch] : branches) EXPECT_EQ(RemoteAssetsInitialization::GetBranch(type), branch);
  EXPECT_EQ(RemoteAssetsInitialization::GetPlatformTarget(RuntimePlatform::Linux), "Linux");
}

// Records the keys it is asked to preload and keeps the download open until the test completes
// "end".
class Provider final : public Implements<IAssetProvider> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
  Task<> PreloadAssetsAsync(std::shared_ptr<IDownloadProgress> progress, CancellationToken,
                            std::vector<std::string> keys) override {
    preloaded = std::move(keys);
    // Reports 25 of 100 bytes at once, from which the estimate in the last test is worked out.
    if (progress) progress->Report({100, 25, false});
    return end.Task();
  }
  Task<std::int64_t> GetAssetsDownloadSize(CancellationToken, std::vector<std::string> keys) override {
    // Counts one byte for each key, so the size is above zero as soon as a key is asked for.
    return FromResult(static_cast<std::int64_t>(keys.size()));
  }
  const std::vector<std::string>& GetAllKeys() override { return preloaded; }
  void Dispose() override {}

  std::vector<std::string> preloaded;
  TaskCompletionSource<> end;

 private:
  Task<AssetOperation> Load(const AssetType*, std::string, CancellationToken) override {
    return FromResult(AssetOperation());
  }
};

class TechStream final : public Implements<IAnalyticTechStream> {
 public:
  Task<> Initialize() override { return CompletedTask(); }
  RemoteAssetsDownloadingProgressTrackingMetricEvent last;

 private:
  void SendEvent(MetricEvent metric) override {
    // The cast isn't checked, so nothing but this metric may be sent through the stream.
    last = *std::static_pointer_cast<RemoteAssetsDownloadingProgressTrackingMetricEvent>(metric.record);
  }
};

// First the images that don't block, then the nations' assets and the full download.
TEST_F(ScenesTest, RemoteAssetsComeInTheBackground) {
  auto profile = std::make_shared<Profile>(protomodel::FromJson<Profile>(R"({
    "offersCollection": {"activeOffers": [{"id": "gold"}, {"id": "gone"}]},
    "eventsCollection": {"activeEvents": [{"id": "race"}]}, "battlePass": {"id": "pass"}})"));
  auto config = std::make_shared<Config>(protomodel::FromJson<Config>(R"({
    "offers": {"gold": {"id": "gold", "bannerBack": "o1", "back": "o2"}},
    "events": {"race": {"bannerBack": "e1"}},
    "battlePasses": {"pass": {"buyWindowSprite": "p1", "mainMenuSprite": "p2", "superbItemBackSprite": "p3"}},
    "remoteAssetsPreload": [{"nation": 3, "ratingToStartShadowPreload": 1}, {"nation": 1}, {"nation": 4}]})"));
  const auto getProfile = [&] { return profile; };
  const auto getConfig = [&] { return config; };
  const auto provider = New<Provider>();

  const auto images = New<RemoteAssetsNotBlockingShadowLoader>(provider, getProfile, getConfig);
  const auto preload = images->ShadowPreloadAssets();
  // The keys come in the order offers, events, battle pass. The offer "gone" isn't in the
  // configuration and adds none.
  EXPECT_THAT(std::exchange(provider->preloaded, {}), ElementsAre("o1", "o2", "e1", "", "", "p1", "p2", "p3"));
  // A second call during a preload is done at once and starts nothing.
  EXPECT_TRUE(images->ShadowPreloadAssets().IsDone());
  provider->end.TrySetException(std::make_exception_ptr(Exception("lost")));
  EXPECT_EQ(preload.Status(), TaskStatus::Failed);
  // A completed source can't be used again, so a new one must be in place before the next preload
  // asks for its task.
  provider->end = {};
  profile->battlePass->id = "gone";
  // After the failure a preload may start anew. The pass is now unknown, so its three keys are
  // missing.
  EXPECT_FALSE(images->ShadowPreloadAssets().IsDone());
  EXPECT_THAT(std::exchange(provider->preloaded, {}), ElementsAre("o1", "o2", "e1", "", ""));

  const auto stream = New<TechStream>();
  const auto loader = New<RemoteAssetsShadowLoader>(provider, getProfile, getConfig, stream);
  EXPECT_FALSE(Finish(loader->AreAllResourcesLoaded()));
  const auto nations = loader->ShadowPreloadAssets();
  EXPECT_THAT(provider->preloaded, ElementsAre("GER_Meta"));
  provider->end.TrySetResult();
  EXPECT_TRUE(nations.IsDone());

  provider->end = {};
  const auto all = loader->LoadAllRemoteAssets({});
  EXPECT_THAT(provider->preloaded, ElementsAre("RequireDownloadFromStart"));
  // Joins the download that is under way; completing "end" once finishes both.
  const auto joined = loader->LoadAllRemoteAssets({});
  FrameLoop::RunFrame(std::chrono::seconds(2));
  loader->RemoteAssetsDownloadingProgressTracking("LoadHangar");
  // In 2 seconds 25 bytes have come, which is 12.5 a second, so the other 75 take 6 seconds.
  EXPECT_EQ(stream->last.EstimatedSecToFinish, 6);
  EXPECT_EQ(stream->last.DownloadedBytes, 25);
  provider->end.TrySetResult();
  EXPECT_TRUE(all.IsDone() && joined.IsDone());
}

}  // namespace
}  // namespace game
