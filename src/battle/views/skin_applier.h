// Puts the model of a skin under a unit, in battle and in the hangar.
#pragma once

#include <optional>
#include <string>

#include "platform/assets/asset_operation.h"
#include "platform/core/event.h"
#include "platform/scene/game_object.h"

namespace game::views {

class SkinApplierComponent final : public Component {
 public:
  // With the skin's key and its instance; also when that skin stood there already.
  Event<const std::string&, Ref<GameObject>> SkinApplied;
  Event<bool> VisibilityChanged;

  // A hangar model takes the hangar's templates. In battle the card comes with the view's template.
  void UseInHangar(std::string cardId);

  // The empty key gives the card's default look. A request that a newer one has overtaken ends without any effect.
  // The skin of an own unit is seen at once, and that of others when it is complete.
  Task<> ApplySkin(std::string skinKey, bool isOwnUnit);
  void SetVisibility(bool value) { VisibilityChanged.Raise(value); }

  void Visit(Fields& fields) override;

 protected:
  void OnDestroy() override { Clear(); }

 private:
  Task<> InternalApplySkin(std::string skinKey, bool isOwnUnit, int request);
  void Clear();

  std::string _cardId;
  bool _isMeta = false;

  std::optional<std::string> _currentSkinKey;
  int _request = 0;
  bool _isLoading = false;
  AssetHandle<GameObject> _loadHandle;
  Ref<GameObject> _instance;
};

}  // namespace game::views
