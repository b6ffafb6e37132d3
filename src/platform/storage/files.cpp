/*
 * Reads, replaces and deletes files with plain system calls. A replacement is written to a
 * temporary file beside the target and synced, then renamed over the target, and at last the
 * folder is synced. In this order the name leads to the old content or to the complete new one,
 * even when the program dies in between. The first replacement in a folder also clears away old
 * temporary files.
 */
#include "platform/storage/files.h"

#include <fcntl.h>
#include <unistd.h>

#include <atomic>
#include <cerrno>
#include <chrono>
#include <cstdio>
#include <mutex>
#include <set>
#include <system_error>
#include <utility>

#include "platform/core/format.h"

namespace game {
namespace {

// Has to come right after the call that failed: errno holds its reason only until another call
// sets it.
[[noreturn]] void Fail(std::string_view what, const std::filesystem::path& file) {
  const auto reason = std::generic_category().message(errno);
  throw FileException(Format("Can't {0} {1}: {2}.", what, file.string(), reason));
}

class Descriptor {
 public:
  explicit Descriptor(int number) : _number(number) {}
  Descriptor(const Descriptor&) = delete;
  ~Descriptor() { Close(); }

  int Number() const { return _number; }
  bool Close() {
    // The number is given up before closing, so the destructor can't close it again when another
    // thread may already have been given it.
    const int number = std::exchange(_number, -1);
    return number < 0 || close(number) == 0;
  }

 private:
  int _number;
};

void WriteToDisk(const std::filesystem::path& file, std::string_view content) {
  Descriptor descriptor(open(file.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0600));
  if (descriptor.Number() < 0) Fail("write", file);
  while (!content.empty()) {
    const auto written = write(descriptor.Number(), content.data(), content.size());
    if (written >= 0)
      content.remove_prefix(static_cast<std::size_t>(written));
    else if (errno != EINTR)
      Fail("write", file);
  }
  // Closing is checked too, because some file systems, such as NFS, may report a failed write only
  // then.
  if (fsync(descriptor.Number()) != 0 || !descriptor.Close()) Fail("write", file);
}

// Makes a change of names last. Not every file system offers it.
void SyncFolder(const std::filesystem::path& folder) {
  const Descriptor descriptor(open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
  if (descriptor.Number() >= 0) fsync(descriptor.Number());
}

// What programs have left behind that were killed while they replaced a file. Its name ends in ".PROCESS-COUNT.tmp".
// What is younger may be written at this moment, also by a game on another computer with the same home folder.
void DeleteLeftovers(const std::filesystem::path& folder) {
  const auto yesterday = std::filesystem::file_time_type::clock::now() - std::chrono::hours(24);
  std::error_code error;
  for (std::filesystem::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error)) {
    const auto name = entry->path().stem().string();
    unsigned process = 0;
    unsigned count = 0;
    // The stem of settings.json.12345-7.tmp ends in .12345-7, which gives two numbers. A name with
    // just one, such as report.12345.tmp, stays.
    const bool isTemporary = entry->path().extension() == ".tmp" && name.rfind('.') != name.npos &&
                             std::sscanf(name.c_str() + name.rfind('.'), ".%u-%u", &process, &count) == 2;
    std::error_code gone;
    // On an error the time reads as the earliest one there is, so the error has to be asked for as
    // well.
    if (isTemporary && entry->last_write_time(gone) < yesterday && !gone) unlink(entry->path().c_str());
  }
}

void DeleteLeftoversOnce(const std::filesystem::path& folder) {
  static std::mutex s_mutex;
  static auto& s_folders = *new std::set<std::filesystem::path>;  // never destroyed: files are still saved at exit
  const std::lock_guard lock(s_mutex);
  if (s_folders.insert(folder).second) DeleteLeftovers(folder);
}

}  // namespace

std::string ReadFile(const std::filesystem::path& file, std::int64_t from) {
  const Descriptor descriptor(open(file.c_str(), O_RDONLY | O_CLOEXEC));
  // A start past the end of a file is no failure and gives an empty text.
  if (descriptor.Number() < 0 || lseek(descriptor.Number(), from, SEEK_SET) < 0) Fail("read", file);
  std::string content;
  char part[16384];
  for (;;) {
    const auto count = read(descriptor.Number(), part, sizeof(part));
    if (count == 0) return content;
    if (count > 0)
      content.append(part, static_cast<std::size_t>(count));
    else if (errno != EINTR)
      Fail("read", file);
  }
}

void ReplaceFile(const std::filesystem::path& file, std::string_view content) {
  DeleteLeftoversOnce(file.parent_path());
  auto temporary = file;
  static std::atomic<unsigned> s_count = 0;  // Other threads and processes may be replacing the same file.
  // The temporary file lies in the same folder because a rename can't cross file systems.
  temporary += Format(".{0}-{1}.tmp", getpid(), s_count++);
  try {
    WriteToDisk(temporary, content);
    if (std::rename(temporary.c_str(), file.c_str()) != 0) Fail("replace", file);
  } catch (...) {
    unlink(temporary.c_str());
    throw;
  }
  SyncFolder(file.parent_path());
}

void DeleteFile(const std::filesystem::path& file) {
  if (unlink(file.c_str()) == 0)
    SyncFolder(file.parent_path());
  else if (errno != ENOENT)
    Fail("delete", file);
}

}  // namespace game
