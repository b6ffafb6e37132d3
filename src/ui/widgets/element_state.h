// Named looks of an interface element, set up in its template.
//
//   enum class ShopSlotState { Locked, OnSale, Sold };
//   class ShopSlotStateApplier final : public ElementStateApplier<ShopSlotState> {};
//   _look->ApplyState(ShopSlotState::Sold);
#pragma once

#include <cstddef>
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
  Ref<Graphic> targetGraphic;  // none for the one that the button has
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

// What changes with one look. All else stays as earlier ones have left it.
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
  // The place of the state that is asked for; none for one that isn't set up.
  void Apply(std::optional<std::size_t> place, const std::string& key);
  void Validate() override { _current.reset(); }
  static void ReportDuplicate(const std::string& key);

 private:
  virtual const ElementState& StateAt(std::size_t place) const = 0;

  std::optional<std::size_t> _current;
};

}  // namespace detail

template <class TEnumState>
class ElementStateApplier : public detail::ElementStates {
 public:
  // Does nothing when that is the current one.
  void ApplyState(TEnumState key) { Apply(Find(key), ToString(key)); }

  void Visit(Fields& fields) override { fields("_states", _states, "Key"); }

 protected:
  void Validate() override {
    ElementStates::Validate();
    for (std::size_t i = 0; i < _states.size(); ++i)
      if (Find(_states[i].Key) != i) ReportDuplicate(ToString(_states[i].Key));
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

  std::optional<std::size_t> Find(TEnumState key) const {
    for (std::size_t i = 0; i < _states.size(); ++i)
      if (_states[i].Key == key) return i;
    return std::nullopt;
  }
  const ElementState& StateAt(std::size_t place) const final { return _states[place].State; }

  std::vector<Entry> _states;
};

}  // namespace game
