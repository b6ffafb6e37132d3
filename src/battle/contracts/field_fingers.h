// The fingers of which the battle's gestures are made.
#pragma once

#include <memory>
#include <vector>

namespace game {
struct Finger;
}

namespace game::battle {

// Those that began on the battlefield, or on a plate above it. What began on a button or a window belongs to that,
// wherever it goes.
std::vector<std::shared_ptr<Finger>> FieldFingers();
bool IsFieldFinger(const Finger& finger);

}  // namespace game::battle
