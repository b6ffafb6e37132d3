#include "features/skills/skill_upgrader.h"

#include <chrono>

#include "features/skills/skill_events.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/unit_skills.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/popups/something_went_wrong.h"

namespace game::skills {
namespace {

using namespace std::chrono_literals;
using enum UnitSkillUpgradeResult;

const LoggerOf<UnitSkillUpgrader> s_log;

}  // namespace

// Steps for a skill that another one has replaced meanwhile count no more.
SkillsBySlot UnitSkillUpgrader::Skills() const {
  const auto profile = MetaServer::Profile();
  auto skills = profile->inventory.OrEmpty().cards.Get(_cardId).OrEmpty().skillBySlot;
  for (const auto& [slot, steps, _] : _steps->Unanswered()) {
    auto* const found = slot.first == _cardId ? skills.Find(slot.second) : nullptr;
    if (!found || (*found)->id != steps.back().skill.id) continue;
    Skill skill = **found;
    for (const auto& step : steps) UnitSkills::Upgrade(skill, step.action, *MetaServer::Config());
    skills.Set(slot.second, skill);
  }
  return skills;
}

std::int64_t UnitSkillUpgrader::SkillPoints() const {
  auto points = MetaServer::Profile()->GetCurrencyAmount(SkillCurrency);
  for (const auto& batch : _steps->Unanswered())
    for (const auto& step : batch.steps) points -= step.cost;
  return points;
}

UnitSkillUpgradeResult UnitSkillUpgrader::TrySendUpgradeIntention(int skillIdx, UpgradeAction upgradeAction) {
  auto skill = Skills().Get(skillIdx).OrEmpty();
  if (skill.id.empty()) {
    s_log.Error("Skill is empty at index [{0}] of card [{1}]", skillIdx, _cardId);
    return Failed;
  }
  const auto [result, cost] = UnitSkills::Upgrade(skill, upgradeAction, *MetaServer::Config());
  if (result == UnitSkills::UpgradeResult::MaxLevelReached)
    s_log.Warning(upgradeAction == UpgradeAction::SkillRarityUp
                      ? "Tried to upgrade rarity for skill with max rarity. Skill id: [{0}], cardId: [{1}]"
                      : "Tried to level up skill that is already at max level. Skill id: [{0}]",
                  skill.id, _cardId);
  if (result != UnitSkills::UpgradeResult::Success) return Failed;
  if (SkillPoints() < cost) {
    s_log.Warning("Tried to upgrade skill [{0}] but there is insufficient amount of skill points", skill.id);
    return OutOfCurrency;
  }
  _steps->Add({_cardId, skillIdx}, {upgradeAction, skill, cost});
  UnitSkillUpgradeIntentionSent.Raise(skillIdx);
  return Succeeded;
}

Task<> UnitSkillUpgrader::SendData() {
  const auto sent = co_await _steps->Send([](auto batch) -> Task<bool> {
    std::vector<UpgradeAction> actions;
    for (const auto& step : batch.steps) actions.push_back(step.action);
    const auto isUpgraded =
        co_await MetaServer::BatchSkillUpgrade(batch.key.first, batch.key.second, std::move(actions));
    if (!isUpgraded) TellOfFailure(isUpgraded.verdict);
    co_return isUpgraded;
  });
  for (const auto action : {UpgradeAction::SkillLevelUp, UpgradeAction::SkillRarityUp}) {
    const auto send =
        action == UpgradeAction::SkillLevelUp ? &SendSkillLevelUpgradeEvent : &SendSkillRarityUpgradeEvent;
    for (const auto& [slot, steps, isAccepted] : sent)
      for (const auto& step : steps)
        if (isAccepted && step.action == action) send(slot.first, step.skill, step.cost);
  }
}

Task<> UnitSkillUpgrader::SendInBackground(CancellationToken token) {
  while (!token.IsCancelled()) {
    if (_steps->IsSending())
      s_log.Warning("Busy!");
    else
      co_await SendData();
    co_await Delay(500ms, token);
  }
}

}  // namespace game::skills
