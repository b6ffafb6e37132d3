#include "features/jokers/joker_offer.h"

#include <algorithm>
#include <utility>

#include "framework/feature_flags/feature_flags.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/storage/saved_time.h"
#include "framework/utils/display_text.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/component_classes.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/one_at_a_time.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/reward_card.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/item_looks.h"
#include "ui/windows/ui_service.h"

namespace game::jokers {
namespace {

using protomodel::cards::Rarity;
using protomodel::common::CurrencyId;
using protomodel::rpc::PurchaseJokerOfferResponse;

bool IsOn() { return GlobalServices::Get<IFeatureFlags>()->IsActive(FeatureNames::jokers); }

// When the offer last came by itself: units and generals each have their own time.
std::string LastShow(bool isUnit) {
  return KeyOfPlayer(isUnit ? "LastUnitJokerOfferShow" : "LastGeneralJokerOfferShow");
}

class JokersOfferPopup final : public UIWindow {
 public:
  void Initialize(std::string cardId, const JokerRules::Offer& offer, IJokerOfferService::Finished result) {
    _cardId = std::move(cardId);
    _offer = offer;
    _result = std::move(result);
    const auto joker = ItemParser::CreateItem(std::string(JokerItem::Prefix) + ToLower(ToString(offer.rarity)),
                                              offer.jokers, *MetaServer::Config());
    _rewardCard->Initialize(joker);
    _description->SetText(
        TranslateWith(offer.rarity == Rarity::Generals ? "Jokers/JOKER_OFFER_TEXT_GENERAL" : "Jokers/JOKER_OFFER_TEXT",
                      offer.jokers));
    _price->SetText(ToShortString(std::int64_t{offer.price}));
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_noButton", _noButton);
    fields("_yesButton", _yesButton);
    fields("_rewardCard", _rewardCard);
    fields("_price", _price);
    fields("_description", _description);
  }

 private:
  void OnAwake() override {
    _noButton->Clicked.Subscribe(this, &JokersOfferPopup::InvokeBackButton);
    _yesButton->ClickedAsync.Subscribe(this, &JokersOfferPopup::Exchange);
  }

  // A purchase passes through other windows. Between them a click too many would land beside the popup.
  void OnBackClick() override {
    if (!_purchase.IsBusy()) UIWindow::OnBackClick();
  }
  // A key or a click beside it closes it too.
  void OnClose() override { Finish(false); }

  void Finish(bool isExchanged) {
    if (_result) _result(isExchanged);
  }

  Task<> Exchange() {
    const auto turn = _purchase.TryEnter();
    if (!turn) co_return;
    const auto refill = GlobalServices::Get<ICurrencyRefillService>();
    if (!CanPay(co_await refill->CheckAndRefill(CurrencyId::Tokens, _offer.price, true))) co_return Finish(false);
    auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    const auto bought = co_await MetaServer::PurchaseJokerOffer(_cardId);
    const bool isSuccess = bought.result == PurchaseJokerOfferResponse::Result::Success;
    if (isSuccess)
      ZellAnalytics::ItemSpent({ToString(CurrencyId::Tokens), _offer.price, ItemSpendItemType::currency},
                               NonItemGainType::Jokers, {.jokerRarity = _offer.rarity});
    const auto result = std::exchange(_result, nullptr);  // closing the window would report a refusal
    UIWindow::OnBackClick();
    if (isSuccess) UIService::RaiseNew<CardLevelSilentChangedEvent>([this](auto& event) { event.UnitId = _cardId; });
    waiting.Dispose();
    if (!isSuccess) TellOfFailure(bought.result.verdict, SomethingWentWrongSeverity::JokerPurchaseFailed);
    if (result) result(isSuccess);
  }

  Ref<UIButton> _noButton;
  Ref<UIButton> _yesButton;
  Ref<UIRewardCard> _rewardCard;
  Ref<Label> _price;
  Ref<Label> _description;
  std::string _cardId;
  JokerRules::Offer _offer;
  IJokerOfferService::Finished _result;
  OneAtATime _purchase;
};

}  // namespace

bool JokerOfferService::IsPossibleToUpgrade(const std::string& cardId, const Config& config, const Profile& profile) {
  return IsOn() && JokerRules::FindOffer(cardId, nullptr, profile, config);
}

bool JokerOfferService::IsPossibleToUpgrade(const Card& card, const Config& config, const Profile& profile) {
  return IsOn() && JokerRules::FindOffer(card.id, &card, profile, config);
}

bool JokerOfferService::TryShowOfferOnWindowOpen(const std::string& cardId, const Config& config,
                                                 const Profile& profile) {
  if (!IsOn()) return false;
  const auto key = LastShow(static_cast<bool>(config.cards.Get(cardId)));
  const auto last = LoadTime(key);
  const auto now = _timeService->GetCurrentUtcTime();
  if (last && now - *last < std::chrono::minutes(config.common.OrEmpty().jokersOfferShowDelayMinutes)) return false;
  _wasShownOnWindowOpen = TryShowInternal(cardId, nullptr, config, profile, nullptr);
  if (_wasShownOnWindowOpen) SaveTime(key, now);
  return _wasShownOnWindowOpen;
}

bool JokerOfferService::TryShowOfferByShards(const std::string& cardId, const Config& config, const Profile& profile,
                                             bool checkWindowShown, Finished success) {
  return IsOn() && !(checkWindowShown && _wasShownOnWindowOpen) &&
         TryShowInternal(cardId, nullptr, config, profile, std::move(success));
}

bool JokerOfferService::TryShowOfferByShards(const Card& card, const Config& config, const Profile& profile,
                                             bool checkWindowShown, Finished success) {
  return IsOn() && !(checkWindowShown && _wasShownOnWindowOpen) &&
         TryShowInternal(card.id, &card, config, profile, std::move(success));
}

void JokerOfferService::WindowClosed() {
  _wasShownOnWindowOpen = false;
  _cardScreen.Cancel();
}

bool JokerOfferService::TryShowInternal(const std::string& cardId, const Card* card, const Config& config,
                                        const Profile& profile, Finished result) {
  const auto offer = JokerRules::FindOffer(cardId, card, profile, config);
  if (offer) Show(cardId, *offer, std::move(result)).Forget();
  return offer.has_value();
}

Task<> JokerOfferService::Show(std::string cardId, JokerRules::Offer offer, Finished result) {
  const auto cardScreen = _cardScreen.Begin();
  co_await WaitUntil([] { return !UIService::IsBusy(); });
  const auto popup = co_await UIService::PreloadWindow<JokersOfferPopup>();
  if (cardScreen.IsCancelled()) co_return;
  popup->Initialize(std::move(cardId), offer, std::move(result));
  UIService::OpenWindow<JokersOfferPopup>(true).Forget();
}

void RegisterJokerOffer(ContainerBuilder& builder) {
  ComponentClasses::Register<JokersOfferPopup>();
  builder.Register<JokerOfferService>(Lifetime::Singleton).As<IJokerOfferService>();
}

}  // namespace game::jokers
