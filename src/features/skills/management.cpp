/*
 * Shows the skill slots of one card and runs the upgrades that the player asks for there. A click
 * travels from a slot's view through the actions it was given to the state, which asks the
 * upgrader. The upgrader reports an accepted upgrade back by slot index, and the state then
 * rewrites that slot's model. The models belong to the keeper in the payload and are changed in
 * place, so views and child screens that hold the same model see the new values. Upgrades gather
 * in the upgrader, so the state sends them before it opens the choice of skills and before it
 * hides.
 */
#include "features/skills/management.h"

#include <algorithm>

#include "features/skills/available_skills.h"
#include "features/skills/rarity_upgrade.h"
#include "features/skills/skill_payments.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/ui/tween_extensions.h"
#include "meta/rules/unit_skills.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "services/app/taptic_manager.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"
#include "ui/screens/screen_events.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/register_screen.h"
#include "ui/windows/ui_service.h"

namespace game::skills {
namespace {

using Upgrade = UnitSkillViewUpgradeAvailability;
using UpgradeAction = UnitSkillUpgrader::UpgradeAction;

const LoggerOf<SkillManagementState> s_log;

// The top state wins: a slot at its highest level shows MaxLevel even if the upgrade were also
// marked as affordable.
UIButtonState ButtonState(const UnitSkillViewModel& model, Upgrade affordable, Upgrade top) {
  if (model.Can(top)) return UIButtonState::MaxLevel;
  return model.Can(affordable) ? UIButtonState::Available : UIButtonState::NotAvailable;
}

class SkillManagementView final : public RawLightUIWindow<SkillManagementView>,
                                  public Implements<ISkillManagementView> {
 public:
  void Construct(SkillActions actions) override {
    // Each slot view keeps its own copy of the same actions and adds its own slot index at the
    // click.
    for (const auto& view : _skillViews) view->Construct(actions);
  }

  Task<> Initialize(SkillModels models, CancellationToken token) override {
    std::vector<Task<>> cards;
    for (std::size_t i = 0; i < _skillViews.size(); ++i) {
      // Views without a model are switched off: with five views and three models the last two
      // disappear. Only the remaining ones are set up, and the returned task ends when each of
      // them is ready.
      _skillViews[i]->GetGameObject()->SetActive(i < models.size());
      if (i < models.size()) cards.push_back(_skillViews[i]->SetUp(models[i], token));
    }
    return WhenAll(std::move(cards));
  }

  // The index must belong to an existing view, since at() throws otherwise; a negative one turns
  // into a huge unsigned number and throws as well.
  void PlayAnimation(int idx) override { _skillViews.at(static_cast<std::size_t>(idx))->PlayLevelUpAnimation(); }

  void AutoScrollToIdx(int idx, CancellationToken token) override {
    // With a single view the division below would be by zero.
    if (_skillViews.size() < 2) return;
    // The first slot maps to 0 and the last to 1; with five views, slot 2 gives 2 / 4 = 0.5.
    const auto part = static_cast<float>(idx) / static_cast<float>(_skillViews.size() - 1);
    ScrollTo(_scrollRect, part, _autoScrollDuration, Ease::OutCubic, std::move(token)).Forget();
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_skillViews", _skillViews, "3");
    fields("_scrollRect", _scrollRect);
    fields("_autoScrollDuration", _autoScrollDuration);
  }

 private:
  // The position in this list is the slot index, by which models, animations and scrolling find
  // their view.
  std::vector<Ref<UnitSkillViewBig>> _skillViews;
  Ref<ScrollView> _scrollRect;
  float _autoScrollDuration = 0.2f;
};

}  // namespace

void UnitSkillViewBig::Visit(Fields& fields) {
  UnitSkillView::Visit(fields);
  fields("_idxText", _idxText);
  fields("_nameText", _nameText);
  fields("_descriptionText", _descriptionText);
  fields("_rarityBack", _rarityBack);
  fields("_rarityText", _rarityText);
  fields("_bigLevelText", _bigLevelText);
  fields("_levelProgress", _levelProgress);
  fields("_levelUpCost", _levelUpCost);
  fields("_levelUpCurrency", _levelUpCurrency);
  fields("_notSetLockedDescriptionLine1Text", _notSetLockedDescriptionLine1Text);
  fields("_notSetLockedDescriptionLine2Text", _notSetLockedDescriptionLine2Text);
  fields("_rarityButtonText", _rarityButtonText);
  fields("_upgradeLevelButton", _upgradeLevelButton);
  fields("_upgradeRarityButton", _upgradeRarityButton);
  fields("_goToSetSkillButtons", _goToSetSkillButtons, "2");
  fields("_upgradeLevelButtonStateApplier", _upgradeLevelButtonStateApplier, "_upgradeLevelButton");
  fields("_upgradeRarityButtonStateApplier", _upgradeRarityButtonStateApplier, "_upgradeRarityButton");
  fields("_animation", _animation, ".");
  fields("_tutorialFinger", _tutorialFinger, "");
  fields("_waitingSkills", _waitingSkills, "");
}

void UnitSkillViewBig::OnWake() {
  // The handlers look into _actions only when a click comes, so Construct may run after this and
  // may replace the actions later.
  _upgradeLevelButton->ClickedAsync.Subscribe(this, &UnitSkillViewBig::UpgradeLevel);
  _upgradeRarityButton->ClickedAsync.Subscribe(this, &UnitSkillViewBig::UpgradeRarity);
  for (const auto& button : _goToSetSkillButtons) button->ClickedAsync.Subscribe(this, &UnitSkillViewBig::GoToSetSkill);
}

Task<> UnitSkillViewBig::GoToSetSkill() {
  // Hidden before the action is looked up, so the finger goes away even if no action is set.
  SetVisible(_tutorialFinger, false);
  return Do(_actions.GoToSetSkill);
}

void UnitSkillViewBig::Show(const UnitSkillViewModel& model) {
  UnitSkillView::Show(model);
  // Slot indices count from 0 but players count from 1, so slot 0 is shown as 1.
  _idxText->SetText(TranslateWith("UnitInfoScreen/SKILL_SLOT_NAME", model.Idx + 1));
  SetVisible(_tutorialFinger, model.RunTutorialOnElement);
  const bool isSet = model.State == UnitSkillViewState::Set;
  SetVisible(_notSetLockedDescriptionLine1Text, !isSet);
  SetVisible(_notSetLockedDescriptionLine2Text, !isSet);
  if (isSet) return ShowSkill(model);
  // The waiting skills are refreshed for a locked slot alone; an open but empty slot differs only
  // in its two lines of text.
  if (model.State == UnitSkillViewState::Locked) ShowWaitingSkills(model);
  const bool isOpen = model.State == UnitSkillViewState::NotSet;
  _notSetLockedDescriptionLine1Text->SetText(Translate(isOpen ? "UnitInfoScreen/SKILL_MANAGEMENT_NEW_SLOT_LINE_1"
                                                              : "UnitInfoScreen/SKILL_MANAGEMENT_LOCKED_STATE_LINE_1"));
  _notSetLockedDescriptionLine2Text->SetText(
      isOpen ? Translate("UnitInfoScreen/SKILL_MANAGEMENT_NEW_SLOT_LINE_2")
             : TranslateWith("UnitInfoScreen/SKILL_MANAGEMENT_LOCKED_STATE_LINE_2", model.UnlocksAtUnitLevel));
}

void UnitSkillViewBig::ShowWaitingSkills(const UnitSkillViewModel& model) {
  if (_waitingSkills.empty()) return;
  const auto config = MetaServer::Config();
  const auto ids = UnitSkills::AvailableIds(*MetaServer::Profile(), *config, model.CardId, model.Idx);
  // Stores the new ids and compares them with the former ones, so unchanged icons are not loaded
  // again on each Show. The optional starts without a value, which differs even from an empty
  // list, so the first call goes on to the icons.
  if (std::exchange(_idsOfWaitingSkills, ids) == ids) return;
  for (std::size_t i = 0; i < _waitingSkills.size(); ++i)
    ShowIcon(_waitingSkills[i], Assets(), i < ids.size() ? FindSkill(*config, ids[i]).skill->icon : "", DestroyToken())
        .Forget();
}

void UnitSkillViewBig::ShowSkill(const UnitSkillViewModel& model) {
  const auto& colors = VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(model.Rarity).glowSettings;
  _nameText->SetText(model.Name);
  _descriptionText->SetText(model.Description);
  _rarityBack->SetColor(colors.skillBackColor);
  _rarityText->SetText(RarityResolver::GetRarityTranslationForSkill(model.Rarity));
  _rarityText->SetColor(colors.nameColor);
  _bigLevelText->SetText(TranslateWith("UnitInfoScreen/LEVEL_BIG", model.Level, model.MaxLevel));
  _levelProgress->SetProgress(model.Level);

  // At the top level there is no price: the cost label carries the text for the maximum instead,
  // and the currency sign beside it is hidden.
  const bool hasTopLevel = model.Can(Upgrade::MaxLevel);
  SetVisible(_levelUpCurrency, !hasTopLevel);
  _levelUpCost->SetText(hasTopLevel ? Translate("Common/MAX_LEVEL") : Format("{0}", model.LevelUpgradeCost));
  _upgradeLevelButtonStateApplier->ApplyState(ButtonState(model, Upgrade::Level, Upgrade::MaxLevel));
  _rarityButtonText->SetText(
      Translate(model.Can(Upgrade::MaxRarity) ? "Common/MAX_RARITY" : "UnitInfoScreen/UPGRADE_RARITY"));
  _upgradeRarityButtonStateApplier->ApplyState(ButtonState(model, Upgrade::Rarity, Upgrade::MaxRarity));
}

bool SkillManagementState::CanShow(const SkillManagementStatePayload& payload) {
  if (!payload.Keeper->GetModels().empty()) return true;
  s_log.Error("The card [{0}] has no places for skills", payload.Card->id);
  return false;
}

Task<> SkillManagementState::Prepare(SkillManagementStatePayload payload) {
  // Comes first, because Models() and the steps below reach the card and the keeper through
  // _payload.
  _payload = std::move(payload);
  // The upgrader has to know the card before its skills and points are read for the balance below.
  _upgrader->InitializeForCard(_payload.Card->id);
  Window->Construct({[this](int idx) { return UpgradeLevel(idx); }, [this](int idx) { return UpgradeRarity(idx); },
                     [this](int idx) { return GoToSetScreen(idx); }});
  // Descriptions and affordability are written into the models before the view is initialized with
  // them at the end.
  ShowDescriptions(true);
  ShowBalance();
  Hold(_upgrader->UnitSkillUpgradeIntentionSent.Subscribe([this](int idx) { OnUpgraded(idx); }));
  Hold(FollowProfile(this, [this] { ShowProfile(); }));
  Hold(MetaServer::Listen<ObtainedNewUnitSkillEvent>(this, [this](const auto&) { ShowProfile(); }));
  // Accepted upgrades are sent in the background while the screen lives; Hide sends those still
  // waiting at the end.
  _upgrader->StartSendActionsOnBackground(UntilStop());
  return Window->Initialize(Models(), UntilStop());
}

void SkillManagementState::OnShown() {
  const auto firstNew = std::ranges::find(Models(), true, &UnitSkillViewModel::IsNew);
  // The requested slot wins if it is above 0 and exists, then the first new one, then slot 0. With
  // IdxToScroll at -1 and slot 2 new, the list scrolls to 2. Slot 0 needs no scrolling.
  const int place = _payload.IdxToScroll > 0 && Find(_payload.IdxToScroll) ? _payload.IdxToScroll
                    : firstNew != Models().end()                           ? (*firstNew)->Idx
                                                                           : 0;
  if (place > 0) Window->AutoScrollToIdx(place, UntilStop());
}

void SkillManagementState::OnLeaving() {
  UnmarkNew();
  // The keeper's models are shared, so the next level's gain is taken out of their descriptions
  // when this screen leaves.
  ShowDescriptions(false);
}

Task<> SkillManagementState::Hide() {
  // The base class hides the screen only after the waiting upgrades have been sent.
  if (_upgrader->DataCount() > 0) co_await SendUpgrades();
  co_await OverlayState::Hide();
}

Task<> SkillManagementState::SendUpgrades() {
  // Sending starts here and is awaited further down, so the waiting screen appears only if the
  // task has not finished at once.
  const auto sending = _upgrader->SendData();
  if (sending.IsDone()) co_return;  // there was nothing to send
  // This object takes the waiting screen away when it goes out of scope, so it has to live until
  // sending has ended.
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  co_await sending;
}

SkillModel SkillManagementState::Find(int idx) const {
  // A negative index becomes a huge unsigned number, so -1 gives nullptr just like an index past
  // the end.
  const auto place = static_cast<std::size_t>(idx);
  return place < Models().size() ? Models()[place] : nullptr;
}

Task<> SkillManagementState::UpgradeLevel(int idx) {
  const auto model = Find(idx);
  if (!model || model->Can(Upgrade::MaxLevel)) co_return;
  // Sound, taptics and animation follow the upgrader's answer without waiting for the backend. The
  // new level does not come from here but reaches the model through OnUpgraded.
  const auto result = _upgrader->TrySendUpgradeIntention(idx, UpgradeAction::SkillLevelUp);
  if (result == UnitSkillUpgradeResult::Succeeded) {
    TapticManager::PlayTaptic(VisualConfigProvider::TapticConfig().UpgradeLevelTapticConfig);
    Sound::PlayOneShot("event:/UI/UnitSkillLevelUp");
    Window->PlayAnimation(idx);
  } else if (result == UnitSkillUpgradeResult::OutOfCurrency) {
    // The upgrades already accepted are sent before the player is asked to refill. The screen may
    // have closed meanwhile, hence the check afterwards.
    co_await SendUpgrades();
    if (IsOpen()) co_await CheckAndRefill(model->LevelUpgradeCost);
  }
}

Task<> SkillManagementState::UpgradeRarity(int idx) {
  const auto model = Find(idx);
  if (!model || model->Can(Upgrade::MaxRarity)) co_return;
  _showsGain = false;  // the upgrade screen shows the same models, without the next level's gain
  // The child gets the same model object that OnUpgraded writes to, so it sees each rarity step.
  // While it is open, profile changes redraw the descriptions through _showsGain without the gain.
  co_await RunChild(GoTo<ISkillRarityUpgradeState>(Services, {model}));
  _showsGain = true;
  if (IsOpen()) ShowProfile();
}

Task<> SkillManagementState::GoToSetScreen(int slotIdx) {
  co_await SendUpgrades();
  // Looked up only after sending, since a profile change during the wait may have rebuilt the
  // models.
  const auto model = Find(slotIdx);
  if (!IsOpen() || !model) co_return;
  AvailableSkillsStatePayload payload{.UnitCardId = _payload.Card->id, .SlotIdx = slotIdx};
  // Only a filled slot hands its level on; otherwise the payload keeps its default.
  if (model->State == UnitSkillViewState::Set) payload.SkillLevel = model->Level;
  co_await RunChild(GoTo<IAvailableSkillsState>(Services, std::move(payload)));
  if (IsOpen()) ShowProfile();  // with what the next level of a new skill would gain
}

void SkillManagementState::OnUpgraded(int idx) {
  const auto model = Find(idx);
  if (!model) return s_log.Error("idx [{0}] is more than models length [{1}]", idx, Models().size());
  // Read from the upgrader and not from the profile, which need not contain an upgrade that is
  // still waiting to be sent.
  const auto skill = _upgrader->Skills().Get(idx).Hold();
  if (!skill) return s_log.Error("No skill at slot [{0}]", idx);
  model->Level = skill->level;
  model->Rarity = static_cast<Rarity>(skill->rarity);
  // The highest level depends on the rarity, so this must follow the line that sets it.
  model->MaxLevel = MaxLevelOf(*MetaServer::Config(), model->Rarity);
  ShowDescription(*model, true);
  ShowBalance();
}

void SkillManagementState::ShowProfile() {
  const auto card = MetaServer::Profile()->inventory.OrEmpty().cards.Get(_payload.Card->id).Hold();
  if (!card) return s_log.Warning("InitializedCard at UnitSkillViewModelKeeper is null");
  // The card comes from the profile, but skills and points come from the upgrader, so that a
  // profile which lags behind does not undo upgrades on the screen.
  _payload.Keeper->PrepareModels(*card, _upgrader->Skills(), _upgrader->SkillPoints());
  ShowDescriptions(_showsGain);
  ShowBalance();
}

// What the player will have once all upgrades have reached the backend.
void SkillManagementState::ShowBalance() {
  const auto skillPoints = _upgrader->SkillPoints();
  // Buttons and currency display get the same number, so an upgrade cannot look affordable against
  // a different balance.
  _payload.Keeper->UpdateUpgradeAvailabilityModels(skillPoints);
  UIService::RaiseNew<FakeCurrencyChanged>([&](auto& event) { event.SetUp(SkillCurrency, skillPoints); });
}

void SkillManagementState::ShowDescriptions(bool withDelta) {
  // Goes through a copy of the list, so that the loop survives a Changed handler that makes the
  // keeper rebuild its models.
  for (const auto& model : SkillModels(Models())) {
    if (model->State != UnitSkillViewState::Set) continue;
    ShowDescription(*model, withDelta);
    // Raised after the description is written, so that listeners read the new text.
    model->Changed.Raise();
  }
}

void SkillManagementState::UnmarkNew() {
  for (const auto& model : SkillModels(Models())) {
    if (!model->IsNew) continue;
    // The mark lives in two places: removing it from the cache keeps the slot from being marked
    // again, and clearing the flag updates the model at hand.
    UnitSkillNewSlotCache::RemoveNewMark(model->CardId, model->Idx);
    model->IsNew = false;
    model->Changed.Raise();
  }
}

void RegisterSkillManagement(ContainerBuilder& builder) {
  ComponentClasses::Register<UnitSkillViewBig>();
  RegisterScreen<SkillManagementState, SkillManagementView, ISkillManagementView>(builder);
}

}  // namespace game::skills
