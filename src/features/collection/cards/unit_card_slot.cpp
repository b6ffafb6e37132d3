/*
 * Fills a unit's tile from two sources: the card's config, which exists for any known unit, and
 * the player's own card, which is missing while the unit is locked. Setting up a slot runs in a
 * fixed order: TakeCard reads the data, ShowCard makes and fills the views, ResetState picks the
 * state, and ShowPortrait loads the picture last, as it has to wait. TakeInInventory does only the
 * parts that need no views, and Show catches up on the rest. Later changes come through
 * UpdateData, which refreshes the figures without a new setup.
 */
#include "features/collection/cards/unit_card_slot.h"

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/card_collection.h"
#include "meta/rules/lists.h"
#include "meta/server/meta_server.h"
#include "platform/scene/template.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/config/config.h"
#include "protomodel/mastery/mastery.proto.h"
#include "protomodel/player/profile.h"
#include "simulation/model/entity_tag.h"
#include "ui/items/higher_services.h"
#include "ui/visual/visual_config.h"

namespace game::collection {
namespace {

const LoggerOf<UnitCardSlot> s_log;

}  // namespace

void UnitCardSlot::Visit(Fields& fields) {
  CardSlotWith::Visit(fields);
  fields("_face", _face, "");
  fields("_inDeckUpdateTargetScale", _inDeckUpdateTargetScale);
  fields("_inDeckUpdateDuration", _inDeckUpdateDuration);
}

std::shared_ptr<const UnitCardSlot::Card> UnitCardSlot::Model() const {
  // Looked up anew on each call, so callers see the inventory as it is now. They hold the result
  // for as long as they read from it.
  return GetInventory() ? GetInventory()->cards.Get(Id()).Hold() : nullptr;
}

int UnitCardSlot::Tier() const { return _config ? _config->combatParameters.OrEmpty().tier : 0; }

int UnitCardSlot::Level() const {
  const auto card = Model();
  return card ? card->level : -1;
}

int UnitCardSlot::MasteryLevel() const {
  const auto card = Model();
  return card ? card->masteryLevel : -1;
}

int UnitCardSlot::SubLevel() const {
  const auto card = Model();
  return card ? card->subLevel : -1;
}

protomodel::cards::Rarity UnitCardSlot::Rarity() const {
  return _config ? _config->rarity : protomodel::cards::Rarity::NoRarity;
}

protomodel::cards::Nation UnitCardSlot::Nation() const {
  return _config ? _config->nation : protomodel::cards::Nation::NoNation;
}

protomodel::cards::CardType UnitCardSlot::Type() const {
  return _config ? _config->type : protomodel::cards::CardType::NoCardType;
}

// Buildings take none of a deck's places: their owner can build them in every battle.
bool UnitCardSlot::IsInUse(const std::string& id) const {
  // The building test comes first and needs only the config; the deck is read just for other
  // cards, and then the inventory has to be set.
  return CardCollection::IsBuilding(id, *MetaServer::Config()) || IsListed(id, GetInventory()->GetCurrentDeckCards());
}

Task<> UnitCardSlot::InitializeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                                           StateChanged onSlotStateChanged) {
  // The base class gets its copy of the id first, because Initialize reads Id() and the inventory
  // through Model and ResetState. Its task isn't awaited.
  CardSlot::InitializeInInventory(id, std::move(inventory), std::move(onGoToEventsWindow),
                                  std::move(onSlotStateChanged))
      .Forget();
  return Initialize(std::move(id));
}

void UnitCardSlot::TakeInInventory(std::string id, InventoryPtr inventory, GoToEvents onGoToEventsWindow,
                                   StateChanged onSlotStateChanged) {
  CardSlot::InitializeInInventory(id, std::move(inventory), std::move(onGoToEventsWindow),
                                  std::move(onSlotStateChanged))
      .Forget();
  _isShown = false;
  // The config, progress and state are enough to sort and count a slot that has no views yet.
  TakeCard(id);
  ResetState();
}

Task<> UnitCardSlot::Show() {
  // The exchange marks the slot as shown and tells whether it already was, so a second call does
  // nothing. An empty place has nothing to fill in.
  if (std::exchange(_isShown, true) || !_config) return CompletedTask();
  ShowCard();
  // The state was chosen in TakeInInventory, perhaps before there were any views, so the same
  // value is set once more for those that ShowCard has just made.
  SetState(State(), true);
  return ShowPortrait();
}

Task<> UnitCardSlot::InitializeInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                                      StateChanged onSlotStateChanged) {
  CardSlot::InitializeInDeck(id, std::move(inventory), index, std::move(onGoToEventsWindow),
                             std::move(onSlotStateChanged))
      .Forget();
  return Initialize(std::move(id));
}

Task<> UnitCardSlot::UpdateInDeck(std::string id, InventoryPtr inventory, int index, GoToEvents onGoToEventsWindow,
                                  StateChanged onSlotStateChanged) {
  CardSlot::InitializeInDeck(id, std::move(inventory), index, std::move(onGoToEventsWindow),
                             std::move(onSlotStateChanged))
      .Forget();
  // The base class already holds the new card here, while the views still show the old one. They
  // are refilled only once it has faded out, by default at half size after 0.2 seconds.
  co_await UpdateCardView(0, _inDeckUpdateTargetScale, _inDeckUpdateDuration);
  Initialize(Id()).Forget();  // A later swap may have come between.
  co_await UpdateCardView(1, {1, 1, 1}, _inDeckUpdateDuration);
}

Task<> UnitCardSlot::UpdateCardView(float targetFade, Vector3 targetScale, float duration) {
  const auto group = FadeGroup();
  // Without a group there is no animation, and UpdateInDeck goes on to swap the card at once.
  if (!group) co_return;
  const auto token = DestroyToken();
  const auto fade = group->Alpha();
  const auto scale = GetTransform()->LocalScale();
  for (float time = 0; time < duration;) {
    time += GameTime::Delta();
    // The cap makes the last step land exactly on the target. With a duration of 0.2 and frames of
    // 0.15, the parts are 0.75 and then 1 instead of 1.5, so a fade from 1 to 0 passes 0.25 and
    // ends at 0.
    const auto part = std::min(time / duration, 1.0f);
    group->SetAlpha(fade + (targetFade - fade) * part);
    GetTransform()->SetLocalScale(scale + (targetScale - scale) * part);
    co_await NextFrame();
    // The slot may have been destroyed during the frame, so this is checked before the group and
    // the transform are touched again.
    if (token.IsCancelled()) co_return;
  }
}

Task<> UnitCardSlot::Initialize(std::string id) {
  _isShown = true;
  TakeCard(id);
  if (!_config) {
    SetState(CardSlotState::Empty);
    // ShowCard, which ties the views to their slot, isn't reached for an empty place. This view
    // still needs its slot, since a tap on it raises an event that carries the slot.
    if (const auto target = ViewOf(CardSlotState::EmptyHighlighted)) target->Initialize(this);
    return CompletedTask();
  }
  // The views have to exist before ResetState picks one of them, and the portrait comes last
  // because only it waits for a load.
  ShowCard();
  ResetState();
  return ShowPortrait();
}

void UnitCardSlot::TakeCard(const std::string& id) {
  // A portrait still loading for the previous card must not arrive on top of the new one.
  _portraitLoad.Cancel();
  _config = id.empty() ? nullptr : MetaServer::Config()->cards.Get(id).Hold();
  // An empty id is an ordinary empty place. Only an id that the config lacks is an error, and the
  // slot is then treated as empty as well.
  if (!_config && !id.empty()) s_log.Error("The config doesn't contain unit={0}", id);
  constexpr auto kConqueror = static_cast<std::int64_t>(simulation::EntityTag::Conqueror);
  // The tags are bits of one number, so the mask finds this one whatever others are set.
  _isConqueror = _config && (_config->visibleTags & kConqueror) != 0;
  if (_config) ReadProgress();
}

void UnitCardSlot::ReadProgress() {
  // Cleared first, so that a locked card, for which the method returns early, doesn't keep the
  // numbers of the card before it.
  ShardsOwned = ShardsRequired = 0;
  MasteryShards = MasteryShardsRequired = 0;
  const auto card = Model();
  if (!card) return;
  const auto config = MetaServer::Config();
  ShardsOwned = card->shards;
  // The price of an upgrade is filed under the level that the card has now, whereas that of
  // mastery is filed under the level to be reached: a card with mastery level 2 looks up entry 3.
  ShardsRequired =
      config->cardsSettings.OrEmpty().byRarity.Get(_config->rarity).OrEmpty().upCostByLevel.Get(card->level);
  MasteryShards = MetaServer::Profile()->inventory.OrEmpty().GetMasteryPoints(card->id);
  const auto& next = config->masterySettings.OrEmpty().masteryConfigByMasteryLevel.Get(card->masteryLevel + 1);
  MasteryShardsRequired = next.OrEmpty().masteryPriceByRarity.Get(_config->rarity).OrEmpty().masteryPoints;
}

void UnitCardSlot::ShowCard() {
  // The template is instantiated only while there are no views, so a slot that gets another card
  // reuses those it has.
  if (_face && Views().empty()) {
    const auto face = Instantiate(_face, GetTransform());
    SetViews(face->States);
    SetFingers(face->TutorialFinger, face->GoToInfoFinger);
  }
  const auto& combat = _config->combatParameters.OrEmpty();
  const auto card = Model();
  for (const auto& [state, view] : Views()) {
    view->Initialize(this);
    view->SetRarity(_config->rarity);
    view->SetTier(combat.tier);
    view->SetSkinBonus(card ? std::string(card->skin) : "");
    view->SetTeamPoints(combat.teamPointCost);
    view->SetSupplies(combat.supplyCost);
    view->SetConqueror(IsConqueror());
  }
  ShowFigures();
}

void UnitCardSlot::ShowFigures() {
  const auto card = Model();
  const auto status = GetUpgradeStatus(Id(), card.get(), *_config).State;
  const bool canUpgrade = card && HasAny(status, UpgradeCardState::UpgradeAvailable);
  // Upgrading wins over training: when the status has both flags, only canUpgrade is true, and a
  // selected card shows one button for it.
  const bool canTrain = card && !canUpgrade && HasAny(status, UpgradeCardState::TrainingAvailable);
  // The order matters. SetMastery may hide the level set before it, and SetSellingWidgetState
  // makes a selected view choose its buttons from the two flags, so those must be set by then.
  for (const auto& [state, view] : Views()) {
    view->SetLevel(card ? card->level : 0, card ? card->subLevel : 0, !card, Id());
    view->SetupUnitInfo(*_config, state);
    view->SetCanTrain(canTrain);
    view->SetCanUpgrade(canUpgrade);
    view->SetMasteryLevel(card ? card->masteryLevel : 0);
    view->SetMastery(MasteryCount);
    view->SetSkillsCount(card ? static_cast<int>(card->skillBySlot.size()) : 0);
    view->SetSellingWidgetState(status);
    SetViewShardsProgress(*view);
  }
}

Task<> UnitCardSlot::ShowPortrait() {
  const auto card = Model();
  const auto skin = card ? std::string(card->skin) : std::string();
  const auto load = _portraitLoad.Begin(DestroyToken());
  // Copied before any wait, as the slot may hold another card by the time a load ends.
  const auto id = Id();
  // Hides the old picture while the new one loads. If no resource is found, it stays hidden.
  for (const auto& [state, view] : Views()) view->SetPortrait(nullptr);
  Ref<Sprite> portrait;
  if (auto* const worn =
          skin.empty()
              ? nullptr
              : VisualConfigProvider::CustomizationCardVisualConfig().TryGetCustomizationItemConfigContainer(id, skin))
    portrait = co_await worn->LoadUnitIconSpriteAsync(id);
  // Reached without a skin, without a config for the skin, or when its icon gave no sprite: the
  // squad's own portrait stands in.
  if (!portrait) {
    auto* const squad = VisualConfigProvider::SquadResourcesConfig().TryGetResource(id);
    if (!squad) co_return s_log.Error("{0} {1} resource is null", Type::Of<UnitCardSlot>().Name(), id);
    portrait = co_await squad->LoadSquadPortrait();
  }
  // TakeCard cancels this load when the slot changes its card, so a late sprite is dropped here.
  if (load.IsCancelled()) co_return;
  for (const auto& [state, view] : Views()) view->SetPortrait(portrait);
}

// Ownership is tested before use, because IsInUse is true for a building even when the player
// doesn't have it yet.
void UnitCardSlot::ResetState() {
  if (!_config)
    SetState(CardSlotState::Empty);
  else if (!GetInventory()->IsCardInInventory(_config->id))
    SetState(CardSlotState::Locked);
  else
    SetState(IsInUse(_config->id) ? CardSlotState::InUse : CardSlotState::Normal);
}

bool UnitCardSlot::TryHighlight(CardSlotKind selectedType) {
  if (selectedType != CardSlotKind::Unit) return false;
  // No view has this state, so that the place stays as it is.
  constexpr auto kNoTarget = static_cast<CardSlotState>(5);
  // The deck closes a gap at once, and the row shows that a little later: until then the gap is a target, too.
  const bool isBehindDeck = IndexInDeck() > GetInventory()->GetFirstEmptySlotInDeck(*MetaServer::Config());
  // With the first empty place at 5, an empty slot at 5 is a target and one at 6 isn't. A gap
  // still seen at 3 is one too, since 3 lies before 5.
  if (_config)
    SetState(CardSlotState::Highlighted);
  else
    SetState(isBehindDeck ? kNoTarget : CardSlotState::EmptyHighlighted);
  return true;
}

UpgradeCardResult UnitCardSlot::GetUpgradeStatus(const std::string& id, const Card* card,
                                                 const CardConfig& config) const {
  // A missing card can't be upgraded, so the only question is whether an offer sells it. The offer
  // travels with the status.
  if (!card) {
    if (auto offer = CollectionExtensions::HasOffer(id))
      return {UpgradeCardState::GoToOffer, std::move(*offer), ProposalType::Offer};
    return {UpgradeCardState::NotEnoughShards};
  }
  const auto coins = MetaServer::Profile()->GetCurrencyAmount(protomodel::common::CurrencyId::Coins);
  auto status = CollectionExtensions::CanUpgradeStatus(*card, config, coins);
  // The mastery flag is added to the bits already there, so an available upgrade or training isn't
  // lost.
  if (CollectionExtensions::IsMasteryUpgradeAvailable(*card))
    status.State = static_cast<UpgradeCardState>(static_cast<int>(status.State) |
                                                 static_cast<int>(UpgradeCardState::MasteryUpgradeAvailable));
  return status;
}

void UnitCardSlot::UpdateData(const UpdateCardData& data) {
  if (IsLocked() || State() == CardSlotState::Empty) return;
  const auto card = Model();
  // Kept because ReadProgress overwrites both numbers. Unless the update brings its own mastery,
  // they are put back: a slot at 40 of 100 stays there even if the profile says 60. Shards, in
  // contrast, take the fresh values when the update has none.
  const auto mastery = std::pair(MasteryShards, MasteryShardsRequired);
  ReadProgress();
  std::tie(MasteryShards, MasteryShardsRequired) = data.MasteryShards ? data.MasteryShards() : mastery;
  if (data.Shards) std::tie(ShardsOwned, ShardsRequired) = data.Shards();
  // The update lists skins by card id. The portrait is loaded again only if the listed skin
  // differs from the one the card has now.
  if (const auto* const worn = data.Skins ? data.Skins->Find(Id()) : nullptr; worn && *worn != card->skin) {
    ShowPortrait().Forget();
    for (const auto& [state, view] : Views()) view->SetSkinBonus(card->skin);
  }
  // Comes after the numbers are settled, since it draws the progress too.
  ShowFigures();
  CustomUpdateData(data);
}

void UnitCardSlot::ReplaceStatesWithCustomProgress(int owned, int required) {
  // Only the views change; ShardsOwned and ShardsRequired keep their values.
  for (const auto& [state, view] : Views()) view->SetShardsProgress(owned, required);
}

void UnitCardSlot::OnSlotStateChanged() {
  if (State() != CardSlotState::Selected) return;
  const auto tutorial = GlobalServices::Get<ISkillTutorialProvider>();
  const auto card = Model();
  // The card is tested first because the tutorial check dereferences it, and a locked card has
  // none.
  SetGoToInfoFingerState(card && tutorial->CanStartTutorial() && tutorial->IsCardEligibleForTutorial(*card));
}

}  // namespace game::collection
