// Reads recordings, which are Ogg Opus files.
#pragma once

#include <string_view>
#include <vector>

namespace game {

struct Recording {
  std::vector<float> samples;  // one channel, whatever the file has
  int rate;
  bool isDamaged;  // then it ends where the damage begins

  // The file's first seconds, so that a small file can't take all memory.
  static Recording Read(std::string_view file, float seconds);
};

}  // namespace game
