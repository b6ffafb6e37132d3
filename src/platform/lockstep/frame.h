// The state of a battle at one tick, and all that the rules of a game do to it.
//
//   void MineSystem::Update(Frame& frame) {
//     for (auto [entity, mine, transform] : frame.Filter<Mine, Transform3D>()) {
//       mine.fuse -= frame.DeltaTime();
//       if (mine.fuse > 0) continue;
//       frame.Raise<EventOnExplosion>(entity, transform.position);          // to those who watch
//       frame.Signal(&ISignalOnExplosion::OnExplosion, transform.position);  // to other systems, at once
//       frame.Destroy(entity);
//     }
//   }
//
// example_test.cpp holds a small game in full. What it consists of: components (component_types.h) with collections
// (collections.h) and references (values.h), systems (system.h), events (event.h), commands (command.h), configuration
// (asset.h, prototype.h), and the rules that name them all (rules.h). Views see it through a session (session.h).
//
// Entities, components and collections may be made and removed at any time, also while they are walked. Between two
// systems the frame lets go of what was removed; until then pointers to components stay good. A filter visits, by
// rising index, what matched when it began and still matches when its turn comes.
//
// Every device must come to the same bytes. So: no floating-point numbers, no order of addresses or hash maps, no
// sorting by keys that can be equal with std::sort, no state outside the frame that outlives a tick, and each draw of a
// random number in a statement of its own.
#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <typeinfo>

#include "platform/lockstep/collections.h"
#include "platform/lockstep/event.h"
#include "platform/lockstep/filter.h"
#include "platform/lockstep/math/fp.h"
#include "platform/lockstep/math/random.h"
#include "platform/lockstep/system.h"

namespace game::lockstep {

template <class T>
struct AssetRef;
class Asset;
template <class T>
const T* AssetAs(const Asset* asset);
class BattleSetup;
class Command;
class EntityPrototype;
class PlayerSetup;
class Simulation;

enum class SerializeMode : std::int32_t;
enum class SetResult : std::uint8_t { EntityMissing, ComponentUpdated, ComponentAdded };
enum class Severity : std::uint8_t { Info, Warning, Error };

constexpr std::int32_t kMostSystems = 1024;

class Frame final {
 public:
  explicit Frame(Simulation& simulation);
  Frame(const Frame&) = delete;
  Frame& operator=(const Frame&) = delete;
  void CopyFrom(const Frame& other);  // of the same simulation

  // Time
  std::int32_t Number() const { return Head().number; }
  FP DeltaTime() const { return Head().deltaTime; }  // of a tick, in seconds
  FP GameTime() const { return DeltaTime() * Number(); }
  // Some rules apply only when all inputs of the tick are certain: what happens must happen once.
  bool IsVerified() const { return _isVerified; }
  bool IsPredicted() const { return !_isVerified; }
  void SetVerified(bool isVerified) { _isVerified = isVerified; }  // for the code that runs the tick

  // The battle's setup, and the game's own state beside entities.
  template <class T>
  const T& Setup() const {
    return static_cast<const T&>(BaseSetup());
  }
  template <class T>
  T& Globals() {
    return *static_cast<T*>(GlobalsOf(detail::kTypeIndex<T>));
  }
  template <class T>
  const T& Globals() const {
    return *static_cast<const T*>(GlobalsOf(detail::kTypeIndex<T>));
  }
  Random& Rng() { return Head().random; }

  // Players
  std::int32_t PlayerCount() const;
  // The record that the player sent about itself; null before it has come, and for an empty reference.
  template <class T>
  const T* PlayerData(PlayerRef player) const {
    return static_cast<const T*>(BasePlayerData(player));
  }
  std::int32_t ActorOf(PlayerRef player) const;  // who sent it; 0 before it came
  bool IsConnected(PlayerRef player) const;
  // The player's command for this tick, if any.
  Command* CommandOf(PlayerRef player) const;

  // Entities. A destroyed one isn't valid any more, but exists until the frame lets go of it.
  EntityRef Create() { return _storage.Create(); }
  EntityRef Create(AssetRef<EntityPrototype> prototype);  // empty when there is no such prototype
  EntityRef Create(const EntityPrototype& prototype);
  void Destroy(EntityRef entity);
  bool Exists(EntityRef entity) const { return _storage.Exists(entity); }
  bool IsValid(EntityRef entity) const { return _storage.Exists(entity) && !_storage.IsDoomed(entity); }
  std::vector<EntityRef> Entities() const;
  // Lets go of what was destroyed or removed. Happens by itself between systems; a call within a walk does nothing.
  void Commit();

  // Components. Null when the entity lacks the component or is gone.
  template <class T>
  T* Get(EntityRef entity) {
    return static_cast<T*>(_storage.Find(TypeOf<T>(), entity));
  }
  template <class T>
  const T* Get(EntityRef entity) const {
    return static_cast<const T*>(_storage.Find(TypeOf<T>(), entity));
  }
  template <class T>
  bool Has(EntityRef entity) const {
    return Get<T>(entity) != nullptr;
  }
  // Adds or overwrites. Systems that react to a new component find it complete.
  template <class T>
  SetResult Set(EntityRef entity, const T& component) {
    static_assert(Plain<T>, "a frame holds plain values only; see Plain");
    return SetComponent(detail::kTypeIndex<T>, entity, &component, __PRETTY_FUNCTION__);
  }
  template <class T>
  T* GetOrAdd(EntityRef entity) {
    if (!Has<T>(entity)) Set(entity, T{});
    return Get<T>(entity);
  }
  template <class T>
  bool Remove(EntityRef entity) {
    return RemoveComponent(TypeOf<T>(), entity);
  }

  // for (auto [entity, unit, squad] : frame.Filter<Unit, Squad>(Without<Cover>())): the components are references.
  template <class... T, class... Excluded>
  lockstep::Filter<Without<Excluded...>, T...> Filter(Without<Excluded...> = {}) {
    return {_storage, _typeIds};
  }
  template <class... T, class... Excluded>
  lockstep::Filter<Without<Excluded...>, const T...> Filter(Without<Excluded...> = {}) const {
    return {_storage, _typeIds};
  }
  // The entity that has a component of which there is one at most.
  template <class T>
  EntityRef Singleton() const {
    for (auto [entity, component] : Filter<T>()) return entity;
    return {};
  }

  // Collections; see collections.h.
  template <class T>
  List<T> Resolve(ListRef<T> list) {
    return {_storage, list.handle};
  }
  template <class K, class V>
  Dictionary<K, V> Resolve(DictionaryRef<K, V> dictionary) {
    return {_storage, dictionary.handle};
  }
  template <class T>
  HashSet<T> Resolve(HashSetRef<T> set) {
    return {_storage, set.handle};
  }
  template <class T>
  T* Resolve(PointerRef<T> pointer) {
    return List<T>(_storage, pointer.handle).begin();
  }
  template <class T>
  List<const T> Resolve(ListRef<T> list) const {
    return {_storage, list.handle};
  }
  template <class K, class V>
  Dictionary<K, const V> Resolve(DictionaryRef<K, V> dictionary) const {
    return {_storage, dictionary.handle};
  }
  template <class T>
  HashSet<const T> Resolve(HashSetRef<T> set) const {
    return {_storage, set.handle};
  }
  template <class T>
  const T* Resolve(PointerRef<T> pointer) const {
    return List<const T>(_storage, pointer.handle).begin();
  }
  // Makes the collection, unless there is one.
  template <class T>
  List<T> Allocate(ListRef<T>& list, std::int32_t capacity = 8) {
    return {_storage, Allocate(list.handle, 0, sizeof(T), capacity)};
  }
  template <class K, class V>
  Dictionary<K, V> Allocate(DictionaryRef<K, V>& dictionary, std::int32_t capacity = 8) {
    return {_storage, Allocate(dictionary.handle, sizeof(K), sizeof(V), capacity)};
  }
  template <class T>
  HashSet<T> Allocate(HashSetRef<T>& set, std::int32_t capacity = 8) {
    return {_storage, Allocate(set.handle, sizeof(T), 0, capacity)};
  }
  template <class T>
  T& Allocate(PointerRef<T>& pointer) {
    const List<T> single(_storage, Allocate(pointer.handle, 0, sizeof(T), 1));
    if (single.Count() == 0) single.Add(T{});
    return single[0];
  }
  // Frees the collection and clears the reference. A component's collections go with it, without a call.
  template <class Ref>
  void Free(Ref& collection) {
    Free(collection.handle);
  }

  // Configuration; null for a reference that names nothing, or something of another type.
  template <class T>
  const T* Find(AssetRef<T> asset) const {
    return AssetAs<T>(FindAsset(asset.id));
  }

  // Calls a method of all systems that implement its interface.
  template <class Interface, class... Parameters, class... Arguments>
  void Signal(void (Interface::*method)(Frame&, Parameters...), const Arguments&... arguments) {
    for (const auto& [system, handler] : HandlersOf(
             detail::kTypeIndex<Interface>, [](System& system) -> void* { return dynamic_cast<Interface*>(&system); }))
      if (IsEnabledInHierarchy(*system)) (static_cast<Interface*>(handler)->*method)(*this, arguments...);
  }

  // Raises an event for views, once the tick is over. Equal events of one tick are told once, unless they are
  // kVerifiedOnly.
  template <class E, class... Arguments>
  void Raise(const Arguments&... fields) {
    static_assert(Plain<E>, "events are plain values; see Plain");
    if (E::kVerifiedOnly && IsPredicted()) return;
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wmissing-braces"  // the fields of the bases come first, in one row
    E event{FrameEvent{Number()}, fields...};
#pragma GCC diagnostic pop
    AddEvent(detail::kTypeIndex<E>, event, sizeof(E), !E::kVerifiedOnly);
  }

  // Systems, in the order in which they run; groups stand before their members.
  std::span<System* const> Systems() const;
  template <class T>
  T* FindSystem() const {  // the first of this type; logs when there is none
    return static_cast<T*>(FindSystem(detail::kTypeIndex<T>, typeid(T)));
  }
  void Enable(const System& system) { Switch(system, true); }
  void Disable(const System& system) { Switch(system, false); }
  template <class T>
  void Enable() {
    if (const auto* const system = FindSystem<T>()) Enable(*system);
  }
  template <class T>
  void Disable() {
    if (const auto* const system = FindSystem<T>()) Disable(*system);
  }
  bool IsEnabled(const System& system) const;             // itself
  bool IsEnabledInHierarchy(const System& system) const;  // and the groups that it is in

  void Log(Severity severity, const std::string& text) const;

  // Equal frames have equal checksums. What players sent about themselves takes no part.
  std::uint64_t CalculateChecksum() const;

  // Snapshots; see snapshot.h. The second form appends to a buffer that the caller keeps, and returns what it added.
  std::vector<std::uint8_t> Serialize(SerializeMode mode) const;
  std::span<const std::uint8_t> Serialize(SerializeMode mode, std::vector<std::uint8_t>& buffer) const;
  // Raises a FormatException for bytes that Serialize didn't write so; then the frame can't be used.
  void Deserialize(std::span<const std::uint8_t> snapshot);

 private:
  friend class FramePrinter;
  friend class EntityPrototype;
  friend class PlayerConnectionSystem;
  friend class Simulation;

  struct Header {
    std::int32_t number;
    std::int32_t reserved;
    FP deltaTime;
    Random random;
    std::uint64_t connected;  // a bit a player
    std::uint64_t announced;  // of these, what the systems know
    std::uint64_t switchedOn[kMostSystems / 64];
  };
  struct Handler {
    System* system;
    void* object;
  };
  using Cast = void* (*)(System& system);

  Header& Head() const { return *reinterpret_cast<Header*>(_storage.Root()); }
  template <class T>
  std::uint32_t TypeOf() const {
    return _typeIds[detail::kTypeIndex<T>];
  }

  const BattleSetup& BaseSetup() const;
  const PlayerSetup* BasePlayerData(PlayerRef player) const;
  void* GlobalsOf(std::uint32_t typeIndex) const;
  SetResult SetComponent(std::uint32_t typeIndex, EntityRef entity, const void* component, const char* caller);
  bool RemoveComponent(std::uint32_t type, EntityRef entity);
  void TellRemoval(std::uint32_t type, EntityRef entity);
  void LetGoOf(EntityRef entity);
  detail::CollectionHandle Allocate(detail::CollectionHandle& handle, std::size_t keySize, std::size_t valueSize,
                                    std::int32_t capacity);
  void Free(detail::CollectionHandle& handle);
  const Asset* FindAsset(std::uint64_t id) const;
  std::span<const Handler> HandlersOf(std::uint32_t typeIndex, Cast cast) const;
  void AddEvent(std::uint32_t typeIndex, FrameEvent& event, std::size_t size, bool once);
  System* FindSystem(std::uint32_t typeIndex, const std::type_info& type) const;
  void Switch(const System& system, bool on);

  Simulation& _simulation;
  const std::uint32_t* const _typeIds;  // by type index
  detail::Storage _storage;
  bool _isVerified = true;
  bool _isCommitting = false;
  std::int32_t _players[kMostPlayers] = {};  // whose records the simulation keeps; 0 for none
};

}  // namespace game::lockstep
