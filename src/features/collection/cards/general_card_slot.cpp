/*
 * Shows a general's card in the inventory or the deck. GeneralCardSlot looks up the general's
 * config and the player's own copy of him, and writes name, level, shards and portrait into its
 * state views, so that a change of state only has to switch views. Without a config the slot is
 * empty, and without the player's copy it is locked. Taps go from the views to the event bus or
 * open the info screen.
 */
#include "features/collection/cards/general_card_slot.h"

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/routes/legacy_state_switcher.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

const LoggerOf<GeneralCardSlot> s_log;

// By level; the number of entries is the highest level.
const auto& LevelCosts() { return MetaServer::Config()->generalsSettings.OrEmpty().upCostByLevel; }

}  // namespace

void GeneralCardSlotStateView::Visit(Fields& fields) {
  CardSlotStateView::Visit(fields);
  fields("_button", _button, "");
  fields("_portrait", _portrait, "");
  fields("_name", _name, "");
  fields("_level", _level, "");
  fields("_canUpgradeMarks", _canUpgradeMarks, "");
}

void GeneralCardSlotStateView::OnWake() {
  // The handler is virtual, so a derived view only overrides OnClick and needs no subscription of
  // its own.
  if (_button) _button->Clicked.Subscribe(this, &GeneralCardSlotStateView::OnClick);
}

void GeneralCardSlotStateView::SetPortrait(Ref<Sprite> sprite) {
  if (!_portrait) return;
  _portrait->SetSprite(sprite);
  // Without a sprite the image is hidden, which keeps the last general's face from showing while a
  // new one loads.
  SetVisible(_portrait, sprite != nullptr);
}

void GeneralCardSlotStateView::SetName(const std::string& term) {
  if (_name) _name->SetTerm(term);
}

void GeneralCardSlotStateView::SetLevel(int level) {
  if (_level) SetText(_level, level);
}

void GeneralCardSlotStateView::SetCanUpgrade(bool value) {
  for (const auto& mark : _canUpgradeMarks) SetVisible(mark, value);
  _canUpgrade = value;
}

void GeneralCardSlotStateView::OpenInfoScreen() {
  GlobalServices::Get<ILegacyStateSwitcher>()->GoToGeneralInfo(Slot()->Id());
}

void NormalGeneralCardSlotStateView::OnClick() {
  UIService::RaiseNew<ICardSlotHandler::SelectedEvent>(
      [this](auto& event) { event.SetUpInInventory(Slot(), CardSlotKind::General); });
}

void DeckSelectedGeneralCardSlotStateView::Visit(Fields& fields) {
  GeneralCardSlotStateView::Visit(fields);
  fields("_infoButton", _infoButton);
  fields("_upgradeButton", _upgradeButton);
}

void DeckSelectedGeneralCardSlotStateView::OnWake() {
  GeneralCardSlotStateView::OnWake();
  // Both buttons lead to the same screen; SetCanUpgrade shows one of them at a time.
  for (const auto& button : {_infoButton, _upgradeButton})
    button->Clicked.Subscribe(this, &DeckSelectedGeneralCardSlotStateView::OpenInfoScreen);
}

void DeckSelectedGeneralCardSlotStateView::SetCanUpgrade(bool value) {
  GeneralCardSlotStateView::SetCanUpgrade(value);
  SetVisible(_infoButton, !value);
  SetVisible(_upgradeButton, value);
}

void DeckSelectedGeneralCardSlotStateView::OnClick() { UIService::RaiseNew<ICardSlotHandler::DeselectedEvent>(); }

void SelectedGeneralCardSlotStateView::Visit(Fields& fields) {
  DeckSelectedGeneralCardSlotStateView::Visit(fields);
  fields("_takeButton", _takeButton);
  fields("_canvas", _canvas, "");
  fields("_initialScale", _initialScale);
  fields("_targetScale", _targetScale);
  fields("_animationTime", _animationTime);
}

void SelectedGeneralCardSlotStateView::OnWake() {
  DeckSelectedGeneralCardSlotStateView::OnWake();
  _takeButton->Clicked.Subscribe(this, &SelectedGeneralCardSlotStateView::OnTakeClick);
}

void SelectedGeneralCardSlotStateView::SetActiveInternal(bool isActive) {
  // Stopped on both paths, or a running tween would go on changing the scale after it has been set
  // back.
  _scaleTweener.Kill();
  if (!isActive) return GetTransform()->SetLocalScale({_initialScale, _initialScale, _initialScale});
  // One above the current order, so that the enlarged card is drawn over its neighbours.
  if (_canvas) _canvas->SetSortingOrder(UIService::CurrentSortingOrder() + 1);
  _scaleTweener = ScaleTo(GetTransform(), _targetScale, _animationTime);
}

void SelectedGeneralCardSlotStateView::OnTakeClick() {
  // This form of SetUp passes the slot alone and gives no tutorial id.
  UIService::RaiseNew<ICardSlotHandler::TakeEvent>([this](auto& event) { event.SetUp(Slot()); });
}

void DeckHighlightedGeneralCardSlotStateView::OnClick() {
  UIService::RaiseNew<ICardSlotHandler::ReplaceEvent>([this](auto& event) { event.SetUp(Slot()); });
}

void LockedGeneralCardSlotStateView::Visit(Fields& fields) {
  GeneralCardSlotStateView::Visit(fields);
  fields("_lockedImage", _lockedImage);
  fields("_offerImage", _offerImage);
}

void LockedGeneralCardSlotStateView::SetSellingWidgetState(UpgradeCardState state) {
  // Exactly one of the two images is shown. A general the player lacks shows the offer image if
  // there is an offer for him, and the lock otherwise.
  SetVisible(_lockedImage, state != UpgradeCardState::GoToOffer);
  SetVisible(_offerImage, state == UpgradeCardState::GoToOffer);
}

void GeneralCardSlot::Visit(Fields& fields) {
  CardSlotWith::Visit(fields);
  fields("_newMark", _newMark, "");
}

std::shared_ptr<const GeneralCardSlot::General> GeneralCardSlot::Model() const {
  // Looked up at each call rather than kept. It is also null without an inventory, so such a slot
  // counts as locked.
  return GetInventory() ? GetInventory()->generals.Get(Id()).Hold() : nullptr;
}

int GeneralCardSlot::Level() const {
  const auto general = Model();
  return general ? general->level : -1;
}

protomodel::cards::Rarity GeneralCardSlot::Rarity() const {
  return _config ? _config->rarity : protomodel::cards::Rarity::NoRarity;
}

protomodel::cards::Nation GeneralCardSlot::Nation() const {
  return _config ? _config->nation : protomodel::cards::Nation::NoNation;
}

Task<> GeneralCardSlot::InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                                              StateChanged onSlotStateChanged) {
  // The base comes first because Initialize works with Id() and GetInventory(). The id is copied
  // here, as it is still needed below.
  CardSlot::InitializeInInventory(id, std::move(inventory), std::move(onGoToEventsWindow),
                                  std::move(onSlotStateChanged))
      .Forget();
  return Initialize(std::move(id));
}

Task<> GeneralCardSlot::InitializeInDeck(std::string id, InventoryPtr inventory, int index,
                                         GoToEvents onGoToEventsWindow, StateChanged onSlotStateChanged) {
  CardSlot::InitializeInDeck(id, std::move(inventory), index, std::move(onGoToEventsWindow),
                             std::move(onSlotStateChanged))
      .Forget();
  return Initialize(std::move(id));
}

bool GeneralCardSlot::IsAbleToInitialize(const std::string& id) const {
  // Until that tutorial is completed the slot stays empty, even with a valid id.
  return !id.empty() && TutorialController::IsCompleted(simulation::TutorialId::FifthBattle, true);
}

Task<> GeneralCardSlot::Initialize(std::string id) {
  // The slot is reused for other cards, and a late portrait of the previous general must not land
  // on the new one.
  _portraitLoad.Cancel();
  _config = nullptr;
  if (IsAbleToInitialize(id)) {
    _config = MetaServer::Config()->generalCards.Get(id).Hold();
    // Only an id that was expected to be found is an error; an empty id or an early tutorial ends
    // in an empty slot without a log entry.
    if (!_config) s_log.Error("Missing general of id {0} in config.", id);
  }
  if (!_config) {
    SetState(CardSlotState::Empty);
    // An empty slot can still become a target, because TryHighlight moves it to this state, so
    // that view needs its slot.
    if (const auto target = ViewOf(CardSlotState::EmptyHighlighted)) target->Initialize(this);
    return CompletedTask();
  }
  // The views get their slot and figures before ResetState chooses which of them is shown.
  for (const auto& [state, view] : Views()) view->Initialize(this);
  ShowFigures();
  ResetState();
  return ShowPortrait();
}

void GeneralCardSlot::ShowFigures() {
  const auto general = Model();
  ShardsOwned = general ? general->shards : 0;
  // A locked general counts as 0 shards towards the cost at level 1, and the views get level 0,
  // although Level() gives -1 for him.
  ShardsRequired = LevelCosts().Get(general ? general->level : 1);
  const auto status = GetUpgradeStatus(Id(), general.get(), *_config).State;
  for (const auto& [state, view] : Views()) {
    view->SetLevel(general ? general->level : 0);
    view->SetSellingWidgetState(status);
    // GetUpgradeStatus can be overridden, so the test for the general holds whatever status an
    // override returns for a locked one.
    view->SetCanUpgrade(general && HasAny(status, UpgradeCardState::LevelUpAvailable));
    SetViewShardsProgress(*view);
  }
  SetVisible(_newMark, false);
}

Task<> GeneralCardSlot::ShowPortrait() {
  const auto load = _portraitLoad.Begin(DestroyToken());
  auto* const look = VisualConfigProvider::GeneralResourcesConfig().GetGeneralSettings(Id());
  for (const auto& [state, view] : Views()) {
    view->SetPortrait(nullptr);
    view->SetName(look ? look->NameLoc() : "");
  }
  const auto portrait = look ? co_await look->LoadIcon() : nullptr;
  // During the wait the slot may have been given another card or destroyed, so this check has to
  // come before the views are touched.
  if (load.IsCancelled()) co_return;
  for (const auto& [state, view] : Views()) view->SetPortrait(portrait);
}

void GeneralCardSlot::ResetState() {
  if (!_config)
    SetState(CardSlotState::Empty);
  else if (IsLocked())
    SetState(CardSlotState::Locked);
  else
    SetState(GetInventory()->GetCurrentDeck().second->generalCardId == _config->id ? CardSlotState::InUse
                                                                                   : CardSlotState::Normal);
}

// The result tells whether the slot has become a target; the selection of a unit leaves it as it
// is.
bool GeneralCardSlot::TryHighlight(CardSlotKind selectedType) {
  if (selectedType != CardSlotKind::General) return false;
  SetState(_config ? CardSlotState::Highlighted : CardSlotState::EmptyHighlighted);
  return true;
}

UpgradeCardResult GeneralCardSlot::GetUpgradeStatus(const std::string& id, const General* general,
                                                    const GeneralCardConfig& config) const {
  using enum UpgradeCardState;
  if (general) {
    const auto maxLevel = static_cast<int>(LevelCosts().size());
    // The cap is the lower of the highest level and the player's level in the nation. With 10
    // levels and a nation level of 4, a general at level 4 gets MaxLevelReached however many
    // shards he has, while one at level 3 with enough shards gets LevelUpAvailable.
    if (general->level >= std::min(maxLevel, MetaServer::Profile()->LevelByNation(config.nation)))
      return {MaxLevelReached};
    if (general->shards >= LevelCosts().Get(general->level)) return {LevelUpAvailable};
  }
  // Reached when shards are short or the general is missing. An offer goes before jokers, and
  // jokers need a general the player already has.
  if (auto offer = CollectionExtensions::HasOffer(id)) return {GoToOffer, std::move(*offer), ProposalType::Offer};
  return {general && CollectionExtensions::CanUseJokers(id) ? UseJokersAvailable : NotEnoughShards};
}

void GeneralCardSlot::UpdateData(const UpdateCardData& data) {
  // ShowFigures dereferences _config, which an empty slot doesn't have.
  if (IsLocked() || State() == CardSlotState::Empty) return;
  ShowFigures();
  if (!data.Shards) return;
  // Shards given by the caller replace those from the inventory, so they are set after
  // ShowFigures, which would overwrite them. Level and upgrade marks still follow the inventory.
  std::tie(ShardsOwned, ShardsRequired) = data.Shards();
  for (const auto& [state, view] : Views()) SetViewShardsProgress(*view);
}

void GeneralCardSlot::OnSlotStateChanged() { SetVisible(_newMark, false); }

}  // namespace game::collection
