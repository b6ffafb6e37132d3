/*
 * Collects the buffs acting on a squad and turns them into effect models and a limited row of
 * icons. Update runs at intervals: it gathers the current effects, frees the slots of those that
 * are gone, rebuilds the models and then fills the slots. An updater covers either the leader's
 * skill buffs or the other buffs of the whole squad, depending on _showOnlySkillBuffs. The models
 * are built for enemy squads too, while icons and counter appear for the player's team. Initialize
 * must come first, since the slots are borrowed from its pool and Deinitialize gives them back.
 */
#include "battle/plates/ui_squad_effect_status_updater.h"

#include <algorithm>
#include <chrono>
#include <utility>

#include "battle/views/squad_view.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/animation/animator.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "platform/ui/image.h"
#include "platform/ui/label.h"
#include "simulation/combat/damageable.h"
#include "simulation/squads/squad.h"
#include "ui/visual/visual_config.h"

namespace game::plates {
namespace {

using lockstep::EntityRef;
using lockstep::Frame;
using lockstep::ToFloat;
using simulation::Buff;
using simulation::BuffList;
using simulation::EffectType;

constexpr float kUpdatePeriod = 1;

auto& Looks() { return VisualConfigProvider::BuffEffectResourcesConfig(); }
const auto& ShieldIcon(bool isPositive) { return isPositive ? Looks().PositiveShieldIcon : Looks().NegativeShieldIcon; }

// A unit without a Damageable component counts as dead.
bool IsUnitAlive(const Frame& frame, EntityRef unit) {
  const auto* const damageable = frame.Get<simulation::Damageable>(unit);
  return damageable && IsAlive(*damageable);
}

}  // namespace

std::string FormatEffectValue(const simulation::Effect& effect) {
  // An absolute value is the change itself: 0.15 gives "+15.0%". Others are multipliers around 1:
  // 1.2 gives 120 - 100, so "+20.0%", and 0.8 gives "-20.0%", where the minus comes from the
  // number. Zero carries no sign.
  const auto percent = ToFloat(effect.value) * 100 - (effect.IsAbsolute() ? 0.0f : 100.0f);
  return Format("{0}{1:F1}%", percent > 0 ? "+" : "", percent);
}

void UIBuffEffectIconSlot::Visit(Fields& fields) {
  fields("_icon", _icon);
  fields("_coloringElement", _coloringElement, "_icon");
  fields("_animation", _animation, ".");
}

void UIBuffEffectIconSlot::Init(Ref<Sprite> icon, const Color& iconColor) {
  _icon->SetSprite(icon);
  _coloringElement->SetColor(iconColor);
}

void UIBuffEffectIconSlot::SetEnding(bool isEnding) {
  // ShowIcon calls this on each update, so the animation is started just on a change; otherwise it
  // would begin again every time.
  if (std::exchange(_isEnding, isEnding) == isEnding) return;
  if (isEnding)
    _animation->Play("Ending");
  else
    _animation->Rebind();
}

// The animator forgets its state while the plate is hidden.
void UIBuffEffectIconSlot::OnEnable() { _isEnding = false; }

void UISquadEffectStatusUpdater::Visit(Fields& fields) {
  fields("_maxEffectIcons", _maxEffectIcons);
  fields("_container", _container);
  fields("_showOnlySkillBuffs", _showOnlySkillBuffs);
  fields("_counter", _counter, "");
  fields("_counterText", _counterText, "");
  fields("_useEffectIcons", _useEffectIcons);
}

void UISquadEffectStatusUpdater::Initialize(Ref<views::SquadView> squadView, Ref<UIBuffEffectIconSlotPool> pool) {
  // Returns the old icons while _slotPool still points to the pool they came from. Without a new
  // pool the component stays disabled and unsubscribed.
  Deinitialize();
  SetEnabled(pool != nullptr);
  if (!pool) return;
  _squadView = squadView;
  _slotPool = pool;
  _events.OnUpdate<&UISquadEffectStatusUpdater::Update>();
}

void UISquadEffectStatusUpdater::Deinitialize() {
  _events.Clear();
  // The list is emptied before the icons are released, so no slot still refers to an icon that is
  // back in the pool.
  for (const auto& slot : std::exchange(_busySlots, {}))
    if (_slotPool && slot.icon) _slotPool->Release(slot.icon);
  EffectModels.clear();
  SetVisible(_container, false);
  SetVisible(_counter, false);
  _squadView = nullptr;
  // Lets the first update after the next Initialize run without waiting.
  _nextUpdateTime = 0;
}

void UISquadEffectStatusUpdater::Update(lockstep::Session& game) {
  if (GameTime::Now() < _nextUpdateTime) return;
  // Booked before the checks below, so an update skipped by a pause also waits a full period. With
  // a period of 1, an update at 10.0 blocks the next until 11.0.
  _nextUpdateTime = GameTime::Now() + kUpdatePeriod;
  const auto& frame = game.VerifiedFrame();  // which the view reads, and buffs only change there
  if (!_squadView || game.IsPaused() || !views::IsInBattleState(frame)) return;

  const bool isShown = _squadView->IsOwnedByTeam();
  const auto found = FindEffects(frame);
  // Comes before the icons are shown, so a place freed here can be taken by a new effect in the
  // same update.
  ReleaseSpentSlots(frame, found);
  EffectModels.clear();
  for (const auto& sighting : found) {
    EffectModels.push_back(ModelOf(sighting));
    if (isShown) ShowIcon(frame, sighting);
  }
  SetVisible(_container, isShown && !_busySlots.empty());

  // Seven effects with room for five give "+2". The difference is signed: three effects give -2,
  // which hides the counter.
  const auto overflow = std::ssize(found) - _maxEffectIcons;
  SetVisible(_counter, isShown && overflow > 0);
  if (_counterText && overflow > 0) _counterText->SetText(Format("+{0}", overflow));
}

// General skills count for both kinds of updater; other buffs for just one, depending on whether
// they are skills.
bool UISquadEffectStatusUpdater::Counts(const Buff& buff) const {
  return static_cast<bool>(buff.IsSkill) == _showOnlySkillBuffs || buff.IsGeneralSkill;
}

auto UISquadEffectStatusUpdater::FindEffects(const Frame& frame) const -> std::vector<Sighting> {
  std::vector<Sighting> found;
  const auto* const squad = _squadView->Read<simulation::Squad>();
  // Skill buffs are read from the leader alone, the rest from all the squad's units, whose
  // duplicates AddEffects merges.
  if (squad && _showOnlySkillBuffs) AddEffects(frame, squad->leader, found);
  if (squad && !_showOnlySkillBuffs)
    for (const auto unit : frame.Resolve(squad->units)) AddEffects(frame, unit, found);
  return found;
}

void UISquadEffectStatusUpdater::AddEffects(const Frame& frame, EntityRef unit, std::vector<Sighting>& found) const {
  const auto* const buffs = frame.Get<BuffList>(unit);
  const auto* const damageable = frame.Get<simulation::Damageable>(unit);
  if (!buffs || !damageable || !IsAlive(*damageable)) return;
  for (const auto list : {buffs->conditionalBuffs, buffs->timedBuffs}) {
    for (const auto& buff : frame.Resolve(list)) {
      // A buff whose start lies ahead is not active yet and waits for a later update.
      if (!Counts(buff) || buff.timeStart > frame.GameTime()) continue;
      for (const auto& effect : buff.effects) {
        // None marks the end of the used entries, so the rest of the array is not read.
        if (effect.type == EffectType::None) break;
        // Effects without a look are dropped here, which lets ModelOf and ShowIcon dereference the
        // look without a check.
        if (!IsAffected(frame, *damageable, effect.type) || !Looks().TryGetResource(effect.type)) continue;
        const Sighting sighting{effect, effect.IsEffectPositive(), buff.timeLeft, unit, frame.GameTime()};
        const auto known = std::ranges::find_if(found, [&](const Sighting& one) { return one.IsSameEffect(sighting); });
        // Of the same effect found twice the longer one stays: 3 left gives way to 5 left. A
        // sighting with no time left is not replaced, whatever comes after it.
        if (known == found.end())
          found.push_back(sighting);
        else if (known->timeLeft > 0 && sighting.timeLeft > known->timeLeft)
          *known = sighting;
      }
    }
  }
}

EffectModel UISquadEffectStatusUpdater::ModelOf(const Sighting& sighting) {
  const auto& look = *Looks().TryGetResource(sighting.effect.type);
  // The callbacks run after this function has returned, so they hold a reference and test it.
  // Without the updater the timer gives zero and the conditional check false.
  const Ref self = this;
  return {
      .EffectType = sighting.effect.type,
      .Icon = look.UIIcon,
      .Title = look.TitleLocWithValue.empty()
                   ? ""
                   : TranslateWith(look.TitleLocWithValue, FormatEffectValue(sighting.effect)),
      .Timer = [self](EffectType type) { return self ? self->GetRemainingEffectTime(type) : TimeSpan(); },
      .HasDuration = sighting.timeLeft > 0,
      .Color = ShieldIcon(sighting.isPositive).Color,
      .IsConditionalEffectApplied = [self](EffectType type) { return self && self->IsConditionalEffectApplied(type); },
  };
}

// The icon of an effect that has vanished before its time stays for a moment.
void UISquadEffectStatusUpdater::ReleaseSpentSlots(const Frame& frame, const std::vector<Sighting>& found) {
  // A slot lingers while its unit lives, the effect would still be running and the ending time has
  // not passed. Last seen at 100 with 4 left and an ending time of 3, it stays at 102 and goes at
  // 103. An effect without time left goes at once, as nothing is less than 0.
  std::erase_if(_busySlots, [&](const BusySlot& slot) {
    if (std::ranges::any_of(found, [&](const Sighting& one) { return one.IsSameEffect(slot.last); })) return false;
    const auto unseen = frame.GameTime() - slot.last.time;
    const bool stays = IsUnitAlive(frame, slot.last.unit) && unseen < slot.last.timeLeft &&
                       ToFloat(unseen) < Looks().EndingAnimationStartSeconds;
    if (!stays) _slotPool->Release(slot.icon);
    return !stays;
  });
}

void UISquadEffectStatusUpdater::ShowIcon(const Frame& frame, const Sighting& sighting) {
  auto slot = std::ranges::find_if(_busySlots, [&](const BusySlot& one) { return one.last.IsSameEffect(sighting); });
  if (slot == _busySlots.end()) {
    // When the row is full a new effect gets no icon, while those already shown keep theirs and go
    // on being updated.
    if (std::ssize(_busySlots) >= _maxEffectIcons) return;
    slot = _busySlots.insert(slot, {_slotPool->GetOrCreate(_container, 0), sighting});
    // A pooled icon may carry a scale from its former parent, so it is set back.
    slot->icon->GetTransform()->SetLocalScale({1, 1, 1});
  }
  // Renewed at each sighting, because ReleaseSpentSlots measures the unseen time from it.
  slot->last = sighting;
  const auto& shield = ShieldIcon(sighting.isPositive);
  slot->icon->Init(_useEffectIcons ? Looks().TryGetResource(sighting.effect.type)->UIIcon : shield.Icon, shield.Color);
  // Effects without time left do not blink out. One frame is taken off the rest: with a threshold
  // of 3 and a step of 0.1, the ending starts at 3.05 left, since 2.95 is below 3.
  slot->icon->SetEnding(sighting.timeLeft > 0 &&
                        ToFloat(sighting.timeLeft - frame.DeltaTime()) < Looks().EndingAnimationStartSeconds);
}

// Reads the current verified frame rather than the last sightings, so a timer can run on between
// updates. The member pointer picks the conditional or the timed list, and of several matching
// buffs the longest wins. Both callers use the result at once and do not store it.
const Buff* UISquadEffectStatusUpdater::FindLeadersBuff(lockstep::ListRef<Buff> BuffList::* list,
                                                        EffectType type) const {
  const auto* const squad = _squadView ? _squadView->Read<simulation::Squad>() : nullptr;
  if (!squad) return nullptr;
  const auto& frame = _squadView->Game()->VerifiedFrame();
  const Buff* longest = nullptr;
  if (const auto* const buffs = frame.Get<BuffList>(squad->leader))
    for (const auto& buff : frame.Resolve(buffs->*list))
      if (Counts(buff) && buff.Find(type) && (!longest || buff.timeLeft > longest->timeLeft)) longest = &buff;
  return longest;
}

TimeSpan UISquadEffectStatusUpdater::GetRemainingEffectTime(EffectType type) const {
  const auto* const buff = FindLeadersBuff(&BuffList::timedBuffs, type);
  // Rounds to the nearest step of TimeSpan instead of cutting off; without a buff the result is
  // zero.
  return std::chrono::round<TimeSpan>(std::chrono::duration<float>(buff ? ToFloat(buff->timeLeft) : 0));
}

bool UISquadEffectStatusUpdater::IsConditionalEffectApplied(EffectType type) const {
  return FindLeadersBuff(&BuffList::conditionalBuffs, type) != nullptr;
}

}  // namespace game::plates
