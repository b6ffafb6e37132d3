/*
 * Loads the lootbox for a level and later plays its opening, in step with a timeline for
 * everything around it. SetLevel and PlayAnimation share _activeLootbox and _isLoaded: playing
 * waits for the flag, so it may be asked for before the load is done. The sounds run apart from
 * this, on events of the box's animation.
 */
#include "features/reveals/lootbox_model.h"

#include <algorithm>

#include "framework/logging/log_manager.h"
#include "framework/scene/view_extensions.h"
#include "platform/tasks/frame_loop.h"
#include "ui/popups/waiting_screen.h"

namespace game::reveals {
namespace {

const LoggerOf<LootBoxModel> s_log;

}  // namespace

void Lootbox::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_vfxHolder", _vfxHolder);
}

void LootBoxAnimationsEvents::VisitAnimation(AnimationEvents& events) {
  events("Fall", [this] { _sound->Play(_fallSoundEvent); });
  events("Open", [this] { _sound->Play(_openSoundEvent); });
}

void LootBoxAnimationsEvents::Visit(Fields& fields) {
  fields("_fallSoundEvent", _fallSoundEvent);
  fields("_openSoundEvent", _openSoundEvent);
  fields("_sound", _sound);
}

void LootBoxModel::Visit(Fields& fields) {
  fields("_lootboxAnimStateName", _lootboxAnimStateName);
  fields("_lootboxesRefs", _lootboxesRefs);
  fields("_timeline", _timeline);
}

Task<> LootBoxModel::SetLevel(int value) {
  if (_isLoaded) co_return;
  const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
  // Of five references, level 0 takes index 0, level 3 takes index 2 and level 9 takes index 4.
  // The list must not be empty, since clamp needs an upper bound of at least 1.
  const auto reference = _lootboxesRefs.at(std::clamp(value, 1, static_cast<int>(_lootboxesRefs.size())) - 1);
  try {
    _activeLootbox = co_await reference.Instantiate(GetTransform());
    // Stays hidden until PlayAnimation turns it on.
    SetVisible(_activeLootbox, false);
  } catch (const Exception& error) {
    s_log.Error("Can not load {0}: {1}", reference.Address(), error.what());
  }
  // Set after a failed load too, or PlayAnimation would go on waiting and the timeline would not
  // play.
  _isLoaded = true;
}

Task<> LootBoxModel::PlayAnimation(bool instant) {
  co_await WaitUntil([this] { return _isLoaded; }, DestroyToken());
  const AnimationId opening(_lootboxAnimStateName);
  // The starting point as a share of the animation: 1 goes straight to its end, 0 plays it all.
  // Box and timeline get the same value, which keeps them together.
  const float from = instant ? 1 : 0;
  if (_activeLootbox) {
    _activeLootbox->GetGameObject()->SetActive(true);
    if (instant) _activeLootbox->HideVfx();
    _activeLootbox->GetAnimator()->Play(opening, from);
  }
  if (_timeline)
    _timeline->Play(opening, from);
  else
    s_log.Error("The timeline of the opening is not assigned.");
}

}  // namespace game::reveals
