/*
 * Animates the props behind the menus and ties them to the profile, the screens and the models'
 * animations. Nation looks take one path: a profile change or being enabled calls the derived
 * Init, which finds the nation in its own table. The shooter runs on a frame timer that flips the
 * animator's flag; the animation then calls back to fire the muzzle. Camera events go through the
 * current slot of HangarSlotLoader and do nothing without one.
 */
#include "features/hangar/scene_props.h"

#include <algorithm>
#include <array>

#include "features/hangar/hangar_slot_loader.h"
#include "framework/logging/log_manager.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/tasks/frame_loop.h"
#include "protomodel/player/profile.h"
#include "ui/windows/ui_service.h"

namespace game::hangar {
namespace {

const LoggerOf<HangarNationMaterial> s_log;

constexpr std::array<std::string_view, 4> kJumpCuts = {"JumpCut0", "JumpCut1", "JumpCut2", "JumpCut3"};

}  // namespace

void HangarNationLook::OnWake() {
  _profileChanges = FollowProfile(this, [this] { Init(MetaServer::Profile()->SelectedNation()); });
}

void HangarNationLook::OnEnable() { Init(MetaServer::Profile()->SelectedNation()); }

void HangarNationMaterial::NationMaterialData::Visit(Fields& fields) {
  fields("nation", nation);
  fields("color", color);
}

void HangarNationMaterial::Init(protomodel::cards::Nation nation) {
  // The first entry for the nation counts; without one the error is logged and the model keeps the
  // colour it has.
  const auto found = std::ranges::find(_nationMaterial, nation, &NationMaterialData::nation);
  if (found == _nationMaterial.end()) return s_log.Error("[HangarNationMaterial]: material not found for {0}", nation);
  GetComponent<Model>()->SetTeamColor(found->color);
}

void HangarNationSprite::NationSpriteData::Visit(Fields& fields) {
  fields("nation", nation);
  fields("sprite", sprite);
}

void HangarNationSprite::Init(protomodel::cards::Nation nation) {
  const auto found = std::ranges::find(_nationSprite, nation, &NationSpriteData::nation);
  if (found == _nationSprite.end()) return s_log.Error("[HangarNationSprite]: sprite not found for {0}", nation);
  GetComponent<GroundMark>()->Picture = found->sprite;
}

void HangarToggleObjects::OnWake() {
  Hide();
  UIService::Subscribe<MetaCardsOpened>(this, &HangarToggleObjects::OnMetaCardsOpened);
  UIService::Subscribe<UnitInfoOpened>(this, &HangarToggleObjects::OnUnitInfoOpened);
  UIService::Subscribe<CardCollectionExited>(this, &HangarToggleObjects::OnCardCollectionExited);
}

void ShootingActor::Visit(Fields& fields) {
  fields("_startDelay", _startDelay);
  fields("_shootTime", _shootTime);
  fields("_reloadTime", _reloadTime);
  fields("_animator", _animator, ".");
  fields("_muzzle", _muzzle);
  fields("_disableAutoShooting", _disableAutoShooting);
}

void ShootingActor::VisitAnimation(AnimationEvents& events) {
  events("Shoot", [this] { Shoot(); });
}

void ShootingActor::Shoot() {
  _muzzle->Stop();
  _muzzle->Play();
}

void ShootingActor::OnFrame() {
  if (_disableAutoShooting) return;
  _currentTime += GameTime::Delta();
  const bool isShooting = _currentState == State::Shooting;
  // The time limit belongs to the current state, and the timer restarts from zero at each change.
  // With a delay of 1, a burst of 0.5 and a reload of 2 seconds, the flag goes on at about 1, off
  // at 1.5 and on again at 3.5; the first delay does not come back.
  if (_currentTime < (isShooting ? _shootTime : _currentState == State::Recharge ? _reloadTime : _startDelay)) return;
  _currentTime = 0;
  _currentState = isShooting ? State::Recharge : State::Shooting;
  _animator->SetBool("shoot", !isShooting);
}

void HangarAnimationEvents::VisitAnimation(AnimationEvents& events) {
  // The index is copied into each handler as it is made, so "JumpCut2" passes 2 whatever the
  // counter reads later.
  for (int index = 0; const auto name : kJumpCuts) events(name, [this, index = index++] { JumpCut(index); });
  events("ReturnCamera", [] {
    if (const auto slot = HangarSlotLoader::Instance()->Slot()) slot->ReturnCamera().Forget();
  });
  events("Shoot", [this] {
    if (!_vfx) return;
    _vfx->Stop();
    _vfx->Play();
  });
}

void HangarAnimationEvents::JumpCut(int cameraIndex) {
  const auto slot = HangarSlotLoader::Instance()->Slot();
  // Of several bones with this index the first one found gets the cut.
  for (const auto& bone : GetComponentsInChildren<SingleHangarCameraParentBone>()) {
    if (!slot || bone->CameraIndex() != cameraIndex) continue;
    slot->CutToBone(*bone);
    break;
  }
}

}  // namespace game::hangar
