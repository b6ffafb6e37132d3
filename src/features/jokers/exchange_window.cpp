#include "features/jokers/exchange_window.h"

#include <algorithm>
#include <cmath>

#include "features/hangar/hangar_slot_loader.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "meta/items/item_parser.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"

namespace game::jokers {
namespace {

using collection::CardsListView;
using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;

const LoggerOf<class JokersExchangeState> s_log;

constexpr int kMostFlyingCards = 5;
constexpr float kBetweenFlights = 0.2f;
constexpr float kFlight = 0.4f;
constexpr float kCardsEntrance = 0.6f;
constexpr float kMoveCard = 0.7f;
constexpr float kFadedCard = 0.5f;

std::string NameOf(const std::string& cardId, CardKind kind) {
  if (kind == CardKind::GeneralCard) {
    auto* const look = VisualConfigProvider::GeneralResourcesConfig().TryGetGeneralSettings(cardId);
    return look ? Translate(look->NameLoc()) : "";
  }
  const auto* const look = VisualConfigProvider::SquadResourcesConfig().TryGetResource(cardId);
  return look ? Translate(look->nameLocKey) : "";
}

// Slides in from the left.
void SlideIn(Ref<RectTransform> rect, float distance, float seconds) {
  const auto place = rect->AnchoredPosition();
  rect->SetAnchoredPosition({place.x + distance, place.y});
  MoveTo(rect, place, seconds).OnKill([rect, place] {
    if (rect) rect->SetAnchoredPosition(place);
  });
}

void FadeIn(Ref<Graphic> graphic, float seconds) {
  graphic->SetAlpha(0);
  FadeTo(graphic, 1, seconds);
}

}  // namespace

void JokerAnimationCard::Visit(Fields& fields) {
  fields("_rewardCard", _rewardCard, ".");
  fields("_cardBottomGlow", _cardBottomGlow, "");
  fields("_flySoundEvent", _flySoundEvent);
}

void JokerAnimationCard::Initialize(std::shared_ptr<const Item> item) {
  const auto& colors =
      VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(VisualConfigUtils::GetRarity(*item)).glowSettings;
  _rewardCard->Initialize(std::move(item), false, false);
  if (_cardBottomGlow) _cardBottomGlow->SetColor(colors.borderColor);
}

// In an arc, getting smaller on its way.
Task<> JokerAnimationCard::FlyTo(Ref<Transform> target, CancellationToken token) {
  if (!_flySoundEvent.empty()) Sound::PlayOneShot(_flySoundEvent);
  const auto transform = GetTransform();
  const auto from = transform->Position();
  const auto to = target->Position();
  const auto height = Length(to - from) / 6;
  auto flight =
      TweenTo([] { return 0.0f; },
              [=](float part) {
                transform->SetPosition(from + (to - from) * part + Vector3{0, std::sin(part * 3.1416f) * height, 0});
                transform->SetLocalScale(Vector3(1, 1, 1) * (1 - 0.5f * part));
              },
              1, kFlight);
  flight.SetEase(Ease::InQuad).BindTo(Ref(this));
  return AsTask(flight, std::move(token));
}

void JokersExchangeUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_title", _title);
  fields("_subtitle", _subtitle);
  fields("_infoButton", _infoButton);
  fields("_infoArrow", _infoArrow);
  fields("_jokerCard", _jokerCard);
  fields("_jokerTopGlow", _jokerTopGlow);
  fields("_exchangeButtonView", _exchangeButtonView);
  fields("_cardsListView", _cardsListView);
  fields("_hangarController", _hangarController);
  fields("_generalPortrait", _generalPortrait);
  fields("_background", _background);
  fields("_inputBlocker", _inputBlocker);
  fields("_animTarget", _animTarget);
  fields("_cardsParent", _cardsParent);
  fields("_jokersPool", _jokersPool);
}

void JokersExchangeUIWindow::OnAwake() {
  _infoButton->Clicked.Subscribe(this, &JokersExchangeUIWindow::OnInfo);
  _exchangeButtonView->ExchangeClicked.Subscribe(this, &JokersExchangeUIWindow::OnExchange);
}

Subscription JokersExchangeUIWindow::BlockInput() {
  _inputBlocker->SetActive(true);
  return Subscription([this] { SetVisible(_inputBlocker, false); });
}

void JokersExchangeUIWindow::Refresh(const JokersExchangeWindowData& data) {
  _title->SetText(Translate(data.CardKind == CardKind::GeneralCard ? "Jokers/EXCHANGE_VIEW_TITLE_GENERAL"
                                                                   : "Jokers/EXCHANGE_VIEW_TITLE"));
  const auto name = NameOf(data.SelectedCardId, data.CardKind);
  if (name.empty()) s_log.Error("Can't find {0} for card={1}", "SquadResource", data.SelectedCardId);
  _subtitle->SetText(TranslateWith(data.CardKind == CardKind::UnitMastery ? "Jokers/EXCHANGE_VIEW_MASTERY_SUBTITLE"
                                                                          : "Jokers/EXCHANGE_VIEW_SUBTITLE",
                                   name));
  _jokerCard->Initialize(data.JokerItem);
  SetVisible(_jokerCard, true);
}

Task<> JokersExchangeUIWindow::ShowCard(std::string cardId, CardKind kind, CancellationToken token) {
  const auto load = _cardLoad.Begin(token);
  const bool isGeneral = kind == CardKind::GeneralCard;
  SetVisible(_generalPortrait, isGeneral);
  return isGeneral ? ShowGeneral(std::move(cardId), load) : ShowUnit(std::move(cardId), load);
}

Task<> JokersExchangeUIWindow::ShowUnit(std::string cardId, CancellationToken load) {
  co_await HangarSlotLoader::Instance()->TryLoadSingleHangarScene();
  _background->SetActive(false);
  const auto slot =
      co_await _hangarController->LoadHangar(cardId, CameraHorizontalPosition::JokersAnimation, true, true, load);
  if (load.IsCancelled() || !slot || !slot->Unit()) co_return;
  co_await _hangarController->ApplyCurrentSkinToCurrentSlot();
  if (load.IsCancelled() || !slot->Unit()) co_return;
  slot->Unit()->SetShowImmediately(true);
  _hangarController->MoveSlotInstant(CameraHorizontalPosition::JokersAnimation);
  _hangarController->MoveSlotAnimated(CameraHorizontalPosition::UnitInfo, kMoveCard, load).Forget();
}

Task<> JokersExchangeUIWindow::ShowGeneral(std::string generalId, CancellationToken load) {
  _background->SetActive(true);
  auto* const look = VisualConfigProvider::GeneralResourcesConfig().GetGeneralSettings(generalId);
  const auto portrait = look ? co_await look->LoadPortrait() : nullptr;
  if (load.IsCancelled() || !_generalPortrait) co_return;
  _generalPortrait->SetSprite(portrait);
  _generalPortrait->SetEnabled(static_cast<bool>(portrait));
  Tween::KillAll(_generalPortrait->GetRect());
  SlideIn(_generalPortrait->GetRect(), -300, kMoveCard);
  FadeIn(_generalPortrait, kMoveCard);
}

Task<> JokersExchangeUIWindow::AnimateShowWindow(CancellationToken token) {
  const auto blocked = BlockInput();
  StopJokerCardIdle();
  co_await AnimateCards(token);
  AnimateCardChanged();
  AnimateJokerCardIdle();
}

// The cards slide in one after another. Their layout would hold them back meanwhile.
Task<> JokersExchangeUIWindow::AnimateCards(CancellationToken token) {
  const auto& cards = _cardsListView->Cards();
  if (cards.empty()) co_return;
  const auto grid = _cardsListView->Grid();
  grid->SetEnabled(false);
  const Subscription layOutAgain([grid] {
    if (grid) grid->SetEnabled(true);
  });
  const auto step = kCardsEntrance / static_cast<float>(cards.size());
  for (float delay = 0; const auto& card : cards) {
    const auto rect = card->LayoutRect();
    const auto place = rect->AnchoredPosition();
    rect->SetAnchoredPosition({place.x - 100, place.y});
    MoveTo(rect, place, 0.2f).SetDelay(delay);
    if (const auto group = card->FadeGroup()) FadeTo(group, 1, 0.2f).SetDelay(delay);
    delay += step;
  }
  co_await DelaySeconds(kCardsEntrance + 0.2f, token);
}

void JokersExchangeUIWindow::AnimateCardChanged() {
  Tween::KillAll(_subtitle->GetRect());
  SlideIn(_subtitle->GetRect(), -80, 0.5f);
  FadeIn(_subtitle, 0.5f);
  _exchangeButtonView->ShowAnimated();
}

// A slow tilt with a pulse of light, again and again.
void JokersExchangeUIWindow::AnimateJokerCardIdle() {
  StopJokerCardIdle();
  const auto card = _jokerCard->GetTransform();
  Sequence idle;
  idle.AppendInterval(1)
      .Append(ScaleTo(card, 1.06f, 1))
      .Join(FadeTo(_jokerTopGlow, 0.5f, 0.5f))
      .Append(ScaleTo(card, 1, 1))
      .Join(FadeTo(_jokerTopGlow, 0, 0.5f))
      .AppendInterval(2);
  idle.SetLoops(-1).BindTo(Ref(this));
  _idle = idle;
}

void JokersExchangeUIWindow::StopJokerCardIdle() {
  _idle.Kill();
  _jokerCard->GetTransform()->SetLocalScale({1, 1, 1});
  _jokerTopGlow->SetAlpha(0);
}

Task<> JokersExchangeUIWindow::AnimateJokerExchange(JokersExchangeWindowData data, CancellationToken token) {
  const auto blocked = BlockInput();
  StopJokerCardIdle();
  for (const auto& card : _cardsListView->Cards())
    if (const auto group = card->FadeGroup(); group && !CardsListView::IsCardSelected(*card))
      FadeTo(group, kFadedCard, kBetweenFlights);
  const auto card = _jokerCard->GetTransform();
  Sequence swell;
  swell.Append(ScaleTo(card, 1.15f, 0.2f)).Join(FadeTo(_jokerTopGlow, 1, 0.3f)).Append(ScaleTo(card, 1, 0.3f));
  swell.Join(FadeTo(_jokerTopGlow, 0.5f, 0.1f));
  co_await AsTask(swell, token);
  _exchangeButtonView->AnimateExchange();
  co_await FlyJokers(std::move(data), token);
  _jokerTopGlow->SetAlpha(0);
}

Task<> JokersExchangeUIWindow::FlyJokers(JokersExchangeWindowData data, CancellationToken token) {
  const auto count = static_cast<int>(data.JokerItem->Amount);
  const int flights = std::min(count, kMostFlyingCards);
  if (flights <= 0) co_return;
  const int share = count / flights;
  std::vector<Ref<JokerAnimationCard>> flying;
  const Subscription release([&] {
    for (const auto& card : flying)
      if (card) _jokersPool->Release(card);
  });
  for (int i = 1; i <= flights; ++i) {
    const int left = i < flights ? count - share * i : 0;
    const int landing = i < flights ? share : count - share * (flights - 1);
    const auto item = ItemParser::CreateItem(data.JokerItem->Id, std::max(left, 1), *MetaServer::Config());
    const auto card = flying.emplace_back(_jokersPool->GetOrCreate(_cardsParent));
    card->GetTransform()->SetPosition(_jokerCard->GetTransform()->Position());
    card->Initialize(item);
    Start(this, [this, card, landing, kind = data.CardKind, token]() -> Task<> {
      co_await card->FlyTo(_animTarget, token);
      card->GetGameObject()->SetActive(false);
      IncreaseSelectedCard(kind, landing);
    }).Forget();
    if (left > 0) _jokerCard->Initialize(item);
    SetVisible(_jokerCard, left > 0);
    co_await DelaySeconds(kBetweenFlights, token);
  }
  co_await DelaySeconds(kFlight, token);
}

void JokersExchangeUIWindow::IncreaseSelectedCard(CardKind kind, int amount) {
  const auto& cards = _cardsListView->Cards();
  const auto found = std::ranges::find_if(cards, [](const auto& card) { return CardsListView::IsCardSelected(*card); });
  if (found == cards.end())
    return s_log.Error("Not found selected card for progress animation. cardKind={0} amount={1}", kind, amount);
  auto& card = **found;
  collection::UpdateCardData data;
  if (kind == CardKind::UnitMastery) {
    const auto progress = std::pair(card.MasteryShards + amount, card.MasteryShardsRequired);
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
