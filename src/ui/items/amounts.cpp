/*
 * Keeps labels in step with the tickets and shards in the player's profile. Both components draw
 * once at the start and again on every ProfileChangedEvent, reading the amounts afresh instead of
 * keeping them. Without a profile the tickets keep their last text, while shards show as 0.
 */
#include "ui/items/amounts.h"

#include <utility>

#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/items/tooltip_extensions.h"

namespace game {
namespace {

using protomodel::common::CurrencyId;

}  // namespace

void RankedMatchTicketsCurrencyWidget::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_freeTicketsAmount", _freeTicketsAmount, "_button/");
  fields("_premTicketsAmount", _premTicketsAmount);
  fields("_premTicketFormat", _premTicketFormat);
}

// Draws first, as the profile may have changed while the widget was disabled. The click handler is
// added at each enabling, so OnDisable has to remove it, or one click would open several tooltips.
void RankedMatchTicketsCurrencyWidget::OnEnable() {
  Refresh();
  _onProfile = MetaServer::Listen<ProfileChangedEvent>(this, [this](const auto&) { Refresh(); });
  _button->Clicked.Subscribe(this, &RankedMatchTicketsCurrencyWidget::OnClick);
}

void RankedMatchTicketsCurrencyWidget::OnDisable() {
  _onProfile.End();
  if (_button) _button->RemoveOnClickActions();
}

void RankedMatchTicketsCurrencyWidget::Refresh() {
  const auto profile = MetaServer::Profile();
  if (!profile) return;
  const auto premium = profile->GetCurrencyAmount(CurrencyId::SpecialTickets);
  SetText(_freeTicketsAmount, profile->GetCurrencyAmount(CurrencyId::StandardTickets));
  // With the default format 3 tickets become "+3". At 0 the label is hidden and its old text
  // doesn't matter.
  if (premium > 0) _premTicketsAmount->SetText(FormatOrEmpty(_premTicketFormat, premium));
  SetVisible(_premTicketsAmount, premium > 0);
}

void RankedMatchTicketsCurrencyWidget::OnClick() {
  TooltipExtensions::Show<RankedMatchTooltip>(RankedMatchTooltipValues(), GetTransform()->Position());
}

void UIShardsItem::Visit(Fields& fields) {
  fields("_type", _type);
  fields("_itemId", _itemId);
  fields("_textAmount", _textAmount);
}

// There is no counterpart in a disable: the subscription is held as long as the component.
void UIShardsItem::OnWake() {
  _onProfile = MetaServer::Listen<ProfileChangedEvent>(this, [this](const auto&) { Refresh(); });
  Refresh();
}

// Changes the id alone. Whether it means a general or a unit is decided by _type, which comes from
// the fields in Visit.
void UIShardsItem::Initialize(std::string id) {
  _itemId = std::move(id);
  Refresh();
}

void UIShardsItem::Refresh() { _textAmount->SetText(ToShortString(GetAmount())); }

// Each step may be missing: no profile or no id gives 0 at once, and an absent inventory or entry
// is read as an empty one.
std::int64_t UIShardsItem::GetAmount() const {
  const auto profile = MetaServer::Profile();
  if (!profile || _itemId.empty()) return 0;
  const auto& inventory = profile->inventory.OrEmpty();
  return _type == ShardType::General ? inventory.generals.Get(_itemId).OrEmpty().shards
                                     : inventory.cards.Get(_itemId).OrEmpty().shards;
}

}  // namespace game
