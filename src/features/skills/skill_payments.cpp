/*
 * Pays for skills through the backend, and finds out what became of a purchase whose answer was
 * lost. SetSkill makes the call, and after a failure TryFindPaidSkill looks for the skill in the
 * profile, first as the waiting one and then in the slot. A random skill for an occupied slot also
 * leaves a mark in the player prefs before the call. FindUnchosenSkill later compares that mark
 * with the waiting skill of the profile, and ForgetChoice clears it after the choice.
 */
#include "features/skills/skill_payments.h"

#include <chrono>

#include "framework/locators/global_services.h"
#include "framework/logging/log_manager.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/server/meta_server.h"
#include "platform/storage/player_keys.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/cards/card.proto.h"
#include "protomodel/player/inventory/inventory.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/popups/waiting_screen.h"
#include "ui/routes/purchases.h"

namespace game::skills {
namespace {

using protomodel::rpc::SetSkillResponse;
using SkillPtr = std::shared_ptr<const Skill>;

const LoggerOf<class SetSkillUnsuccessHandler> s_log;

constexpr int WaitAuthTimeoutSec = 60;

// The place for which the player has still to choose.
PlayerPrefsWrapString ChoiceMark() { return {KeyOfPlayer("SkillChoice"), "", nullptr, true}; }
// FindUnchosenSkill compares the whole text, so a mark that is already stored counts only while
// this format stays the same.
std::string MarkOf(const SkillSlot& slot) { return Format("{0}/{1}", slot.cardId, slot.idx); }

// The profile has a single waiting skill, so one that belongs to another slot gives null here.
SkillPtr FindWaitingSkill(const SkillSlot& slot) {
  const auto profile = MetaServer::Profile();
  const auto& waiting = profile->inventory.OrEmpty().temporarySkill.OrEmpty();
  return waiting.cardId == slot.cardId && waiting.slotIdx == slot.idx ? waiting.skill.Hold() : nullptr;
}

// The waiting skill may be left over from an earlier purchase, so it has to be the wanted one.
SkillPtr FindPaidSkill(const SkillSlot& slot, const std::string& skillId, bool wasEmpty) {
  if (const auto waiting = FindWaitingSkill(slot); waiting && (skillId.empty() || waiting->id == skillId))
    return waiting;
  const auto held = FindHeldSkill(slot);
  // For a random skill there is no id to compare. What the slot holds is then the new skill only
  // if the slot was empty before the call; otherwise it may well be the old one.
  return held && (skillId.empty() ? wasEmpty : held->id == skillId) ? held : nullptr;
}

// Finds out whether a call whose answer was lost has worked. Without a connection it first waits for the next login.
Task<SkillPtr> TryFindPaidSkill(Outcome<SetSkillResponse::Result> result, SkillSlot slot, std::string skillId,
                                bool wasEmpty, CancellationToken token) {
  // Any other result is an answer of the backend, so there is nothing to look for.
  if (result != SetSkillResponse::Result::Failed) co_return nullptr;
  // While logged in, only an unknown verdict leaves open whether the call has worked. Without a
  // login the verdict isn't asked, and the profile is read after the player is back.
  if (MetaServer::IsAuthenticated())
    co_return result.verdict == Verdict::Unknown ? FindPaidSkill(slot, skillId, wasEmpty) : nullptr;
  s_log.Warning("Start awaiting authentication. Timeout {0} sec.", WaitAuthTimeoutSec);
  const bool isBack =
      co_await WaitUntil([] { return MetaServer::IsAuthenticated(); }, std::chrono::seconds(WaitAuthTimeoutSec), token);
  const auto skill = isBack ? FindPaidSkill(slot, skillId, wasEmpty) : nullptr;
  if (skill) s_log.Warning("{0} authentication success.", "SetSkill");
  co_return skill;
}

}  // namespace

Task<bool> CheckAndRefill(int price) {
  co_return CanPay(co_await GlobalServices::Get<ICurrencyRefillService>()->CheckAndRefill(SkillCurrency, price, false));
}

SkillPtr FindHeldSkill(const SkillSlot& slot) {
  const auto profile = MetaServer::Profile();
  return profile->inventory.OrEmpty().cards.Get(slot.cardId).OrEmpty().skillBySlot.Get(slot.idx).Hold();
}

// A mark of a slot contains a slash, so the empty text matches none.
void ForgetChoice() { ChoiceMark().SetValue(""); }

std::shared_ptr<const protomodel::skill::TemporarySkill> FindUnchosenSkill() {
  const auto waiting = MetaServer::Profile()->inventory.OrEmpty().temporarySkill.Hold();
  if (!waiting || !waiting->skill) return nullptr;
  const SkillSlot slot{waiting->cardId, waiting->slotIdx};
  // The slot must still hold a skill, or there would be no two to choose between.
  const bool isUnchosen = ChoiceMark().Value() == MarkOf(slot) && FindHeldSkill(slot);
  return isUnchosen && FindSkill(*MetaServer::Config(), waiting->skill->id) ? waiting : nullptr;
}

Task<SkillPtr> SetSkill(SkillSlot slot, std::string skillId, CancellationToken token) {
  auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  // Has to be read before the call, which may fill the slot.
  const bool wasEmpty = !FindHeldSkill(slot);
  auto mark = ChoiceMark();
  const std::string former = mark;
  // Written before the call, so that the choice is remembered even if the game ends while the call
  // is under way.
  if (skillId.empty() && !wasEmpty) mark.SetValue(MarkOf(slot));
  const auto [result, skill] = co_await MetaServer::SetSkill(slot.cardId, skillId, slot.idx);
  if (result == SetSkillResponse::Result::Success) co_return skill;
  s_log.Warning("{0} isn't success. Result {1}. IsAuthenticated {2}.", "SetSkill", result,
                MetaServer::IsAuthenticated());
  if (const auto recovered = co_await TryFindPaidSkill(result, slot, skillId, wasEmpty, token)) co_return recovered;
  s_log.Error("SetSkill failed due to {0}. IsAuthenticated {1} Result {2}", result, MetaServer::IsAuthenticated(),
              result);
  // After an unknown verdict the new mark stays, since the purchase may still turn up in the
  // profile.
  if (result.verdict != Verdict::Unknown) mark.SetValue(former);  // What waits there was chosen about before.
  // Hidden before the message of failure, so that the two don't overlap.
  waiting.Dispose();
  TellOfFailure(result.verdict);
  co_return nullptr;
}

}  // namespace game::skills
