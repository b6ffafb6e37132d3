/*
 * Loads assets by key for one owner and remembers each load, so that later and simultaneous
 * requests for a key share one operation. Holding the operations is what keeps the assets, until
 * Dispose hands them to a delayed release. Preloading goes another way: it downloads files with
 * progress and analytics and adds nothing to the table of loads.
 */
#include "framework/assets/asset_provider.h"

#include "framework/locators/global_services.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

constexpr int kProgressFrames = 5;

// Keeps the operations, and so their assets, until the end of the next frame.
Task<> ReleaseAllAssetsWithFrameDelay(std::vector<AssetOperation> /*operations*/) {
  // The nameless parameter lives in the coroutine's frame, which holds the operations until the
  // body has ended.
  co_await NextFrame();
  co_await Yield(FramePhase::Last);
}

}  // namespace

AssetProviderException::AssetProviderException(const std::string& key, const std::exception_ptr& inner)
    : Exception(Format("Error while downloading assets: {0} --> {1}", key, inner), inner), _key(key) {}

AssetProviderException::AssetProviderException(const std::vector<std::string>& keys, const std::exception_ptr& inner)
    : AssetProviderException(Join(keys, ", "), inner) {}

Task<> AddressedAssetProvider::Initialize() {
  Assets::Initialize();
  co_return;
}

Task<AssetOperation> AddressedAssetProvider::Load(const AssetType* type, std::string key, CancellationToken token) {
  if (key.empty()) throw ArgumentNullException("key");
  auto known = _handles.find(key);
  if (known == _handles.end() || known->second.operation.Status() == TaskStatus::Failed) {  // tries a failed load anew
    // Checked before the entry is made, so an unknown key leaves nothing in the table and can be
    // asked for again later.
    if (Assets::Find(key).empty()) throw Exception(Format("The asset system has no asset with the key {0}", key));
    known = _handles.insert_or_assign(key, Entry{type, Assets::Load(*type, key)}).first;
  }
  // A copy, since during the wait below other loads may rehash the table or Dispose may empty it.
  const auto [loadedType, operation] = known->second;
  if (loadedType != type)
    throw InvalidCastException(
        Format("The asset {0} is loaded as a {1}, not as a {2}.", key, loadedType->type.Name(), type->type.Name()));
  if (operation.Status() == TaskStatus::Succeeded) co_return operation;
  try {
    // Cancelling ends only this caller's wait; the operation stays in the table for the others.
    co_await WithCancellation(operation.End(), token);
  } catch (const OperationCancelledException&) {
    throw;
  } catch (...) {
    throw AssetProviderException(key, std::current_exception());
  }
  token.ThrowIfCancelled();
  co_return operation;
}

Task<> AddressedAssetProvider::PreloadAssetsAsync(std::shared_ptr<IDownloadProgress> progress, CancellationToken token,
                                                  std::vector<std::string> keys) {
  if (keys.empty()) co_return;
  const auto keysFormatted = GetKeysFormatted(keys);
  const auto totalSizeToDownload = co_await GetAssetsDownloadSize(token, keys);
  const auto begin = GameTime::SinceStart();
  _analytics->OnRemoteAssetsPreloadStarted(totalSizeToDownload, keysFormatted);
  const auto download = ToTask(Assets::Download(keys), std::move(progress), kProgressFrames, token);
  // Waiting for the end doesn't throw on failure, so the failure can be reported before it is
  // passed on.
  co_await download.Ended();
  if (download.Status() == TaskStatus::Failed) {
    _analytics->OnRemoteAssetsPreloadFailed(download.Error(), keysFormatted);
    throw AssetProviderException(keysFormatted, download.Error());
  }
  // Passes on a cancellation, which is thus reported neither as failed nor as finished.
  co_await download;
  _analytics->OnRemoteAssetsPreloadFinished(totalSizeToDownload, keysFormatted,
                                            std::chrono::duration_cast<TimeSpan>(GameTime::SinceStart() - begin));
}

Task<std::int64_t> AddressedAssetProvider::GetAssetsDownloadSize(CancellationToken token,
                                                                 std::vector<std::string> keys) {
  token.ThrowIfCancelled();
  co_return Assets::DownloadSize(keys);
}

const std::vector<std::string>& AddressedAssetProvider::GetAllKeys() {
  _allKeys = Assets::Keys();  // The remote catalogue comes later than the first who asks.
  return _allKeys;
}

// The short name needs the same keys in the same order as GetAllKeys last gave; before its first
// call the names are joined.
std::string AddressedAssetProvider::GetKeysFormatted(const std::vector<std::string>& keys) const {
  return keys == _allKeys ? "AllKeys" : Join(keys, ", ");
}

void AddressedAssetProvider::Dispose() {
  std::vector<AssetOperation> operations;
  for (auto& [key, entry] : _handles) operations.push_back(std::move(entry.operation));
  _handles.clear();
  ReleaseAllAssetsWithFrameDelay(std::move(operations)).Forget();
}

void RegisterAssetProvider(ContainerBuilder& builder) {
  builder.Register<AddressedAssetProvider>(Lifetime::Transient).As<IAssetProvider>();
  // The function asks the global services at each call, not the container being built here.
  builder.RegisterFunction<std::shared_ptr<IAssetProvider>()>([] { return GlobalServices::Get<IAssetProvider>(); });
}

Task<> ToTask(AssetOperation operation, std::shared_ptr<IDownloadProgress> progress, int everyNthFrame,
              CancellationToken token) {
  token.ThrowIfCancelled();
  if (!operation) co_return;
  // The listener refers to this coroutine's variables, so its subscription must end with them.
  // With everyNthFrame at 5 it reports in frames 5, 10 and 15; as a divisor it must not be zero.
  const auto reports = FrameLoop::AddListener(FramePhase::Update, [&] {
    if (progress && !operation.IsDone() && GameTime::FrameCount() % everyNthFrame == 0)
      progress->Report(operation.Download());
  });
  co_await WithCancellation(operation.End(), token);
}

// For a product "My Game" of version 1.2, "refs/heads/fix" gives "my_game/fix/1.2". Longer branch
// names are cut to 30 characters.
std::string RemoteAssetsStages::RemoteAssetsStage(std::string_view branch) {
  const auto name = Replaced(std::string(branch), "refs/heads/", "");
  if (name.empty()) return "local";
  const auto product = Replaced(ToLower(Application::ProductName()), " ", "_");
  return Format("{0}/{1}/{2}", product, Truncate(name, 30), Application::Version());
}

}  // namespace game
