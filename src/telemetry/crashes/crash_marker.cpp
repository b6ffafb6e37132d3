#include "telemetry/crashes/crash_marker.h"

#include <execinfo.h>
#include <fcntl.h>
#include <unistd.h>

#include <array>
#include <climits>
#include <csignal>
#include <cstring>

#include "platform/storage/files.h"

namespace game {
namespace {

constexpr std::array kFatalSignals = {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGABRT};

// The handler may not allocate, so all that it needs stands here.
char s_path[PATH_MAX];
char s_handlerStack[1 << 16];  // it also runs when the main thread's stack has overflowed
std::array<struct sigaction, kFatalSignals.size()> s_previousHandlers;
stack_t s_previousStack;

void RestoreHandlers() {
  for (std::size_t i = 0; i < kFatalSignals.size(); ++i) sigaction(kFatalSignals[i], &s_previousHandlers[i], nullptr);
}

void OnFatalSignal(int signal) {
  RestoreHandlers();
  if (const int file = open(s_path, O_WRONLY | O_CREAT | O_TRUNC, 0600); file >= 0) {
    char line[] = "Signal 00\n";
    line[7] = static_cast<char>('0' + signal / 10);
    line[8] = static_cast<char>('0' + signal % 10);
    void* frames[64];
    if (write(file, line, sizeof(line) - 1) > 0) backtrace_symbols_fd(frames, backtrace(frames, 64), file);
    close(file);
  }
  raise(signal);
}

}  // namespace

CrashMarker::CrashMarker(const std::filesystem::path& file) {
  if (exists(file)) {
    _lastCrash = ReadFile(file);
    DeleteFile(file);
  }
  std::strncpy(s_path, file.c_str(), sizeof(s_path) - 1);
  void* frame = nullptr;
  backtrace(&frame, 1);  // The first call loads a library, which a handler must not do.
  const stack_t stack{.ss_sp = s_handlerStack, .ss_size = sizeof(s_handlerStack)};
  sigaltstack(&stack, &s_previousStack);
  struct sigaction action{};
  action.sa_handler = &OnFatalSignal;
  action.sa_flags = SA_ONSTACK;
  for (std::size_t i = 0; i < kFatalSignals.size(); ++i) sigaction(kFatalSignals[i], &action, &s_previousHandlers[i]);
}

CrashMarker::~CrashMarker() {
  RestoreHandlers();
  sigaltstack(&s_previousStack, nullptr);
}

}  // namespace game
