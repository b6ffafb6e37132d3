// The client's program as a process of its own, and the stand-in backend that its runs share.
#pragma once

#include <sys/types.h>

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

#include "backend/backend.h"
#include "platform/testing/temporary_folder.h"

namespace game {

// Asks again and again, for some minutes at most.
bool Eventually(const std::function<bool()>& isSo);
std::string TextOf(const std::filesystem::path& file);  // empty when there is none

// One run of the client. It is killed with this.
class Program {
 public:
  // `environment` is what the command env takes. Without a folder the run has data of its own.
  Program(const std::string& environment, const std::string& options, std::filesystem::path data = {});
  Program(const Program&) = delete;
  ~Program();

  pid_t Id() const { return _id; }
  std::string Output() const { return TextOf(_folder.Path() / "output"); }  // what the terminal shows
  std::string Log() const { return TextOf(_data / "logs.log"); }
  bool Logs(std::string_view text);  // waits for it
  // Nullopt if the program was ended by a signal or hasn't ended in time.
  std::optional<int> ExitCode();

 private:
  bool HasEnded();

  const TemporaryFolder _folder;
  const std::filesystem::path _data;
  pid_t _id = 0;
  std::optional<int> _status;
};

class SharedBackend {
 public:
  explicit SharedBackend(const std::string& newPlayers = "recruit");

  Backend* operator->() { return &*_backend; }
  const std::string& Option() const { return _option; }  // with which the program takes it

 private:
  const TemporaryFolder _players;
  std::optional<Backend> _backend;
  std::string _option;
};

}  // namespace game
