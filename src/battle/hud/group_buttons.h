// The phone's buttons for the three groups of squads. A tap fills an empty group or selects a filled one, a second one
// in a row also looks at it, and holding opens a menu.
#pragma once

#include "battle/hud/radial_menu.h"

namespace game {
class Animator;
}

namespace game::battle {
struct SquadSelectionChangedEvent;
}

namespace game::input {
class Group;
}

namespace game::hud {

class UIGroupsMenu final : public UIRadialMenu {
 public:
  int GroupIdx() const { return _groupIdx; }  // -1 while it is closed

  using UIRadialMenu::Show;
  void Show(int groupIdx);
  void Hide() override;

 private:
  int _groupIdx = -1;
};

class UIGroupsMenuJoin final : public UIRadialMenuElement {
 public:
  void OnTap() override;
};

class UIGroupsMenuDisband final : public UIRadialMenuElement {
 public:
  void OnTap() override;
};

enum class GroupButtonState : std::uint8_t { NotSet = 1, Set, Selected };

class UIGroupButton final : public UIBehaviour {
 public:
  void Setup(int groupIdx, Ref<UIGroupsMenu> radialMenu);

  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;
  void OnFrame() override;

 private:
  const input::Group* Group() const;  // null before Setup and without an input
  bool IsPressedBy(const Finger& finger) const;
  void OnFingerDown(Finger& finger);
  void OnFingerUpdate(Finger& finger);
  void OnFingerUp(Finger& finger);
  void OnSelectionChanged(const battle::SquadSelectionChangedEvent& event);

  void Tap(bool isAgain);
  void Fill();
  void Select();
  void LookAtGroup() const;
  void ShowState(GroupButtonState state) const;

  float _holdTimeThreshold = 0.4f;  // seconds
  Ref<Label> _textCount;
  Ref<Label> _textNumber;
  Ref<Image> _backImage;
  Color _normalColor;
  Color _notSetColor;
  Ref<GameObject> _selected;
  Ref<GameObject> _triangleImage;  // marks a group that has squads
  Ref<Animator> _animator;

  int _groupIdx = -1;
  Ref<UIGroupsMenu> _radialMenu;
  int _count = -1;
  const Finger* _finger = nullptr;  // that presses it, and hasn't held it for long enough
  float _pressedTime = 0;
  bool _wasTapped = false;         // and nothing else has been touched since
  bool _usedForSelection = false;  // the selection is this group
};

class UIGroupsWidget final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  std::vector<Ref<UIGroupButton>> _groupButtonList;
  Ref<UIGroupsMenu> _radialMenu;
};

}  // namespace game::hud
