// Delivers the battle's events to the views that they concern, and to no others.
//
//   _events.On<&UnitView::OnDeathSim>(Entity());   // only the death of this entity
//   _events.OnUpdate<&UnitView::Tick>();           // once after each tick, when the views have moved
//   _events.Clear();
//
// An event costs the same however many views there are, and listening allocates nothing once the tables have grown.
#pragma once

#include <cstdint>

#include "platform/lockstep/values.h"
#include "platform/lockstep_view/session_runner.h"
#include "platform/scene/component.h"

namespace game::views {

using lockstep::EntityRef;
using lockstep::Frame;
using lockstep::PlayerRef;
using lockstep::Session;

// The entity that an event is about; empty for events that concern the whole battle.
template <class E>
EntityRef SubjectOf(const E& event) {
  // clang-format off
  if constexpr (requires { event.customHit; }) return event.customHit.victimRef;
  else if constexpr (requires { event.projectile; }) return event.projectile;
  else if constexpr (requires { event.weapon; }) return event.weapon;
  else if constexpr (requires { event.unit; }) return event.unit;
  else if constexpr (requires { event.unitRef; }) return event.unitRef;
  else if constexpr (requires { event.squad; }) return event.squad;
  else if constexpr (requires { event.squadRef; }) return event.squadRef;
  else if constexpr (requires { event.carrierRef; }) return event.carrierRef;
  else if constexpr (requires { event.building; }) return event.building;
  else if constexpr (requires { event.entity; }) return event.entity;
  else if constexpr (requires { event.entityRef; }) return event.entityRef;
  else return {};
  // clang-format on
}

// A member of the component that listens. Its handlers run also while the component is inactive, and end with it.
class EntityEvents {
 public:
  explicit EntityEvents(Component* owner) : _owner(owner) {}
  EntityEvents(const EntityEvents&) = delete;

  template <auto Method>
  void On(EntityRef subject = {}) {
    using E = std::remove_cvref_t<typename Signature<decltype(Method)>::Argument>;
    Add(subject, RouteOf<E>(), &Call<Method>);
  }
  template <auto Method>
  void OnUpdate() {
    AddUpdate(&Call<Method>);
  }
  void Clear() { ++_generation; }

  // The view updater calls it in each rendered frame, after it has moved the views. The handlers are called in the
  // frame after a tick, and in every frame while the battle stands still.
  static void Update(Session& game);
  static void UpdateSoon();           // in the next frame, because something else than the battle has changed
  static float SecondsSinceUpdate();  // for handlers that change something little by little

 private:
  struct Entry;
  struct Tables;
  using Route = const void*;
  using Handler = void (*)(Component& owner, void* argument);

  template <class Method>
  struct Signature;
  template <class O, class A>
  struct Signature<void (O::*)(A)> {
    using Owner = O;
    using Argument = A;
  };

  template <auto Method>
  static void Call(Component& owner, void* argument) {
    using S = Signature<decltype(Method)>;
    auto& typed = *static_cast<std::remove_reference_t<typename S::Argument>*>(argument);
    (static_cast<typename S::Owner&>(owner).*Method)(typed);
  }

  // Each class of events is subscribed to once, for all views.
  template <class E>
  static Route RouteOf() {
    static const Subscription s_route = lockstep::SessionRunner::Events()->Subscribe<E>(
        [](const E& event) { Deliver(SubjectOf(event), RouteOf<E>(), const_cast<E*>(&event)); });
    return &s_route;
  }

  void Add(EntityRef subject, Route route, Handler handler);
  void AddUpdate(Handler handler);
  static void Deliver(EntityRef subject, Route route, void* event);

  const Ref<Component> _owner;
  std::uint32_t _generation = 0;  // entries of earlier generations are dead
};

}  // namespace game::views
