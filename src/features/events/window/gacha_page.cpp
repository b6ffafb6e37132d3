/*
 * Shows the page of a gacha event and carries out the purchase of its crates. Fill looks up the
 * gacha config for the page's event and keeps it, and the two buy buttons pass it with an amount
 * to the page's actions. GachaPurchaser then checks the event and the player's currency, asks the
 * server for the crates and turns the answer into an instruction that reveals the rewards. The
 * page itself never changes the profile; it shows the progress it is given on the next Fill.
 */
#include "features/events/window/gacha_page.h"

#include "features/shop/confirm_purchase.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/completion_source.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/events/gacha.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/popups/await_answer.h"
#include "ui/popups/critical_popups.h"
#include "ui/popups/premise.h"
#include "ui/visual/item_looks.h"

namespace game::events {
namespace {

using protomodel::events::GachaConfig;

const LoggerOf<GachaSubScreen> s_log;

// Called only after the server has accepted the purchase, so failed attempts don't count as
// spending. The amount is the number of crates, not the price paid.
void ReportSpending(const GachaConfig& gacha, int amount) {
  ZellAnalytics::ItemSpent({.id = "Contracts", .amount = amount, .type = ItemSpendItemType::currency},
                           NonItemGainType::GachaEvent, {.gachaId = gacha.id});
}

}  // namespace

void GachaSubScreen::OnWake() {
  _openLootbox->ClickedAsync.Subscribe(this, &GachaSubScreen::OpenSingleLootbox);
  _openMultiplyLootbox->ClickedAsync.Subscribe(this, &GachaSubScreen::OpenMultiplyLootbox);
  _inGameRulesButton->ClickedAsync.Subscribe(this, &GachaSubScreen::ShowRules);
  _showUnitDemoButton->ClickedAsync.Subscribe(this, &GachaSubScreen::ShowRareUnit);
}

void GachaSubScreen::Fill(bool) {
  const auto config = MetaServer::Config();
  const auto& event = *Model().InGameEvent;
  const auto& eventConfig = *Model().InGameEventConfig;
  // Kept in a field because the buttons need it after Fill has returned. If the event is no gacha
  // it stays null, and both buy buttons then do nothing.
  _gachaConfig = config->gachaEvents.Get(event.id).Hold();
  if (!_gachaConfig) return s_log.Error("Event {0} is not gacha.", event.id);
  const auto& gacha = *_gachaConfig;

  _title->SetText(Translate(eventConfig.subScreenTitle));
  _description->SetText(Translate(eventConfig.subScreenDescription));
  _descriptionSecond->SetText(Translate(eventConfig.subScreenPointsDescription));
  _timer->SetTime(event.TimeRemaining());
  _image->Show(eventConfig.subScreenImage, Context().assets);

  // Widened to 64 bits before it is multiplied, so that a high price times the number of crates
  // can't overflow an int. A price of 300 with 10 crates at once shows 300 on one button and 3000
  // on the other.
  const std::int64_t price = gacha.priceAmount;
  _openLootboxPrice->SetText(ToShortString(price));
  _openMultiplyLootboxPrice->SetText(ToShortString(price * gacha.openAtOnce));
  _openMultiplyLootboxCount->SetText(Format("<size={0}>x</size>{1}", _modificatorSize, gacha.openAtOnce));
  for (const auto& image : _currencyImages)
    VisualConfigUtils::ApplyAmountIcon(VisualConfigUtils::CurrencyIdToAmountIcon(gacha.currencyId), image);

  _guaranteedRewardCounter->SetText(Format("{0}/{1}", event.progress, gacha.guarantAttempts));
  // Without a positive number of attempts the bar stays empty instead of dividing by zero.
  // Otherwise 3 of 10 attempts fill it to 0.3.
  const float progress =
      gacha.guarantAttempts > 0 ? static_cast<float>(event.progress) / static_cast<float>(gacha.guarantAttempts) : 0;
  // The bar should only ever grow. When progress falls from 9 of 10 to 1 of 10, it jumps to empty
  // and then fills to 0.1, rather than sliding backwards.
  if (progress < _progressSlider->CurrentValue()) _progressSlider->SetValueImmediate(0);  // a new round
  _progressSlider->SetValueAnimated(progress);

  // Only the first item of the list decides whether there is a unit to demonstrate. The button is
  // hidden for anything else, so ShowRareUnit isn't offered while the id is empty.
  const auto special = ItemParser::Parse(gacha.guarantResetList, *config);
  const bool isUnit = !special.empty() && special.front()->As<CardShardItem>();
  _rareUnitId = isUnit ? special.front()->Id : "";
  SetVisible(_showUnitDemoButton, isUnit);
}

void GachaSubScreen::OnLateFrame() {
  // The remaining time is read from the event each frame, and frames before the page has a model
  // are skipped.
  if (HasModel()) _timer->UpdateTimer(GameTime::Delta(), Model().InGameEvent->TimeRemaining());
}

Task<> GachaSubScreen::OpenMultiplyLootbox() { return _gachaConfig ? Open(_gachaConfig->openAtOnce) : CompletedTask(); }

// Both buy buttons end here. The check covers taps that come before the page is filled or after
// Fill has found no gacha config.
Task<> GachaSubScreen::Open(int amount) {
  return HasModel() && _gachaConfig ? Actions().OnBuyLootbox(_gachaConfig, amount) : CompletedTask();
}

Task<> GachaSubScreen::ShowRareUnit() { return Actions().OnGoToUnitState(_rareUnitId); }

Task<> GachaSubScreen::ShowRules() { return Actions().OnDrawInfoButtonClicked(EventId()); }

void GachaSubScreen::Visit(Fields& fields) {
  EventPage::Visit(fields);
  fields("_title", _title);
  fields("_description", _description);
  fields("_descriptionSecond", _descriptionSecond);
  fields("_timer", _timer);
  fields("_image", _image);
  fields("_modificatorSize", _modificatorSize);
  fields("_openLootbox", _openLootbox);
  fields("_openMultiplyLootbox", _openMultiplyLootbox);
  fields("_openLootboxPrice", _openLootboxPrice);
  fields("_openMultiplyLootboxPrice", _openMultiplyLootboxPrice);
  fields("_openMultiplyLootboxCount", _openMultiplyLootboxCount);
  fields("_currencyImages", _currencyImages);
  fields("_guaranteedRewardCounter", _guaranteedRewardCounter);
  fields("_progressSlider", _progressSlider);
  fields("_inGameRulesButton", _inGameRulesButton);
  fields("_showUnitDemoButton", _showUnitDemoButton);
}

Task<InstructionPtr> GachaPurchaser::Purchase(std::shared_ptr<const GachaConfig> gachaConfig, int amount) {
  const auto profile = _getProfile();
  const auto event = InGameEventUtils::TryFindActiveEventById(*profile, gachaConfig->id);
  if (!event || !event->IsActive()) co_return StateMachineInstruction::None;  // It has ended in the player's sight.
  // Computed in 64 bits, like the price on the page, and used for both the check below and the
  // premise of the window.
  const auto cost = std::int64_t{gachaConfig->priceAmount} * amount;
  if (!profile->IsEnoughCurrency(gachaConfig->currencyId, cost)) {
    const auto window = UIServiceCritical::Get<ConfirmPurchaseUIWindow>();
    // Holds only while the event is on and the player still can't pay. The profile is fetched
    // again at each check, so currency that arrives while the window is open ends the premise.
    const Premise isTooDear([isOn = InGameEventUtils::StaysOn(gachaConfig->id), currency = gachaConfig->currencyId,
                             cost] { return isOn() && !MetaServer::Profile()->IsEnoughCurrency(currency, cost); });
    // Lets the coroutine wait for the window's Closed event. The task is taken before the source
    // moves into the handler, and the handler is subscribed before the window is shown, so that an
    // early close isn't missed. TrySetResult tolerates a second close.
    auto end = std::make_shared<TaskCompletionSource<>>();
    const auto isClosed = end->Task();
    const auto onClosed = window->Closed.Subscribe([end = std::move(end)] { end->TrySetResult(); });
    window->Logic()->ShowNotEnoughMoneyState(false, isTooDear.UntilOver());
    co_await UIServiceCritical::Show(Type::Of<ConfirmPurchaseUIWindow>(), true);
    co_await isClosed;
    // The purchase isn't resumed after this window, even if the player can pay by now; they have
    // to press the button again.
    co_return StateMachineInstruction::None;
  }

  const auto openings =
      co_await AwaitAnswer([&] { return MetaServer::BuyGacha(gachaConfig->id, amount, event->progress); });
  if (!HasWorked(openings)) co_return StateMachineInstruction::None;
  ReportSpending(*gachaConfig, amount);
  co_return ShowRewards(*gachaConfig, event->progress, openings.items);
}

InstructionPtr GachaPurchaser::ShowRewards(const GachaConfig& gachaConfig, int progress,
                                           const std::vector<Items>& openings) const {
  Items all;
  for (const auto& items : openings) all.insert(all.end(), items.begin(), items.end());
  std::vector<std::string> special;
  for (const auto& item : ItemParser::Parse(gachaConfig.guarantResetList, *MetaServer::Config()))
    special.push_back(item->Id);
  // Progress is the count that was sent with the purchase, so the crates just opened are added to
  // it. With 10 attempts needed, progress 7 and 3 crates make 10 and show the guaranteed reward,
  // while 2 crates make 9 and show the standard one.
  const bool isGuaranteed = progress + static_cast<int>(openings.size()) >= gachaConfig.guarantAttempts;
  // One reveal covers all crates together: the items of every opening are joined in order, and the
  // ids from the reset list are passed along as the special ones.
  return _rewardStateResolver->Show({.reward = isGuaranteed ? gachaConfig.guarantReward : gachaConfig.standardReward,
                                     .addedItems = std::move(all),
                                     .specialRewardIds = std::move(special),
                                     .sourceWidget = Type::Of<GachaSubScreen>(),
                                     .obtainSource = ObtainSource::GachaEvent});
}

}  // namespace game::events
