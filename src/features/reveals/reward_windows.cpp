/*
 * Prepares the reward widget for a batch and starts the right show mode. ShowReward picks the
 * popup or lootbox mode, chooses a fixed row or a scrolling one by measuring a card, sets the line
 * about the reward's source, and passes the parts and data on. The two windows only bring data to
 * the widget and forward closing or cancelling.
 */
#include "features/reveals/reward_windows.h"

#include <algorithm>
#include <cmath>

#include "framework/scene/view_extensions.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/layout.h"
#include "platform/ui/scroll_view.h"

namespace game::reveals {
namespace {

constexpr float kLargestScale = 1.4f;  // of few cards, which would look lost

const char* TermOf(SourceOfRewardToShow source) {
  using enum SourceOfRewardToShow;
  switch (source) {
    case None: break;
    case SteamDlc: return "Common/REWARDS_SOURCE1_STEAM_DLC";
    case SteamPurchase: return "Common/REWARDS_SOURCE2_STEAM_PURCHASE";
    case AghanimGameHubPurchase: return "Common/REWARDS_SOURCE6_AGHANIM_GAME_HUB_PURCHASE";
    case AghanimGameHubDailyReward: return "Common/REWARDS_SOURCE7_AGHANIM_GAME_HUB_DAILY_REWARD";
    case AghanimGameHubLoyaltyPointsReward: return "Common/REWARDS_SOURCE8_AGHANIM_GAME_HUB_LOYALTY";
    case AghanimGameHubCouponRedeemed: return "Common/REWARDS_SOURCE9_AGHANIM_GAME_HUB_COUPON";
    case YooMoney: return "Common/REWARDS_SOURCE3_YOOMONEY_PURCHASE";
    case Xsolla: return "Common/REWARDS_SOURCE4_XSOLLA_PURCHASE";
    case AdminCompensation: return "Common/REWARDS_SOURCE5_ADMIN_COMPENSATION";
  }
  // Reached for None and for values without a term; the caller then hides the label.
  return nullptr;
}

}  // namespace

void UILootboxRewardWidget::Visit(Fields& fields) {
  fields("_cardsAllContainer", _parts.cardsContainer);
  fields("_cardsPool", _parts.cardsPool);
  fields("_final", _parts.finalPanel);
  fields("_sounds", _parts.sounds);
  fields("_invisibleBackgroundButton", _parts.invisibleButton);
  fields("_canvasGroup", _parts.canvasGroup);
  fields("_sourceOfRewardText", _sourceOfRewardText);
  fields("_lootboxMode", _lootboxMode, "");
  fields("_popupMode", _popupMode, "");
  fields("_cardsManyContainer", _cardsManyContainer, "");
  fields("_cardsManyScroll", _cardsManyScroll, "");
}

Task<> UILootboxRewardWidget::ShowReward(RewardScreenData data) {
  // ChooseContainer divides by a width that grows with the count, so it relies on there being at
  // least one card.
  if (data.items.empty()) throw InvalidOperationException("Trying show rewards with count = 0");
  const auto mode =
      data.showMode == ShowMode::Popup ? Ref<BaseRewardsShowMode>(_popupMode) : Ref<BaseRewardsShowMode>(_lootboxMode);
  // Only the copy gets the chosen container. _parts keeps the fixed row, which the next call
  // measures in and may choose again.
  auto parts = _parts;
  parts.cardsContainer = ChooseContainer(data.items.size());
  SetupSourceOfReward(data.sourceOfRewardToShow);
  mode->Init(parts, std::move(data));
  return mode->Show();
}

Ref<Transform> UILootboxRewardWidget::ChooseContainer(std::size_t cardCount) {
  bool areMany = false;
  if (_cardsManyScroll && _cardsManyContainer) {
    // CutLastCardInSight overwrites the spacing, so the original is kept from the first call.
    // Otherwise every reveal would measure with the gap of the one before.
    if (_gap == 0) _gap = _cardsManyContainer->Spacing();
    // A card is borrowed from the pool just to learn its width.
    const auto card = _parts.cardsPool->GetOrCreate(_parts.cardsContainer);
    const auto width = card->GetComponent<RectTransform>()->Size().x;
    _parts.cardsPool->Release(card);
    const auto room = _cardsManyScroll->Size().x;
    // With a room of 1000, a width of 200 and a gap of 20, three cards need 660 and are scaled by
    // 1.4, the limit; four need 880 and get about 1.14; five need 1100, so they scroll at scale 1.
    const auto needed = (width + _gap) * static_cast<float>(cardCount);
    areMany = needed > room;
    // The pool stands beside the cards: they keep their size in the world when they go there.
    const auto scale = std::clamp(room / needed, 1.0f, kLargestScale);
    _parts.cardsContainer->Parent()->SetLocalScale({scale, scale, 1});
    if (areMany) {
      CutLastCardInSight(room, width);
      _cardsManyScroll->GetComponent<ScrollView>()->SetHorizontalNormalizedPosition(0);
    }
  }
  SetVisible(_parts.cardsContainer, !areMany);
  SetVisible(_cardsManyScroll, areMany);
  return areMany ? _cardsManyContainer->GetTransform() : _parts.cardsContainer;
}

// Half a card at the edge tells that more of them follow.
void UILootboxRewardWidget::CutLastCardInSight(float room, float width) {
  // With the numbers above and a left padding of 40, 860 is left for whole cards. Three fit at 220
  // each, so the spacing becomes about 86.7 and the fourth card starts at 900, showing 100 of its
  // 200.
  const auto roomOfWhole = room - _cardsManyContainer->GetPadding().Left - width / 2;
  // At least one whole card is counted, which also keeps the next line from dividing by zero.
  const auto whole = std::max(std::floor(roomOfWhole / (width + _gap)), 1.0f);
  _cardsManyContainer->SetSpacing(roomOfWhole / whole - width);
}

void UILootboxRewardWidget::Tap() { _parts.invisibleButton->Clicked.Raise(); }

void UILootboxRewardWidget::SetupSourceOfReward(SourceOfRewardToShow source) {
  const auto* const term = TermOf(source);
  SetVisible(_sourceOfRewardText, term != nullptr);
  if (term) _sourceOfRewardText->SetText(Translate(term));
}

void LootboxRewardUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_widget", _widget, ".");
}

Task<> LootboxRewardUIWindow::OnBeforeShow() {
  // Moving out of an optional leaves it engaged; the exchange is what empties it.
  auto model = std::exchange(_model, std::nullopt);
  return model ? _widget->ShowReward(std::move(*model)) : CompletedTask();
}

void RewardReceiveUIWindow::Visit(Fields& fields) {
  UIWindowCritical::Visit(fields);
  fields("_widget", _widget, ".");
}

}  // namespace game::reveals
