// Events between card slots and the screen around them, on the interface's event bus.
#pragma once

#include "framework/ui/ui_element_id.h"
#include "protomodel/cards/common.proto.h"
#include "ui/windows/ui_events.h"

namespace game::collection {

class CardSlot;

enum class CardSlotKind : std::uint8_t { None, Unit, General };

// Raised by taps on slots, and heard by the screens that edit a deck.
struct ICardSlotHandler {
  struct SelectedEvent final : IUIControllerEvent {
    Ref<CardSlot> Slot;
    CardSlotKind Type{};
    bool InDeck = false;
    void SetUp(Ref<CardSlot> slot, CardSlotKind type, bool inDeck) {
      Slot = slot;
      Type = type;
      InDeck = inDeck;
    }
    void SetUpInDeck(Ref<CardSlot> slot, CardSlotKind type) { SetUp(slot, type, true); }
    void SetUpInInventory(Ref<CardSlot> slot, CardSlotKind type) { SetUp(slot, type, false); }
    void Reset() override { SetUp({}, {}, false); }
  };

  struct DeselectedEvent final : IUIControllerEvent {
    void Reset() override {}
  };

  struct SlotEvent : IUIControllerEvent {
    Ref<CardSlot> Slot;
    void SetUp(Ref<CardSlot> slot) { Slot = slot; }
    void Reset() override { Slot = nullptr; }
  };

  // A tutorial that waits for the card's way into the deck gives the id of the control that it has pointed at.
  struct TutorialSlotEvent : SlotEvent {
    std::optional<UIElementId> UnitTutorialId;
    using SlotEvent::SetUp;
    void SetUp(Ref<CardSlot> slot, std::optional<UIElementId> unitTutorialId) {
      Slot = slot;
      UnitTutorialId = unitTutorialId;
    }
    void Reset() override { SetUp({}, {}); }
  };

  struct PlaceEvent final : TutorialSlotEvent {};  // into this empty slot of the deck
  struct ReplaceEvent final : SlotEvent {};        // the card in this slot of the deck
  struct TakeEvent final : TutorialSlotEvent {};   // this card of the inventory into the deck
  struct RemoveEvent final : SlotEvent {};         // this card from the deck
};

struct DeckSwitchedEvent final : IUIControllerEvent {
  int Index = -1;  // of the preset
  void SetUp(int index) { Index = index; }
  void Reset() override { Index = -1; }
};

struct NationSwitchedEvent final : IUIControllerEvent {
  protomodel::cards::Nation Nation{};
  void SetUp(protomodel::cards::Nation nation) { Nation = nation; }
  void Reset() override { Nation = {}; }
};

}  // namespace game::collection
