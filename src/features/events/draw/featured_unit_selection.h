// Lets the player choose the unit that a draw features.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "framework/pools/local_pool.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "ui/items/reward_card.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/button.h"

namespace game::events {

struct ItemModel {
  std::string UnitId;
  std::string ItemId;  // as the backend calls what it features of the unit
  std::int64_t Amount = 0;
  std::string EventId = {};     // of another event that gives the unit
  std::string AmountText = {};  // in place of the amount, where that isn't one number
};

struct SelectFeaturedUnitViewPayload {
  std::string EventId;
  std::vector<ItemModel> Items;
  std::optional<ItemModel> SelectedUnit;
};

class DrawUnitCardSlot final : public Component {
 public:
  Event<const std::string&> Clicked;  // with the unit's id
  Event<const std::string&> EventWanted;

  void Init(const ItemModel& model);
  void SetSelected(bool isSelected);
  void SetInUse(bool isInUse);
  const std::string& UnitId() const { return _unitId; }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override;

 private:
  Task<> Click();
  void Explain();
  void GoToEvent() { EventWanted.Raise(_eventId); }

  Ref<UIRewardCard> _card;
  Ref<GameObject> _selectedState;
  Ref<UIButton> _infoButton;
  Ref<UIButton> _eventButton;
  Ref<GameObject> _inUseState;
  Ref<Image> _nation;
  std::string _unitId;
  std::string _eventId;
};

class DrawCardSlotPool final : public BaseLocalPool<DrawUnitCardSlot> {};

class SelectFeaturedUnitView final : public RawLightUIWindow<SelectFeaturedUnitView> {
 public:
  AsyncEvent<std::string> CardChoose;  // with the unit's id
  Event<const std::string&> EventWanted;

  void Initialize(std::vector<ItemModel> items);               // shows those of the player's nation first
  void RefreshView(const std::optional<ItemModel>& featured);  // the unit that is featured now
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 private:
  void OnAwake() override;
  void SelectCard(const std::string& unitId);
  Task<> ExplainFeatured();
  Task<> Choose() { return CardChoose.Raise(_selectedCardId); }

  std::vector<Ref<UIButton>> _closeButtons;
  Ref<Label> _titleText;
  Ref<Label> _descriptionText;
  Ref<GameObject> _selectedCardFrame;  // in place of the card while no unit is featured
  Ref<UIRewardCard> _selectedCardView;
  Ref<Transform> _cardContainer;
  Ref<DrawCardSlotPool> _cardsPool;
  Ref<UIButton> _chooseButton;

  std::vector<Ref<DrawUnitCardSlot>> _cards;
  std::string _selectedCardId;
  std::string _featuredCardId;
};

class SelectFeaturedUnitViewController final
    : public OverlayState<SelectFeaturedUnitView, IStateController<SelectFeaturedUnitViewPayload>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(SelectFeaturedUnitViewPayload payload) override;
  Task<> ChooseCard(std::string unitId);

  SelectFeaturedUnitViewPayload _payload;
};

}  // namespace game::events
