/*
 * Plays the exchange window's opening, card change, joker flight and closing in step with an
 * animator. Animation events set one shared state, and the coroutines wait in Reached until their
 * stage has come. Refresh fills in texts and the joker card, ShowCard brings up a unit in the
 * hangar or a general's portrait, and AnimateJokerExchange sends the jokers to the selected card,
 * raising its numbers with each landing. Showing, hiding and exchanging block input for as long as
 * they run.
 */
#include "features/jokers/exchange_window.h"

#include <algorithm>

#include "features/hangar/hangar_slot_loader.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game::jokers {
namespace {

using collection::CardsListView;
using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;

const LoggerOf<class JokersExchangeState> s_log;

constexpr AnimationId kIsShowing = "isShowing";

// Generals have their own config, and all other kinds are looked up among the squads. An id
// without an entry gives an empty name, which Refresh takes as the sign to log an error.
std::string NameOf(const std::string& cardId, CardKind kind) {
  if (kind == CardKind::GeneralCard) {
    auto* const look = VisualConfigProvider::GeneralResourcesConfig().TryGetGeneralSettings(cardId);
    return look ? Translate(look->NameLoc()) : "";
  }
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  return look ? Translate(look->nameLocKey) : "";
}

}  // namespace

void JokersExchangeUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_title", _title);
  fields("_subtitle", _subtitle);
  fields("_infoButton", _infoButton);
  fields("_infoArrow", _infoArrow);
  fields("_jokerCard", _jokerCard);
  fields("_jokerMotion", _jokerMotion, "_jokerCard");
  fields("_exchangeButtonView", _exchangeButtonView);
  fields("_cardsListView", _cardsListView);
  fields("_hangarController", _hangarController);
  fields("_generalPortrait", _generalPortrait);
  fields("_background", _background);
  fields("_inputBlocker", _inputBlocker);
  fields("_animator", _animator, ".");
  fields("_animTarget", _animTarget);
  fields("_cardsParent", _cardsParent);
  fields("_jokersPool", _jokersPool);
  fields("_scrollFadeItems", _scrollFadeItems);
  fields("_subtitleOffsetX", _subtitleOffsetX);
  fields("_subtitleDuration", _subtitleDuration);
  fields("_subtitleEase", _subtitleEase);
  fields("_showCardDuration", _showCardDuration);
  fields("_cardOffsetX", _cardOffsetX);
  fields("_cardDurationPercent", _cardDurationPercent);
  fields("_cardDelayPercent", _cardDelayPercent);
  fields("_cardPositionEase", _cardPositionEase);
  fields("_generalOffsetX", _generalOffsetX);
  fields("_generalEaseType", _generalEaseType);
  fields("_moveCardVisualAnimDuration", _moveCardVisualAnimDuration);
  fields("_cardAnimCount", _cardAnimCount);
  fields("_beforeJokersAnimDelay", _beforeJokersAnimDelay);
  fields("_afterAnimationDelay", _afterAnimationDelay);
  fields("_scrollFadeFinalAlpha", _scrollFadeFinalAlpha);
  fields("_scrollFadeDelay", _scrollFadeDelay);
  fields("_scrollFadeDuration", _scrollFadeDuration);
}

// Each named animation event does no more than store its stage. The work of a stage is done by
// whichever coroutine is waiting for it in Reached.
void JokersExchangeUIWindow::VisitAnimation(AnimationEvents& events) {
  const auto stage = [&](std::string_view method, AnimationState state, bool isShowing) {
    events(method, [this, state] { _animationState = state; }, {kIsShowing, isShowing});
  };
  stage("ShowCards", AnimationState::Cards, true);
  stage("ShowGeneral", AnimationState::General, true);
  stage("ShowSubtitle", AnimationState::Subtitle, true);
  stage("ShowProgress", AnimationState::Progress, true);
  stage("Finished", AnimationState::Finished, true);
  stage("Hidden", AnimationState::Hidden, false);
}

void JokersExchangeUIWindow::OnAwake() {
  _infoButton->Clicked.PassTo(this, InfoButtonClicked);
  _exchangeButtonView->ExchangeClicked.PassTo(this, ExchangeButtonClicked);
}

// The input stays blocked for as long as the caller keeps the result, so it must be held in a
// named local. Its end lifts the block on every way out of the coroutine.
Subscription JokersExchangeUIWindow::BlockInput() {
  _inputBlocker->SetActive(true);
  return Subscription([this] { SetVisible(_inputBlocker, false); });
}

// Compares by order, so a stage that has already passed counts as reached and a late caller goes
// straight on. This needs AnimationState to be declared in the order in which the stages play,
// with Hidden after Finished.
Task<> JokersExchangeUIWindow::Reached(AnimationState state, CancellationToken token) {
  co_await WaitUntil([this, state] { return _animationState >= state; }, std::move(token));
}

// Back to its place, from wherever a slide before has left it.
void JokersExchangeUIWindow::SlideIn(Ref<RectTransform> rect, float offset, float seconds, Ease ease) {
  // Killing the earlier slide comes before reading the position, because its OnKill puts the rect
  // back in place. Say the place is 100 and a slide is cut off at 120: without this order 120
  // would become the new place, and the rect would drift with each interruption.
  Tween::KillAll(rect);
  const auto place = rect->AnchoredPosition();
  rect->SetAnchoredPosition({place.x + offset, place.y});
  MoveTo(rect, place, seconds).SetEase(ease).OnKill([rect, place] {
    if (rect) rect->SetAnchoredPosition(place);
  });
}

void JokersExchangeUIWindow::Refresh(const JokersExchangeWindowData& data) {
  _title->SetText(Translate(data.CardKind == CardKind::GeneralCard ? "Jokers/EXCHANGE_VIEW_TITLE_GENERAL"
                                                                   : "Jokers/EXCHANGE_VIEW_TITLE"));
  const auto name = NameOf(data.SelectedCardId, data.CardKind);
  // The subtitle is still set after this, with an empty name in it.
  if (name.empty()) s_log.Error("Can't find {0} for card={1}", "SquadResource", data.SelectedCardId);
  _subtitle->SetText(TranslateWith(data.CardKind == CardKind::UnitMastery ? "Jokers/EXCHANGE_VIEW_MASTERY_SUBTITLE"
                                                                          : "Jokers/EXCHANGE_VIEW_SUBTITLE",
                                   name));
  _jokerCard->Initialize(data.JokerItem);
  // FlyJokers hides the joker card once the last one has left, so it is shown again for the next
  // round.
  SetVisible(_jokerCard, true);
  // Undoes the dimming by AnimateScrollFade for the fixed items. The cards of the list are not
  // touched here.
  for (const auto& item : _scrollFadeItems) item->SetAlpha(1);
}

Task<> JokersExchangeUIWindow::ShowCard(std::string cardId, CardKind kind, CancellationToken token) {
  // The loads get the token from Begin rather than the caller's, and ShowUnit checks it after its
  // waits, so that an outdated load stops before it moves the hangar.
  const auto load = _cardLoad.Begin(token);
  const bool isGeneral = kind == CardKind::GeneralCard;
  SetVisible(_generalPortrait, isGeneral);
  return isGeneral ? ShowGeneral(std::move(cardId), load) : ShowUnit(std::move(cardId), load);
}

// The background stays until the hangar scene has been awaited, and only then makes way for it.
Task<> JokersExchangeUIWindow::ShowUnit(std::string cardId, CancellationToken load) {
  co_await HangarSlotLoader::Instance()->TryLoadSingleHangarScene();
  _background->SetActive(false);
  const auto slot =
      co_await _hangarController->LoadHangar(cardId, CameraHorizontalPosition::JokersAnimation, true, true, load);
  if (load.IsCancelled()) co_return;
  if (!slot || !slot->Unit())
    co_return s_log.Error("{0} of card={1} hasn't come", slot ? "HangarUnit" : "HangarSlot", cardId);
  co_await _hangarController->ApplyCurrentSkinToCurrentSlot();
  // Applying the skin takes time as well, in which the load may be cancelled or the unit may go,
  // so both are checked again before the unit is used.
  if (load.IsCancelled() || !slot->Unit()) co_return;
  slot->Unit()->SetShowImmediately(true);
  // The jump sets the starting point for the animated move to UnitInfo that follows.
  _hangarController->MoveSlotInstant(CameraHorizontalPosition::JokersAnimation);
  _hangarController->MoveSlotAnimated(CameraHorizontalPosition::UnitInfo, _moveCardVisualAnimDuration, load).Forget();
}

Task<> JokersExchangeUIWindow::ShowGeneral(std::string generalId, CancellationToken load) {
  _background->SetActive(true);
  auto* const look = VisualConfigProvider::GeneralResourcesConfig().GetGeneralSettings(generalId);
  // The portrait loads on its own. The fade below waits for the animator's stage, not for the
  // picture.
  _generalPortrait->SetPortrait(look, load).Forget();
  const auto group = _generalPortrait->GetCanvasGroup();
  Tween::KillAll(group);
  group->SetAlpha(0);
  // While the window opens, this holds the portrait invisible until its stage. For a general
  // chosen later the stage is long past, and the portrait comes in at once.
  co_await Reached(AnimationState::General, load);
  FadeTo(group, 1, _moveCardVisualAnimDuration).SetEase(_generalEaseType);
  SlideIn(_generalPortrait->GetComponent<RectTransform>(), _generalOffsetX, _moveCardVisualAnimDuration, Ease::OutQuad);
}

Task<> JokersExchangeUIWindow::AnimateShowWindow(CancellationToken token) {
  const auto blocked = BlockInput();
  // Must be reset before the coroutines below start. With the state left from the last run,
  // Finished or Hidden, each of their waits would be over immediately.
  _animationState = AnimationState::None;
  _jokerMotion->Stop();
  // Cards, subtitle and progress are put into their hidden or initial look before the animator is
  // told to show the window, so they don't appear ahead of their stages.
  AnimateCards(token).Forget();
  AnimateCardChanged(token);
  _animator->SetBool(kIsShowing, true);
  co_await Reached(AnimationState::Finished, token);
  _animator->SetEnabled(false);  // what the window shows is its own now
  AnimateJokerCardIdle();
}

Task<> JokersExchangeUIWindow::AnimateHideWindow(CancellationToken token) {
  const auto blocked = BlockInput();
  // AnimateShowWindow leaves the animator disabled, and it has to run again to play the closing
  // and raise the Hidden event.
  _animator->SetEnabled(true);
  _animator->SetBool(kIsShowing, false);
  co_await Reached(AnimationState::Hidden, token);
}

// The cards slide in one after another. Their layout would hold them back meanwhile.
Task<> JokersExchangeUIWindow::AnimateCards(CancellationToken token) {
  const auto group = _cardsListView->GetCanvasGroup();
  group->SetAlpha(0);
  // Makes the list visible again even if the wait for the stage ends early, for example by
  // cancellation.
  const Subscription show([group] {
    if (group) group->SetAlpha(1);
  });
  co_await Reached(AnimationState::Cards, token);
  group->SetAlpha(1);
  const auto& cards = _cardsListView->Cards();
  if (cards.empty()) co_return;
  const auto grid = _cardsListView->Grid();
  const auto fitter = _cardsListView->Fitter();
  const auto layOut = [grid, fitter](bool isOn) {
    if (grid) grid->SetEnabled(isOn);
    if (fitter) fitter->SetEnabled(isOn);
  };
  layOut(false);
  // Whatever way the coroutine ends, the layout comes back on. The checks in layOut cover a list
  // that has gone by then.
  const Subscription layOutAgain([layOut] { layOut(true); });
  const auto count = static_cast<float>(cards.size());
  // Five cards over 1 second, with a delay percent of 0.8 and a duration percent of 1, start 0.2
  // apart and move for 0.2 each, so the last one starts at 0.8 and arrives at 1. The max keeps a
  // single card from dividing by zero.
  const auto step = _showCardDuration / std::max(count - 1, 1.0f) * _cardDelayPercent;
  const auto seconds = _showCardDuration / count * _cardDurationPercent;
  for (float delay = 0; const auto& card : cards) {
    const auto rect = card->LayoutRect();
    const auto place = rect->AnchoredPosition();
    rect->SetAnchoredPosition({place.x + _cardOffsetX, place.y});
    MoveTo(rect, place, seconds).SetEase(_cardPositionEase).SetDelay(delay);
    if (const auto cardGroup = card->FadeGroup()) FadeTo(cardGroup, 1, seconds).SetDelay(delay);
    delay += step;
  }
  // The layout is switched on again after this wait, so the two percents have to let the last card
  // arrive within _showCardDuration.
  co_await DelaySeconds(_showCardDuration, token);
}

// Serves the opening as well as a card change in the open window. In the latter case the state is
// already Finished, so both animations play without waiting.
void JokersExchangeUIWindow::AnimateCardChanged(CancellationToken token) {
  AnimateSubtitle(token).Forget();
  AnimateCardsProgress(token).Forget();
}

Task<> JokersExchangeUIWindow::AnimateSubtitle(CancellationToken token) {
  Tween::KillAll(_subtitle);
  _subtitle->SetAlpha(0);
  co_await Reached(AnimationState::Subtitle, token);
  SlideIn(_subtitle->GetRect(), _subtitleOffsetX, _subtitleDuration, _subtitleEase);
  FadeTo(_subtitle, 1, _subtitleDuration);
}

Task<> JokersExchangeUIWindow::AnimateCardsProgress(CancellationToken token) {
  // Clears the preview before the wait, so that the gain of the card before isn't seen until the
  // stage comes.
  _exchangeButtonView->ResetAnimation();
  co_await Reached(AnimationState::Progress, token);
  _exchangeButtonView->ShowAnimated();
}

void JokersExchangeUIWindow::AnimateScrollFade() {
  // A copy, since the unselected cards are added to it and must not end up in the member. The
  // selected card keeps its brightness as the target of the jokers.
  auto groups = _scrollFadeItems;
  for (const auto& card : _cardsListView->Cards())
    if (const auto group = card->FadeGroup(); group && !CardsListView::IsCardSelected(*card)) groups.push_back(group);
  for (const auto& group : groups) FadeTo(group, _scrollFadeFinalAlpha, _scrollFadeDuration).SetDelay(_scrollFadeDelay);
}

// The wobble is awaited first. After that the button's bar fills while the jokers are in flight,
// and input is blocked until the last delay is over.
Task<> JokersExchangeUIWindow::AnimateJokerExchange(JokersExchangeWindowData data, CancellationToken token) {
  const auto blocked = BlockInput();
  AnimateScrollFade();
  co_await _jokerMotion->AnimateWobble(token);
  _exchangeButtonView->AnimateExchange();
  co_await FlyJokers(std::move(data), token);
  _jokerMotion->Stop();
}

// Each landing adds its share to the chosen card, the last one what is left.
Task<> JokersExchangeUIWindow::FlyJokers(JokersExchangeWindowData data, CancellationToken token) {
  const auto count = static_cast<int>(data.JokerItem->Amount);
  // No more flights than jokers, so each carries at least one. With 23 jokers and a limit of 5 the
  // share is 4, and the landings are 4, 4, 4, 4 and 7. With 3 jokers there are three flights of 1.
  const int flights = std::min(count, _cardAnimCount);
  // With no jokers or a limit of 0 nothing flies, and the joker card stays visible.
  if (flights <= 0) co_return;
  const int share = count / flights;
  std::vector<Ref<JokerAnimationCard>> flying;
  // Hands every card taken from the pool back at the end of the scope, also on cancellation. It
  // refers to flying, so it has to be declared after it in order to be destroyed before it.
  const Subscription release([&] {
    for (const auto& card : flying) {
      if (!card) continue;
      card->StopAnimation();
      _jokersPool->Release(card);
    }
  });
  const auto jokers = [&](int amount) {
    return ItemParser::CreateItem(data.JokerItem->Id, amount, *MetaServer::Config());
  };
  // The flights start from where the joker card is, so their parent is moved there first.
  _cardsParent->SetPosition(_jokerCard->GetTransform()->Position());
  _jokerMotion->AnimateGlowFlash(count, _beforeJokersAnimDelay / 2);
  for (int i = 1; i <= flights; ++i) {
    const int left = count - share * i;
    const bool isLast = i == flights;
    const int landing = share + (isLast ? left : 0);
    const auto card = flying.emplace_back(_jokersPool->GetOrCreate(_cardsParent));
    card->Initialize(jokers(landing), _animTarget);
    card->PlayAnimation([this, landing, kind = data.CardKind] { IncreaseSelectedCard(kind, landing); }, token);
    if (isLast) break;
    // Shows what is still to be sent: of 23 jokers, 19 after the first flight, then 15, 11 and 7.
    // The last flight leaves the loop before this, and the joker card is hidden instead.
    _jokerCard->Initialize(jokers(left));
    co_await DelaySeconds(_beforeJokersAnimDelay, token);
  }
  SetVisible(_jokerCard, false);
  // The flying cards are stopped and released right after this wait, so the delay has to cover the
  // last flight for its landing to be counted.
  co_await DelaySeconds(_afterAnimationDelay, token);
}

// Changes only what is displayed, on the card in the list and on the button's counter. The amount
// goes on top of the card's present numbers: 12/60 becomes 16/60 after a landing of 4. Mastery
// shards and ordinary shards are separate fields, and only the one that fits the kind is updated.
void JokersExchangeUIWindow::IncreaseSelectedCard(CardKind kind, int amount) {
  const auto& cards = _cardsListView->Cards();
  const auto found = std::ranges::find_if(cards, [](const auto& card) { return CardsListView::IsCardSelected(*card); });
  if (found == cards.end())
    return s_log.Error("Not found selected card for progress animation. cardKind={0} amount={1}", kind, amount);
  auto& card = **found;
  collection::UpdateCardData data;
  if (kind == CardKind::UnitMastery) {
    const auto progress = std::pair(card.MasteryShards + amount, card.MasteryShardsRequired);
    // The pair is captured by value, so the function stays valid after this block has ended.
    data.MasteryShards = [progress] { return progress; };
    _exchangeButtonView->SetCardsCount(kind, static_cast<int>(progress.first), static_cast<int>(progress.second));
  } else {
    const auto progress = std::pair(card.ShardsOwned + amount, card.ShardsRequired);
    data.Shards = [progress] { return progress; };
    _exchangeButtonView->SetCardsCount(kind, progress.first, progress.second);
  }
  card.UpdateData(data);
}

}  // namespace game::jokers
