/*
 * Builds and shows the popup for jokers that were converted without the player's choice. The
 * state's Prepare sorts the conversions, parses their rewards and gathers them in one
 * ConversionModel; the window then draws it, with a pooled card for each item and a coin total if
 * there is one. Payouts in currency show the jokers themselves next to the summed coins, while the
 * other types show what was received. RegisterConversionPopup binds the state, the window and its
 * view interface together.
 */
#include "features/jokers/conversion_popup.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/stable_sort.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/core/text.h"
#include "platform/localisation/localisation.h"
#include "ui/items/reward_card.h"
#include "ui/windows/register_screen.h"

namespace game::jokers {
namespace {

using protomodel::cards::JokerConversion;
using protomodel::cards::JokerConversionType;
using protomodel::common::CurrencyId;

// Naming the class inside the template argument also declares it, as its definition comes only
// further down.
const LoggerOf<class JokersConvertedPopup> s_log;

struct ConversionModel {
  std::string text;
  Items items;
  // Stays 0 where nothing was paid in currency, which makes the window hide the total.
  std::int64_t coins = 0;
};

class IJokersConvertedView : public Implements<IUISystem> {
 public:
  virtual void Init(const ConversionModel& model) = 0;
};

class JokersConvertedPopup final : public RawLightUIWindow<JokersConvertedPopup>,
                                   public Implements<IJokersConvertedView> {
 public:
  void Init(const ConversionModel& model) override {
    // Cards of an earlier Init go back to the pool first, and the member is left empty for the new
    // ones.
    _cardsPool->ReleaseMany(std::exchange(_cards, {}));
    for (const auto& item : model.items) _cards.emplace_back(_cardsPool->GetOrCreate(_layout))->Initialize(item);
    _text->SetText(model.text);
    _total->SetActive(model.coins > 0);
    SetText(_totalText, model.coins);
  }
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_text", _text);
    fields("_layout", _layout);
    fields("_cardsPool", _cardsPool);
    fields("_total", _total);
    fields("_totalText", _totalText, "_total/");
    fields("_closeButton", _closeButton);
  }

 private:
  void OnAwake() override { _closeButton->Clicked.Subscribe(this, &JokersConvertedPopup::InvokeBackButton); }

  Ref<Label> _text;
  Ref<Transform> _layout;
  Ref<UIRewardCardPool> _cardsPool;
  Ref<GameObject> _total;
  Ref<Label> _totalText;
  Ref<UIButton> _closeButton;
  std::vector<Ref<UIRewardCard>> _cards;
};

// Coins stand beside the jokers that they were paid for.
void AddCoins(const JokerConversion& conversion, const Items& reward, ConversionModel& model) {
  // The joker's item id is the prefix plus the rarity in lower case, and its amount is the number
  // converted, not the payout.
  model.items.push_back(ItemParser::CreateItem(std::string(JokerItem::Prefix) + ToLower(ToString(conversion.rarity)),
                                               conversion.convertedAmount, *MetaServer::Config()));
  for (const auto& item : reward) {
    const auto* const currency = item->As<CurrencyItem>();
    // A reward that isn't currency adds nothing to the total. Two conversions worth 50 and 30
    // coins give 80 over both calls.
    if (!currency) {
      s_log.Error("Joker was converted in {0} item, which is prohibited", item->ToString());
      continue;
    }
    if (currency->currencyId != CurrencyId::Coins)
      s_log.Error("Joker was converted in {0} currency, which is prohibited", currency->currencyId);
    model.coins += item->Amount;
  }
}

std::string_view TermOf(JokerConversionType type) {
  switch (type) {
    case JokerConversionType::Currency: return "Jokers/BECAME_COINS";
    case JokerConversionType::Jokers: return "Jokers/BECAME_JOKERS";
    default: return "Jokers/BECAME_CARDS";
  }
}

class JokerConversionState final : public OverlayState<IJokersConvertedView, IJokerConversionPopup> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(JokerConversionPayload payload) override {
    // A stable sort keeps conversions of one rarity in the order in which they came.
    StableSortBy(payload.Conversions, &JokerConversion::rarity);
    ConversionModel model{Translate(TermOf(payload.Type))};
    for (const auto& conversion : payload.Conversions) {
      const auto reward = ItemParser::Parse(conversion.reward, *MetaServer::Config());
      if (payload.Type == JokerConversionType::Currency)
        AddCoins(conversion, reward, model);
      else
        std::ranges::copy_if(reward, std::back_inserter(model.items), [](const auto& item) {
          // Other kinds of item in the reward are left out of the popup without a log entry.
          return item->template As<CardShardItem>() || item->template As<GeneralItem>() ||
                 item->template As<JokerItem>();
        });
    }
    Window->Init(model);
    return CompletedTask();
  }
};

}  // namespace

void RegisterConversionPopup(ContainerBuilder& builder) {
  RegisterScreen<JokerConversionState, JokersConvertedPopup, IJokersConvertedView>(builder);
}

}  // namespace game::jokers
