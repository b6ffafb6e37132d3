/*
 * Counts up from 0 atomically; the counter is constant-initialized, so it is ready before dynamic
 * initializers run.
 */
#include "platform/lockstep/type_index.h"

#include <atomic>

namespace game::lockstep::detail {
namespace {

std::atomic<std::uint32_t> s_count{0};

}  // namespace

std::uint32_t NextTypeIndex() { return s_count++; }

std::uint32_t TypeCount() { return s_count; }

}  // namespace game::lockstep::detail
