/*
 * Writes dumps under names that carry the device clock's Unix second, and deletes files of the
 * same folder by their age on that clock.
 */
#include "framework/storage/dump_files.h"

#include "platform/core/date_time.h"
#include "platform/logging/console.h"
#include "platform/storage/files.h"

namespace game {
namespace {

template <class Time>
std::int64_t UnixSeconds(Time time) {
  // Floor rounds towards the past, also before 1970: -0.5 s gives -1, where a cast would give 0.
  return std::chrono::floor<std::chrono::seconds>(time.time_since_epoch()).count();
}

}  // namespace

bool DumpWriter::TryWriteData(std::string_view content, std::filesystem::path& generatedPath) const {
  generatedPath =
      Format("{0}/{1}_{2}.{3}", directoryPath.string(), prefix, UnixSeconds(DeviceClock::UtcNow()), extension);
  try {
    ReplaceFile(generatedPath, content);
    return true;
  } catch (...) {
    Console::Error("Error during write file: {0}", std::current_exception());
    return false;
  }
}

void DumpChecker::ClearOldFiles() const {
  const auto now = UnixSeconds(DeviceClock::UtcNow());
  // Age counts from the last write, not from the number in the name.
  for (const auto& entry : std::filesystem::directory_iterator(directoryPath))
    if (entry.is_regular_file() &&
        now - UnixSeconds(std::chrono::file_clock::to_sys(entry.last_write_time())) > lifetimeSeconds)
      DeleteFile(entry.path());
}

}  // namespace game
