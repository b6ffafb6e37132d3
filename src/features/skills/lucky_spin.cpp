/*
 * Runs the screen of a random skill draw: a wheel spins to the drawn skill, then the player takes
 * it, keeps the old one or pays for another draw. The state turns its payload and the config into
 * a view model, and the view loads the sprites before it fills the wheel. Presses come back
 * through callbacks in that model, so the view never talks to the server. A re-roll updates the
 * payload, builds the model again and restarts the wheel, in that order. Re-rolling and taking the
 * new skill share one Payment turn, which keeps them from overlapping.
 */
#include "features/skills/lucky_spin.h"

#include <algorithm>

#include "features/skills/skill_events.h"
#include "features/skills/skill_texts.h"
#include "features/skills/skill_view.h"
#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "framework/utils/collections.h"
#include "framework/utils/display_text.h"
#include "meta/rules/unit_skills.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/animation/animator.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/visual/item_looks.h"
#include "ui/visual/visual_config.h"
#include "ui/widgets/hold_button.h"
#include "ui/widgets/lucky_spin_roulette.h"
#include "ui/widgets/show_when_loaded.h"
#include "ui/windows/register_screen.h"

namespace game::skills {
namespace {

const LoggerOf<UnitSkillLuckySpinState> s_log;

// Wheel cells and reward cards both take their colours from here, so a rarity looks the same in
// either place.
const GlowSettings& ColorsOf(Rarity rarity) {
  return VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(rarity).glowSettings;
}

// The cells of the wheel. The icons are there before it begins to turn.
struct CellModel {
  // Made from the level of the spin, so it is the same text in each cell of one wheel.
  std::string Level;
  Ref<Sprite> Icon;
  Ref<Sprite> TriggerIcon;
  Color RarityColor;
};

class UnitSkillLuckySpinItem final : public UIBehaviour {
 public:
  // The sprites are loaded by now. FromResult wraps them in finished tasks only because
  // ShowWhenLoaded takes a task.
  void Initialize(int /*idx*/, const CellModel& model) {
    _level->SetText(model.Level);
    ShowWhenLoaded(_icon, FromResult(model.Icon)).Forget();
    ShowWhenLoaded(_triggerIcon, FromResult(model.TriggerIcon)).Forget();
    _rarity->SetColor(model.RarityColor);
  }
  void Visit(Fields& fields) override {
    fields("_level", _level);
    fields("_icon", _icon);
    fields("_triggerIcon", _triggerIcon);
    fields("_rarity", _rarity, ".");
  }

 private:
  Ref<Label> _level;
  Ref<Image> _icon;
  Ref<Image> _triggerIcon;
  Ref<Image> _rarity;
};

class UnitSkillLuckySpinRoulette final : public LuckySpinRouletteBase<UnitSkillLuckySpinItem, CellModel> {};

// One card of the choice. The view has two, for the drawn skill and for the one it would replace,
// and they differ only in the model they get.
class UnitSkillLuckySpinRewardView final : public Component {
 public:
  // Not a coroutine: texts, colours and the click handler are set before it returns, and the
  // returned task stands for the two icons alone.
  Task<> Initialize(UnitSkillLuckySpinRewardModel model, int level, CancellationToken token) {
    const auto& colors = ColorsOf(model.Skill.Rarity);
    _onClick = model.OnSelect;
    _nameText->SetText(model.Name);
    _descriptionText->SetText(model.Description);
    _levelText->SetText(TranslateWith("UnitSkills/REWARD_SKILL_LEVEL_LONG_FORMAT", level));
    _rarityHexagon->SetColor(colors.skillFrontColor);
    _rarityBack->SetColor(colors.skillBackColor);
    _rarityAndTypeText->SetText(RarityResolver::GetRarityTranslationForSkill(model.Skill.Rarity));
    _rarityAndTypeText->SetColor(colors.nameColor);
    return WhenAll(ShowIcon(_skillIcon, _assets.Get(), model.IconAddress, token),
                   ShowIcon(_triggerIcon, _assets.Get(), model.TriggerIconAddress, token));
  }

  void Visit(Fields& fields) override {
    fields("_nameText", _nameText);
    fields("_descriptionText", _descriptionText);
    fields("_levelText", _levelText);
    fields("_rarityHexagon", _rarityHexagon);
    fields("_rarityBack", _rarityBack);
    fields("_skillIcon", _skillIcon);
    fields("_triggerIcon", _triggerIcon);
    fields("_rarityAndTypeText", _rarityAndTypeText);
    fields("_button", _button);
  }

 private:
  // Subscribes once to Select, which looks up _onClick at each press. A re-roll can thus swap the
  // handler without a second subscription, and a press before Initialize does nothing.
  void OnWake() override { _button->ClickedAsync.Subscribe(this, &UnitSkillLuckySpinRewardView::Select); }
  void OnDestroy() override { _assets.Release(); }
  Task<> Select() { return _onClick ? _onClick() : CompletedTask(); }

  Ref<Label> _nameText;
  Ref<Label> _descriptionText;
  Ref<Label> _levelText;
  Ref<Image> _rarityHexagon;
  Ref<Image> _rarityBack;
  Ref<Image> _skillIcon;
  Ref<Image> _triggerIcon;
  Ref<Label> _rarityAndTypeText;
  Ref<UIButton> _button;
  std::function<Task<>()> _onClick;
  OwnAssets _assets;
};

class UnitSkillLuckySpinView final : public RawLightUIWindow<UnitSkillLuckySpinView>,
                                     public Implements<IUnitSkillLuckySpinView> {
 public:
  // Runs once per spin, so again after a re-roll. The card icons begin to load first, the cells
  // load meanwhile, and the wheel gets its model only when both are done.
  Task<> Initialize(UnitSkillLuckySpinViewModel model, CancellationToken token) override {
    _reRoll = model.ReRoll;
    // An empty id means there is nothing to go back to, so the second card is hidden and not
    // filled.
    const bool hasChoice = !model.OldSkillModel.Skill.Id.empty();
    SetVisible(_oldSkillView, hasChoice);
    std::vector<Task<>> loads{_newSkillView->Initialize(model.NewSkillModel, model.Level, token)};
    if (hasChoice) loads.push_back(_oldSkillView->Initialize(model.OldSkillModel, model.Level, token));

    // Reveals the cards when the wheel comes to rest, whether it ran its course or was skipped.
    LuckySpinRouletteModel<CellModel> wheel{.OnSpinFinished = [this] { PlayShowRewardAnimation(); }};
    wheel.TargetItemModel = co_await MakeCell(model.TargetItem, model.Level, token);
    wheel.ItemModels =
        co_await WhenAll(StartAll(model.Items, [&](const auto& item) { return MakeCell(item, model.Level, token); }));
    co_await WhenAll(std::move(loads));
    // The screen may have been stopped during the loads. In that case the wheel is left alone.
    if (!token.IsCancelled()) _roulette->Initialize(std::move(wheel));
  }

  // Sets text and button state. The charge does not rest on this: the state runs CheckAndRefill at
  // each re-roll.
  void SetReRollPrice(const std::string& cost, bool canPay) override {
    _reRollCost->SetText(cost);
    _reRollButtonStateApplier->ApplyState(canPay ? UIButtonState::Available : UIButtonState::NotAvailable);
  }

  // Needs a finished Initialize, which gives the wheel its cells. The reveal is switched off here
  // so that switching it on after the spin plays its entrance again, and ResetState clears what
  // the last spin left before Run.
  void RunRoulette() override {
    _reveal->SetActive(false);
    SetVisible(_skipRouletteButton, true);
    _fx->SetBool("isSpinning", true);
    _roulette->ResetState();
    _roulette->Run();
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_roulette", _roulette);
    fields("_reveal", _reveal);
    fields("_fx", _fx);
    fields("_skipRouletteButton", _skipRouletteButton);
    fields("_reRollButton", _reRollButton);
    fields("_reRollButtonStateApplier", _reRollButtonStateApplier, "_reRollButton");
    fields("_reRollCost", _reRollCost);
    fields("_newSkillView", _newSkillView);
    fields("_oldSkillView", _oldSkillView);
  }

 private:
  void OnAwake() override {
    _roulette->OnRouletteFinishStarted.Subscribe(this, &UnitSkillLuckySpinView::OnFinishStarted);
    _roulette->OnItemPositionReset.Subscribe(this, &UnitSkillLuckySpinView::Tick);
    _skipRouletteButton->Clicked.Subscribe(this, &UnitSkillLuckySpinView::SkipRoulette);
    _reRollButton->ClickedAsync.Subscribe(this, &UnitSkillLuckySpinView::ReRoll);
  }
  void OnDestroy() override { _assets.Release(); }

  // The item is taken by value because the coroutine outlives the call that starts it. Both
  // sprites load side by side.
  Task<CellModel> MakeCell(UnitSkillLuckySpinItemModel item, int level, CancellationToken token) {
    const auto [icon, triggerIcon] =
        co_await WhenAll(VisualConfigUtils::LoadAddressedSprite(_assets.Get(), item.IconAddress, token),
                         VisualConfigUtils::LoadAddressedSprite(_assets.Get(), item.TriggerIconAddress, token));
    co_return {ShortLevelText(level), icon, triggerIcon, ColorsOf(item.ShownRarity).skillFrontColor};
  }

  // Reached from the wheel's own event and from SkipRoulette. It sets fixed values, so a second
  // call in one spin changes nothing.
  void OnFinishStarted() {
    SetVisible(_skipRouletteButton, false);
    _fx->SetBool("isSpinning", false);
  }
  // Hides the button before the jump, so one spin can't be skipped twice.
  void SkipRoulette() {
    OnFinishStarted();
    _roulette->GoToFinishIteration();
  }
  void Tick() { Sound::PlayOneShot("event:/UI/LuckySpin/Tick"); }
  void PlayShowRewardAnimation() {
    Sound::PlayOneShot("event:/UI/LuckySpin/TargetRewardPulse");
    _reveal->SetActive(true);
  }
  Task<> ReRoll() { return _reRoll ? _reRoll() : CompletedTask(); }

  Ref<UnitSkillLuckySpinRoulette> _roulette;
  Ref<GameObject> _reveal;  // plays its entrance by itself
  Ref<Animator> _fx;
  Ref<UIButton> _skipRouletteButton;
  Ref<UIButton> _reRollButton;
  Ref<UIButtonStateApplier> _reRollButtonStateApplier;
  Ref<Label> _reRollCost;
  Ref<UnitSkillLuckySpinRewardView> _newSkillView;
  Ref<UnitSkillLuckySpinRewardView> _oldSkillView;
  std::function<Task<>()> _reRoll;
  OwnAssets _assets;
};

// The two rarities serve different ends: iconRarity picks the trigger icon, shown picks the colour
// of the cell. They are equal for the target and mostly unrelated for the other cells.
UnitSkillLuckySpinItemModel MakeItem(const Config& config, const std::string& skillId, Rarity iconRarity, Rarity shown,
                                     int level) {
  const auto& skill = config.skillCollection.OrEmpty().skills.Get(skillId);
  if (!skill) {
    s_log.Error("Skill config for id [{0}] is not found", skillId);
    // A skill missing from the config still yields a cell, with a colour but no icon addresses, so
    // the wheel keeps its length.
    return {.ShownRarity = shown};
  }
  auto triggerIcon = TriggerIconAddress(config, *skill, iconRarity, level);
  if (triggerIcon.empty()) s_log.Error("Unable to resolve trigger for skill [{0}]", skillId);
  return {skill->icon, std::move(triggerIcon), shown};
}

}  // namespace

// The payload is stored first, since both the profile callback and InitializeView read it. Each
// profile change refreshes the price and may close the screen.
Task<> UnitSkillLuckySpinState::Prepare(UnitSkillLuckySpinStatePayload payload) {
  _payload = std::move(payload);
  Hold(FollowProfile(this, [this] {
    UpdateReRollPrice();
    if (HasSpunElsewhere()) Finish();
  }));
  return InitializeView();
}

// Builds everything from the current payload, for the first spin and again after each re-roll.
Task<> UnitSkillLuckySpinState::InitializeView() {
  const auto config = MetaServer::Config();
  // Shuffled before the cut, so a long list loses random skills and not always those at its end.
  auto ids = Shuffled(UnitSkills::AvailableIds(*MetaServer::Profile(), *config, _payload.CardId, _payload.SkillIdx));
  if (std::ssize(ids) > MaxItemsInRoulette) s_log.Information("Removed unneeded skills from roulette");
  ResizeIfBigger(ids, MaxItemsInRoulette);
  // The cut may have dropped the drawn skill, or it may not have been among the available ones.
  // With 30 ids and a limit of, say, 20, the list ends up with 20 or 21.
  if (!std::ranges::count(ids, _payload.TargetSkill.Id)) ids.push_back(_payload.TargetSkill.Id);

  UnitSkillLuckySpinViewModel model{
      .Level = _payload.Level,
      .TargetItem = MakeItem(*config, _payload.TargetSkill.Id, _payload.TargetSkill.Rarity, _payload.TargetSkill.Rarity,
                             _payload.Level),
      .NewSkillModel = MakeReward(_payload.TargetSkill, [this] { return SelectNewSkill(); }),
      .OldSkillModel = MakeReward(_payload.PreviousSkill, [this] { return SelectOldSkill(); }),
      .ReRoll = [this] { return ReRoll(); }};
  for (const auto& id : ids) {
    // A colour drawn for show. It says nothing about the rarity that a spin would give for this
    // skill.
    const auto rarity = static_cast<Rarity>(
        Random::Between(static_cast<int>(DefaultSkillRarity), static_cast<int>(MaxSkillRarity) + 1));
    model.Items.push_back(MakeItem(*config, id, DefaultSkillRarity, rarity, _payload.Level));
  }
  co_await Window->Initialize(std::move(model), UntilStop());
  UpdateReRollPrice();
}

// OnSelect is set before the early return, so a card without a skill still has its handler. Such a
// model keeps an empty Skill.Id, by which the view knows to hide the old card.
UnitSkillLuckySpinRewardModel UnitSkillLuckySpinState::MakeReward(const SpunSkill& skill,
                                                                  std::function<Task<>()> onSelect) const {
  UnitSkillLuckySpinRewardModel model{.OnSelect = std::move(onSelect)};
  const auto config = MetaServer::Config();
  const auto content = skill.Id.empty() ? SkillContent() : FindSkill(*config, skill.Id);
  if (!content) return model;  // The slot is empty, or as good as that: a release has taken its skill away.
  model.Skill = skill;
  model.Name = Translate(content.skill->localizationTitle);
  model.Description = GetDescription(_payload.CardId, skill.Rarity, _payload.Level, false, content);
  model.IconAddress = content.skill->icon;
  model.TriggerIconAddress = TriggerIconAddress(*config, *content.skill, skill.Rarity, _payload.Level);
  if (model.TriggerIconAddress.empty()) s_log.Error("Unable to fetch trigger icon for skill [{0}]", skill.Id);
  return model;
}

// The backend keeps one skill until it is taken, so it would now give the one that waits on the other device.
bool UnitSkillLuckySpinState::HasSpunElsewhere() const {
  // Kept in a local because waiting refers into it.
  const auto profile = MetaServer::Profile();
  const auto& waiting = profile->inventory.OrEmpty().temporarySkill.OrEmpty();
  // While a payment is busy, the profile may already hold the next skill and the payload still the
  // last one, so that difference doesn't count. With no previous skill, the drawn one is in the
  // slot and nothing has to wait. Otherwise card, slot or id must differ: with X on screen for
  // slot 1 of a card, a waiting X there gives false and a waiting Y gives true. Rarity isn't
  // compared.
  return !Payment.IsBusy() && !_payload.PreviousSkill.Id.empty() && waiting.skill &&
         (waiting.cardId != _payload.CardId || waiting.slotIdx != _payload.SkillIdx ||
          waiting.skill->id != _payload.TargetSkill.Id);
}

// Worked out afresh from the card in the profile at each call. A card that isn't there is logged
// and gives -1.
int UnitSkillLuckySpinState::ReRollCost() const {
  const auto card = MetaServer::Profile()->inventory.OrEmpty().cards.Get(_payload.CardId).Hold();
  if (card) return UnitSkills::ReRollCost(*card, *MetaServer::Config());
  s_log.Error("Card ID not found in inventory: {0}", _payload.CardId);
  return -1;
}

// Called on profile changes and after each build of the view, so both the price and whether the
// player can pay stay current.
void UnitSkillLuckySpinState::UpdateReRollPrice() {
  const auto cost = ReRollCost();
  Window->SetReRollPrice(ToShortString(std::int64_t{cost}),
                         MetaServer::Profile()->IsEnoughCurrency(SkillCurrency, cost));
}

// The turn is held to the end of the coroutine, past the rebuild of the view. A press during
// another payment is dropped.
Task<> UnitSkillLuckySpinState::ReRoll() {
  const auto turn = Payment.TryEnter();
  if (!turn) co_return;
  // Read once before the spin, so the event reports the same price that was checked.
  const auto cost = ReRollCost();
  if (!co_await CheckAndRefill(cost)) co_return;
  // Looked up before the request, while the slot is sure to show what the player had. If X filled
  // an empty slot and the re-roll gives Y, X becomes the previous skill and the second card
  // appears.
  const auto held = FindHeldSkill({_payload.CardId, _payload.SkillIdx});
  const auto skill = co_await SetSkill({_payload.CardId, _payload.SkillIdx}, "", UntilStop());
  // On failure the payload is untouched, so the choice on screen still stands.
  if (!skill) co_return;
  SendSpinRerollEvent(_payload.CardId, _payload.SkillIdx, cost);
  if (held) _payload.PreviousSkill = {held->id, static_cast<Rarity>(held->rarity)};
  _payload.TargetSkill = {skill->id, static_cast<Rarity>(skill->rarity)};
  co_await InitializeView();
  // The screen may have closed while the new sprites were loading.
  if (IsOpen()) Window->RunRoulette();
}

// Asks the profile what is in the slot now. SelectNewSkill uses it to tell a request that failed
// from one that worked but whose answer was lost.
bool UnitSkillLuckySpinState::HoldsNewSkill() const {
  const auto held = FindHeldSkill({_payload.CardId, _payload.SkillIdx});
  return held && held->id == _payload.TargetSkill.Id;
}

// A skill for an empty slot is there already. A choice that fails can be made again, unless only its answer was lost.
Task<> UnitSkillLuckySpinState::SelectNewSkill() {
  // The same turn as in ReRoll, so a skill can't be taken while another is being drawn.
  const auto turn = Payment.TryEnter();
  if (!turn) co_return;
  if (_payload.PreviousSkill.Id.empty()) co_return Finish();
  auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  const auto isTaken = co_await MetaServer::ApplyTemporarySkill();
  // The waiting screen goes before either outcome, so it doesn't cover the failure message.
  waiting.Dispose();
  if (isTaken || HoldsNewSkill()) co_return Finish();
  TellOfFailure(isTaken.verdict);
}

// Sends nothing to the server, as the old skill is still in the slot. It only checks for a running
// payment and takes no turn, because it awaits nothing.
Task<> UnitSkillLuckySpinState::SelectOldSkill() {
  if (!Payment.IsBusy()) Finish();
  return CompletedTask();
}

// The common way out for both choices and for a spin made elsewhere.
void UnitSkillLuckySpinState::Finish() {
  ForgetChoice();
  End(StateMachineInstruction::GoBack);
}

void RegisterLuckySpin(ContainerBuilder& builder) {
  // The parts inside the window are registered by class here, apart from the screen itself.
  ComponentClasses::Register<UnitSkillLuckySpinItem, UnitSkillLuckySpinRoulette, UnitSkillLuckySpinRewardView>();
  RegisterScreen<UnitSkillLuckySpinState, UnitSkillLuckySpinView, IUnitSkillLuckySpinView>(builder);
}

}  // namespace game::skills
