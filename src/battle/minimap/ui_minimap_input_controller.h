// The input of the minimap: a touch or a drag takes the camera there.
#pragma once

#include <optional>
#include <vector>

#include "platform/core/subscription.h"
#include "platform/ui/rect_transform.h"

namespace game {
class UIObject;
}  // namespace game

namespace game::lockstep {
class Session;
}

namespace game::minimap {

// Its rectangle covers the map's picture, and is mirrored with it.
class UiMinimapInputController final : public UIBehaviour {
 public:
  void StartDrag(Vector2 screenPosition, int fingerCount);
  void ProcessDrag(Vector2 screenPosition, int fingerCount) const;
  void EndDrag();
  std::optional<Vector3> TryConvertToWorldPosition(Vector2 screenPosition) const;  // nullopt beside the map

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnEnable() override;
  void OnFrame() override;
  void OnDisable() override;

 private:
  void OnGameStarted(lockstep::Session& /*game*/) { Listen(); }
  void Listen();
  bool IsInteractable() const;
  void LookAt(const Vector3& place) const;

  Ref<UIObject> _uiObjectForClick;

  std::vector<Subscription> _pointers;
  bool _isDrag = false;
};

}  // namespace game::minimap
