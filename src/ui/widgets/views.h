// Small views that show what they are given, and nothing else.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/animation/animator.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/widgets/button.h"

namespace game {

// Passes values on to the labels, images and objects that draw them, with little logic of its own.
// Inline setters forward to a bound part without checking it, so Visit has to bind the parts,
// under the keys it names, before a value is applied. Text views extend one another, and as the
// parts are private, a derived Visit reaches an inherited part only through its base's Visit. An
// int given to a text view becomes a string and then takes the virtual overload, so an override
// sees numbers too. Clickable views hold one callback at a time.
class TextView : public Component {
 public:
  virtual void ApplyValue(const std::string& value) { _value->SetText(value); }
  void ApplyValue(int value) { ApplyValue(std::to_string(value)); }
  void ApplyValueColor(const Color& color) { _value->SetColor(color); }
  void Visit(Fields& fields) override { fields("_value", _value); }

 private:
  Ref<Label> _value;
};

class NamedParameterView : public TextView {
 public:
  void ApplyName(const std::string& name) { _name->SetText(name); }
  void ApplyNameColor(const Color& color) { _name->SetColor(color); }
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _name;
};

class NamedParameterWithIconView : public NamedParameterView {
 public:
  void ApplyIcon(Ref<Sprite> icon) { _icon->SetSprite(icon); }
  void ApplyIconColor(const Color& color) { _icon->SetColor(color); }
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
};

// Counting starts at 1, so Unlocked is 2 and LockedOther is 3. A zeroed byte is none of the three
// states.
enum class NationState : std::uint8_t { Locked = 1, Unlocked, LockedOther };

class NationRatingView final : public NamedParameterWithIconView {
 public:
  void ApplyState(NationState state);
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _myLockedBack;
  Ref<GameObject> _otherProfileLockedBack;
  Ref<GameObject> _unlockedBack;
};

// With what the value is about to gain.
class RaisingNamedParameterView final : public NamedParameterView {
 public:
  void ApplyIncrement(const std::string& increment);
  void IncrementSetActive(bool isActive);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _increment;
  std::vector<Ref<Graphic>> _incrementGraphics;
};

class ImageView : public Component {
 public:
  void ApplySprite(Ref<Sprite> sprite) { _image->SetSprite(sprite); }
  void ApplyColor(const Color& color) { _image->SetColor(color); }
  void Visit(Fields& fields) override { fields("_image", _image); }

 private:
  Ref<Image> _image;
};

enum class SelectionState : std::uint8_t { Deselected = 1, Selected };

class ImageSelectableView final : public ImageView {
 public:
  using Callback = std::function<void(Ref<ImageSelectableView>)>;

  // Takes over the callback and drops the one before, so a view has one listener at a time. The
  // handler is given the view itself, so a single handler can serve a row of views and still tell
  // which one was clicked.
  void SetOnClickCallback(Callback callback) { _callback = std::move(callback); }
  void ChangeSelectionState(SelectionState state);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  Ref<GameObject> _selectedFrame;
  Ref<Button> _select;
  // Needs this start value because the enum begins at 1: a zeroed field would be neither
  // Deselected nor Selected.
  SelectionState _selectionState = SelectionState::Deselected;
  Callback _callback;
};

class PlayerAvatarView final : public Component {
 public:
  void ApplyAvatar(Ref<Sprite> avatar) { _avatar->SetSprite(avatar); }
  void ApplyFrame(Ref<Sprite> frame) { _frame->SetSprite(frame); }
  void SetSubscriptionStatus(bool isActive);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _avatar;
  Ref<Image> _frame;
  Ref<GameObject> _vipStatus;
};

class PlayerStatusView final : public Component {
 public:
  void ApplyStatus(const Color& color, const std::string& status);
  void Visit(Fields& fields) override;

 private:
  Ref<Image> _icon;
  Ref<Label> _status;
};

class ProfileAchievementView final : public Component {
 public:
  void ApplyIcon(Ref<Sprite> icon) { _icon->SetSprite(icon); }
  void Visit(Fields& fields) override { fields("_icon", _icon); }

 private:
  Ref<Image> _icon;
};

// Adds nothing to the pool template but gives this instantiation a class name of its own.
class ProfileAchievementViewLocalPool final : public BaseLocalPool<ProfileAchievementView> {};

// One portrait among those that a player can choose from.
class UIPortraitItemView final : public Component {
 public:
  // The order isn't regular: the selected states are 0, 3 and 5. Whether a portrait is selected
  // can't be worked out from the number, so compare with the names.
  enum class PortraitItemState : std::uint8_t {
    NormalSelected,
    NormalNotSelected,
    ChosenNotSelected,
    ChosenSelected,
    LockedNotSelected,
    LockedSelected,
  };
  using Callback = std::function<void(Ref<UIPortraitItemView>)>;

  void Initialize(Ref<Sprite> sprite, bool isNew, Callback callback);
  void OnSelect();
  void SetState(PortraitItemState state);
  // The flag is optional here. Without one the test stops at the first operand and the answer is
  // false, the same as for a flag that is switched off.
  bool IsFlagNewActive() const { return _flagNew && _flagNew->IsActive(); }
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _normalState;
  Ref<GameObject> _normalNotSelectedState;
  Ref<GameObject> _chosenNotSelectedState;
  Ref<GameObject> _chosenSelectedState;
  Ref<GameObject> _lockedNotSelectedState;
  Ref<GameObject> _lockedSelectedState;
  std::vector<Ref<Image>> _images;
  std::vector<Ref<UIButton>> _buttons;
  Ref<GameObject> _flagNew;
  Callback _callback;
};

class PlayerPortraitSelectableViewLocalPool final : public BaseLocalPool<UIPortraitItemView> {};

class UIPortraitSelectButton final : public Component {
 public:
  // Hides the SelectionState of the namespace inside this class, so SetState takes these three
  // values, and the two enums don't convert into each other.
  enum class SelectionState : std::uint8_t { Changed, Unchanged, Locked };

  void SetState(SelectionState state);
  void SetCallback(std::function<void()> callback) { _onClick = std::move(callback); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  Ref<GameObject> _selectedState;
  Ref<GameObject> _normalState;
  Ref<GameObject> _lockedState;
  Ref<Button> _selectButton;
  std::function<void()> _onClick;
};

// Hidden without a streak.
class WinStreakView final : public Component {
 public:
  void SetUp(int winStreak);
  void Visit(Fields& fields) override;

 private:
  Ref<Label> _text;
  std::string _term;  // with a place for the number
};

// How far a card's training has come, or why it has none.
class TrainingProgressBarView final : public Component {
 public:
  using Needs = Components<Animator>;

  enum class State : std::int8_t {
    Locked,
    SubLevel,
    LevelMax,
    AvailableInDraw,
    AvailableInOffer,
    LvlUp,
    LvlUpForJokers,
  };
  struct Level {
    int subLevel = 0;
    bool isMaxed = false;
    bool isLocked = false;
    bool instantly = false;
    bool availableInDraw = false;
    bool availableInOffer = false;
    bool isSubLevelMaxed = false;
    bool availableForJokers = false;
  };
  // Flags may overlap, and the higher rank wins: an offer goes before locked, locked before maxed,
  // maxed before a draw, and a draw before a full sub-level. A level that is both maxed and locked
  // is therefore Locked, and sub-level 2 without a flag is SubLevel.
  static State StateOf(const Level& level);

  void ApplyLevel(const Level& level);
  // Applies the stored level again, for when the animator has to be brought back in line with it.
  // The argument is a reference to _level itself, so ApplyLevel must not clear that field before
  // it has read its parameter.
  void UpdateAnimator() { ApplyLevel(_level); }
  void ResetAnimator();
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _lockedState;
  Ref<GameObject> _maxState;
  Ref<GameObject> _canFindInDrawState;
  Ref<GameObject> _canFindInOffer;
  Ref<GameObject> _canUpgradeState;
  Ref<GameObject> _canLevelUpState;
  Ref<GameObject> _canLevelUpForJokersState;
  std::vector<Ref<GameObject>> _progressBarElementsToDisableIfUnitNotAvailable;
  Level _level;
};

}  // namespace game
