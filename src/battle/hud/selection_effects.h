// Effects of a selection: the rectangle that the player drags, and the flashes after "select all".
#pragma once

#include "platform/scene/component.h"
#include "ui/screens/screen_events.h"

namespace game {
class Animator;
class RectTransform;
class UIButton;
}  // namespace game

namespace game::hud {

// Draws the input's selection rectangle. Its own object fills the screen.
class UIToolsWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnLateFrame() override;

 private:
  Ref<RectTransform> _selectionRect;
};

// Plays the state of its animator that is named after the kind of selection.
class SelectionEffect : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  virtual bool Answers(UnitSelectedMode mode) const = 0;
  void OnUnitSelected(const UnitSelectedEvent& event);

  Ref<Animator> _animator;
};

class ScreenSelectionEffect final : public SelectionEffect {
  bool Answers(UnitSelectedMode mode) const override {
    return mode != UnitSelectedMode::None;  // the second click of two takes back what the first one has said
  }
};

class MinimapSelectionEffect final : public SelectionEffect {
  bool Answers(UnitSelectedMode mode) const override { return mode == UnitSelectedMode::All; }
};

// Selects all squads or those on the screen, and switches additive selection.
class SelectionButtonsGroup final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  void SelectAll();
  void SelectOnScreen();
  void SwitchAdditiveSelection();

  // A template may leave out the first two, which the troop actions offer too.
  Ref<UIButton> _selectAllButton;
  Ref<UIButton> _selectScreenButton;
  Ref<UIButton> _addToGroupButton;
  Ref<GameObject> _addToGroupModeAnimationBlock;
};

}  // namespace game::hud
