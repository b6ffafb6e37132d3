/*
 * Raises one skill's rarity step by step, with the present and the next rarity side by side. A
 * click on the present card's button reaches the state, which prepares the animation, asks the
 * upgrader, plays the animation or offers a refill, and then shows the next pair. The present
 * model is shared with the management screen and changes in place with an upgrade. The animation
 * must therefore take its picture of both skills before the upgrade is requested. At the highest
 * rarity the state ends itself.
 */
#include "features/skills/rarity_upgrade.h"

#include "features/skills/management.h"
#include "features/skills/skill_payments.h"
#include "framework/scene/view_extensions.h"
#include "meta/server/follow_profile.h"
#include "platform/audio/sound.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "ui/visual/visual_config.h"
#include "ui/windows/register_screen.h"

namespace game::skills {
namespace {

// A skill's rarity and what goes with it, in the plate of the animation.
class RarityFace final : public Component {
 public:
  void SetUp(const UnitSkillViewModel& model) {
    const auto& colors = VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(model.Rarity).glowSettings;
    _rarityHexFrame->SetColor(colors.skillFrontColor);
    _rarityBack->SetColor(colors.skillBackColor);
    _rarityText->SetText(RarityResolver::GetRarityTranslationForSkill(model.Rarity));
    _rarityText->SetColor(colors.nameColor);
    _descriptionText->SetText(model.Description);
    _levelText->SetText(TranslateWith("UnitInfoScreen/LEVEL_BIG", model.Level, model.MaxLevel));
  }
  void Visit(Fields& fields) override {
    fields("_rarityHexFrame", _rarityHexFrame);
    fields("_rarityBack", _rarityBack);
    fields("_rarityText", _rarityText);
    fields("_descriptionText", _descriptionText);
    fields("_levelText", _levelText);
  }

 private:
  Ref<Image> _rarityHexFrame;
  Ref<Image> _rarityBack;
  Ref<Label> _rarityText;
  Ref<Label> _descriptionText;
  Ref<Label> _levelText;
};

// Shows how the skill turns from one rarity into the next.
class SkillRarityUpgradeAnimationController final : public Component {
 public:
  Task<> SetUp(SkillModel current, SkillModel next, CancellationToken token) {
    // Name and icons are taken from the current skill alone, since the step changes only the two
    // faces and the glow. The glow has the colour of the rarity to come.
    _nameText->SetText(current->Name);
    _oldFace->SetUp(*current);
    _newFace->SetUp(*next);
    _glow->SetColor(VisualConfigProvider::RarityResourcesConfig().GetRaritySettings(next->Rarity).glowSettings.color);
    return WhenAll(ShowIcon(_skillIcon, _assets.Get(), current->IconAddress, token),
                   ShowIcon(_triggerIcon, _assets.Get(), current->TriggerIconAddress, token));
  }

  Task<> Play(CancellationToken token) {
    SetVisible(_plate, true);
    // Hides the plate on each way out of the coroutine, also when the wait below is cancelled.
    const Subscription hide([this] { SetVisible(_plate, false); });
    _animation->Play("Upgrade");
    // A missing animator ends the wait too, so the task does not hang if the object is destroyed
    // during the animation.
    co_await WaitUntil([this] { return !_animation || !_animation->IsPlaying(); }, token);
  }

  void Visit(Fields& fields) override {
    fields("_plate", _plate);
    fields("_animation", _animation, "_plate");
    fields("_skillIcon", _skillIcon);
    fields("_triggerIcon", _triggerIcon);
    fields("_nameText", _nameText);
    fields("_glow", _glow);
    fields("_oldFace", _oldFace);
    fields("_newFace", _newFace);
  }

 private:
  void OnDestroy() override { _assets.Release(); }

  Ref<GameObject> _plate;
  Ref<Animator> _animation;
  Ref<Image> _skillIcon;
  Ref<Image> _triggerIcon;
  Ref<Label> _nameText;
  Ref<Image> _glow;
  Ref<RarityFace> _oldFace;
  Ref<RarityFace> _newFace;
  OwnAssets _assets;
};

class SkillRarityUpgradeView final : public RawLightUIWindow<SkillRarityUpgradeView>,
                                     public Implements<ISkillRarityUpgradeView> {
 public:
  void Construct(std::function<Task<>()> upgradeRarity) override {
    // Only the rarity action is set, so the card's other buttons do nothing, and the next card
    // gets no actions at all. The slot index is dropped because this screen deals with one skill.
    _currentRaritySkillView->Construct({.UpgradeRarity = [upgradeRarity](int) { return upgradeRarity(); }});
  }
  Task<> Initialize(SkillModel current, SkillModel next, CancellationToken token) override {
    _current = current;
    _next = next;
    // Initialize runs again after each step. Assigning here replaces the former subscription, so
    // they do not pile up.
    _onChanged = _current->Changed.Subscribe([this] { ShowCost(); });
    // The subscription reports later changes only, so the first price is written by hand. ShowCost
    // reads _current, which must be set by then.
    ShowCost();
    return WhenAll(_currentRaritySkillView->SetUp(current, token), _nextRaritySkillView->SetUp(next, token));
  }
  Task<> InitializeUpgradeAnimation(CancellationToken token) override {
    // Works on the pair from the last Initialize, which therefore has to come first.
    return _upgradeAnimationController->SetUp(_current, _next, std::move(token));
  }
  Task<> PlayRarityUpgradeAnimation(CancellationToken token) override {
    return _upgradeAnimationController->Play(std::move(token));
  }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_currentRaritySkillView", _currentRaritySkillView);
    fields("_nextRaritySkillView", _nextRaritySkillView);
    fields("_costText", _costText);
    fields("_upgradeAnimationController", _upgradeAnimationController, ".");
  }

 private:
  void ShowCost() { SetText(_costText, _current->RarityUpgradeCost); }

  Ref<UnitSkillViewBig> _currentRaritySkillView;
  Ref<UnitSkillViewBig> _nextRaritySkillView;
  Ref<Label> _costText;
  Ref<SkillRarityUpgradeAnimationController> _upgradeAnimationController;
  SkillModel _current;
  SkillModel _next;
  Subscription _onChanged;
};

}  // namespace

Task<> SkillRarityUpgradeState::Prepare(SkillRarityUpgradeStatePayload payload) {
  _model = payload.SkillViewModel;
  // Takes the next level's gain out of the shared description before the view shows it; OnLeaving
  // puts it back.
  ShowCurrent(false);
  Window->Construct([this] { return UpgradeRarity(); });
  Hold(FollowProfile(this, [this] {
    // A profile change in the middle of an upgrade would swap the cards under the animation.
    // UpgradeRarity shows the new pair itself when it is done.
    if (!_isUpgrading) ShowRarities().Forget();
  }));
  return ShowRarities();
}

// Another device may have raised it, or the backend has refused to.
Task<> SkillRarityUpgradeState::ShowRarities() {
  // Only below the highest rarity is there a next one to build a model for.
  if (_model->Rarity < MaxSkillRarity)
    return Window->Initialize(_model, UnitSkillViewModelKeeper::GetModelForNextRarity(*_model), UntilStop());
  End(StateMachineInstruction::GoBack);
  return CompletedTask();
}

// The button stays busy until the animation has ended, so that the player has seen each price that he pays.
Task<> SkillRarityUpgradeState::UpgradeRarity() {
  const auto token = UntilStop();
  _isUpgrading = true;
  // Clears the flag on each exit, including the early return; otherwise later profile changes
  // would no longer refresh the cards.
  const Subscription end([this] { _isUpgrading = false; });
  // Must precede the request, because an accepted upgrade rewrites _model and the old face would
  // then show the new rarity.
  co_await Window->InitializeUpgradeAnimation(token);
  // If the screen has stopped by now, nothing has been requested yet and the player pays nothing.
  if (token.IsCancelled()) co_return;
  const auto result = _upgrader->TrySendUpgradeIntention(_model->Idx, UnitSkillUpgrader::UpgradeAction::SkillRarityUp);
  if (result == UnitSkillUpgradeResult::OutOfCurrency) {
    // Upgrades already accepted are sent first, and a refill is offered only if the screen still
    // runs after that.
    co_await _upgrader->SendData();
    if (!token.IsCancelled()) co_await CheckAndRefill(_model->RarityUpgradeCost);
  }
  if (result == UnitSkillUpgradeResult::Succeeded) {
    Sound::PlayOneShot("event:/UI/UnitSkillRarityUp");
    // The management screen describes an upgraded skill with its gain, so the text is written
    // again without it.
    ShowCurrent(false);
    co_await Window->PlayRarityUpgradeAnimation(token);
  }
  // Reached after success, refill and refusal alike; after the last step it closes the screen.
  if (!token.IsCancelled()) co_await ShowRarities();
}

// This screen leaves out what the next level would add, until it ends.
void SkillRarityUpgradeState::ShowCurrent(bool withDelta) {
  ShowDescription(*_model, withDelta);
  _model->Changed.Raise();
}

void RegisterSkillRarityUpgrade(ContainerBuilder& builder) {
  // The view also contains UnitSkillViewBig cards, whose class RegisterSkillManagement registers.
  ComponentClasses::Register<RarityFace, SkillRarityUpgradeAnimationController>();
  RegisterScreen<SkillRarityUpgradeState, SkillRarityUpgradeView, ISkillRarityUpgradeView>(builder);
}

}  // namespace game::skills
