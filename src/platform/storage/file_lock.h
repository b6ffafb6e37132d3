#pragma once

#include <filesystem>

namespace game {

// Lets processes take turns. The lock is given back when this object ends, or its process.
class FileLock {
 public:
  explicit FileLock(const std::filesystem::path& file);
  FileLock(const FileLock&) = delete;
  ~FileLock();

  // Returns false while another process holds the lock. Returns true when the file can't be made.
  bool TryLock() const;

 private:
  const int _descriptor;
};

}  // namespace game
