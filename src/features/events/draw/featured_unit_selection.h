// Lets the player choose the unit that a draw features.
#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "features/collection/cards/cards_list_view.h"
#include "framework/pools/local_pool.h"
#include "platform/ui/label.h"
#include "ui/states/overlay_state.h"
#include "ui/widgets/button.h"
#include "ui/widgets/pointer_events.h"

namespace game::events {

struct ItemModel {
  std::string UnitId;
  std::string ItemId;  // as the backend calls what it features of the unit
  std::int64_t Amount = 0;
  std::string EventId = {};  // of another event that gives the unit
};

struct SelectFeaturedUnitViewPayload {
  std::string EventId;
  std::vector<ItemModel> Items;
  std::optional<ItemModel> SelectedUnit;
};

// A unit that a draw can feature. It counts as in use while it is featured.
class DrawUnitCardSlot final : public collection::UnitCardSlot {
 public:
  using InUseCheck = std::function<bool(const std::string& cardId)>;

  void SetInUseCheck(InUseCheck check) { _isInUseCheck = std::move(check); }
  bool IsConqueror() const override { return false; }
  bool IsInUse(const std::string& id) const override { return _isInUseCheck && _isInUseCheck(id); }
  void ResetState() override;
  void Visit(Fields& fields) override;

 private:
  collection::UpgradeCardResult GetUpgradeStatus(const std::string&, const Card*, const CardConfig&) const override {
    return {};
  }

  InUseCheck _isInUseCheck;
  Ref<Image> _nation;
};

class DrawCardSlotPool final : public BaseLocalPool<DrawUnitCardSlot> {};

// The touched card, with what can be done with it.
class DrawSelectedUnitCardSlotStateView final : public collection::UnitCardSlotStateView {
 public:
  void Visit(Fields& fields) override;

 private:
  void OnWake() override;
  void OnClick() override;
  void Select();
  void Explain();

  Ref<UIButton> _buttonSelect;
  Ref<UIButton> _buttonTooltip;
};

class DrawCardsList final : public collection::CardsListView {
 public:
  void SetInUseCheck(DrawUnitCardSlot::InUseCheck check) { _isInUseCheck = std::move(check); }
  void Visit(Fields& fields) override;

 private:
  int ColumnCount() const override { return 7; }
  Ref<collection::CardSlot> GetOrCreate(protomodel::cards::CardKind cardKind, Ref<Transform> container) override;
  void Release(Ref<collection::CardSlot> card) override;
  void SortCards(collection::CardSlots& cards) override;
  void CustomItemInitialization(Ref<collection::CardSlot> item) override;

  Ref<DrawCardSlotPool> _cardsPool;
  DrawUnitCardSlot::InUseCheck _isInUseCheck;
};

class SelectFeaturedUnitView final : public RawLightUIWindow<SelectFeaturedUnitView> {
 public:
  AsyncEvent<std::string> CardChoose;  // with the unit's id
  Event<const std::string&> EventWanted;

  void Initialize(const std::vector<ItemModel>& items, CancellationToken token);
  void RefreshView(const std::optional<ItemModel>& featured);  // the unit that is featured now
  void Release();
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override;

 private:
  void OnAwake() override;
  void OnCardSelected(const std::string& unitId);
  void OnCardPlaced(const collection::ICardSlotHandler::PlaceEvent& event);
  void OnPressedBeside(PointerEvent&);
  void ExplainFeatured();
  void GoToEvent();

  std::vector<Ref<UIButton>> _closeButtons;
  Ref<Label> _titleText;
  Ref<Label> _descriptionText;
  Ref<GameObject> _selectedCardFrame;  // in place of the card while no unit is featured
  Ref<DrawUnitCardSlot> _selectedCardView;
  Ref<UIButton> _featuredUnitButton;
  Ref<DrawCardsList> _cardsList;
  Ref<UIButton> _eventButton;                           // to another event that gives the touched unit
  std::vector<Ref<PointerEvents>> _deselectionSources;  // a touch there, or a drag, leaves no card selected

  std::vector<ItemModel> _items;
  std::string _eventId;
  std::string _featuredCardId;
};

class SelectFeaturedUnitViewController final
    : public OverlayState<SelectFeaturedUnitView, IStateController<SelectFeaturedUnitViewPayload>> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(SelectFeaturedUnitViewPayload payload) override;
  void OnLeaving() override { Window->Release(); }
  Task<> ChooseCard(std::string unitId);

  SelectFeaturedUnitViewPayload _payload;
};

}  // namespace game::events
