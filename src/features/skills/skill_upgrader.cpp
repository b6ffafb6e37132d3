#include "features/skills/skill_upgrader.h"

#include <algorithm>
#include <chrono>
#include <functional>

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

void UnitSkillUpgrader::InitializeForCard(const Card& card) {
  const auto isOfCard = [&](const auto& entry) { return entry.first.first == card.id; };
  if (_card.id == card.id && (_isSending || std::ranges::any_of(_queue, isOfCard))) return;
  _card = card;
  UpdateAndGetCurrency();
}

std::int64_t UnitSkillUpgrader::UpdateAndGetCurrency() {
  _skillPoints = MetaServer::Profile()->GetCurrencyAmount(SkillCurrency);
  for (const auto& [slot, steps] : _queue)
    for (const auto& step : steps) _skillPoints -= step.cost;
  return _skillPoints;
}

UnitSkillUpgradeResult UnitSkillUpgrader::TrySendUpgradeIntention(int skillIdx, UpgradeAction upgradeAction) {
  auto* const found = _card.skillBySlot.Find(skillIdx);
  if (!found || !*found) {
    s_log.Error("Skill is empty at index [{0}] of card [{1}]", skillIdx, _card.id);
    return Failed;
  }
  auto& skill = **found;
  auto upgraded = skill;
  const auto [result, cost] = UnitSkills::Upgrade(upgraded, upgradeAction, *MetaServer::Config());
  if (result == UnitSkills::UpgradeResult::MaxLevelReached)
    s_log.Warning(upgradeAction == UpgradeAction::SkillRarityUp
                      ? "Tried to upgrade rarity for skill with max rarity. Skill id: [{0}], cardId: [{1}]"
                      : "Tried to level up skill that is already at max level. Skill id: [{0}]",
                  skill.id, _card.id);
  if (result != UnitSkills::UpgradeResult::Success) return Failed;
  if (_skillPoints < cost) {
    s_log.Warning("Tried to upgrade skill [{0}] but there is insufficient amount of skill points", skill.id);
    return OutOfCurrency;
  }
  _skillPoints -= cost;
  skill = upgraded;
  _queue[{_card.id, skillIdx}].push_back({upgradeAction, skill, cost});
  UnitSkillUpgradeIntentionSent.Raise(skillIdx);
  return Succeeded;
}

Task<> UnitSkillUpgrader::SendData() {
  const auto turn = co_await _sending.Acquire();
  const auto batch = std::exchange(_queue, {});
  if (batch.empty()) co_return;
  _isSending = true;
  Subscription end([this] { _isSending = false; });
  const auto isAccepted = co_await WhenAll(StartAll(batch, [](const auto& entry) {
    std::vector<UpgradeAction> actions;
    for (const auto& step : entry.second) actions.push_back(step.action);
    return MetaServer::BatchSkillUpgrade(entry.first.first, entry.first.second, std::move(actions));
  }));
  end.End();

  for (const auto action : {UpgradeAction::SkillLevelUp, UpgradeAction::SkillRarityUp}) {
    const auto send =
        action == UpgradeAction::SkillLevelUp ? &SendSkillLevelUpgradeEvent : &SendSkillRarityUpgradeEvent;
    for (auto accepted = isAccepted.begin(); const auto& [slot, steps] : batch)
      if (*accepted++)
        for (const auto& step : steps)
          if (step.action == action) send(slot.first, step.skill, step.cost);
  }
  if (!std::ranges::all_of(isAccepted, std::identity())) TakeFromProfile();
}

// What was tapped on top of refused upgrades goes with them.
void UnitSkillUpgrader::TakeFromProfile() {
  std::erase_if(_queue, [this](const auto& entry) { return entry.first.first == _card.id; });
  const auto profile = MetaServer::Profile();
  if (const auto& card = profile->inventory.OrEmpty().cards.Get(_card.id)) _card = *card;
  UpdateAndGetCurrency();
  UpgradesRefused.Raise();
}

Task<> UnitSkillUpgrader::SendInBackground(CancellationToken token) {
  while (!token.IsCancelled()) {
    if (_isSending)
      s_log.Warning("Busy!");
    else
      co_await SendData();
    co_await Delay(500ms, token);
  }
}

}  // namespace game::skills
