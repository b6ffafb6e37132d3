#include "telemetry/crashes/crash_marker.h"

#include <elf.h>
#include <execinfo.h>
#include <fcntl.h>
#include <link.h>
#include <unistd.h>

#include <algorithm>
#include <array>
#include <climits>
#include <csignal>
#include <cstring>
#include <span>

#include "platform/core/call_safely.h"
#include "platform/core/format.h"
#include "platform/storage/files.h"

namespace game {
namespace {

constexpr std::array kFatalSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// The handler may not allocate, so all that it needs stands here.
char s_path[PATH_MAX];
char s_firstLine[256] = "Signal 00";
char s_handlerStack[1 << 16];  // it also runs when the main thread's stack has overflowed
std::array<struct sigaction, kFatalSignals.size()> s_previousHandlers;
stack_t s_previousStack;

// The linker's mark of this very program, or nothing where the linker has left none.
std::string FindBuildId() {
  std::string id;
  const auto take = [](dl_phdr_info* program, std::size_t, void* text) {
    constexpr auto rounded = [](ElfW(Word) size) { return (size + 3) & ~ElfW(Word){3}; };
    for (const auto& segment : std::span(program->dlpi_phdr, program->dlpi_phnum)) {
      if (segment.p_type != PT_NOTE) continue;
      const auto* at = reinterpret_cast<const char*>(program->dlpi_addr + segment.p_vaddr);  // NOLINT: it is a number
      for (const auto* const end = at + segment.p_memsz; at < end;) {
        const auto& note = *reinterpret_cast<const ElfW(Nhdr)*>(at);
        const auto* const content = at + sizeof(note) + rounded(note.n_namesz);
        at = content + rounded(note.n_descsz);
        if (note.n_type != NT_GNU_BUILD_ID) continue;
        for (const unsigned char byte : std::span(content, note.n_descsz))
          *static_cast<std::string*>(text) += Format("{0:x2}", byte);
        return 1;
      }
    }
    return 1;  // The program comes first, and libraries don't matter.
  };
  dl_iterate_phdr(take, &id);
  return id;
}

void NameInFirstLine(std::string build) {
  build.resize(std::min(build.size(), sizeof(s_firstLine) - sizeof("Signal 00, build \n")));
  std::strncpy(s_firstLine, Format("Signal 00, build {0}\n", build).c_str(), sizeof(s_firstLine) - 1);
}

void RestoreHandlers() {
  for (std::size_t i = 0; i < kFatalSignals.size(); ++i) sigaction(kFatalSignals[i], &s_previousHandlers[i], nullptr);
}

void OnFatalSignal(int signal) {
  RestoreHandlers();
  if (const int file = open(s_path, O_WRONLY | O_CREAT | O_TRUNC, 0600); file >= 0) {
    s_firstLine[7] = static_cast<char>('0' + signal / 10);
    s_firstLine[8] = static_cast<char>('0' + signal % 10);
    void* frames[64];
    if (write(file, s_firstLine, std::strlen(s_firstLine)) > 0)
      backtrace_symbols_fd(frames, backtrace(frames, 64), file);
    close(file);
  }
  raise(signal);
}

}  // namespace

CrashMarker::CrashMarker(const std::filesystem::path& file) {
  CallSafely([&] {  // Another user may have left it or own its folder.
    if (!exists(file)) return;
    _lastCrash = ReadFile(file);
    DeleteFile(file);
  });
  std::strncpy(s_path, file.c_str(), sizeof(s_path) - 1);
  NameInFirstLine(FindBuildId());
  void* frame = nullptr;
  backtrace(&frame, 1);  // The first call loads a library, which a handler must not do.
  const stack_t stack{.ss_sp = s_handlerStack, .ss_size = sizeof(s_handlerStack)};
  sigaltstack(&stack, &s_previousStack);
  struct sigaction action{};
  action.sa_handler = &OnFatalSignal;
  action.sa_flags = SA_ONSTACK;
  for (std::size_t i = 0; i < kFatalSignals.size(); ++i) sigaction(kFatalSignals[i], &action, &s_previousHandlers[i]);
}

void CrashMarker::NameSources(const std::string& commit) {
  NameInFirstLine(Format("{0} of {1}", FindBuildId(), commit));
}

CrashMarker::~CrashMarker() {
  RestoreHandlers();
  sigaltstack(&s_previousStack, nullptr);
}

}  // namespace game
