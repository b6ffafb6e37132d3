#include "platform/core/object.h"

namespace game::detail {

constinit thread_local NextOwner* NextOwner::s_next = nullptr;

}  // namespace game::detail
