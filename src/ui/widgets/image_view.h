// Views of one picture.
#pragma once

#include <cstdint>
#include <functional>

#include "platform/ui/image.h"
#include "platform/ui/selectable.h"

namespace game {

class ImageView : public Component {
 public:
  void ApplySprite(Ref<Sprite> sprite) { _image->SetSprite(sprite); }
  void ApplyColor(const Color& color) { _image->SetColor(color); }
  void Visit(Fields& fields) override { fields("_image", _image); }

 private:
  Ref<Image> _image;
};

enum class SelectionState : std::uint8_t { Deselected = 1, Selected };

// A click just runs the callback; the selection changes when ChangeSelectionState is called.
class ImageSelectableView final : public ImageView {
 public:
  using Callback = std::function<void(Ref<ImageSelectableView>)>;

  // Replaces the former callback; an empty one makes clicks do nothing.
  void SetOnClickCallback(Callback callback) { _callback = std::move(callback); }
  void ChangeSelectionState(SelectionState state);
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  void OnClick();

  Ref<GameObject> _selectedFrame;
  Ref<Button> _select;
  // Also read from the template, where it has to match the frame's visibility: setting the state
  // it already has leaves the frame as it is.
  SelectionState _selectionState = SelectionState::Deselected;
  Callback _callback;
};

}  // namespace game
