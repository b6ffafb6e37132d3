// Named looks of an interface element, set up in its template.
//
//   enum class ShopSlotState { Locked, OnSale, Sold };
//   class ShopSlotStateApplier final : public ElementStateApplier<ShopSlotState> {};
//   _look->ApplyState(ShopSlotState::Sold);
#pragma once

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

#include "platform/localisation/localized_text.h"
#include "platform/scene/game_object.h"
#include "platform/ui/image.h"
#include "platform/ui/selectable.h"

namespace game {

struct ColorModification {
  Ref<Graphic> target;
  Color color;
  void Apply() const;
  void Visit(Fields& fields);
};

struct ButtonModification {
  Ref<Button> target;
  Ref<Graphic> targetGraphic;  // null for the button's own graphic
  ControlColors colorBlock;
  void Apply() const;
  void Visit(Fields& fields);
};

struct SpriteModification {
  Ref<Image> target;
  Ref<Sprite> sprite;
  void Apply() const;
  void Visit(Fields& fields);
};

struct LocalizationModification {
  Ref<LocalizedText> target;
  std::string key;
  void Apply() const;
  void Visit(Fields& fields);
};

struct RectTransformModification {
  Ref<RectTransform> target;
  bool offsetEnabled = false;
  float left = 0;  // how far inside its anchors
  float right = 0;
  float bottom = 0;
  float top = 0;
  bool sizeEnabled = false;
  float width = 0;
  float height = 0;
  bool positionEnabled = false;
  float positionX = 0;
  float positionY = 0;
  void Apply() const;
  void Visit(Fields& fields);
};

// The changes of one look. All else stays as earlier ones have left it.
class ElementState {
 public:
  void ApplyState() const;
  void Visit(Fields& fields);

 private:
  std::vector<Ref<GameObject>> _activeObjects;
  std::vector<Ref<GameObject>> _inactiveObjects;
  std::vector<ColorModification> _colorModifications;
  std::vector<ButtonModification> _buttonModifications;
  std::vector<SpriteModification> _spriteModifications;
  std::vector<LocalizationModification> _localizationModifications;
  std::vector<RectTransformModification> _anchorModifications;
};

namespace detail {

class ElementStates : public Component {
 protected:
  void ReportMissing(const std::string& key) const;
  static void ReportDuplicate(const std::string& key);
};

}  // namespace detail

template <class TEnumState>
class ElementStateApplier : public detail::ElementStates {
 public:
  // Does nothing when that is the current one.
  void ApplyState(TEnumState key) {
    if (_currentState == key) return;
    const auto found = Find(key);
    if (found == _states.end()) return ReportMissing(ToString(key));
    found->State.ApplyState();
    _currentState = key;
  }

  void Visit(Fields& fields) override { fields("_states", _states, "Key"); }

 protected:
  void Validate() override {
    _currentState.reset();
    for (const auto& entry : _states)
      if (&*Find(entry.Key) != &entry) ReportDuplicate(ToString(entry.Key));
  }

 private:
  struct Entry {
    TEnumState Key{};
    ElementState State;
    void Visit(Fields& fields) {
      fields("Key", Key);
      fields("State", State);
    }
  };

  auto Find(TEnumState key) const { return std::ranges::find(_states, key, &Entry::Key); }

  std::vector<Entry> _states;
  std::optional<TEnumState> _currentState;
};

}  // namespace game
