/*
 * Shows amounts of currencies, either the player's own or a given price or reward, and swaps the
 * currency pictures that depend on the draw feature. The player's own amount has two sources: the
 * profile, and events that announce an amount ahead of it. Whichever came last is on the label.
 */
#include "ui/items/currency_views.h"

#include "framework/feature_flags/feature_flags.h"
#include "framework/feature_flags/feature_names.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/server/meta_server.h"
#include "platform/core/player_numbers.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game {

void UICurrency::Visit(Fields& fields) {
  fields("_currency", _currency);
  fields("_textAmount", _textAmount);
}

void UICurrency::OnWake() {
  // At once, and not with those who follow the profile: they may show an amount ahead of the backend, which has to
  // stay.
  _onProfile = MetaServer::Listen<ProfileChangedEvent>(this, [this](const auto&) { GetAmount(); });
  UIService::Subscribe<FakeCurrencyChanged>(this, &UICurrency::OnFakeCurrencyChanged);
  GetAmount();
}

// Writes the label as well as returning the amount, so a call also replaces an amount shown ahead
// of the profile. Without a profile it returns 0 and leaves the label alone.
std::int64_t UICurrency::GetAmount() {
  const auto profile = MetaServer::Profile();
  if (!profile) return 0;
  const auto amount = profile->GetCurrencyAmount(_currency);
  _textAmount->SetText(ToShortString(amount));
  return amount;
}

void UICurrency::OnFakeCurrencyChanged(const FakeCurrencyChanged& event) {
  // Only the label changes. The profile's amount comes back with the next GetAmount.
  if (event.currencyId == _currency) _textAmount->SetText(ToShortString(event.amount));
}

void UICurrencyItem::Visit(Fields& fields) {
  fields("_currency", _currency);
  fields("_iconAmount", _iconAmount);
  fields("_textAmount", _textAmount);
  fields("_format", _format);
  fields("_value", _value);
}

void UICurrencyItem::Set(protomodel::common::CurrencyId currency, double value) {
  _currency = currency;
  _value = value;
  VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(currency), _iconAmount);
  const auto* const look = VisualConfigProvider::CommonVisualConfig().TryGetShopCurrencyAppearance(currency);
  // The icon is already set by now. Without an appearance the text and its colour stay as they
  // were.
  if (!look) return;
  const auto number = FormatForPlayer("{0:N0}", value);
  _textAmount->SetColor(look->textColor);
  // _format receives the finished text, not the number: 12500 is first grouped without decimals,
  // and "x{0}" then makes "x12,500" of it in English notation.
  _textAmount->SetText(_format.empty() ? number : FormatOrEmpty(_format, number));
}

void DrawFeatureCurrencySwitcher::Visit(Fields& fields) {
  fields("_cosmeticTickets", _cosmeticTickets);
  fields("_contractsImage", _contractsImage);
  fields("_oldContractsSprite", _oldContractsSprite);
  fields("_drawFeatureUnitTicketsSprite", _drawFeatureUnitTicketsSprite);
}

// The flag is read at each enabling, so a change in between shows the next time.
void DrawFeatureCurrencySwitcher::OnEnable() {
  ShowDrawCurrency(GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::featureDraw));
}

// The cosmetic tickets come and go with the feature, while the contract images stay and only
// change their sprite.
void DrawFeatureCurrencySwitcher::ShowDrawCurrency(bool show) {
  SetVisible(_cosmeticTickets, show);
  for (const auto& image : _contractsImage)
    image->SetSprite(show ? _drawFeatureUnitTicketsSprite : _oldContractsSprite);
}

}  // namespace game
