// Elements whose place, size or visibility follows something else.
#pragma once

#include <algorithm>
#include <limits>

#include "platform/tasks/task.h"
#include "platform/ui/label.h"
#include "platform/ui/layout.h"

namespace game {

// Keeps its object, a tooltip for example, within the safe area of the screen. It looks when it appears and when it is
// told to.
class ScreenInboundKeeper final : public UIBehaviour {
 public:
  struct Offset {
    Vector2 min;  // on the left and at the bottom, in pixels
    Vector2 max;  // on the right and at the top
    void Visit(Fields& fields);
  };
  Offset offsets;

  void Init();  // remembers the present position as the wanted one
  void Recalculate() { _recalculate = true; }

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { Init(); }
  void OnEnable() override { Recalculate(); }
  void OnLateFrame() override;

 private:
  Vector2 _referenceResolution{1920, 1080};
  Vector2 _startPosition;
  bool _recalculate = false;
};

// Takes over a size from another rectangle, frame by frame.
class RectFollower : public UIBehaviour {
 public:
  void Visit(Fields& fields) override { fields("_reference", _reference); }

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  virtual void Follow(Vector2 size) = 0;

  Ref<RectTransform> _reference;
};

class RectHeightSetter final : public RectFollower {
 public:
  float padding = 0;  // by which it is larger
  void Visit(Fields& fields) override;

 private:
  void Follow(Vector2 size) override { GetRect()->SetSizeDelta({GetRect()->SizeDelta().x, size.y + padding}); }
};

class RectWidthSetter final : public RectFollower {
 public:
  float padding = 0;
  void Visit(Fields& fields) override;

 private:
  void Follow(Vector2 size) override { GetRect()->SetSizeDelta({size.x + padding, GetRect()->SizeDelta().y}); }
};

class PreferredHeightSetter final : public RectFollower {
 public:
  using Needs = Components<LayoutElement>;

  float most = std::numeric_limits<float>::infinity();  // what is higher scrolls
  void Visit(Fields& fields) override;

 private:
  void Follow(Vector2 size) override { GetComponent<LayoutElement>()->SetPreferredHeight(std::min(size.y, most)); }
};

// Runs the nearest layout above once more when the text beside it has changed.
class TextParentLayoutRebuilder final : public UIBehaviour {
 public:
  using Needs = Components<Label>;

 protected:
  void OnWake() override;

 private:
  void OnPreRender() { Rebuild().Forget(); }
  Task<> Rebuild();

  Ref<LayoutGroup> _parent;
};

// Hides its object when it appears at a wrong time.
class ConditionalVisibilityBaseComponent : public Component {
 public:
  virtual bool Condition() const = 0;

 protected:
  void OnEnable() override;
};

}  // namespace game
