// The nodes that belong to graphs themselves. Internal to graphs.
#pragma once

#include <string>

#include "platform/core/object.h"

namespace game::graph {

// Leads away from where it stands, to a node or to a state; the other one is empty. Graphs check the target when they
// are loaded.
class IJump : public virtual Object {
 public:
  virtual std::string Node() const { return {}; }
  virtual std::string State() const { return {}; }
};

void RegisterBuiltInNodes();

}  // namespace game::graph
