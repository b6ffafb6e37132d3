#include "ui/items/amounts.h"

#include <functional>
#include <utility>

#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/cards/general.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "ui/visual/tooltips.h"

namespace game {
namespace {

using protomodel::common::CurrencyId;

// It ends with the bus in hand: views outlast the meta server when the program ends.
Subscription OnProfileChanged(Component* listener, std::function<void()> handler) {
  MetaServer::Subscribe<ProfileChangedEvent>(listener,
                                             [handler = std::move(handler)](const ProfileChangedEvent&) { handler(); });
  return Subscription([events = MetaServer::Instance()->Events(), key = static_cast<const Object*>(listener)] {
    events->UnsubscribeListener(key);
  });
}

}  // namespace

void RankedMatchTicketsCurrencyWidget::Visit(Fields& fields) {
  fields("_button", _button, ".");
  fields("_freeTicketsAmount", _freeTicketsAmount, "_button/");
  fields("_premTicketsAmount", _premTicketsAmount);
  fields("_premTicketFormat", _premTicketFormat);
}

void RankedMatchTicketsCurrencyWidget::OnEnable() {
  Refresh();
  _onProfile = OnProfileChanged(this, [this] { Refresh(); });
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
  if (premium > 0) _premTicketsAmount->SetText(FormatOrEmpty(_premTicketFormat, premium));
  SetVisible(_premTicketsAmount, premium > 0);
}

void RankedMatchTicketsCurrencyWidget::OnClick() { ShowRankedMatchTooltip(GetTransform()->Position()); }

void UIShardsItem::Visit(Fields& fields) {
  fields("_type", _type);
  fields("_itemId", _itemId);
  fields("_textAmount", _textAmount);
}

void UIShardsItem::OnWake() {
  _onProfile = OnProfileChanged(this, [this] { Refresh(); });
  Refresh();
}

void UIShardsItem::Initialize(std::string id) {
  _itemId = std::move(id);
  Refresh();
}

void UIShardsItem::Refresh() { _textAmount->SetText(ToShortString(GetAmount())); }

std::int64_t UIShardsItem::GetAmount() const {
  const auto profile = MetaServer::Profile();
  if (!profile || _itemId.empty()) return 0;
  const auto& inventory = profile->inventory.OrEmpty();
  return _type == ShardType::General ? inventory.generals.Get(_itemId).OrEmpty().shards
                                     : inventory.cards.Get(_itemId).OrEmpty().shards;
}

}  // namespace game
