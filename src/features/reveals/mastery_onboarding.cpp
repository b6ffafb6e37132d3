#include "features/reveals/mastery_onboarding.h"

#include "framework/storage/player_prefs_wrap.h"
#include "meta/server/meta_server.h"
#include "protomodel/config/config.h"
#include "protomodel/features/feature.proto.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "ui/routes/lobby_states.h"

namespace game::reveals {
namespace {

PlayerPrefsWrapBool MasteryShown() { return {"OnboardedToMastery", false}; }

}  // namespace

bool IsOfferedAfterRewards(const std::string& featureName, IFeatureControlSystem& featureControl) {
  return MetaServer::Config()->features.Get(featureName).OrEmpty().ShowInOtherMenu &&
         featureControl.IsFeatureOpen(featureName);
}

void MasteryOnboardingController::CheckMasteryInItems(const Items& items) {
  _masteryRewardCardId.clear();
  for (const auto& item : items) {
    const auto* const points = item ? item->As<MasteryPointItem>() : nullptr;
    if (!points || !MetaServer::Profile()->IsCardInInventory(points->CardId)) continue;
    _masteryRewardCardId = points->CardId;
    return;
  }
}

InstructionPtr MasteryOnboardingController::TryOpenMasteryOnboarding() const {
  if (TutorialController::IsCompleted(simulation::TutorialId::MasteryUpgrade, false) ||
      !IsOfferedAfterRewards(FeatureNames::masteryInfo, *_featureControlSystem) || _masteryRewardCardId.empty() ||
      !HasRoute<IMasteryOnboardingState>(*_objectResolver) || MasteryShown().Value())
    return StateMachineInstruction::None;
  return GoTo<IMasteryOnboardingState>(_objectResolver, {.CardId = _masteryRewardCardId})->IgnoreInHistory();
}

}  // namespace game::reveals
