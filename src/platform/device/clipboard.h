// The system's clipboard. The window passes on what is copied; without one nothing happens.
#pragma once

#include <string>

#include "platform/core/event.h"

namespace game {

struct Clipboard {
  static void SetText(const std::string& text) { Copies().Raise(text); }

  static Event<const std::string&>& Copies() {
    static Event<const std::string&> s_copies;
    return s_copies;
  }
};

}  // namespace game
