/*
 * Places, sizes and colours the marks of skills. Show stores the input, moves the mark and calls
 * the virtual SetSize; the attack zones then paint their renderers by owner. Overrides of Show
 * call their base first, because later steps build on its placement and size. Hide either starts a
 * closing animation, whose end event releases the mark to the pool, or releases it at once.
 */
#include "battle/views/skill_visual_zone.h"

#include "battle/views/battle_entity_view.h"
#include "battle/views/view_helpers.h"
#include "framework/scene/view_extensions.h"
#include "platform/world/camera.h"
#include "platform/world/ground_mark.h"
#include "platform/world/particle_system.h"
#include "simulation/flow/players.h"
#include "simulation/skills/skill_data.h"

namespace game::views {

using simulation::SkillData;
using simulation::SkillInput;
using simulation::SkillZone;

namespace {

// Serves both as the marks' height above zero and as the thickness of scaled rectangles.
constexpr float kHeight = 0.1f;

const PropertyId s_fadeColor("_FadeColor");
const PropertyId s_pulsationColor("_PulsationColor");

// The width goes to x and the length to y, which callers lay along the ground's z axis.
Vector2 RectangleOf(const SkillData& data) {
  return {ToFloat(data.Zone.Rectangle.width), ToFloat(data.Zone.Rectangle.length)};
}

}  // namespace

// Only starts the closing; the mark is released when the "Out" state raises onOut.
void SkillVisualZoneAnimatorEventProcessor::ProcessOutAnimation() const { GetComponent<Animator>()->SetTrigger("Out"); }

void SkillVisualZoneAnimatorEventProcessor::VisitAnimation(AnimationEvents& events) {
  events("OnOut", [this] { onOut.Raise(); }, {"Out"});
}

void BaseSkillVisualZone::Visit(Fields& fields) { fields("_animatorEventProcessor", _animatorEventProcessor); }

void BaseSkillVisualZone::OnWake() {
  if (_animatorEventProcessor) _animatorEventProcessor->onOut.Subscribe(this, &BaseSkillVisualZone::Release);
}

void BaseSkillVisualZone::Show(const SkillInput& input, const SkillData& data, OwnerType /*ownerType*/) {
  // Has to precede SetSize, since SetRectRotation reads the direction from the stored input.
  _skillZoneInput = input;
  GetTransform()->SetPosition({ToFloat(input.position.x), kHeight, ToFloat(input.position.z)});
  SetSize(data);
}

void BaseSkillVisualZone::Hide() {
  _animatorEventProcessor ? _animatorEventProcessor->ProcessOutAnimation() : Release();
}

// A circle of radius 3 gets a scale of 6, unless a subclass overrides GetScaleFromSkillRadius. A
// rectangle 4 wide and 10 long gets {4, 0.1, 10}. Other shapes keep the scale they have.
void BaseSkillVisualZone::SetSize(const SkillData& data) {
  if (data.Zone.Field == SkillZone::CIRCLE) SetRadius(ToFloat(data.Zone.Circle.radius));
  if (data.Zone.Field != SkillZone::RECTANGLE) return;
  GetTransform()->SetLocalScale({RectangleOf(data).x, kHeight, RectangleOf(data).y});
  SetRectRotation();
}

void BaseSkillVisualZone::SetRectRotation() {
  const auto direction = _skillZoneInput.direction;
  // The direction is flat, so its y becomes the world's z.
  GetTransform()->SetRotation(LookRotation({ToFloat(direction.x), 0, ToFloat(direction.y)}));
}

void SkillVisualSettings::Visit(Fields& fields) {
  fields("_tint", Tint);
  fields("_fadeColor", FadeColor);
  fields("_pulsationColor", PulsationColor);
}

void AttackSkillVisualZone::Visit(Fields& fields) {
  BaseSkillVisualZone::Visit(fields);
  fields("_mySkillVisualSettings", _mySkillVisualSettings);
  fields("_enemySkillVisualSettings", _enemySkillVisualSettings);
  fields("_allySkillVisualSettings", _allySkillVisualSettings);
  fields("_renderers", _renderers);
}

void AttackSkillVisualZone::Show(const SkillInput& input, const SkillData& data, OwnerType ownerType) {
  BaseSkillVisualZone::Show(input, data, ownerType);
  Paint(ownerType);
}

SkillVisualSettings AttackSkillVisualZone::GetSkillVisualSettingsByOwnerType(OwnerType ownerType) const {
  switch (ownerType) {
    case OwnerType::Player: return _mySkillVisualSettings;
    case OwnerType::Ally: return _allySkillVisualSettings;
    case OwnerType::Enemy: return _enemySkillVisualSettings;
    // Any other owner gets the default settings, with all colours fully transparent.
    default: return {};
  }
}

void AttackSkillVisualZone::Paint(OwnerType ownerType) {
  // Searched only while the list is empty; children added after that aren't painted.
  if (_renderers.empty()) _renderers = GetComponentsInChildren<ObjectRenderer>(true);
  const auto settings = GetSkillVisualSettingsByOwnerType(ownerType);
  for (const auto& renderer : _renderers) {
    renderer->Properties.Set(properties::kTint, settings.Tint);
    renderer->Properties.Set(s_fadeColor, settings.FadeColor);
    renderer->Properties.Set(s_pulsationColor, settings.PulsationColor);
  }
}

void BlackMarkSkillVisualZone::Visit(Fields& fields) {
  AttackSkillVisualZone::Visit(fields);
  fields("_effect", _effect);
}

void BlackMarkSkillVisualZone::Show(const SkillInput& input, const SkillData& data, OwnerType ownerType) {
  AttackSkillVisualZone::Show(input, data, ownerType);
  SetVisible(_effect, true);
}

void BlackMarkSkillVisualZone::Hide() {
  // Switched off before the base call, so the effect is gone while a closing animation still
  // plays.
  SetVisible(_effect, false);
  AttackSkillVisualZone::Hide();
}

void RectAttackSkillVisualZone::Visit(Fields& fields) {
  AttackSkillVisualZone::Visit(fields);
  fields("_mesh", _mesh);
}

// Doesn't call the base, so the zone's own scale is untouched and circles are ignored.
void RectAttackSkillVisualZone::SetSize(const SkillData& data) {
  if (data.Zone.Field != SkillZone::RECTANGLE) return;
  _mesh->Size = RectangleOf(data);
  // The mesh is centred on its transform, so it moves forward by half its length: at length 10 it
  // sits at 5 and its near edge lies on the aimed place.
  _mesh->GetTransform()->SetLocalPosition(kVectorForward * (_mesh->Size.y / 2));
  SetRectRotation();
}

void VictoryHighwayRectSkillVisualZone::Visit(Fields& fields) {
  RectAttackSkillVisualZone::Visit(fields);
  fields("_effectScaleMultiplier", _effectScaleMultiplier);
  fields("_effectTransform", _effectTransform);
}

void VictoryHighwayRectSkillVisualZone::SetSize(const SkillData& data) {
  RectAttackSkillVisualZone::SetSize(data);
  // The base returns early for other shapes, but that doesn't stop this method, so the test is
  // needed again.
  if (data.Zone.Field != SkillZone::RECTANGLE) return;
  const auto size = RectangleOf(data) * _effectScaleMultiplier;
  // The axes are swapped, with the length on the effect's local x. A rectangle of 4 by 10 with
  // multiplier 0.1 gives {1, 1, 0.4}.
  _effectTransform->SetLocalScale({size.y, 1, size.x});
}

void IncreaseVisibilitySkillVisualZone::Visit(Fields& fields) {
  AttackSkillVisualZone::Visit(fields);
  fields("_signalParticle", _signalParticle);
  fields("_flareParticle", _flareParticle);
  fields("_light", _light);
}

void IncreaseVisibilitySkillVisualZone::Show(const SkillInput& input, const SkillData& data, OwnerType ownerType) {
  AttackSkillVisualZone::Show(input, data, ownerType);
  // Comes after the base call to override the size taken from the skill: the scale is {2, 2, 2}
  // whatever its radius.
  SetRadius(1);
  const auto color = GetSkillVisualSettingsByOwnerType(ownerType).Tint;
  _light->LightColor = color;
  auto& signal = _signalParticle->Settings.ColorOverLifetime;
  signal.colors = {{0, color}, {1, color}};
  // Fades in over the first fifth of the lifetime, holds, and fades out over the last fifth.
  signal.alphas = {{0, 0}, {0.2f, 1}, {0.8f, 1}, {1, 0}};
  auto& flare = _flareParticle->Settings.ColorOverLifetime;
  flare.colors = {{0, color}, {1, Color()}};
  flare.alphas = {{0, 0}, {0.3f, 1}, {1, 0}};
}

// This zone is part of an entity's view, so it isn't coloured through Show alone: the owner can be
// read once the view has its entity, and the event tells when.
void SpawnVoidZoneVisualZone::OnWake() {
  AttackSkillVisualZone::OnWake();
  if (const auto view = GetComponentInParent<BattleEntityView>())
    view->OnEntityInstantiated.Subscribe(this, &SpawnVoidZoneVisualZone::OnBound);
}

void SpawnVoidZoneVisualZone::OnBound(Session& game) {
  const auto entity = GetComponentInParent<BattleEntityView>()->Entity();
  // An entity without an owner leaves the colours as they are.
  if (const auto* const owner = game.VerifiedFrame().Get<simulation::PlayerComponent>(entity))
    Paint(battle::GetOwnerType(game, owner->value));
}

void DeadMenAttackVisualZone::Visit(Fields& fields) {
  BaseSkillVisualZone::Visit(fields);
  fields("shaderColorParam", _shaderColorParam);
  fields("myColor", _myColor);
  fields("enemyColor", _enemyColor);
}

void DeadMenAttackVisualZone::Show(const SkillInput& input, const SkillData& data, OwnerType ownerType) {
  BaseSkillVisualZone::Show(input, data, ownerType);
  // The property id is made on each call because its name is a field. Only the one renderer that
  // the search returns is coloured.
  GetComponentInChildren<ObjectRenderer>()->Properties.Set(PropertyId(_shaderColorParam),
                                                           ownerType == OwnerType::Enemy ? _enemyColor : _myColor);
}

}  // namespace game::views
