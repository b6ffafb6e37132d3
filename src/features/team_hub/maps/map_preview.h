#pragma once

#include <string>

#include "platform/scene/component.h"
#include "platform/scene/game_object.h"
#include "platform/scene/ref.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/task.h"
#include "ui/visual/map_looks.h"

namespace game::team_hub {

// Holds the picture of one map below its object.
class MapPreview final : public Component {
 public:
  // Keeps the picture when it is the same map's, and removes it for null. Of calls that overlap the last one counts.
  Task<> Show(const MapResource* look);

  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _random;  // what stands there while no map is chosen; may be null
  std::string _address;
  Ref<GameObject> _picture;
  LatestLoad _load;
};

}  // namespace game::team_hub
