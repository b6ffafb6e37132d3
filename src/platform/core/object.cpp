#include "platform/core/object.h"

namespace game::detail {

thread_local std::weak_ptr<void> NextOwner::s_next;

}  // namespace game::detail
