// Small aids to the layout of screens.
#pragma once

#include <vector>

#include "platform/ui/layout.h"

namespace game {

// Lets its layout element ask for the width of another rectangle.
class LayoutElementPreferedWidthSetter final : public UIBehaviour {
 public:
  void Visit(Fields& fields) override { fields("_reference", _reference); }

 protected:
  void OnWake() override;
  void OnLateFrame() override;

 private:
  Ref<RectTransform> _reference;
  Ref<LayoutElement> _layoutElement;
};

// Lines up those of some rectangles that are active, without a layout group.
class HorizontalGroup {
 public:
  HorizontalGroup(std::vector<Ref<RectTransform>> transforms, float spacing, bool isRtl)
      : _transforms(std::move(transforms)), _spacing(spacing), _isRtl(isRtl) {}

  void CheckForRebuild();
  bool IsRebuildNeeded();  // whether others are active than at the last rebuild
  void Rebuild();          // with those that the last check has found

 private:
  std::vector<Ref<RectTransform>> _transforms;
  float _spacing;
  bool _isRtl;
  std::vector<Ref<RectTransform>> _cachedActiveTransforms;
  std::vector<Ref<RectTransform>> _activeTransforms;
};

// For what a template shows in previews alone. Layouts pass it over from then on, not only when the frame has ended.
class DestroyOnAwake : public Component {
 protected:
  void OnWake() override {
    GetGameObject()->SetActive(false);
    Destroy(GetGameObject());
  }
};
// The same in scenes.
class PlatformOnly final : public DestroyOnAwake {};

// Marks that other code looks for.
class UILayoutRebuilder final : public Component {};
class UICloseButton final : public Component {};
class UIHomeButton final : public Component {};

}  // namespace game
