#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <vector>

#include "platform/scene/ref.h"
#include "simulation/scenario/need_type.h"

namespace game {

namespace lockstep {
class EntityView;
}

// The parameter of a need event. The meaning of the values depends on that type.
struct NeedParam {
  std::int32_t value = 0;
  std::int32_t value2 = 0;
  std::int32_t value3 = 0;
  std::int32_t value4 = 0;
  std::int32_t value5 = 0;
  lockstep::EntityRef entityRef;
  lockstep::PlayerRef playerRef;
  std::vector<Ref<lockstep::EntityView>> entityViews;
  std::optional<std::set<std::int32_t>> valueHashSet;  // the values of later events, once they are merged
  Ref<lockstep::EntityView> entityView;

  // Gives nothing for a parameter that has no value, entity or player.
  static std::optional<NeedParam> Convert(const simulation::SimNeedParam& param);
};

using NeedParamsCollection = std::map<simulation::NeedType, NeedParam>;

// Collects need events for conditions that take several of them. Amounts are summed, clicks are gathered, and of any
// other type the latest event counts.
class NeedEventsStorage {
 public:
  void Add(simulation::NeedType needType, const NeedParam* needParam);  // an event without a parameter changes nothing
  void Clear() { _collection.clear(); }
  const NeedParamsCollection& GetCollection() const { return _collection; }

 private:
  NeedParamsCollection _collection;
};

}  // namespace game
