// Nodes that put things on the map: borders, limits for orders, and lines that show the way.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "framework/scene/component_singleton.h"
#include "platform/core/subscription.h"
#include "tutorial/ui/entity_position_finder_by_tag.h"

namespace game {
class BoxCollider;
class LineRenderer;
class ObjectRenderer;
}  // namespace game

namespace game::tutorial {

// Is seen while a unit stands in the box beside it.
class TutorialBorderController final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void SetFade(float alpha);

  float _maxFadeTime = 0.5f;
  std::vector<Ref<ObjectRenderer>> _renderers;
  Ref<BoxCollider> _volume;
  float _alpha = 1;
};

// Lets squads be sent only to places inside a box.
class TutorialMapInputController final : public Component {
 public:
  static Ref<TutorialMapInputController> Instance();  // makes one when there is none

  void LockInputByBounds(Ref<BoxCollider> bounds);  // in place of the box before, which is destroyed
  void UnlockInput();

 protected:
  void OnDestroy() override { UnlockInput(); }

 private:
  Ref<BoxCollider> _bounds;
  bool _isBlocked = false;
  Subscription _condition;
};

class TutorialNavigation final : public Component {
 public:
  void Show(std::string squadTag, std::string destinationTag);
  void Show(std::string squadTag, const Vector3& position);
  void Hide();

  void Visit(Fields& fields) override;

 protected:
  void OnFrame() override;

 private:
  Ref<LineRenderer> _lineRenderer;
  float _yOffset = 0.15f;
  EntityPositionFinderByTag _squad;
  EntityPositionFinderByTag _destination;
  std::optional<Vector3> _destinationPosition;
};

class TutorialSceneElements final : public ComponentSingleton<TutorialSceneElements> {
 public:
  Ref<TutorialNavigation> InstantiateNavigation() const;
  void Visit(Fields& fields) override;

 private:
  Ref<TutorialNavigation> _tutorialNavigation;
};

}  // namespace game::tutorial
