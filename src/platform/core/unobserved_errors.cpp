#include "platform/core/unobserved_errors.h"

#include <cstdio>
#include <utility>

#include "platform/core/errors.h"

namespace game {
namespace {

UnobservedErrors::Handler& UnobservedHandler() {
  static auto& handler = *new UnobservedErrors::Handler;  // never destroyed: static objects can still fail at exit
  return handler;
}

}  // namespace

UnobservedErrors::Handler UnobservedErrors::SetHandler(Handler handler) {
  return std::exchange(UnobservedHandler(), std::move(handler));
}

void UnobservedErrors::Report(const std::exception_ptr& error) noexcept {
  try {
    if (UnobservedHandler())
      UnobservedHandler()(error);
    else if (!IsCausedByCancellation(error))
      std::fprintf(stderr, "Unobserved: %s\n", Describe(error).c_str());
  } catch (...) {
    // The handler itself has failed, so the error can't be reported.
  }
}

}  // namespace game
