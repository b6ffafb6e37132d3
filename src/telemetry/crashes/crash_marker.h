#pragma once

#include <filesystem>
#include <optional>
#include <string>

namespace game {

// While it lives, a fatal signal leaves its number, the linker's build id and the stack in a file before it ends the
// process. There is one at a time.
class CrashMarker {
 public:
  explicit CrashMarker(const std::filesystem::path& file);
  ~CrashMarker();
  CrashMarker(const CrashMarker&) = delete;

  // Adds to the mark what this build was made of: another one may be running when the mark is read.
  static void NameSources(const std::string& commit);

  // The mark that the last run has left in the file, which is gone afterwards.
  const std::optional<std::string>& LastCrash() const { return _lastCrash; }

 private:
  std::optional<std::string> _lastCrash;
};

}  // namespace game
