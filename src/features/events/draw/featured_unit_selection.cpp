#include "features/events/draw/featured_unit_selection.h"

#include <algorithm>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/profile.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/routes/progress_states.h"
#include "ui/visual/visual_config.h"

namespace game::events {
namespace {

const LoggerOf<SelectFeaturedUnitViewController> s_log;

void FillCard(UIRewardCard& card, const ItemModel& model) {
  const auto item =
      ItemParser::CreateItem(model.ItemId, std::max<std::int64_t>(model.Amount, 1), *MetaServer::Config());
  if (model.AmountText.empty())
    card.Initialize(item);
  else
    card.Initialize(ChanceItem(0, model.AmountText, item));
}

}  // namespace

void DrawUnitCardSlot::OnWake() {
  _card->OnClickCommon.Subscribe(this, &DrawUnitCardSlot::Click);
  _infoButton->Clicked.Subscribe(this, &DrawUnitCardSlot::Explain);
  _eventButton->Clicked.Subscribe(this, &DrawUnitCardSlot::GoToEvent);
}

void DrawUnitCardSlot::Init(const ItemModel& model) {
  _unitId = model.UnitId;
  _eventId = model.EventId;
  SetVisible(_eventButton, !_eventId.empty());
  _card->clickShowsTooltip = false;
  FillCard(*_card, model);
  const auto config = MetaServer::Config();
  const auto& card = config->cards.Get(_unitId);
  SetVisible(_nation, static_cast<bool>(card));
  if (card) _nation->SetSprite(VisualConfigProvider::NationResourcesConfig().GetResource(card->nation).SocialHubIcon);
}

void DrawUnitCardSlot::SetSelected(bool isSelected) { SetVisible(_selectedState, isSelected); }
void DrawUnitCardSlot::SetInUse(bool isInUse) { SetVisible(_inUseState, isInUse); }

Task<> DrawUnitCardSlot::Click() {
  Clicked.Raise(_unitId);
  return CompletedTask();
}

void DrawUnitCardSlot::Explain() {
  if (const auto& item = _card->GetItem()) TooltipExtensions::ShowTooltip(*item, GetTransform()->Position(), {});
}

void DrawUnitCardSlot::Visit(Fields& fields) {
  fields("_card", _card);
  fields("_selectedState", _selectedState);
  fields("_infoButton", _infoButton, "_selectedState/");
  fields("_eventButton", _eventButton, "_selectedState/");
  fields("_inUseState", _inUseState);
  fields("_nation", _nation);
}

void SelectFeaturedUnitView::OnAwake() {
  for (const auto& button : _closeButtons) button->Clicked.Subscribe(this, &SelectFeaturedUnitView::InvokeBackButton);
  _chooseButton->ClickedAsync.Subscribe(this, &SelectFeaturedUnitView::Choose);
  _selectedCardView->clickShowsTooltip = false;
  _selectedCardView->OnClickCommon.Subscribe(this, &SelectFeaturedUnitView::ExplainFeatured);
}

void SelectFeaturedUnitView::Initialize(std::vector<ItemModel> items) {
  _cardsPool->ReleaseMany(_cards);
  StableSortBy(items, [](const ItemModel& item) {
    const auto& card = MetaServer::Config()->cards.Get(item.UnitId);
    return card && card->nation != MetaServer::Profile()->SelectedNation();
  });
  for (const auto& item : items) {
    const auto card = _cards.emplace_back(_cardsPool->GetOrCreate(_cardContainer));
    card->Init(item);
    card->Clicked.Clear();
    card->Clicked.Subscribe(this, &SelectFeaturedUnitView::SelectCard);
    card->EventWanted.Clear();
    card->EventWanted.PassTo(this, EventWanted);
  }
}

void SelectFeaturedUnitView::RefreshView(const std::optional<ItemModel>& featured) {
  _featuredCardId = featured ? featured->UnitId : "";
  const bool hasUnit = !_featuredCardId.empty();
  _titleText->SetText(Translate(hasUnit ? "Draw/FEATURED_TITLE" : "Draw/FEATURED_EMPTY_TITLE"));
  _descriptionText->SetText(Translate(hasUnit ? "Draw/FEATURED_DESCRIPTION" : "Draw/FEATURED_EMPTY_DESCRIPTION"));
  SetVisible(_selectedCardFrame, !hasUnit);
  SetVisible(_selectedCardView, hasUnit);
  if (hasUnit) FillCard(*_selectedCardView, *featured);
  for (const auto& card : _cards) card->SetInUse(card->UnitId() == _featuredCardId);
  SelectCard("");
}

void SelectFeaturedUnitView::SelectCard(const std::string& unitId) {
  _selectedCardId = unitId;
  for (const auto& card : _cards) card->SetSelected(card->UnitId() == unitId);
  _chooseButton->SetInteractable(!unitId.empty() && unitId != _featuredCardId);
}

// The player may feature a unit that he doesn't have yet.
Task<> SelectFeaturedUnitView::ExplainFeatured() {
  auto values = TooltipExtensions::Card(_featuredCardId);
  values.showNotFound = !MetaServer::Profile()->IsCardInInventory(_featuredCardId);
  TooltipExtensions::Show<CardTooltip>(std::move(values), _selectedCardView->GetTransform()->Position());
  return CompletedTask();
}

void SelectFeaturedUnitView::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_closeButtons", _closeButtons);
  fields("_titleText", _titleText);
  fields("_descriptionText", _descriptionText);
  fields("_selectedCardFrame", _selectedCardFrame);
  fields("_selectedCardView", _selectedCardView);
  fields("_cardContainer", _cardContainer);
  fields("_cardsPool", _cardsPool);
  fields("_chooseButton", _chooseButton);
}

Task<> SelectFeaturedUnitViewController::Prepare(SelectFeaturedUnitViewPayload payload) {
  _payload = std::move(payload);
  Window->Initialize(_payload.Items);
  Window->RefreshView(_payload.SelectedUnit);
  Listen(Window->CardChoose, [this](std::string unitId) { return ChooseCard(std::move(unitId)); });
  Listen(Window->EventWanted, [this](const std::string& eventId) {
    End(GoTo<IInGameEventsState>(
        Services, {.GameEventsUIWindowMode = InGameEventsUIWindowMode::Other, .ActiveEventId = eventId}));
  });
  return CompletedTask();
}

Task<> SelectFeaturedUnitViewController::ChooseCard(std::string unitId) {
  const auto& [eventId, items, selected] = _payload;
  const auto item = std::ranges::find(items, unitId, &ItemModel::UnitId);
  if (item == items.end()) co_return s_log.Error("Can't find card={0} to select in event={1} list.", unitId, eventId);
  const auto isSaved = co_await AwaitAnswer([&] { return MetaServer::SelectFeaturedItem(eventId, item->ItemId); });
  if (!isSaved)
    co_return s_log.Error("Save selected featured card={0} for event={1} not success.", item->ItemId, eventId);
  if (!IsOpen()) co_return;
  Window->RefreshView(*item);
  End(StateMachineInstruction::GoBack);
}

}  // namespace game::events
