// Shows a template by itself, with its samples in place of what code would write.
#pragma once

#include <nlohmann/json_fwd.hpp>
#include <string>
#include <vector>

#include "platform/assets/asset_operation.h"

namespace game {

// Only the toolkit's components are made. The game's own are left out, so that no service and no player is needed.
class Preview {
 public:
  explicit Preview(const std::string& address);
  Preview(const Preview&) = delete;
  ~Preview();

  Ref<GameObject> Top() const { return _top; }
  // Switches every object of that name. Raises an error when there is none.
  void SetActive(const std::string& name, bool isActive) const;
  void Play(const std::string& state) const;  // on every animator
  static void Settle();                       // lets animations come to their end

 private:
  Ref<GameObject> Read(const std::string& name, nlohmann::ordered_json document);

  std::vector<AssetOperation> _assets;
  Ref<GameObject> _top;
};

}  // namespace game
