// Upgrades of skills take effect at a tap, and reach the backend in batches.
#pragma once

#include <string>
#include <utility>

#include "features/skills/skill_models.h"
#include "meta/server/tapped_steps.h"
#include "platform/core/cancellation.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::skills {

enum class UnitSkillUpgradeResult : std::uint8_t { Failed, Succeeded, OutOfCurrency };

// A singleton. It only stores the upgrades that the backend hasn't answered yet. Skills and points are the profile's
// with those upgrades applied.
class UnitSkillUpgrader final : public Object {
 public:
  using UpgradeAction = protomodel::rpc::BatchSkillUpgradeRequest::UpgradeAction;

  Event<int> UnitSkillUpgradeIntentionSent;  // an upgrade was made in this slot

  // Whose skills are asked for from now on. Upgrades that still wait stay with their own card.
  void InitializeForCard(std::string cardId) { _cardId = std::move(cardId); }
  UnitSkillUpgradeResult TrySendUpgradeIntention(int skillIdx, UpgradeAction upgradeAction);

  std::size_t DataCount() const { return _steps->CountWaiting(); }  // slots with upgrades that wait
  Task<> SendData();                                                // all that wait, after the batch that is on its way
  void StartSendActionsOnBackground(const CancellationToken& token) { SendInBackground(token).Forget(); }

  SkillsBySlot Skills() const;
  std::int64_t SkillPoints() const;

 private:
  struct Step {
    UpgradeAction action;
    Skill skill;  // after it
    int cost = 0;
  };
  using Slot = std::pair<std::string, int>;  // of which card

  Task<> SendInBackground(CancellationToken token);

  std::string _cardId;
  const std::shared_ptr<TappedSteps<Slot, Step>> _steps = New<TappedSteps<Slot, Step>>();
};

}  // namespace game::skills
