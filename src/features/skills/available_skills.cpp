/*
 * Runs the screen where the player fills a skill slot of a unit, by buying a skill from a list or
 * by a spin. The state builds a model from the configuration and the profile, and hands it to the
 * window together with the actions for both buttons. After that it sends prices and the ids still
 * on offer whenever the profile changes, while the window hides the rows that its filters or those
 * ids leave out. Both actions share one payment turn, settle an earlier spin left undecided before
 * anything else, and close the screen when they succeed.
 */
#include "features/skills/available_skills.h"

#include <algorithm>

#include "features/skills/lucky_spin.h"
#include "features/skills/skill_events.h"
#include "features/skills/skill_texts.h"
#include "features/skills/skill_view.h"
#include "framework/controllers_tree/controllers_tree.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "meta/rules/lists.h"
#include "meta/rules/unit_skills.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/popups/confirmation.h"
#include "ui/routes/purchases.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/hold_button.h"
#include "ui/windows/register_screen.h"

namespace game::skills {
namespace {

using simulation::CardSkillTriggerType;

const LoggerOf<AvailableSkillsState> s_log;

UIButtonState StateOf(SkillPrice price) {
  return price.CanPay ? UIButtonState::Available : UIButtonState::NotAvailable;
}

// Plain classes made from the template, so that each can be registered as a component of its own.
class TriggerDropdownComponent final : public ItemWithSpriteDropdownComponent<TriggerDropdownOption> {};
class BuffDropdownComponent final : public ItemWithSpriteDropdownComponent<BuffDropdownOption> {};

// One row of the list. Rows come from a pool, so Initialize replaces the model, the texts and the
// action of the previous use; the price arrives apart from these through SetPrice.
class AvailableSkillView final : public Component {
 public:
  void Initialize(const AvailableSkillItemModel& model, int level, std::function<Task<>(std::string)> buy) {
    _model = model;
    _buy = std::move(buy);
    _nameText->SetText(model.Name);
    _descriptionText->SetText(model.Description);
    _levelText->SetText(ShortLevelText(level));
    // The same colour for all rows, because MakeItem describes the skills at this rarity too.
    _rarityFrontHexagon->SetColor(VisualConfigProvider::RarityResourcesConfig()
                                      .GetRaritySettings(DefaultSkillRarity)
                                      .glowSettings.skillFrontColor);
    // Neither icon is waited for, so the row can be read and tapped while they load.
    ShowIcon(_skillIcon, _assets.Get(), model.IconAddress, DestroyToken()).Forget();
    ShowIcon(_triggerIcon, _assets.Get(), model.TriggerIconAddress, DestroyToken()).Forget();
  }
  const AvailableSkillItemModel& Model() const { return _model; }
  bool HasEffectType(EffectType type) const { return std::ranges::count(_model.EffectTypes, type) > 0; }
  void SetPrice(SkillPrice price) {
    SetText(_costText, price.Cost);
    _buyButtonStateApplier->ApplyState(StateOf(price));
  }

  void Visit(Fields& fields) override {
    fields("_skillIcon", _skillIcon);
    fields("_triggerIcon", _triggerIcon);
    fields("_rarityFrontHexagon", _rarityFrontHexagon);
    fields("_nameText", _nameText);
    fields("_descriptionText", _descriptionText);
    fields("_levelText", _levelText);
    fields("_costText", _costText);
    fields("_buyButton", _buyButton);
    fields("_buyButtonStateApplier", _buyButtonStateApplier, "_buyButton");
  }

 private:
  void OnWake() override { _buyButton->ClickedAsync.Subscribe(this, &AvailableSkillView::Buy); }
  // The icons are held as long as the row object exists, and not given up when it returns to the
  // pool.
  void OnDestroy() override { _assets.Release(); }
  // A row that hasn't been initialized has no action yet, and a tap on it does nothing.
  Task<> Buy() { return _buy ? _buy(_model.Id) : CompletedTask(); }

  Ref<Image> _skillIcon;
  Ref<Image> _triggerIcon;
  Ref<Image> _rarityFrontHexagon;
  Ref<Label> _nameText;
  Ref<Label> _descriptionText;
  Ref<Label> _levelText;
  Ref<Label> _costText;
  Ref<UIButton> _buyButton;
  Ref<UIButtonStateApplier> _buyButtonStateApplier;
  AvailableSkillItemModel _model;
  std::function<Task<>(std::string)> _buy;
  OwnAssets _assets;
};

class AvailableSkillViewPool final : public BaseLocalPool<AvailableSkillView> {};

// The window keeps a row for every skill of the model until Uninitialize. Filters and offered ids
// only switch rows on and off, so changing them needs no new loading.
class AvailableSkillsView final : public RawLightUIWindow<AvailableSkillsView>,
                                  public Implements<IAvailableSkillsView> {
 public:
  void Initialize(AvailableSkillsViewModel model) override {
    // Gives back the rows of an earlier use, which would otherwise stay in the list beside the new
    // ones, and resets both filters before the dropdowns are filled.
    Uninitialize();
    _performLuckySpin = model.PerformLuckySpin;
    _triggersDropdown->Initialize(std::move(model.TriggerDropdownModel), [this](const auto& option) {
      _trigger = option;
      return Filter();
    });
    _buffsDropdown->Initialize(std::move(model.BuffsDropdownModel), [this](const auto& option) {
      // A choice without a value means the same as "any".
      _buff = option.value_or(AnyBuff);
      return Filter();
    });
    for (const auto& skill : model.AvailableSkillModels) {
      const auto view = _skillViewPool->GetOrCreate(_skillViewContainer);
      view->Initialize(skill, model.Level, model.Buy);
      _skillViews.push_back(view);
    }
    // A row passes only if its id is among the offered ones, which aren't part of the model:
    // SetOffered has to bring them before anything can be seen.
    Filter().Forget();
  }

  void SetPrices(SkillPrice buy, SkillPrice spin) override {
    // All skills are bought at one price, so each row gets the same.
    for (const auto& view : _skillViews) view->SetPrice(buy);
    SetText(_spinCostText, spin.Cost);
    _spinButtonStateApplier->ApplyState(StateOf(spin));
  }

  void SetOffered(std::vector<std::string> ids) override {
    _offered = std::move(ids);
    Filter().Forget();
  }

  void Uninitialize() override {
    // The member is emptied as the rows go back, so that a later SetPrices or Filter can't reach a
    // row that the pool has lent out again.
    _skillViewPool->ReleaseMany(std::exchange(_skillViews, {}));
    _triggersDropdown->Uninitialize();
    _buffsDropdown->Uninitialize();
    _trigger = AnyTrigger;
    _buff = AnyBuff;
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_triggersDropdown", _triggersDropdown);
    fields("_buffsDropdown", _buffsDropdown);
    fields("_itemsScrollView", _itemsScrollView);
    fields("_skillViewContainer", _skillViewContainer, "_itemsScrollView/");
    fields("_skillViewPool", _skillViewPool);
    fields("_emptyText", _emptyText);
    fields("_spinCostText", _spinCostText, "_spinButton/");
    fields("_spinButton", _spinButton);
    fields("_spinButtonStateApplier", _spinButtonStateApplier, "_spinButton");
  }

 private:
  void OnAwake() override {
    _spinButton->ClickedAsync.Subscribe(this, &AvailableSkillsView::PerformLuckySpin);
    _itemsScrollView->ValueChanged.Subscribe(this, &AvailableSkillsView::OnScrolled);
  }
  void OnDisable() override { HideLists(); }

  Task<> PerformLuckySpin() { return _performLuckySpin ? _performLuckySpin() : CompletedTask(); }
  void OnScrolled(Vector2) { HideLists(); }
  // Called on scrolling and when the window is disabled, so that no open list outlasts either.
  void HideLists() {
    _triggersDropdown->HideDropdown();
    _buffsDropdown->HideDropdown();
  }

  // A row has to meet all three conditions, where "any" lets every skill through. With one trigger
  // chosen and any buff, the offered skills of that trigger remain. The finished task is there
  // because the dropdowns' callbacks return one.
  Task<> Filter() {
    bool isAnySeen = false;
    for (const auto& view : _skillViews) {
      const bool isSeen = std::ranges::count(_offered, view->Model().Id) > 0 &&
                          (_trigger == AnyTrigger || view->Model().TriggerType == _trigger) &&
                          (_buff == AnyBuff || view->HasEffectType(_buff));
      view->GetGameObject()->SetActive(isSeen);
      isAnySeen |= isSeen;
    }
    // Also shown when the list has no rows at all, since the flag then stays false.
    SetVisible(_emptyText, !isAnySeen);
    return CompletedTask();
  }

  Ref<TriggerDropdownComponent> _triggersDropdown;
  Ref<BuffDropdownComponent> _buffsDropdown;
  Ref<ScrollView> _itemsScrollView;
  Ref<Transform> _skillViewContainer;
  Ref<AvailableSkillViewPool> _skillViewPool;
  Ref<GameObject> _emptyText;
  Ref<Label> _spinCostText;
  Ref<UIButton> _spinButton;
  Ref<UIButtonStateApplier> _spinButtonStateApplier;
  std::vector<Ref<AvailableSkillView>> _skillViews;
  std::function<Task<>()> _performLuckySpin;
  std::vector<std::string> _offered;
  std::string _trigger = AnyTrigger;
  EffectType _buff = AnyBuff;
};

// A skill that the configuration doesn't know gives an item with an empty Id, which Prepare leaves
// out of the list.
AvailableSkillItemModel MakeItem(const Config& config, const std::string& skillId, const std::string& cardId,
                                 int level) {
  const auto content = FindSkill(config, skillId);
  if (!content) return {};
  // The text, the trigger icon and the effects all use the same rarity and level, so that the buff
  // filter agrees with what the description says.
  return {.Id = skillId,
          .Name = Translate(content.skill->localizationTitle),
          .Description = GetDescription(cardId, DefaultSkillRarity, level, false, content),
          .IconAddress = content.skill->icon,
          .TriggerIconAddress = TriggerIconAddress(config, *content.skill, DefaultSkillRarity, level),
          .TriggerType = content.skill->triggerId,
          .EffectTypes = BenefitsOf(*content.bonus, DefaultSkillRarity, level)};
}

// Takes its arguments by value, as they have to last through the await.
Task<ItemWithSpriteDropdownComponentModel<TriggerDropdownOption>> MakeTriggerFilter(
    std::vector<std::string> triggers, std::shared_ptr<IAssetProvider> assets, CancellationToken token) {
  auto& looks = VisualConfigProvider::TriggersVisualConfig();
  ItemWithSpriteDropdownComponentModel<TriggerDropdownOption> model{.CurrentOption = AnyTrigger};
  model.ItemModels.push_back({AnyTrigger, Translate("Common/FILTER_ANY")});
  // Grows in step with ItemModels, each starting with the entry for "any", because the sprites are
  // matched by position below. Two triggers give three entries and three addresses, and sprites[2]
  // belongs to the second trigger.
  std::vector<std::string> icons{looks.AnyForFilterSpriteRef.Reference()};
  for (const auto& id : triggers) {
    const auto trigger = ParseEnum<CardSkillTriggerType>(id);
    const auto* const look = trigger ? looks.TryGetConfig(*trigger, EffectType::None) : nullptr;
    // A trigger without a look keeps its place with an empty name and address; leaving it out of
    // one list only would shift the pictures after it.
    model.ItemModels.push_back({id, look ? Translate(look->NameTerm) : ""});
    icons.push_back(look ? look->SpriteForFilter.Reference() : "");
  }
  // All pictures load side by side, and the results come in the order of the addresses.
  const auto sprites = co_await WhenAll(StartAll(
      icons, [&](const auto& address) { return VisualConfigUtils::LoadAddressedSprite(assets, address, token); }));
  for (std::size_t i = 0; i < sprites.size(); ++i) model.ItemModels[i].Sprite = sprites[i];
  co_return model;
}

ItemWithSpriteDropdownComponentModel<BuffDropdownOption> MakeBuffFilter(const std::vector<EffectType>& benefits) {
  auto& looks = VisualConfigProvider::BuffEffectResourcesConfig();
  // Without a look for "any" the filter has no neutral entry to start from, so the model stays
  // empty.
  if (!looks.TryGetResource(AnyBuff)) {
    s_log.Error("BuffEffectResources misconfigured for EffectType.None");
    return {};
  }
  std::vector<EffectType> types{AnyBuff};
  types.insert(types.end(), benefits.begin(), benefits.end());
  ItemWithSpriteDropdownComponentModel<BuffDropdownOption> model{.CurrentOption = AnyBuff};
  for (const auto type : types) {
    const auto* const look = looks.TryGetResource(type);
    // Logged but kept in the list, so the player can still filter by this effect, though without a
    // title or picture.
    if (!look) s_log.Error("BuffEffectResources misconfigured for [{0}]", type);
    model.ItemModels.push_back({type, look ? Translate(look->TitleLoc) : "", look ? look->UIIcon : nullptr});
  }
  return model;
}

void SaveCheckpoint() {
  const std::string checkpoint(ShowSkillWindowCheckpoint);
  // Looked up first, so that opening the screen again neither repeats the entry nor sends a
  // needless change.
  if (std::ranges::count(MetaServer::Profile()->clientInfo.OrEmpty().passedTutorialCheckpoints, checkpoint)) return;
  MetaServer::ModifyClientInfo([checkpoint](auto& info) { info.passedTutorialCheckpoints.emplace_back(checkpoint); });
}

}  // namespace

// Gathered at the first call and then kept; the filters are one shared object, so later screens
// reuse the list. AddOnce drops repeats and leaves the ids in the order in which they are first
// met.
const std::vector<std::string>& SkillFilters::Triggers(const Config& config) {
  if (_triggers.empty())
    for (const auto& [id, skill] : config.skillCollection.OrEmpty().skills) AddOnce(skill->triggerId, _triggers);
  return _triggers;
}

const std::vector<EffectType>& SkillFilters::Benefits(const Config& config, int skillLevel) {
  if (_benefits.empty())
    for (const auto& [id, bonus] : config.skillCollection.OrEmpty().bonuses)
      for (const auto type : BenefitsOf(*bonus, DefaultSkillRarity, skillLevel)) AddOnce(type, _benefits);
  return _benefits;
}

// Loads everything that the window needs before filling it, so the player never sees a list
// without its filters.
Task<> AvailableSkillsState::Prepare(AvailableSkillsStatePayload payload) {
  Resources()->Attach(_assets);
  // Kept for the whole life of the screen, because the prices and both payments refer to this unit
  // and slot.
  _payload = payload;
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  AvailableSkillsViewModel model{.BuffsDropdownModel = MakeBuffFilter(_filters->Benefits(*config, payload.SkillLevel)),
                                 .Level = payload.SkillLevel,
                                 .Buy = [this](std::string id) { return BuySkill(std::move(id)); },
                                 .PerformLuckySpin = [this] { return PerformLuckySpin(); }};
  // The rows are made once, here. Later profile changes only hide or show them through SetOffered.
  for (const auto& id : UnitSkills::AvailableIds(*profile, *config, payload.UnitCardId, payload.SlotIdx))
    if (auto item = MakeItem(*config, id, payload.UnitCardId, payload.SkillLevel); !item.Id.empty())
      model.AvailableSkillModels.push_back(std::move(item));
  model.TriggerDropdownModel = co_await MakeTriggerFilter(_filters->Triggers(*config), _assets, UntilStop());
  Window->Initialize(std::move(model));
  // Comes after Initialize, since prices and offered ids go to rows that have to exist by then.
  UpdatePrices();
  SaveCheckpoint();
  // Begun last, so that no change of the profile reaches the window before it has been filled.
  Hold(FollowProfile(this, [this] { UpdatePrices(); }));
}

void AvailableSkillsState::OnShown() {
  Start(this, [this]() -> Task<> {
    // Takes the same turn as the payments, so taps on the buttons do nothing until the choice is
    // made.
    if (const auto turn = Payment.TryEnter()) co_await ResumeChoice();
  }).Forget();
}

// The game may have ended before he chose between a skill that he has paid for and his former one, of this unit or of
// another. The backend keeps only one such skill, so that he chooses before he pays again. Says whether he had to.
Task<bool> AvailableSkillsState::ResumeChoice() {
  const auto unchosen = FindUnchosenSkill();
  if (!unchosen) co_return false;
  // The slot comes from the undecided skill and not from the payload, as it may belong to another
  // unit.
  const SkillSlot slot{unchosen->cardId, unchosen->slotIdx};
  co_await ShowLuckySpin(slot, unchosen->skill.Hold(), FindHeldSkill(slot));
  // ShowLuckySpin has ended this state by now, so a caller that gets true has to stop.
  co_return true;
}

// A login may bring new ones.
void AvailableSkillsState::UpdatePrices() {
  const auto config = MetaServer::Config();
  const auto profile = MetaServer::Profile();
  // Both costs are stored and not only shown: the payments check the balance against them, and
  // BuySkill notices by them that a price has changed.
  _buyCost = config->skillCollection.OrEmpty().settings.OrEmpty().skillBuyCost;
  _spinCost = UnitSkills::RollCost(profile->inventory.OrEmpty().cards.Get(_payload.UnitCardId).OrEmpty(), *config);
  Window->SetPrices({_buyCost, profile->IsEnoughCurrency(SkillCurrency, _buyCost)},
                    {_spinCost, profile->IsEnoughCurrency(SkillCurrency, _spinCost)});
  // Another device may have given one of them to the unit. The one that is bought here stays until the screen has gone.
  if (IsOpen()) Window->SetOffered(UnitSkills::AvailableIds(*profile, *config, _payload.UnitCardId, _payload.SlotIdx));
}

// After a refill, or a change of the price, the player taps again: he may have changed his mind.
Task<> AvailableSkillsState::BuySkill(std::string skillId) {
  // Held until the coroutine ends, so a second tap during the question or the request finds the
  // turn taken and returns.
  const auto turn = Payment.TryEnter();
  if (!turn || co_await ResumeChoice()) co_return;
  const auto profile = MetaServer::Profile();
  const auto& card = profile->inventory.OrEmpty().cards.Get(_payload.UnitCardId).OrEmpty();
  if (card.skillBySlot.Get(_payload.SlotIdx).OrEmpty().id == skillId) co_return;  // put there since the list was made
  // Remembers the price that the player is asked about. If it goes from 100 to 120 while the
  // question is open, the comparison after it fails and nothing is bought.
  const int cost = _buyCost;
  if (!profile->IsEnoughCurrency(SkillCurrency, cost)) {
    co_await CheckAndRefill(cost);
    co_return;
  }
  if (!co_await Ask({.TitleText = Translate("UnitSkills/BUY_SKILL_CONFIRMATION_TITLE"),
                     .ContentText = Translate("UnitSkills/BUY_SKILL_CONFIRMATION_DESC"),
                     .AcceptButton = {.Text = Translate("Common/CONFIRM_COMMON"), .Style = ButtonStyle::Green},
                     .CancelButton = {Translate("Common/CANCEL")},
                     .DisableBackgroundCloseAction = true},
                    UntilStop()) ||
      cost != _buyCost)
    co_return;
  const auto skill = co_await SetSkill({_payload.UnitCardId, _payload.SlotIdx}, skillId, UntilStop());
  // Without a skill the purchase didn't happen: the screen stays open and no purchase is reported.
  if (!skill) co_return;
  SendSkillPurchaseEvent(_payload.UnitCardId, _payload.SlotIdx, cost);
  End(StateMachineInstruction::GoBack);
}

Task<> AvailableSkillsState::PerformLuckySpin() {
  const auto turn = Payment.TryEnter();
  if (!turn || co_await ResumeChoice()) co_return;
  // Copied before the request, because the profile that follows the spin may change _spinCost, and
  // the event has to report what was asked for this one.
  const int cost = _spinCost;
  if (!MetaServer::Profile()->IsEnoughCurrency(SkillCurrency, cost)) {
    co_await CheckAndRefill(cost);
    co_return;
  }
  // Another device may have put one there since the list was made.
  const SkillSlot slot{_payload.UnitCardId, _payload.SlotIdx};
  const auto held = FindHeldSkill(slot);
  const auto skill = co_await SetSkill(slot, "", UntilStop());
  // Unlike BuySkill this asks no question first, so a failed request simply leaves the player on
  // the list.
  if (!skill) co_return;
  SendSpinSkillEvent(slot.cardId, slot.idx, cost);
  co_await ShowLuckySpin(slot, skill, held);
}

// Serves both a fresh spin and one left undecided earlier. It waits until the child screen is
// done, and then closes this one, as the slot has been settled.
Task<> AvailableSkillsState::ShowLuckySpin(SkillSlot slot, std::shared_ptr<const Skill> drawn,
                                           std::shared_ptr<const Skill> held) {
  // An empty slot has no former skill to go back to: the child then gets an empty PreviousSkill
  // and the default level. Otherwise the level is that of the held skill.
  co_await RunChild(GoTo<IUnitSkillLuckySpinState>(
      Services, {.CardId = slot.cardId,
                 .SkillIdx = slot.idx,
                 .Level = held ? held->level : DefaultSkillLevel,
                 .TargetSkill = {drawn->id, static_cast<Rarity>(drawn->rarity)},
                 .PreviousSkill = held ? SpunSkill{held->id, static_cast<Rarity>(held->rarity)} : SpunSkill()}));
  End(StateMachineInstruction::GoBack);
}

void RegisterAvailableSkills(ContainerBuilder& builder) {
  // A singleton, so that the filter lists outlive a single screen.
  builder.Register<SkillFilters>(Lifetime::Singleton);
  ComponentClasses::Register<TriggerDropdownComponent, BuffDropdownComponent, AvailableSkillView,
                             AvailableSkillViewPool>();
  RegisterScreen<AvailableSkillsState, AvailableSkillsView, IAvailableSkillsView>(builder);
}

}  // namespace game::skills
