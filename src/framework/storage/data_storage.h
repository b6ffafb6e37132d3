// Texts by key that outlive the program.
#pragma once

#include <cstdint>
#include <filesystem>
#include <mutex>
#include <string>
#include <unordered_map>

#include "platform/core/object.h"
#include "platform/tasks/async_lock.h"
#include "platform/tasks/task.h"

namespace game {

// An empty text counts as no value.
class IDataStorage : public virtual Object {
 public:
  virtual std::string Get(const std::string& key) = 0;
  virtual void Set(const std::string& key, std::string value) = 0;
  virtual Task<> SetAsync(std::string key, std::string value) = 0;
};

// One file a key. All are read when the storage is made; from then on the texts in memory are the truth and files are
// only written, each by one writer at a time and in one step. A burst of saves may skip texts, but never the last one.
// A save that fails raises its error; the next one writes whatever is then the newest. Get and Set work on any thread.
class FileDataStorage : public Implements<IDataStorage, IDisposable> {
 public:
  explicit FileDataStorage(std::filesystem::path folder);

  std::string Get(const std::string& key) override;
  void Set(const std::string& key, std::string value) override;
  Task<> SetAsync(std::string key, std::string value) override;

  // Writes what hasn't been written yet. Comes after the last Set.
  void Dispose() override;

 private:
  struct Entry {
    std::string data;
    std::uint64_t version = 0;  // of the data in memory
    std::mutex writing;         // held while the file is written
    std::uint64_t savedVersion = 0;
    AsyncLock saves;  // where asynchronous saves wait for one another, rather than on worker threads
  };

  Entry& Remember(const std::string& key, std::string value);
  void Save(const std::string& key, Entry& entry);

  const std::filesystem::path _folder;
  std::mutex _mutex;  // guards the map, and data and version of its entries
  std::unordered_map<std::string, Entry> _entries;
};

// The player's local data.
class PlayerDataFileDataStorage final : public FileDataStorage {
 public:
  PlayerDataFileDataStorage();
};

class TemporaryFileDataStorage final : public FileDataStorage {
 public:
  TemporaryFileDataStorage();
};

}  // namespace game
