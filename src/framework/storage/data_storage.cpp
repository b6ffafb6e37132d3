/*
 * Keeps a text for each key in memory and mirrors it to a file named after the key. A set first
 * changes the entry and raises its version, then saves it, either on the calling thread or in the
 * background. Comparing versions tells a save whether there is still something to write.
 */
#include "framework/storage/data_storage.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/device/application.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"

namespace game {
namespace {

constexpr auto kExtension = ".save";
constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";

const LoggerOf<FileDataStorage> s_log;

std::string LoadFile(const std::filesystem::path& file) {
  try {
    auto text = ReadFile(file);
    return text.starts_with(kByteOrderMark) ? text.substr(kByteOrderMark.size()) : text;
  } catch (const Exception&) {
    s_log.Error(std::current_exception(), "{0} begins anew", file.stem().string());
    // The entry starts out empty, but the unreadable file stays until the key is set again.
    return "";
  }
}

}  // namespace

FileDataStorage::FileDataStorage(std::filesystem::path folder) : _folder(std::move(folder)) {
  std::filesystem::create_directories(_folder);
  for (const auto& file : std::filesystem::directory_iterator(_folder))
    if (file.path().extension() == kExtension) _entries[file.path().stem()].data = LoadFile(file.path());
}

std::string FileDataStorage::Get(const std::string& key) {
  const std::lock_guard lock(_mutex);
  const auto found = _entries.find(key);
  return found == _entries.end() ? "" : found->second.data;
}

void FileDataStorage::Set(const std::string& key, std::string value) { Save(key, Remember(key, std::move(value))); }

Task<> FileDataStorage::SetAsync(std::string key, std::string value) {
  // The reference stays valid across the waits below: growing an unordered_map doesn't move its
  // elements, and no entry is ever erased.
  auto& entry = Remember(key, std::move(value));
  const auto turn = co_await entry.saves.Acquire();
  // Holding the storage itself keeps the entry alive while the worker writes.
  co_await RunInBackground([self = SharedOf(this), key, &entry] { self->Save(key, entry); });
}

void FileDataStorage::Dispose() {
  for (auto& [key, entry] : _entries) {
    // Caught for each entry, so that one failed file doesn't keep the others from being written.
    try {
      Save(key, entry);
    } catch (const Exception&) {
      s_log.Error(std::current_exception(), "The last value of {0} is lost", key);
    }
  }
}

FileDataStorage::Entry& FileDataStorage::Remember(const std::string& key, std::string value) {
  if (key.find('/') != std::string::npos) throw ArgumentException("A key names a file: it has no slash.", "key");
  const std::lock_guard lock(_mutex);
  auto& entry = _entries[key];
  entry.data = std::move(value);
  ++entry.version;
  return entry;
}

void FileDataStorage::Save(const std::string& key, Entry& entry) {
  // Taken before the text is copied, so a save that had to wait picks up the newest one. If
  // versions 2 and 3 arrive while 1 is being written, the next save writes 3 and the one after it
  // returns early.
  const std::lock_guard writing(entry.writing);
  std::unique_lock lock(_mutex);
  const auto version = entry.version;
  const auto data = entry.data;
  // Released before the disk is touched, so that Get and Set on other keys needn't wait for it.
  lock.unlock();
  if (version == entry.savedVersion) return;

  const auto file = _folder / (key + kExtension);
  if (data.empty())
    DeleteFile(file);
  else
    ReplaceFile(file, data);
  // Reached only when the write succeeded; after an error the versions still differ and a later
  // save tries again.
  entry.savedVersion = version;
}

PlayerDataFileDataStorage::PlayerDataFileDataStorage()
    : FileDataStorage(Application::PersistentDataFolder() / "Library/PlayerData") {}

TemporaryFileDataStorage::TemporaryFileDataStorage()
    : FileDataStorage(Application::PersistentDataFolder() / "Library/Temp") {}

}  // namespace game
