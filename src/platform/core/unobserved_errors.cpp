#include "platform/core/unobserved_errors.h"

#include <utility>

namespace game {
namespace {

UnobservedErrors::Handler& UnobservedHandler() {
  static UnobservedErrors::Handler handler;
  return handler;
}

}  // namespace

UnobservedErrors::Handler UnobservedErrors::SetHandler(Handler handler) {
  return std::exchange(UnobservedHandler(), std::move(handler));
}

void UnobservedErrors::Report(const std::exception_ptr& error) noexcept {
  try {
    if (UnobservedHandler()) UnobservedHandler()(error);
  } catch (...) {
    // There is nobody left to tell.
  }
}

}  // namespace game
