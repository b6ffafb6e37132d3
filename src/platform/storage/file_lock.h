#pragma once

#include <filesystem>

namespace game {

// Lets processes take turns. The lock is given back when this object ends, or its process.
class FileLock {
 public:
  explicit FileLock(const std::filesystem::path& file);
  FileLock(const FileLock&) = delete;
  ~FileLock();

  // Returns false while somebody else holds the lock. Where the file can't be made, nobody is kept out.
  bool TryLock() const;

 private:
  const int _descriptor;
};

}  // namespace game
