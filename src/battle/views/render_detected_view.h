// Shows or hides all that is drawn or can be hit on its object, as the view that it follows is visible on the map.
#pragma once

#include <vector>

#include "platform/scene/game_object.h"

namespace game {
class BoxCollider;
class ObjectRenderer;
}  // namespace game

namespace game::views {

class GameplayObjectView;

// Pooled effects that hang below it are their holders' business, and so are objects with a FowObject.
class RenderDetectedView final : public Component {
 public:
  // Until the first check only the views of the local player's team are shown.
  void Init(Ref<GameplayObjectView> view);
  // Stops following: what is drawn stays as it is, and nothing can be hit any more.
  void Release();
  // Stops following, and leaves everything shown and tangible.
  void Reset();
  // After the objects below it have changed. The new ones are shown or hidden like the old.
  void UpdateRenderList();
  // The same after a skin was applied. Until the next check it hides an enemy.
  void HandleSkinChanged();
  void UpdateVisibility(bool isVisible, bool force);
  bool IsVisible() const { return _isVisible; }

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Ref<GameObject> _fowObject;  // shown in the view's place while that is hidden

  Ref<GameplayObjectView> _view;
  std::vector<Ref<ObjectRenderer>> _renderersList;
  std::vector<Ref<BoxCollider>> _colliders;
  double _detectionUpdateTime = 0;
  bool _isVisible = false;
};

}  // namespace game::views
