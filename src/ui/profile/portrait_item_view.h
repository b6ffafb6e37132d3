// The controls with which a player chooses a portrait.
#pragma once

#include <cstdint>
#include <functional>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"
#include "ui/widgets/button.h"

namespace game {

// One portrait among those that a player can choose from.
class UIPortraitItemView final : public Component {
 public:
  // The values serve as positions in SetState's list, so a state that is added or moved here has
  // to be added or moved there too.
  enum class PortraitItemState : std::uint8_t {
    NormalSelected,
    NormalNotSelected,
    ChosenNotSelected,
    ChosenSelected,
    LockedNotSelected,
    LockedSelected,
  };
  using Callback = std::function<void(Ref<UIPortraitItemView>)>;

  // Replaces the picture, the mark and the callback, but not the state, which needs a SetState of
  // its own.
  void Initialize(Ref<Sprite> sprite, bool isNew, Callback callback);
  // Every button in _buttons leads here. A direct call does the same as a click, callback
  // included.
  void OnSelect();
  void SetState(PortraitItemState state);
  // False as well when the template has no such mark, and after the item has been selected.
  bool IsFlagNewActive() const { return _flagNew && _flagNew->IsActive(); }
  void Visit(Fields& fields) override;

 private:
  Ref<GameObject> _normalState;
  Ref<GameObject> _normalNotSelectedState;
  Ref<GameObject> _chosenNotSelectedState;
  Ref<GameObject> _chosenSelectedState;
  Ref<GameObject> _lockedNotSelectedState;
  Ref<GameObject> _lockedSelectedState;
  // All of them get the same sprite, whichever state is showing, so SetState needn't touch the
  // pictures.
  std::vector<Ref<Image>> _images;
  std::vector<Ref<UIButton>> _buttons;
  Ref<GameObject> _flagNew;
  Callback _callback;
};

class PlayerPortraitSelectableViewLocalPool final : public BaseLocalPool<UIPortraitItemView> {};

// Clicks are passed on without a look at the state, Locked included, so the callback has to decide
// what a click may do.
class UIPortraitSelectButton final : public Component {
 public:
  // The values are positions in the list of SetState, as with the items.
  enum class SelectionState : std::uint8_t { Changed, Unchanged, Locked };

  void SetState(SelectionState state);
  // Takes the place of the former callback; with an empty one a click does nothing.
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

}  // namespace game
