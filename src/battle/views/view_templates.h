// Templates that configuration names by their addresses: building models, skill zones, explosions.
#pragma once

#include <map>
#include <string>

#include "platform/assets/asset_operation.h"
#include "platform/scene/game_object.h"

namespace game::views {

// Stands in the battle's scene, and keeps what it has loaded for as long as that does.
class ViewTemplates final : public Component {
 public:
  // Loads it at once when it isn't loaded yet. Null when there is no such template, which is logged once.
  template <class T>
  static Ref<T> Get(const std::string& address) {
    const auto original = Load(address);
    return original ? original->GetComponent<T>() : nullptr;
  }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  static Ref<GameObject> Load(const std::string& address);

  std::vector<std::string> _preloaded;
  std::map<std::string, AssetHandle<GameObject>> _loaded;
};

}  // namespace game::views
