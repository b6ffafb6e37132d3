// Numbers the types of this program, in any order: nothing that a battle computes may depend on it. The numbers are
// known when main begins, and not before.
#pragma once

#include <cstdint>

namespace game::lockstep::detail {

std::uint32_t NextTypeIndex();
std::uint32_t TypeCount();

template <class T>
inline const std::uint32_t kTypeIndex = NextTypeIndex();

}  // namespace game::lockstep::detail
