// Assets, which components show or play but don't own: pictures, fonts, materials.
#pragma once

#include <string>

#include "platform/core/object.h"
#include "platform/scene/ref.h"

namespace game {

// Owners hold shared pointers; everyone else has handles, which read as null once the last owner has let go.
class Asset : public virtual Object {
 public:
  ~Asset() override;

  InstanceId GetInstanceId() const { return _id; }
  const std::string& Name() const { return _name; }

 protected:
  explicit Asset(std::string name);

 private:
  const std::string _name;
  const InstanceId _id;
};

}  // namespace game
