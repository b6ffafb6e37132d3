// What nearly every file from the floor of the meta-game upwards includes, and what seldom changes. A change of any of
// these headers compiles all those files again. Files still include what they use.
#pragma once

#include <algorithm>
#include <array>
#include <chrono>
#include <cmath>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <optional>
#include <ranges>
#include <set>
#include <span>
#include <string>
#include <unordered_map>
#include <unordered_set>
#include <variant>
#include <vector>

#include "framework/controllers_tree/controller_registration.h"
#include "framework/controllers_tree/controller_runner.h"
#include "framework/events/dispatcher.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/state_machine/state_machine.h"
#include "platform/core/fields.h"
#include "platform/core/format.h"
#include "platform/lockstep/frame.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/game_object.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
