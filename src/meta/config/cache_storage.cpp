/*
 * Keeps configuration sections as files named by their hash. The operations of LocalCacheStorage
 * each hand a job to DoFileWork, which runs it in the background and turns its exceptions into a
 * log entry and an empty result. Jobs capture copies of the folder or of the path from FileOf, so
 * they don't reach back into the storage object. CachedConfigCleaner works on the same folder, but
 * directly on its caller's thread.
 */
#include "meta/config/cache_storage.h"

#include <string_view>
#include <type_traits>
#include <utility>

#include "framework/logging/log_manager.h"
#include "meta/config/config_id.h"
#include "platform/logging/console.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "protomodel/config/config.h"

namespace game {
namespace {

using std::filesystem::path;

const LoggerOf<LocalCacheStorage> s_log;

constexpr std::string_view kLocalCacheDirectoryName = "LocalCaches";
constexpr std::string_view kLocalCacheExtension = ".bytes";

// Does the job on a worker thread. When it fails, the text is logged with the hash, and the result is empty.
template <class Job, class Result = std::invoke_result_t<Job>>
Task<Result> DoFileWork(std::string_view failure, std::string hash, CancellationToken token, Job job,
                        LogLevel level = LogLevel::Error) {
  token.ThrowIfCancelled();
  // Captures by copy, so the job doesn't depend on this coroutine's frame. The failure text is
  // only a view, which is why callers pass literals.
  const auto work = RunInBackground([=] {
    // Outside the try block, or a cancellation would be logged as a failure and become an empty
    // result.
    token.ThrowIfCancelled();
    try {
      return job();
    } catch (...) {
      s_log.Write(level, std::current_exception(), failure, hash);
      return Result();
    }
  });
  co_await work.Ended();
  // The job doesn't look at the token once it has begun. A cancellation in the meantime drops the
  // result here, though a file may already be written or deleted.
  token.ThrowIfCancelled();
  co_return co_await work;
}

// Earlier versions kept all sections in one file.
void DeleteObsoleteFile(const path& dataFolder) {
  // Has its own try block: an exception that reached DoFileWork would cost the caller the whole
  // catalog.
  try {
    if (std::filesystem::remove(dataFolder / "LocalCache.bytes")) s_log.Information("Deleted obsolete cache file");
  } catch (...) {
    s_log.Error(std::current_exception(), "Unable to delete obsolete cache file");
  }
}

std::unordered_set<std::string> ListHashes(const path& folder) {
  std::unordered_set<std::string> hashes;
  // Before the first save there is no folder, and the iterator would throw.
  if (!exists(folder)) return hashes;
  for (const auto& entry : std::filesystem::directory_iterator(folder)) {
    auto name = entry.path().filename().string();
    if (!name.ends_with(kLocalCacheExtension) || !entry.is_regular_file()) continue;
    name.resize(name.size() - kLocalCacheExtension.size());
    // Other files are passed over: FileOf would refuse their names, so they could never be loaded.
    if (IsConfigHash(name)) hashes.insert(std::move(name));
  }
  return hashes;
}

}  // namespace

LocalCacheStorage::LocalCacheStorage(const path& dataFolder) : _localCacheDir(dataFolder / kLocalCacheDirectoryName) {}

std::optional<path> LocalCacheStorage::FileOf(const std::string& hash) const {
  if (!IsConfigHash(hash)) return std::nullopt;
  return _localCacheDir / (hash + std::string(kLocalCacheExtension));
}

Task<std::unordered_set<std::string>> LocalCacheStorage::LoadCatalogAsync(CancellationToken token) {
  return DoFileWork("Unable to load cache catalog from local storage", "", std::move(token), [folder = _localCacheDir] {
    // The parent is the data folder, where the single file lay beside the cache's folder.
    DeleteObsoleteFile(folder.parent_path());
    return ListHashes(folder);
  });
}

Task<std::shared_ptr<Config>> LocalCacheStorage::LoadConfigAsync(std::string hash, CancellationToken token) {
  // The hash is copied, not moved: FileOf(hash) is evaluated in the same argument list, in no
  // fixed order, and might see an emptied string.
  return DoFileWork("Unable to load config cache {0} from local storage", hash, std::move(token),
                    [file = FileOf(hash)]() -> std::shared_ptr<Config> {
                      // An absent entry is no failure and isn't logged, unlike an exception from
                      // reading or parsing.
                      if (!file || !exists(*file)) return nullptr;
                      return std::make_shared<Config>(protomodel::Parse<Config>(ReadFile(*file)));
                    });
}

Task<> LocalCacheStorage::SaveConfigAsync(std::string hash, std::shared_ptr<const Config> config,
                                          CancellationToken token) {
  return DoFileWork("Unable to save config cache {0} to local storage", hash, std::move(token),
                    [file = FileOf(hash), config = std::move(config)] {
                      if (!file) return;
                      // Needed at each save, since ClearAllAsync removes the folder itself.
                      create_directories(file->parent_path());
                      ReplaceFile(*file, protomodel::Serialize(*config));
                    });
}

Task<> LocalCacheStorage::DeleteConfigAsync(std::string hash, CancellationToken token) {
  // Only a warning: a file left behind shows up in the next catalog and can be deleted then.
  return DoFileWork(
      "Failed to delete cache file: {0}", hash, std::move(token),
      [file = FileOf(hash)] {
        if (file) DeleteFile(*file);
      },
      LogLevel::Warning);
}

Task<> LocalCacheStorage::ClearAllAsync(CancellationToken token) {
  return DoFileWork("Unable to drop config from local storage", "", std::move(token),
                    [folder = _localCacheDir] { remove_all(folder); });
}

Task<bool> LocalCacheStorage::ExistsAsync(std::string hash, CancellationToken token) {
  // A look-up that fails gives false, just like an absent file.
  return DoFileWork("Unable to look for config cache {0} in local storage", hash, std::move(token),
                    [file = FileOf(hash)] { return file && exists(*file); });
}

// Must stay the same path that the default constructor of LocalCacheStorage leads to.
path CachedConfigCleaner::GetCacheDirectory() { return Application::PersistentDataFolder() / kLocalCacheDirectoryName; }

int CachedConfigCleaner::GetCachedConfigCount() { return static_cast<int>(ListHashes(GetCacheDirectory()).size()); }

void CachedConfigCleaner::ClearCache() {
  const auto folder = GetCacheDirectory().string();
  try {
    // The count includes the folder itself, so an empty folder still counts as cleared and zero
    // means that there was none.
    if (std::filesystem::remove_all(folder) > 0)
      Console::Log("[CachedConfigCleaner] Successfully cleared cache directory: " + folder);
    else
      Console::Log("[CachedConfigCleaner] Cache directory does not exist: " + folder);
  } catch (const std::exception& error) {
    Console::Error(std::string("[CachedConfigCleaner] Failed to clear cache directory: ") + error.what());
  }
}

}  // namespace game
