/*
 * Carries out what the rules do to the state of one tick. A single storage holds a header and the
 * game's globals at its root, and the entities with their components. Handler lists, player
 * records, commands and events belong to the simulation, which the frame reaches by reference.
 * Destroying takes two steps: Destroy marks the entity, and Commit later tells the systems,
 * detaches the components and reclaims the space. Setting or removing a component calls its
 * handlers at once, passing over systems that are off themselves or through a group.
 */
#include "platform/lockstep/frame.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/fields.h"
#include "platform/lockstep/simulation.h"

namespace game::lockstep {
namespace {

// 20 << 20 is 20,971,520 bytes, the bound that Deserialize hands to Gunzip.
constexpr std::size_t kMostSnapshotBytes = 20 << 20;  // unpacked

}  // namespace

Frame::Frame(Simulation& simulation)
    : _simulation(simulation),
      _typeIds(simulation.GameRules().components.Ids()),
      _storage(simulation.GameRules().components.Sizes(), sizeof(Header) + simulation.GameRules().globals.size) {
  auto& head = Head();
  head.deltaTime = simulation.GameRules().deltaTime;
  head.random = Random(simulation.Setup().Seed);
  // Two players give a shift by 62 and so the bits 0 and 1. The count must be 1 to 64, since a
  // shift by 64 is undefined. Both masks start equal, so the first update has no connection to
  // announce.
  head.connected = head.announced = ~std::uint64_t{0} >> (64 - simulation._playerCount);
  // System 70 has bit 6 of word 1; % binds tighter than <<.
  for (const auto* const system : simulation._systems)
    if (system->StartsEnabled()) head.switchedOn[system->_index / 64] |= std::uint64_t{1} << system->_index % 64;
}

// The numbers in _players are places in the simulation's own list of records, so they mean nothing
// in another simulation.
void Frame::CopyFrom(const Frame& other) {
  _storage.CopyFrom(other._storage);
  std::copy(std::begin(other._players), std::end(other._players), _players);
  _isVerified = other._isVerified;
}

std::int32_t Frame::PlayerCount() const { return _simulation._playerCount; }

const BattleSetup& Frame::BaseSetup() const { return _simulation.Setup(); }

bool Frame::IsConnected(PlayerRef player) const {
  // A negative index turns into a huge unsigned one and fails the bound below.
  const auto index = static_cast<std::uint32_t>(player.Index());
  return index < kMostPlayers && (Head().connected >> index & 1);
}

const PlayerSetup* Frame::BasePlayerData(PlayerRef player) const {
  if (static_cast<std::uint32_t>(player.Index()) >= kMostPlayers) return nullptr;
  const auto place = static_cast<std::size_t>(_players[player.Index()]);
  return place ? _simulation._players[place].setup.get() : nullptr;
}

// A record that was found proves that the index is in range and the place isn't 0, so both can be
// used again unchecked.
std::int32_t Frame::ActorOf(PlayerRef player) const {
  return BasePlayerData(player) ? _simulation._players[static_cast<std::size_t>(_players[player.Index()])].actor : 0;
}

void* Frame::GlobalsOf(std::uint32_t typeIndex) const {
  if (typeIndex != _simulation.GameRules().globals.typeIndex || _simulation.GameRules().globals.size == 0)
    throw InvalidOperationException("The rules name other globals.");
  // The globals follow the header directly, in the room that the constructor added to the root.
  return _storage.Root() + sizeof(Header);
}

Command* Frame::CommandOf(PlayerRef player) const {
  const auto index = static_cast<std::size_t>(player.Index());
  return index < _simulation._commands.size() ? _simulation._commands[index].get() : nullptr;
}

void Frame::Destroy(EntityRef entity) {
  if (IsValid(entity)) _storage.Doom(entity);
}

std::vector<EntityRef> Frame::Entities() const {
  std::vector<EntityRef> entities;
  // Entities that are marked but not yet let go of still exist, so they are listed too.
  for (std::int32_t i = 0; i < _storage.EntityLimit(); ++i)
    if (const auto entity = _storage.EntityAt(i); _storage.Exists(entity)) entities.push_back(entity);
  return entities;
}

void Frame::Commit() {
  // Handlers that run below may call Commit again; the flag turns such a call into nothing.
  if (_isCommitting || _storage.IsWalked()) return;
  _isCommitting = true;
  // What reacts to the end of an entity may end others.
  for (auto doomed = _storage.NextDoomed(-1); doomed >= 0;) {
    LetGoOf(_storage.EntityAt(doomed));
    doomed = _storage.NextDoomed(doomed);
    // Starts over from the front before giving up: if letting go of 7 dooms 2, the search after 7
    // finds nothing, and only a new one finds 2.
    if (doomed < 0) doomed = _storage.NextDoomed(-1);
  }
  if (_storage.HasWaste())
    _storage.Reclaim([&](std::uint32_t type, void* component) {
      const auto& info = _simulation.GameRules().components.All()[type];
      if (info.hasCollections) detail::FreeCollections(_storage, info.fields(), component);
    });
  _isCommitting = false;
}

// Works in two passes: first all removal handlers run while the components are still attached, so
// that a handler can read the entity's other components; only then are they detached and the
// entity released.
void Frame::LetGoOf(EntityRef entity) {
  const auto typeCount = static_cast<std::uint32_t>(_simulation.GameRules().components.All().size());
  const auto told = _simulation._removing.size();
  for (std::uint32_t type = 1; type < typeCount; ++type) {
    if (!_storage.HasType(type, entity.index) || _simulation._onRemoved[type].empty()) continue;
    // Stays listed until the whole pass is over, so that RemoveComponent, called by a later
    // handler for this component, returns without telling the systems twice.
    _simulation._removing.emplace_back(type, entity.index);
    _simulation.Guard("the removal of a component", [&] { TellRemoval(type, entity); });
  }
  // Drops only the entries of this call; those before it belong to removals that are still under
  // way further out.
  _simulation._removing.resize(told);
  for (std::uint32_t type = 1; type < typeCount; ++type)
    if (_storage.HasType(type, entity.index)) _storage.Detach(type, entity);
  _storage.Release(entity);
}

SetResult Frame::SetComponent(std::uint32_t typeIndex, EntityRef entity, const void* component, const char* caller) {
  const auto type = _typeIds[typeIndex];
  // Type 0 stands for a component that the rules don't list, which is why loops over types begin
  // at 1.
  if (type == 0) throw InvalidOperationException(Format("The component isn't in the list of components: {0}", caller));
  if (!_storage.Exists(entity)) return SetResult::EntityMissing;
  const auto& info = _simulation.GameRules().components.All()[type];
  if (auto* const present = _storage.Find(type, entity)) {
    if (info.hasCollections) detail::FreeCollections(_storage, info.fields(), present, component);
    // The source may be the component itself, as in setting what Get returned; memcpy doesn't
    // allow such overlap.
    std::memmove(present, component, info.size);
    if (info.prepare) info.prepare(present, *this);
    return SetResult::ComponentUpdated;
  }

  auto* const added = _storage.Attach(type, entity);
  std::memcpy(added, component, info.size);
  if (info.prepare) info.prepare(added, *this);
  // A handler may remove the component, or remove it and add another. The rest are then not
  // called, as their pointer would no longer be the entity's component. The result is
  // ComponentAdded even so.
  for (const auto& [system, handler] : _simulation._onAdded[type])
    if (IsEnabledInHierarchy(*system) && _storage.Find(type, entity) == added)
      info.callOnAdded(handler, *this, entity, added);
  return SetResult::ComponentAdded;
}

void Frame::TellRemoval(std::uint32_t type, EntityRef entity) {
  auto* const component = _storage.Find(type, entity);
  for (const auto& [system, handler] : _simulation._onRemoved[type])
    if (IsEnabledInHierarchy(*system))
      _simulation.GameRules().components.All()[type].callOnRemoved(handler, *this, entity, component);
}

bool Frame::RemoveComponent(std::uint32_t type, EntityRef entity) {
  if (!_storage.Find(type, entity)) return false;
  // A reaction to the removal may ask for it again.
  auto& removing = _simulation._removing;
  const std::pair removal(type, entity.index);
  // The outer call detaches it once its handlers are done, so the answer is already true.
  if (std::find(removing.begin(), removing.end(), removal) != removing.end()) return true;
  if (!_simulation._onRemoved[type].empty()) {
    removing.push_back(removal);
    try {
      TellRemoval(type, entity);
    } catch (...) {
      // A pair left behind would make later removals of this component return true without doing
      // anything.
      removing.pop_back();
      throw;
    }
    removing.pop_back();
  }
  _storage.Detach(type, entity);
  return true;
}

detail::CollectionHandle Frame::Allocate(detail::CollectionHandle& handle, std::size_t keySize, std::size_t valueSize,
                                         std::int32_t capacity) {
  // An existing collection is kept as it is, whatever capacity is asked for. A handle that finds
  // nothing is replaced in the caller's reference.
  if (!_storage.Find(handle))
    handle = _storage.Allocate(static_cast<std::uint32_t>(keySize), static_cast<std::uint32_t>(valueSize), capacity);
  return handle;
}

void Frame::Free(detail::CollectionHandle& handle) {
  _storage.Free(handle);
  handle = {};
}

const Asset* Frame::FindAsset(std::uint64_t id) const { return _simulation.GameRules().assets->Find(id); }

// Built at the first signal of an interface and kept, in the order of the systems. Disabled
// systems are included, because Signal checks that at each call. The void pointer must be cast
// back to the very interface that the cast produced, as its address can differ from the system's.
std::span<const Frame::Handler> Frame::HandlersOf(std::uint32_t typeIndex, Cast cast) const {
  auto& handlers = _simulation._signals[typeIndex];
  if (!handlers) {
    handlers.emplace(&_simulation._signalMemory);
    for (auto* const system : _simulation._systems)
      if (auto* const handler = cast(*system)) handlers->push_back({system, handler});
  }
  return *handlers;
}

void Frame::AddEvent(std::uint32_t typeIndex, FrameEvent& event, std::size_t size, bool once) {
  event.id = _simulation.GameRules().events.IdOf(typeIndex);
  _simulation._events.Add(event, size, once);
}

std::span<System* const> Frame::Systems() const { return _simulation._systems; }

System* Frame::FindSystem(std::uint32_t typeIndex, const std::type_info& type) const {
  auto& found = _simulation._systemsByType[typeIndex];
  if (found) return found;
  // Compares exact types, so a system of a derived class doesn't match. Only a hit is remembered;
  // each failed search walks the list and logs again.
  for (auto* const system : _simulation._systems)
    if (typeid(*system) == type) return found = system;
  Log(Severity::Error, Format("System '{0}' not found, did you forget to add it to SystemSetup.CreateSystems ?",
                              game::detail::SimpleNameFrom(game::detail::RawNameOf(type))));
  return nullptr;
}

bool Frame::IsEnabled(const System& system) const {
  return Head().switchedOn[system._index / 64] >> (system._index % 64) & 1;
}

bool Frame::IsEnabledInHierarchy(const System& system) const {
  for (const auto* one = &system; one; one = one->Group())
    if (!IsEnabled(*one)) return false;
  return true;
}

void Frame::Switch(const System& system, bool on) {
  if (IsEnabled(system) == on) return;
  // Flips before the callback, so that the system already sees its new state there.
  Head().switchedOn[system._index / 64] ^= std::uint64_t{1} << system._index % 64;
  // Under a group that is off, the system's effective state doesn't change: the bit is kept, but
  // no callback runs.
  if (system.Group() && !IsEnabledInHierarchy(*system.Group())) return;
  // The parameter is const, so the system is taken from the list again; its index must be its
  // position there.
  auto& switched = *_simulation._systems[static_cast<std::size_t>(system._index)];
  _simulation.Guard(system, [&] { on ? switched.OnEnabled(*this) : switched.OnDisabled(*this); });
}

void Frame::Log(Severity severity, const std::string& text) const {
  if (_simulation._log) _simulation._log(severity, text);
}

// Whether the frame is verified lies outside the storage and doesn't count, so a predicted frame
// can be compared with a verified one.
std::uint64_t Frame::CalculateChecksum() const { return detail::ChecksumOf(_storage.Bytes(), Number()); }

std::vector<std::uint8_t> Frame::Serialize(SerializeMode mode) const {
  std::vector<std::uint8_t> snapshot;
  Serialize(mode, snapshot);
  snapshot.shrink_to_fit();
  return snapshot;
}

std::span<const std::uint8_t> Frame::Serialize(SerializeMode mode, std::vector<std::uint8_t>& buffer) const {
  // An offset, since appending may move the buffer. For the same reason the returned span is good
  // only until the buffer grows again.
  const auto begin = buffer.size();
  detail::Gzip(_simulation.Save(*this, mode), buffer);
  return std::span(buffer).subspan(begin);
}

void Frame::Deserialize(std::span<const std::uint8_t> snapshot) {
  _simulation.Load(*this, detail::Gunzip(snapshot, kMostSnapshotBytes));
}

void PlayerConnectionSystem::Update(Frame& frame) {
  auto& head = frame.Head();
  // With connected 101 and announced 011 in binary, 110 differs: player 1 is reported as gone,
  // then player 2 as connected. The difference is taken anew each round, so changes made by a
  // handler are seen too.
  while (const auto changed = head.connected ^ head.announced) {
    const int index = std::countr_zero(changed);
    // Must come before the signal: it marks the change as told, and the branch below reads the new
    // bit.
    head.announced ^= std::uint64_t{1} << index;
    if (head.announced >> index & 1)
      frame.Signal(&ISignalOnPlayerConnected::OnPlayerConnected, PlayerRef(index));
    else
      frame.Signal(&ISignalOnPlayerDisconnected::OnPlayerDisconnected, PlayerRef(index));
  }
}

}  // namespace game::lockstep
