/*
 * Fills the two windows that show a single offer, and drives the slot that presents its goods in
 * the hangar. Both windows hand the offer to their slot, report the view to analytics and go back
 * once the slot tells of a purchase. In the scene window, Load follows InitOffer, because it works
 * on the cards that the slot has by then. Each choice, by arrow or by card, ends in SetSelected,
 * which marks the card, changes the texts and then loads the model. Unload stops what is still
 * loading and makes the slot ready for another offer.
 */
#include "features/shop/offer_windows.h"

#include "features/hangar/hangar_slot_loader.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/shop/offer.h"
#include "protomodel/unitskin/unitSkin.proto.h"
#include "telemetry/analytics/zell_analytics.h"
#include "ui/items/meta_voice_player.h"
#include "ui/visual/item_looks.h"
#include "ui/windows/ui_service.h"

namespace game::shop {
namespace {

using hangar::CameraHorizontalPosition;
using hangar::HangarSlotLoader;

const LoggerOf<SceneStandardOfferSlot> s_log;

// What stands in the hangar for a thing.
struct ModelOfReward {
  std::string id;  // empty for generals, maps, and a skin that belongs to no unit
  HangarModelType type{};
};

// A skin has no model of its own here: it is shown on its unit, so the id returned is that of the
// unit's card, and the skin itself is put on later in ShowModel. Other things go by their own id,
// unless their type has no model.
ModelOfReward ModelOf(const Item& reward) {
  if (reward.As<UnitSkinItem>()) {
    const auto& skin = MetaServer::Config()->unitSkins.Get(reward.Id);
    if (!skin) s_log.Error("Card Id is empty for skin {0}, unit will not be loaded", reward.Id);
    return {skin ? std::string(skin->cardId) : "", HangarModelType::Unit};
  }
  const auto type = VisualConfigUtils::ResolveHangarItemType(reward);
  const bool hasModel = type != HangarModelType::General && type != HangarModelType::Map;
  return {hasModel ? reward.Id : "", type};
}

}  // namespace

Task<> OfferUIWindow::InitOffer(std::shared_ptr<IAssetProvider> assets, OfferWrappedData offer) {
  // Set before the slot is filled, so that no purchase can come without a listener.
  _offerSlot->SetOnPurchased([this] { InvokeBackButton(); });
  co_await _offerSlot->Initialize(assets, offer.Model);
  ZellAnalytics::ShowOffer(*offer.Model, "popup", offer.Source.Name());
}

void OfferUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_offerSlot", _offerSlot);
}

void OfferSceneUIWindow::OnAwake() {
  _shopButton->Clicked.PassTo(this, OnShopClicked);
  _offerSlot->OnGoToUnitWindow.PassTo(this, OnGoToUnitWindow);
}

Task<> OfferSceneUIWindow::InitOffer(std::shared_ptr<IAssetProvider> assets, OfferWrappedData offer) {
  _offerSlot->SetOnPurchased([this] { InvokeBackButton(); });
  co_await _offerSlot->Initialize(assets, offer.Model);
  // The source may be empty here, and is then reported as an empty string.
  ZellAnalytics::ShowOffer(*offer.Model, "fullScreenPopUp", offer.Source ? offer.Source.FullName() : "",
                           offer.Navigation);
}

void OfferSceneUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_offerSlot", _offerSlot);
  fields("_shopButton", _shopButton);
}

// With a delay of 3 the button reads 3, 2 and 1 for a second each, then the closing text, and only
// then can it be pressed. A delay of 0 or less skips the count and frees the button at once.
Task<> SceneOfferWithPauseUIWidget::UnPauseAfter(int delay) {
  _closeButton->SetInteractable(false);
  for (int left = delay; left > 0; --left) {
    SetText(_closeButtonText, left);
    co_await DelaySeconds(1, DestroyToken());
  }
  _closeButtonText->SetText(Translate(_missedOutLocale));
  _closeButton->SetInteractable(true);
}

void SceneOfferWithPauseUIWidget::Visit(Fields& fields) {
  fields("_closeButton", _closeButton);
  fields("_closeButtonText", _closeButtonText, "_closeButton/");
  fields("_missedOutLocale", _missedOutLocale);
}

void SceneStandardOfferSlot::OnWake() {
  ShopBigStandardOfferSlot::OnWake();
  _nextReward->Clicked.Subscribe(this, &SceneStandardOfferSlot::ShowNextContent);
  _previousReward->Clicked.Subscribe(this, &SceneStandardOfferSlot::ShowPrevContent);
  _detailsButton->Clicked.Subscribe(this, &SceneStandardOfferSlot::OnDetailsButtonClicked);
  _showClueButton->OnClick.Subscribe(this, &SceneStandardOfferSlot::ShowClue);
  _cluePopup->GetGameObject()->SetActive(false);
}

// Load picks the first card only while the selection is negative, so the next offer needs this
// reset.
void SceneStandardOfferSlot::OnDisable() {
  _subscriptions.clear();
  _selectedReward = -1;
}

Task<> SceneStandardOfferSlot::Load() {
  const auto& cards = Cards();
  SetVisible(_nextReward, cards.size() > 1);
  SetVisible(_previousReward, cards.size() > 1);
  for (const auto& card : cards) {
    // The first click on a card chooses it; SetSelected lets only the chosen card show its
    // tooltip.
    card->clickShowsTooltip = false;
    _subscriptions.push_back(card->OnClickCard.Subscribe([this](Ref<UIRewardCard> clicked) {
      // The index is looked up at the click, not stored, so a card that is no longer among the
      // slot's cards does nothing.
      const auto found = std::ranges::find(Cards(), clicked);
      return found == Cards().end() ? CompletedTask() : SetSelected(static_cast<int>(found - Cards().begin()));
    }));
  }
  if (cards.empty()) co_return;
  const auto token = _preloading.Begin(DestroyToken());
  co_await PreloadModels(token);
  // The player may have chosen a card while the models were loading, and that choice stands.
  if (!token.IsCancelled() && _selectedReward < 0) co_await SetSelected(0);
}

// So that each stands there as soon as it is chosen. One that can't be loaded doesn't keep the others away.
Task<> SceneStandardOfferSlot::PreloadModels(CancellationToken token) {
  std::vector<ModelOfReward> models;
  // Gathered before the first wait, so that the loop below doesn't walk through the cards while
  // they may change.
  for (const auto& card : Cards()) models.push_back(ModelOf(*card->GetItem()));
  for (const auto& [id, type] : models) {
    if (id.empty() || token.IsCancelled()) continue;
    const auto loading =
        HangarSlotLoader::Instance()->PreloadToHangarSlotByType(id, type, HangarSlotLoader::Context::Single, token);
    // Waits for the end without throwing; the error is read afterwards, and a cancelled load isn't
    // logged.
    co_await loading.Ended();
    if (const auto error = loading.Error(); error && !IsCausedByCancellation(error))
      s_log.Error(error, "The model {0} can't be loaded beforehand", id);
  }
}

// Goes round at both ends. With 3 cards, a step back from 0 gives (0 - 1 + 3) % 3 = 2, and a step
// on from 2 gives (2 + 1 + 3) % 3 = 0. Adding the count keeps the remainder from being negative.
void SceneStandardOfferSlot::Step(int by) {
  const int count = static_cast<int>(Cards().size());
  if (count > 0) SetSelected((_selectedReward + by + count) % count).Forget();
}

Task<> SceneStandardOfferSlot::SetSelected(int newIndex) {
  if (newIndex == _selectedReward) co_return;
  const auto& cards = Cards();
  for (int i = 0; i < std::ssize(cards); ++i) {
    cards[i]->SetDisplaySelection(i == newIndex);
    cards[i]->clickShowsTooltip = i == newIndex;
  }
  // Set before the model loads, so that a quick second step counts from this card and not from the
  // one before.
  _selectedReward = newIndex;
  const auto reward = cards[newIndex]->GetItem();
  ShowTexts(reward);
  co_await ShowModel(reward, _selection.Begin(DestroyToken()));
}

void SceneStandardOfferSlot::ShowTexts(const std::shared_ptr<const Item>& reward) {
  const bool isSkin = reward->As<UnitSkinItem>();
  const auto config = MetaServer::Config();
  _itemTitleView->Init(ItemTitleModel::Of(*reward));
  SetVisible(_detailsButton, isSkin || reward->As<CardShardItem>());
  SetVisible(_skinBonuses, isSkin);
  SetVisible(_unitText, isSkin);
  // Hidden first, and shown again below only if the reward's id is that of a card in the
  // configuration.
  SetVisible(_tagView, false);
  if (isSkin) {
    _skinBonuses->SetSkin(reward->Id);
    // The name wanted is that of the unit that wears the skin, so an item of one shard is made
    // from the unit's card id just to ask for it.
    _unitText->SetText(VisualConfigUtils::GetName(CardShardItem(ModelOf(*reward).id, 1)));
  }
  SetVisible(_showClueButton,
             reward->As<CardShardItem>() && unit_info::MetaVideoCluePopup::HasCluesForUnit(reward->Id).hasClues);
  _showClueButton->SetNotificatorValue(0);
  _cluePopup->Initialize(reward->Id);
  if (const auto& card = config->cards.Get(reward->Id)) {
    SetVisible(_tagView, true);
    _tagView->SetTags(static_cast<simulation::EntityTag>(card->visibleTags), _tagAssets.Get(), DestroyToken()).Forget();
  }
}

Task<> SceneStandardOfferSlot::ShowModel(std::shared_ptr<const Item> reward, CancellationToken token) {
  const auto [model, type] = ModelOf(*reward);
  if (model.empty()) {
    // Otherwise the model of the card chosen before would go on standing beside the texts of this
    // one.
    if (const auto stage = HangarSlotLoader::Instance()->Slot()) stage->RemoveUnit();
    co_return;
  }
  const auto slot = co_await HangarSlotLoader::Instance()->LoadSingleHangar(model, CameraHorizontalPosition::Offer,
                                                                            type, false, true, token);
  // Another card may have been chosen during the load, and its model must not get this one's skin,
  // rotation or voice.
  if (token.IsCancelled()) co_return;
  if (reward->As<UnitSkinItem>())
    co_await HangarSlotLoader::Instance()->ApplySkin(reward->Id);
  else if (type == HangarModelType::Unit && slot->Unit())  // It may still wear a skin that was only tried on.
    co_await slot->Unit()->ApplyCurrentSkin();
  _rotator->Init(slot);
  std::shared_ptr<IMetaVoicePlayer> voices;
  // Voices are looked up by card id, so a skin speaks with its unit's voice. The player of voices
  // is optional.
  if (MetaServer::Config()->cards.Find(model) && GlobalServices::TryGet(voices))
    voices->TryPlayVoice(model, MetaVoiceTarget::Offer, token);
}

Task<> SceneStandardOfferSlot::Unload(bool unloadModel) {
  DeInitialize();  // The window is listened to before it shows the next offer, and the end of this one would close it.
  _preloading.Cancel();
  _selection.Cancel();
  _cluePopup->Hide(true);
  if (unloadModel) HangarSlotLoader::Instance()->ResetUnitResources(HangarSlotLoader::Context::Single);
  return CompletedTask();
}

void SceneStandardOfferSlot::OnDetailsButtonClicked() {
  // Nothing is chosen until Load has got that far, and the index is then -1.
  if (_selectedReward >= 0 && _selectedReward < std::ssize(Cards()))
    OnGoToUnitWindow.Raise(Cards()[_selectedReward]->GetItem()->Id);
}

// One above the current order, so that the popup lies over the window it belongs to.
void SceneStandardOfferSlot::ShowClue() { _cluePopup->Show(UIService::CurrentSortingOrder() + 1); }

void SceneStandardOfferSlot::Visit(Fields& fields) {
  ShopBigStandardOfferSlot::Visit(fields);
  fields("_nextReward", _nextReward);
  fields("_previousReward", _previousReward);
  fields("_rotator", _rotator);
  fields("_itemTitleView", _itemTitleView);
  fields("_skinBonuses", _skinBonuses);
  fields("_unitText", _unitText);
  fields("_tagView", _tagView);
  fields("_detailsButton", _detailsButton);
  fields("_cluePopup", _cluePopup);
  fields("_showClueButton", _showClueButton);
}

}  // namespace game::shop
