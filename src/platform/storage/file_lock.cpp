/*
 * Uses flock on a descriptor of the file. Where that couldn't be opened, flock fails with EBADF,
 * which TryLock counts as success.
 */
#include "platform/storage/file_lock.h"

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

#include <cerrno>

namespace game {

FileLock::FileLock(const std::filesystem::path& file)
    : _descriptor(open(file.c_str(), O_RDONLY | O_CREAT | O_CLOEXEC, 0600)) {}

FileLock::~FileLock() {
  if (_descriptor >= 0) close(_descriptor);
}

bool FileLock::TryLock() const { return flock(_descriptor, LOCK_EX | LOCK_NB) == 0 || errno != EWOULDBLOCK; }

}  // namespace game
