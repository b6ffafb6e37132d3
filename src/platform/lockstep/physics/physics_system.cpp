/*
 * Runs the physics step of a tick: it rebuilds the entities' colliders from the frame, answers the
 * queued queries, and then signals who entered, stays in or left each trigger. The queries come
 * before the signals, so handlers can read the answers, while a query that a handler adds waits
 * for the next step. Who was in a trigger is remembered in the frame, in the collider's
 * `touching`; `_contacts` and `_before` hold nothing that a later step reads.
 */
#include "platform/lockstep/physics/physics_system.h"

#include <algorithm>

#include "platform/core/fields.h"
#include "platform/lockstep/frame.h"
#include "platform/lockstep/transform.h"

namespace game::lockstep {

void Collider3D::Visit(Fields& fields) {
  fields("shape", shape);
  fields("parts", parts);
  fields("layer", layer);
  fields("isTrigger", isTrigger);
  fields("touching", touching);
}

void ShapeConfig::ApplyTo(Frame& frame, Collider3D& collider) const {
  collider.shape = shape;
  // The old parts go before the check for new ones, so a compound that becomes a simple shape
  // keeps none of them.
  frame.Free(collider.parts);
  if (parts.empty()) return;
  const auto copies = frame.Allocate(collider.parts, static_cast<std::int32_t>(parts.size()));
  for (const auto& part : parts) copies.Add(part);
}

void ShapeConfig::Visit(Fields& fields) {
  fields("shape", shape);
  fields("parts", parts);
}

void PhysicsSettings::Visit(Fields& fields) { fields("gravity", gravity); }

PhysicsSystem::PhysicsSystem(std::span<const StaticCollider> statics, const PhysicsSettings& settings)
    : _settings(settings), _world(statics) {}

PhysicsSystem& PhysicsSystem::Of(const Frame& frame) { return *frame.FindSystem<PhysicsSystem>(); }

void PhysicsSystem::Update(Frame& frame) {
  TakeInColliders(frame);
  _queries.Answer(_world);

  _world.FindContacts(_contacts);
  // Contacts and entities are walked side by side, which needs both in order of the trigger's
  // index. With contacts of triggers 3, 3 and 7, entity 3 takes two and entity 5 none; if 7 is
  // gone by then, entity 9 skips its contact.
  auto contact = _contacts.begin();
  for (auto [entity, collider] : frame.Filter<Collider3D>()) {
    // A handler of one trigger may destroy the next.
    while (contact != _contacts.end() && contact->trigger.index < entity.index) ++contact;
    const auto first = contact;
    while (contact != _contacts.end() && contact->trigger == entity) ++contact;
    // A trigger without contacts is still handled while it has a list, or the last one to leave
    // would cause no exit signal.
    if (first != contact || collider.touching) TellContacts(frame, entity, {first, contact});
  }
}

void PhysicsSystem::TakeInColliders(Frame& frame) {
  _world.ClearEntities();
  for (auto [entity, collider, transform] : frame.Filter<Collider3D, Transform3D>()) {
    const auto& shape = collider.shape;
    const auto add = [&](const Shape3D& form, FPVector3 position, FPQuaternion rotation) {
      _world.AddEntity(entity, form, position, rotation, collider.layer, collider.isTrigger);
    };
    // The parts of a compound become separate colliders of the same entity. The compound's own
    // place is worked into the position and rotation given to them; each part's place within it
    // travels in `part`.
    if (shape.type != ShapeType::Compound)
      add(shape, transform.position, transform.rotation);
    else
      for (const auto& part : frame.Resolve(collider.parts))
        add(part, transform.ToWorld(shape.position), transform.rotation * shape.rotation);
  }
  _world.BuildEntities();
}

void PhysicsSystem::TellContacts(Frame& frame, EntityRef trigger, std::span<const TriggerContact> contacts) {
  // The trigger's list is written before the signals are sent, because their handlers may destroy the trigger.
  auto& collider = *frame.Get<Collider3D>(trigger);
  const auto touching = frame.Allocate(collider.touching);
  // A copy, because the list is emptied next and the comparisons below need its old content.
  _before.assign(touching.begin(), touching.end());
  touching.Clear();
  for (const auto& contact : contacts) touching.Add(contact.other);

  const auto wasThere = [&](EntityRef other) {
    return std::find(_before.begin(), _before.end(), other) != _before.end();
  };
  // If 4 and 5 were there before and 5 and 6 are now, 5 gets only the stay signal, 6 gets enter
  // and then stay, and 4 gets exit after all of these.
  for (const auto& [self, other] : contacts) {
    if (!wasThere(other)) frame.Signal(&ISignalOnTriggerEnter3D::OnTriggerEnter3D, trigger, other);
    frame.Signal(&ISignalOnTrigger3D::OnTrigger3D, trigger, other);
  }
  for (const auto other : _before)
    if (std::none_of(contacts.begin(), contacts.end(), [&](const auto& contact) { return contact.other == other; }))
      frame.Signal(&ISignalOnTriggerExit3D::OnTriggerExit3D, trigger, other);
}

}  // namespace game::lockstep
