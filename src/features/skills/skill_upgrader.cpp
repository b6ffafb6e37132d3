#include "features/skills/skill_upgrader.h"

#include <algorithm>
#include <chrono>

#include "features/skills/skill_events.h"
#include "framework/logging/log_manager.h"
#include "meta/rules/unit_skills.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/inventory/inventory.h"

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
  for (const auto* const list : {&_sent, &_waiting})
    for (const auto& [slot, steps] : *list) {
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
  for (const auto* const list : {&_sent, &_waiting})
    for (const auto& [slot, steps] : *list)
      for (const auto& step : steps) points -= step.cost;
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
  _waiting[{_cardId, skillIdx}].push_back({upgradeAction, skill, cost});
  UnitSkillUpgradeIntentionSent.Raise(skillIdx);
  return Succeeded;
}

Task<> UnitSkillUpgrader::SendData() {
  const auto turn = co_await _sending.Acquire();
  const auto batch = std::exchange(_waiting, {});
  if (batch.empty()) co_return;
  _sent = batch;
  const auto isAccepted =
      co_await WhenAll(StartAll(batch, [this](const auto& entry) { return SendSlot(entry.first); }));

  for (const auto action : {UpgradeAction::SkillLevelUp, UpgradeAction::SkillRarityUp}) {
    const auto send =
        action == UpgradeAction::SkillLevelUp ? &SendSkillLevelUpgradeEvent : &SendSkillRarityUpgradeEvent;
    for (auto accepted = isAccepted.begin(); const auto& [slot, steps] : batch)
      if (*accepted++)
        for (const auto& step : steps)
          if (step.action == action) send(slot.first, step.skill, step.cost);
  }
}

// With the answer the profile holds the steps, or the backend has refused them. Taps that followed refused steps are
// dropped too.
Task<bool> UnitSkillUpgrader::SendSlot(Slot slot) {
  const Subscription end([this, slot] { _sent.erase(slot); });
  std::vector<UpgradeAction> actions;
  for (const auto& step : _sent.at(slot)) actions.push_back(step.action);
  const bool isAccepted = co_await MetaServer::BatchSkillUpgrade(slot.first, slot.second, std::move(actions));
  if (!isAccepted) _waiting.erase(slot);
  co_return isAccepted;
}

Task<> UnitSkillUpgrader::SendInBackground(CancellationToken token) {
  while (!token.IsCancelled()) {
    if (!_sent.empty())
      s_log.Warning("Busy!");
    else
      co_await SendData();
    co_await Delay(500ms, token);
  }
}

}  // namespace game::skills
