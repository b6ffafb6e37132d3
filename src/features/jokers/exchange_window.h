// The window in which jokers are spent: the jokers, the cards that can have them, and the chosen card in the hangar.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/hangar/hangar_controller.h"
#include "features/jokers/exchange_button.h"
#include "platform/animation/animator.h"
#include "ui/items/reward_card.h"
#include "ui/windows/light_window.h"

namespace game::jokers {

struct JokersExchangeWindowData {
  std::string SelectedCardId;
  std::shared_ptr<const Item> JokerItem;
  game::jokers::CardKind CardKind{};
};

class IJokersExchangeWindow : public Implements<IUISystem> {
 public:
  Event<> InfoButtonClicked;
  Event<> ExchangeButtonClicked;

  virtual Ref<collection::JokersCardsList> CardsListView() const = 0;
  virtual Ref<game::jokers::ExchangeButtonView> ExchangeButtonView() const = 0;
  virtual void Refresh(const JokersExchangeWindowData& data) = 0;
  // The card's model in the hangar, or the general's portrait. Of calls that overlap the last one counts.
  virtual Task<> ShowCard(std::string cardId, CardKind kind, CancellationToken token) = 0;
  virtual Task<> AnimateShowWindow(CancellationToken token) = 0;
  virtual void AnimateCardChanged() = 0;
  virtual Task<> AnimateJokerExchange(JokersExchangeWindowData data, CancellationToken token) = 0;
  virtual void SetInfoArrow(bool isShown) = 0;
};

// A joker, or a pile of them, which can fly to the card that it turns into.
class JokerAnimationCard final : public UIBehaviour {
 public:
  void Initialize(std::shared_ptr<const Item> item);
  Task<> FlyTo(Ref<Transform> target, CancellationToken token);
  void Visit(Fields& fields) override;

 private:
  Ref<UIRewardCard> _rewardCard;
  Ref<Image> _cardBottomGlow;
  std::string _flySoundEvent;
};

class JokerCardAnimationPool final : public BaseLocalPool<JokerAnimationCard> {};

class JokersExchangeUIWindow final : public RawLightUIWindow<JokersExchangeUIWindow>,
                                     public Implements<IJokersExchangeWindow> {
 public:
  Ref<collection::JokersCardsList> CardsListView() const override { return _cardsListView; }
  Ref<game::jokers::ExchangeButtonView> ExchangeButtonView() const override { return _exchangeButtonView; }
  void Refresh(const JokersExchangeWindowData& data) override;
  Task<> ShowCard(std::string cardId, CardKind kind, CancellationToken token) override;
  Task<> AnimateShowWindow(CancellationToken token) override;
  void AnimateCardChanged() override;
  Task<> AnimateJokerExchange(JokersExchangeWindowData data, CancellationToken token) override;
  void SetInfoArrow(bool isShown) override { _infoArrow->SetActive(isShown); }
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  void OnInfo() { InfoButtonClicked.Raise(); }
  void OnExchange() { ExchangeButtonClicked.Raise(); }
  Subscription BlockInput();
  Task<> ShowUnit(std::string cardId, CancellationToken load);
  Task<> ShowGeneral(std::string generalId, CancellationToken load);
  Task<> AnimateCards(CancellationToken token);
  void AnimateJokerCardIdle();
  void StopJokerCardIdle();
  Task<> FlyJokers(JokersExchangeWindowData data, CancellationToken token);
  void IncreaseSelectedCard(CardKind kind, int amount);

  Ref<Label> _title;
  Ref<Label> _subtitle;
  Ref<UIButton> _infoButton;
  Ref<GameObject> _infoArrow;
  Ref<JokerAnimationCard> _jokerCard;
  Ref<Image> _jokerTopGlow;
  Ref<game::jokers::ExchangeButtonView> _exchangeButtonView;
  Ref<collection::JokersCardsList> _cardsListView;
  Ref<hangar::HangarController> _hangarController;
  Ref<Image> _generalPortrait;
  Ref<GameObject> _background;  // hides the hangar
  Ref<GameObject> _inputBlocker;
  Ref<Transform> _animTarget;
  Ref<Transform> _cardsParent;
  Ref<JokerCardAnimationPool> _jokersPool;
  LatestLoad _cardLoad;
  Tween _idle;
};

}  // namespace game::jokers
