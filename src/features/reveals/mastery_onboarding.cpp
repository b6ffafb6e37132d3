/*
 * Decides whether a one-time popup about mastery is due, and runs it. CheckMasteryInItems must
 * come first: it remembers a card from the items gained, and TryOpenMasteryOnboarding then turns
 * that card into an instruction if the other conditions hold as well. The popup's state records
 * that it was shown, which blocks later offers, and a click leads on to the info of that card.
 */
#include "features/reveals/mastery_onboarding.h"

#include "features/reveals/reveal_screen.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/storage/player_keys.h"
#include "platform/ui/label.h"
#include "protomodel/config/config.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/routes/card_states.h"

namespace game::reveals {
namespace {

// Each call makes a new wrapper around the same key, so the value that the state writes is the one
// the controller reads later. Until then it is false.
PlayerPrefsWrapBool MasteryShown() { return {KeyOfPlayer("OnboardedToMastery"), false, nullptr, true}; }

class IMasteryOnboardingView : public Implements<IUISystem> {
 public:
  Event<> Clicked;
  virtual void Init(bool goToEventMode) = 0;
};

class UIMasteryOnboardingPopup final : public RawLightUIWindow<UIMasteryOnboardingPopup>,
                                       public Implements<IMasteryOnboardingView> {
 public:
  void Init(bool goToEventMode) override {
    _goText->SetText(Translate(goToEventMode ? "UnitSkills/GET_MASTERY_POINTS_TITLE" : "Common/SHOW_DETAILS"));
  }

  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_goButton", _goButton);
    fields("_goText", _goText, "_goButton/");
    fields("_closeButton", _closeButton);
  }

 private:
  void OnAwake() override {
    _goButton->Clicked.PassTo(this, Clicked);
    _closeButton->Clicked.Subscribe(this, &UIMasteryOnboardingPopup::InvokeBackButton);
  }

  Ref<UIButton> _goButton;
  Ref<Label> _goText;
  Ref<UIButton> _closeButton;
};

class MasteryOnboardingState final : public OverlayState<IMasteryOnboardingView, IMasteryOnboardingState> {
 public:
  using OverlayState::OverlayState;

 private:
  Task<> Prepare(MasteryOnboardingStatePayload payload) override {
    // Recorded before the player answers, so closing the popup without following it also counts as
    // having seen it.
    MasteryShown().SetValue(true);
    Window->Init(payload.GoToEventMode);
    // The card id is copied into the handler, which runs long after the payload is gone.
    Listen(Window->Clicked, [this, cardId = payload.CardId] {
      End(GoTo<IUnitInfoState>(
          Services, {.CardId = cardId, .HighlightMasteryButton = true, .Source = "UIMasteryOnboardingPopup"}));
    });
    return CompletedTask();
  }
};

}  // namespace

bool IsOfferedAfterRewards(const std::string& featureName, IFeatureControlSystem& featureControl) {
  // A name without a config gives an empty one, whose flag is unset, so the answer is no rather
  // than a failure.
  return MetaServer::Config()->features.Get(featureName).OrEmpty().ShowInOtherMenu &&
         featureControl.IsFeatureOpen(featureName);
}

void MasteryOnboardingController::CheckMasteryInItems(const Items& items) {
  // Cleared first, so that a card from earlier items can't bring up the popup after a batch that
  // holds none.
  _masteryRewardCardId.clear();
  for (const auto& item : items) {
    const auto* const points = item ? item->As<MasteryPointItem>() : nullptr;
    // Points for a card that the player doesn't own are passed over, and the first match wins.
    // With points for A, B and C, of which only B and C are owned, B is kept.
    if (!points || !MetaServer::Profile()->IsCardInInventory(points->CardId)) continue;
    _masteryRewardCardId = points->CardId;
    return;
  }
}

InstructionPtr MasteryOnboardingController::TryOpenMasteryOnboarding() const {
  // Any one of these is enough to hold the popup back. An empty card id means that the last items
  // checked held no points for an owned card.
  if (TutorialController::IsCompleted(simulation::TutorialId::MasteryUpgrade, false) ||
      !IsOfferedAfterRewards(FeatureNames::masteryInfo, *_featureControlSystem) || _masteryRewardCardId.empty() ||
      MasteryShown().Value())
    return StateMachineInstruction::None;
  return GoTo<IMasteryOnboardingState>(_objectResolver, {.CardId = _masteryRewardCardId})->IgnoreInHistory();
}

void RegisterMasteryOnboarding(ContainerBuilder& builder) {
  // Each resolve gives a new controller that remembers no card, so the check of the items and the
  // opening must go through the same instance.
  builder.Register<MasteryOnboardingController>(Lifetime::Transient);
  RegisterScreen<MasteryOnboardingState, UIMasteryOnboardingPopup, IMasteryOnboardingView>(builder);
}

}  // namespace game::reveals
