// The window in which jokers are spent: the jokers, the cards that can have them, and the chosen card in the hangar.
#pragma once

#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "features/collection/generals/general_views.h"
#include "features/hangar/hangar_controller.h"
#include "features/jokers/exchange_button.h"
#include "features/jokers/joker_card.h"
#include "platform/tasks/frame_loop.h"
#include "platform/tasks/latest_load.h"
#include "ui/windows/light_window.h"

namespace game::jokers {

// JokerItem is shared and const, so a copy of this struct made for a running animation keeps the
// item alive without copying the item itself.
struct JokersExchangeWindowData {
  std::string SelectedCardId;
  std::shared_ptr<const Item> JokerItem;
  // The type is written with its namespace because the member has the same name and would hide it
  // inside the struct. The braces start it at the enumeration's zero value until a caller sets it.
  game::jokers::CardKind CardKind{};
};

// Methods that return a Task can be awaited, which lets the caller put showing, exchanging and
// hiding in order. The void ones give no sign of when their motion has ended.
class IJokersExchangeWindow : public Implements<IUISystem> {
 public:
  Event<> InfoButtonClicked;
  Event<> ExchangeButtonClicked;

  virtual Ref<collection::JokersCardsList> CardsListView() const = 0;
  // The return type needs its namespace, since within the class the bare name means this method.
  virtual Ref<game::jokers::ExchangeButtonView> ExchangeButtonView() const = 0;
  virtual void Refresh(const JokersExchangeWindowData& data) = 0;
  // The card's model in the hangar, or the general's portrait. Of calls that overlap the last one counts.
  virtual Task<> ShowCard(std::string cardId, CardKind kind, CancellationToken token) = 0;
  virtual Task<> AnimateShowWindow(CancellationToken token) = 0;
  virtual Task<> AnimateHideWindow(CancellationToken token) = 0;
  virtual void AnimateCardChanged(CancellationToken token) = 0;
  // The data comes by value because the animation outlives the call: a reference could dangle once
  // the caller's own copy is gone or changed.
  virtual Task<> AnimateJokerExchange(JokersExchangeWindowData data, CancellationToken token) = 0;
  virtual void AnimateJokerCardIdle() = 0;
  virtual void SetInfoArrow(bool isShown) = 0;
  virtual void SetWayBack(bool isOpen) = 0;  // for the back button and the close key
};

// One object plays both parts: a window for the UI system through its base, and the narrower
// interface through which other code sees just events and animations. It names itself as the
// template argument of its base, so a rename must change both.
class JokersExchangeUIWindow final : public RawLightUIWindow<JokersExchangeUIWindow>,
                                     public Implements<IJokersExchangeWindow, IAnimationListener> {
 public:
  Ref<collection::JokersCardsList> CardsListView() const override { return _cardsListView; }
  Ref<game::jokers::ExchangeButtonView> ExchangeButtonView() const override { return _exchangeButtonView; }
  void Refresh(const JokersExchangeWindowData& data) override;
  Task<> ShowCard(std::string cardId, CardKind kind, CancellationToken token) override;
  Task<> AnimateShowWindow(CancellationToken token) override;
  Task<> AnimateHideWindow(CancellationToken token) override;
  void AnimateCardChanged(CancellationToken token) override;
  Task<> AnimateJokerExchange(JokersExchangeWindowData data, CancellationToken token) override;
  // Returns at once. The motion resets the card first and then repeats until another motion stops
  // it or its object is destroyed.
  void AnimateJokerCardIdle() override { _jokerMotion->AnimateIdle(); }
  void SetInfoArrow(bool isShown) override { _infoArrow->SetActive(isShown); }
  void SetWayBack(bool isOpen) override { BackButton()->GetGameObject()->SetActive(isOpen); }
  // Reads the back button's own state instead of a second flag, so SetWayBack(false) takes away
  // the button and the close key together and the two can't disagree.
  bool CanCloseByEsc() const override { return BackButton()->GetGameObject()->IsActive(); }
  void VisitAnimation(AnimationEvents& events) override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  // How far the window's appearance has come. A wait for a stage that is over ends at once.
  enum class AnimationState : std::uint8_t { None, Cards, General, Subtitle, Progress, Finished, Hidden };

  Subscription BlockInput();
  Task<> Reached(AnimationState state, CancellationToken token);
  void SlideIn(Ref<RectTransform> rect, float offset, float seconds, Ease ease);
  // The id is taken by value here and in ShowGeneral, so a task that is suspended while loading
  // still owns the text it needs.
  Task<> ShowUnit(std::string cardId, CancellationToken load);
  Task<> ShowGeneral(std::string generalId, CancellationToken load);
  Task<> AnimateCards(CancellationToken token);
  Task<> AnimateSubtitle(CancellationToken token);
  Task<> AnimateCardsProgress(CancellationToken token);
  void AnimateScrollFade();
  Task<> FlyJokers(JokersExchangeWindowData data, CancellationToken token);
  void IncreaseSelectedCard(CardKind kind, int amount);

  Ref<Label> _title;
  Ref<Label> _subtitle;
  Ref<UIButton> _infoButton;
  Ref<GameObject> _infoArrow;
  Ref<JokerAnimationCard> _jokerCard;
  Ref<JokerCardMotion> _jokerMotion;
  Ref<game::jokers::ExchangeButtonView> _exchangeButtonView;
  Ref<collection::JokersCardsList> _cardsListView;
  Ref<hangar::HangarController> _hangarController;
  Ref<collection::GeneralPortraitWidget> _generalPortrait;
  Ref<GameObject> _background;  // hides the hangar
  Ref<GameObject> _inputBlocker;
  Ref<Animator> _animator;
  Ref<Transform> _animTarget;
  Ref<Transform> _cardsParent;
  Ref<JokerCardAnimationPool> _jokersPool;
  std::vector<Ref<CanvasGroup>> _scrollFadeItems;

  // Negative x lies to the left. The offsets of the cards and of the general below have the same
  // sign, so a change of side concerns all three.
  float _subtitleOffsetX = -80;
  float _subtitleDuration = 0.5f;
  Ease _subtitleEase = Ease::Linear;
  float _showCardDuration = 0.6f;  // of all cards together
  float _cardOffsetX = -100;
  // A fraction, not a number out of a hundred. With the delay's 0.7 below it makes 1, a sum to
  // keep in mind when changing either.
  float _cardDurationPercent = 0.3f;
  float _cardDelayPercent = 0.7f;
  Ease _cardPositionEase = Ease::Linear;
  float _generalOffsetX = -300;
  Ease _generalEaseType = Ease::InCubic;
  float _moveCardVisualAnimDuration = 0.7f;
  int _cardAnimCount = 5;
  float _beforeJokersAnimDelay = 0.2f;  // between two jokers that fly
  float _afterAnimationDelay = 0.4f;
  float _scrollFadeFinalAlpha = 0.5f;
  float _scrollFadeDelay = 0.3f;
  float _scrollFadeDuration = 0.2f;

  AnimationState _animationState = AnimationState::None;
  // Serves the rule that of overlapping ShowCard calls the last one counts.
  LatestLoad _cardLoad;
};

}  // namespace game::jokers
