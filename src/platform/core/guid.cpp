#include "platform/core/guid.h"

#include <random>

#include "platform/core/format.h"

namespace game {

std::string NewGuid() {
  std::random_device random;
  const auto a = random();
  const auto b = (random() & 0xFFFF0FFF) | 0x00004000;  // the version: random
  const auto c = (random() & 0x3FFFFFFF) | 0x80000000;  // the variant
  const auto d = random();
  return Format("{0:x8}-{1:x4}-{2:x4}-{3:x4}-{4:x4}{5:x8}", a, b >> 16, b & 0xFFFF, c >> 16, c & 0xFFFF, d);
}

}  // namespace game
