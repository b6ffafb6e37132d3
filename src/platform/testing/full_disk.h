// A disk without room, for tests.
#pragma once

#include <sys/resource.h>

#include <csignal>

namespace game {

// While it lives, no file can grow beyond the size.
class FullDisk {
 public:
  explicit FullDisk(rlim_t size) : _oldHandler(std::signal(SIGXFSZ, SIG_IGN)) {
    getrlimit(RLIMIT_FSIZE, &_old);
    const rlimit limit{size, _old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &limit);
  }
  FullDisk(const FullDisk&) = delete;
  ~FullDisk() {
    setrlimit(RLIMIT_FSIZE, &_old);
    std::signal(SIGXFSZ, _oldHandler);
  }

 private:
  rlimit _old{};
  void (*_oldHandler)(int);
};

}  // namespace game
