// What nearly every file below the floor of the meta-game includes, and what seldom changes.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

#include "platform/core/container.h"
#include "platform/core/errors.h"
#include "platform/core/event.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/core/object.h"
#include "platform/tasks/task.h"
