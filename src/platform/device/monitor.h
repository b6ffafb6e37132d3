#pragma once

namespace game {

// The display that shows the window, which keeps this up to date.
class Monitor {
 public:
  static int RefreshRate() { return s_refreshRate; }  // pictures a second
  static void SetRefreshRate(int rate) { s_refreshRate = rate; }

 private:
  static inline int s_refreshRate = 60;
};

}  // namespace game
