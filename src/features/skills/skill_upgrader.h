// Upgrades of skills take effect at a tap, and reach the backend in batches.
#pragma once

#include <map>
#include <string>
#include <utility>
#include <vector>

#include "features/skills/skill_models.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/async_lock.h"
#include "protomodel/rpc/rpc.proto.h"

namespace game::skills {

enum class UnitSkillUpgradeResult : std::uint8_t { Failed, Succeeded, OutOfCurrency };

// There is one for the whole client. It works on a copy of one card's skills and of the player's skill points, which is
// ahead of the profile while upgrades are on their way.
class UnitSkillUpgrader final : public Object {
 public:
  using UpgradeAction = protomodel::rpc::BatchSkillUpgradeRequest::UpgradeAction;

  Event<int> UnitSkillUpgradeIntentionSent;  // an upgrade was made in this slot
  Event<> UpgradesRefused;                   // the copy was taken from the profile again

  // Upgrades that still wait stay with their own card. A copy that is ahead of the profile is kept.
  void InitializeForCard(const Card& card);
  UnitSkillUpgradeResult TrySendUpgradeIntention(int skillIdx, UpgradeAction upgradeAction);

  std::size_t DataCount() const { return _queue.size(); }  // slots with upgrades that wait
  Task<> SendData();                                       // all that wait, after the batch that is on its way
  void StartSendActionsOnBackground(const CancellationToken& token) { SendInBackground(token).Forget(); }

  const SkillsBySlot& Skills() const { return _card.skillBySlot; }
  std::int64_t SkillPoints() const { return _skillPoints; }
  std::int64_t UpdateAndGetCurrency();  // after skill points were bought

 private:
  struct Step {
    UpgradeAction action;
    Skill skill;  // after it
    int cost = 0;
  };
  using Slot = std::pair<std::string, int>;  // of which card
  using Queue = std::map<Slot, std::vector<Step>>;

  Task<> SendInBackground(CancellationToken token);
  void TakeFromProfile();

  Card _card;
  std::int64_t _skillPoints = 0;
  Queue _queue;
  bool _isSending = false;
  AsyncLock _sending;
};

}  // namespace game::skills
