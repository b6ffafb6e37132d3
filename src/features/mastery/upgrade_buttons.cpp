/*
 * Decides what stands below a unit's mastery, and draws it. Create turns a card and the profile
 * into a model with a state, a price and a required level. The view's Init shows the part that
 * belongs to the state and hides the other two, so NotAvailable shows none of them. A click hands
 * the model's card id to the model's callback.
 */
#include "features/mastery/upgrade_buttons.h"

#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/rules/card_collection.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"

namespace game::mastery {

// A null card, or one missing from the inventory, keeps the state NotAvailable and an empty cost.
// Its required level is then the default level from the card's settings, or 0 without settings.
MasteryUpgradeButtonsModel MasteryUpgradeButtonsModel::Create(const std::string& cardId, const Card* card,
                                                              std::function<Task<>(std::string)> onClick) {
  MasteryUpgradeButtonsModel model{.CardId = cardId, .OnClick = std::move(onClick)};
  if (!card || !MetaServer::Profile()->IsCardInInventory(cardId)) {
    const auto settings = CardCollection::GetCardsSettings(cardId, *MetaServer::Config());
    model.RequiredLevel = settings ? settings->defaultLevel : 0;
    return model;
  }
  model.Cost = MasteryLevelUpgrader::GetUpgradeCostInfo(*card);
  // The order sets the precedence: a card whose level is too low shows LevelRequired, even if its
  // mastery is also at the maximum.
  model.ButtonState = MasteryLevelUpgrader::IsUnitLevelLow(*card, model.RequiredLevel) ? State::LevelRequired
                      : MasteryLevelUpgrader::IsMaxLevelReached(*card)                 ? State::MaxLevel
                                                                                       : State::CanUpgrade;
  return model;
}

void MasteryUpgradeButtonsView::Visit(Fields& fields) {
  fields("_upgradeButton", _upgradeButton);
  fields("_price", _price, "_upgradeButton/");
  fields("_priceIcon", _priceIcon, "_upgradeButton/");
  fields("_coins", _coins, "_upgradeButton/");
  fields("_coinsText", _coinsText, "_coins/");
  fields("_levelRequired", _levelRequired);
  fields("_requiredLevel", _requiredLevel, "_levelRequired/");
  fields("_maxLevel", _maxLevel);
  fields("_enoughPointsColor", _enoughPointsColor);
  fields("_notEnoughPointsColor", _notEnoughPointsColor);
  fields("_masteryIcon", _masteryIcon);
  fields("_currencyIcon", _currencyIcon);
  fields("_notEnoughLevelFormatLocale", _notEnoughLevelFormatLocale);
}

// Hidden parts are filled as well, so nothing of a former model remains when the state changes.
void MasteryUpgradeButtonsView::Init(MasteryUpgradeButtonsModel model) {
  using State = MasteryUpgradeButtonsModel::State;
  _model = std::move(model);
  SetVisible(_upgradeButton, _model.ButtonState == State::CanUpgrade);
  SetVisible(_maxLevel, _model.ButtonState == State::MaxLevel);
  SetVisible(_levelRequired, _model.ButtonState == State::LevelRequired);
  SetText(_price, _model.Cost.Cost);
  _price->SetColor(_model.Cost.IsEnoughToUpgrade ? _enoughPointsColor : _notEnoughPointsColor);
  _priceIcon->SetSprite(_model.Cost.IsMasteryPointsCost ? _masteryIcon : _currencyIcon);
  // The coins are a second price beside the first, with a colour of their own: the points may
  // suffice while the coins don't.
  SetVisible(_coins, _model.Cost.CoinsBeside > 0);
  _coinsText->SetText(ToShortString(_model.Cost.CoinsBeside));
  _coinsText->SetColor(
      MetaServer::Profile()->IsEnoughCurrency(protomodel::common::CurrencyId::Coins, _model.Cost.CoinsBeside)
          ? _enoughPointsColor
          : _notEnoughPointsColor);
  _requiredLevel->SetText(TranslateWith(_notEnoughLevelFormatLocale, _model.RequiredLevel));
}

// A player who can't pay is told where to get the points.
Task<> MasteryUpgradeButtonsView::OnUpgradeClick() {
  // The button stays clickable while the price is shown as too high, so the callback must cope
  // with a player who can't pay. Without a callback the click ends at once.
  return _model.OnClick ? _model.OnClick(_model.CardId) : CompletedTask();
}

}  // namespace game::mastery
