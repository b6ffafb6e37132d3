/*
 * Tests providers, scoped references, prefab pools and load tracking against real files in a
 * temporary folder. The fixture writes good, broken and long files and points the global asset
 * system at them. Tests then drive the frame loop by hand, so they decide when loads go on and
 * when delayed releases happen. Many checks watch a Ref turn false, which shows that its asset or
 * object is gone.
 */
#include <gmock/gmock.h>

#include "framework/assets/asset_load_tracking.h"
#include "framework/assets/asset_prefabs_pool.h"
#include "framework/assets/asset_references.h"
#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/scenes.h"
#include "platform/storage/files.h"
#include "platform/tasks/frame_loop.h"
#include "platform/testing/frames.h"
#include "platform/testing/temporary_folder.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::HasSubstr;

using Scope = AssetReferenceLifeTimeScope;

class Tile final : public Component {};
// The pool test asks for a template by this name to get one without a Tile.
class OtherTile final : public Component {};

// Notes the calls in order as short texts. Sizes and durations are left out, so expectations don't
// depend on them.
class Analytics final : public Implements<IAssetProviderAnalyticsCallbacks> {
 public:
  void OnRemoteAssetsPreloadStarted(std::int64_t, const std::string& keys) override { log.push_back("start " + keys); }
  void OnRemoteAssetsPreloadFailed(const std::exception_ptr&, const std::string&) override { log.push_back("fail"); }
  void OnRemoteAssetsPreloadFinished(std::int64_t, const std::string&, TimeSpan) override { log.push_back("end"); }
  std::vector<std::string> log;
};

// Runs frames until the task is done and gives its message, or an empty text when it has no error.
template <class T>
std::string ErrorOf(const Task<T>& task) {
  while (!task.IsDone()) FrameLoop::RunFrame(std::chrono::milliseconds(1));
  return task.Error() ? MessageOf(task.Error()) : "";
}

class StartupAssetsTest : public ::testing::Test {
 protected:
  StartupAssetsTest() {
    ComponentClasses::Register<Tile, OtherTile>();
    PoolingInstaller::RegisterComponents();
    Write("Coin.png", New<Texture>("Coin", 2, 2)->ToPng());
    // The 100,000 spaces after the picture make the file long, so its load is still running when a
    // test cancels or releases it.
    Write("Large.png", New<Texture>("Large", 2, 2)->ToPng() + std::string(100'000, ' '));
    Write("Tile.json", R"({"Tile": {}})");
    Write("Tile2.json", R"({"Tile": {}})");
    Write("Broken.json", "{");
    Write("SlowlyBroken.json", "{" + std::string(100'000, ' '));
    Assets::UseFolder(_folder.Path());
  }
  ~StartupAssetsTest() override {
    AddressedUnloader::Instance().UnloadAll();
    // Providers keep their assets until the end of the next frame, so one frame must pass before
    // the scenes are cleared. The folder is global and is put back for the tests that follow.
    FrameLoop::RunFrame({});
    Scenes::Clear();
    Assets::UseFolder(Application::ContentFolder());
  }

  void Write(const std::string& file, const std::string& content) { ReplaceFile(_folder.Path() / file, content); }
  std::shared_ptr<IAssetProvider> NewProvider() { return New<AddressedAssetProvider>(analytics); }

  TemporaryFolder _folder;
  std::shared_ptr<Analytics> analytics = New<Analytics>();
};

TEST_F(StartupAssetsTest, AProviderLoadsOnceAndLetsGoTogether) {
  const auto provider = NewProvider();
  CancellationTokenSource source;
  const auto givenUp = provider->LoadAsync<Sprite>("Large.png", source.Token());
  const auto first = provider->LoadAsync<Sprite>("Large.png");
  // Both requests wait for one operation. Cancelling the first ends its own wait and leaves the
  // second to get the sprite.
  source.Cancel();
  EXPECT_EQ(givenUp.Status(), TaskStatus::Cancelled);
  const auto sprite = Finish(first);
  EXPECT_EQ(Finish(provider->LoadAsync<Sprite>("Large.png")), sprite);
  // Providers share loaded assets: another one gets the same sprite, not a second copy.
  EXPECT_EQ(Finish(NewProvider()->LoadAsync<Sprite>("Large.png")), sprite);
  EXPECT_EQ(Finish(provider->LoadAsync<Sprite>(std::vector<std::string>{"Coin.png", "Large.png"}))[1], sprite);

  provider->Dispose();
  // Still there, since the delayed release holds the operations; the frame below ends that.
  EXPECT_TRUE(sprite);
  FrameLoop::RunFrame({});
  EXPECT_FALSE(sprite);
}

TEST_F(StartupAssetsTest, AProviderSaysWhatIsWrong) {
  const auto provider = NewProvider();
  const struct {
    std::string key;
    std::string message;
  } cases[] = {
      {"", "key"},
      {"Nowhere", "Nowhere"},
      {"Broken", "Error while downloading assets: Broken --> "},
  };
  for (const auto& [key, message] : cases)
    EXPECT_THAT(ErrorOf(provider->LoadAsync<GameObject>(key)), HasSubstr(message));
  // The same provider still has the failed entry under this key. It starts a new load because of
  // that status, and so sees the mended file.
  Write("Broken.json", R"({"Tile": {}})");
  EXPECT_EQ(ErrorOf(provider->LoadAsync<Tile>("Broken")), "");

  // It is tried again also when its failure wasn't awaited.
  CancellationTokenSource impatient;
  const auto givenUp = provider->LoadAsync<Tile>("SlowlyBroken", impatient.Token());
  impatient.Cancel();
  // Waits for the failure through the asset system itself, because the provider's only caller has
  // given up.
  EXPECT_THAT(ErrorOf(Assets::Load<Tile>("SlowlyBroken").End()), HasSubstr("SlowlyBroken"));
  Write("SlowlyBroken.json", R"({"Tile": {}})");
  EXPECT_EQ(ErrorOf(provider->LoadAsync<Tile>("SlowlyBroken")), "");
  // The key was last loaded as a Tile, yet the message says GameObject: a component is loaded as
  // the template that carries it.
  EXPECT_THAT(ErrorOf(provider->LoadAsync<TextAsset>("Broken")),
              HasSubstr("is loaded as a GameObject, not as a TextAsset"));
  EXPECT_EQ(AssetProviderException({"a", "b", "c"}, nullptr).ToString(), "AssetProviderException: AssetKey: a, b, c");

  Finish(provider->PreloadAssetsAsync(nullptr, {}, {}));
  // GetAllKeys hasn't been called yet, so the names are joined. The next call passes its result,
  // which is logged as "AllKeys". The empty list above logs nothing.
  Finish(provider->PreloadAssetsAsync(nullptr, {}, {"Tile", "Coin.png"}));
  Finish(provider->PreloadAssetsAsync(nullptr, {}, provider->GetAllKeys()));
  EXPECT_THAT(analytics->log, ElementsAre("start Tile, Coin.png", "end", "start AllKeys", "end"));

  EXPECT_THAT(RemoteAssetsStages::RemoteAssetsStage("refs/heads/" + std::string(40, 'b')),
              HasSubstr("/" + std::string(30, 'b') + "/"));
  EXPECT_EQ(RemoteAssetsStages::RemoteAssetsStage(""), "local");
}

TEST_F(StartupAssetsTest, ReferencesLastAsLongAsTheirScope) {
  auto& unloader = AddressedUnloader::Instance();
  // Each row gives the scope of a reference, the scope that ends and whether the sprite is left.
  // Ending Meta drops Meta and Scope(3) but not Battle or Global, and ending Scope(0) leaves Meta
  // alone.
  const struct {
    Scope scope, ending;
    bool isLeft;
  } cases[] = {
      {Scope::Meta, Scope::Meta, false},  {Scope(3), Scope::Meta, false}, {Scope::Battle, Scope::Meta, true},
      {Scope::Global, Scope::Meta, true}, {Scope::Meta, Scope(0), true},
  };
  for (const auto& [scope, ending, isLeft] : cases) {
    Ref<Sprite> sprite;
    {
      AssetReferenceSpriteAdapter reference("Coin.png", scope);
      const auto loads = {reference.LoadAsync(), reference.LoadAsync()};
      sprite = Finish(*loads.begin());
      EXPECT_EQ(reference.Load(), sprite);
    }
    // The adapter is gone by now, but its asset stays until the scope ends.
    EXPECT_TRUE(sprite);
    unloader.OnAssetsScopeEnd(ending);
    EXPECT_EQ(!!sprite, isLeft) << static_cast<int>(scope);
    // Clears what the scope's end has left, so the next row starts without the sprite.
    unloader.UnloadAll();
    EXPECT_FALSE(sprite);
  }
  EXPECT_FALSE(Finish(AssetReferenceSpriteAdapter().LoadAsync()));

  AssetReferenceSpriteAdapter large("Large.png");
  const auto loading = large.LoadAsync();
  large.Release();  // too early
  EXPECT_TRUE(Finish(loading));

  const auto parent = GameObject::Create("Parent")->GetTransform();
  AssetReferenceGameObjectAdapter tile("Tile");
  const auto first = Finish(tile.LoadAsync(parent));
  const auto second = Finish(tile.LoadAsync(parent));
  // Lets go of the latest copy only: after a frame the second is gone and the first remains.
  tile.Release();
  FrameLoop::RunFrame({});
  EXPECT_TRUE(first);
  EXPECT_FALSE(second);
}

TEST_F(StartupAssetsTest, APoolKeepsItsTemplatesWhileItIsUsed) {
  int providers = 0;
  ContainerBuilder builder;
  builder.RegisterFunction<std::shared_ptr<ILogger>(Type)>(
      [](Type type) { return LogManager::GetLogger(type.Name()); });
  builder.RegisterFunction<std::shared_ptr<IAssetProvider>()>([&] {
    ++providers;
    return NewProvider();
  });
  PoolingInstaller::RegisterDefaultPoolStrategy(builder);
  AssetPrefabsInstaller::RegisterAssetPool<Tile>(builder);
  const auto container = builder.Build();
  const auto pool = container->Resolve<IAssetPrefabsPool<Tile>>();

  // The failed request made the first provider, and its hold ended with the exception, which
  // disposed that provider again.
  EXPECT_EQ(ErrorOf(pool->GetReference("OtherTile", 1, {})),
            "LoadAsync returned prefab without Tile component for $OtherTile");
  const auto first = Finish(pool->GetReference("Tile", 1, {}));
  const auto resources = New<ControllerResources>();
  Finish(Prewarm(pool, "Tile2", 3, resources, {}));
  // The three instances made ahead suffice, so the size stays 3. Disposing the resources brings
  // this one back, and all 3 are free.
  const auto tile = Finish(Get(pool, "Tile2", resources, {}, GameObject::Create("Parent")->GetTransform()));
  EXPECT_EQ(tile->Name(), "Tile");  // the first template serves all
  EXPECT_EQ(container->Resolve<IPrefabsPool<Tile>>()->Size(), 3);
  resources->Dispose();
  EXPECT_EQ(container->Resolve<IPrefabsPool<Tile>>()->FreeElementsInPool(), 3);
  first->Dispose();
  // A second Dispose must do nothing, and Get must throw afterwards.
  first->Dispose();
  EXPECT_THROW(first->Get(), ObjectDisposedException);
  Finish(pool->GetReference("Tile2", 1, {}))->Dispose();
  // One for the failed request, one shared by all that overlapped with `first`, and one for the
  // last request, which came after every hold had ended.
  EXPECT_EQ(providers, 3);
}

TEST_F(StartupAssetsTest, FilesAreTracked) {
  const auto events = New<AddressedEventsProvider>();
  const auto infos = New<AddressedLoadInfoProvider>(events);
  const auto logger = New<AddressedLogger>(events, infos);
  DateTime now(std::chrono::hours(24) - std::chrono::milliseconds(1));
  // Each reading is 5 ms after the one before, so states entered in turn lie 5 ms apart.
  DeviceClock::Replace([&now] { return now += std::chrono::milliseconds(5); });
  Assets::Load<Tile>("Tile").Release();
  // Raised by hand, as nothing is downloaded here. The unknown id gets a record of its own, the
  // second in the list.
  events->Events().DownloadFailed.Raise("http://a/b/c", "lost");
  DeviceClock::Replace({});
  ASSERT_EQ(infos->GetAddressedLoadInfos().size(), 2U);
  const auto& tile = *infos->GetAddressedLoadInfos()[0];
  EXPECT_EQ(tile.BundleId(), "Tile.json");
  EXPECT_EQ(tile.State(), AddressedLoadState::UnloadedFromRAM);
  EXPECT_EQ(tile.LoadToRAMTimeInterval(), std::chrono::milliseconds(5));
  // The file came from the folder and never entered the download states, so this interval is zero.
  EXPECT_EQ(tile.LoadFromCDNTimeInterval(), TimeSpan());
  EXPECT_EQ(infos->GetBundleLoadInfo("http://a/b/c")->ErrorDescription, "lost");
}

}  // namespace
}  // namespace game
