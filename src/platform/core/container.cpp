/*
 * Looks up registrations by type, makes their objects on demand and keeps those that aren't
 * transient. Make picks the container that owns the object and returns a kept one or calls the
 * registration, whose constructor arguments lead back into Resolve. The registrations being made
 * form a stack, which reveals cycles and gives error messages their path. The builder hands its
 * registrations to a new Resolver and then runs the build callbacks on it.
 */
#include "platform/core/container.h"

#include <algorithm>

#include "platform/core/errors.h"

namespace game {

Resolver::Resolver(std::vector<std::unique_ptr<detail::Registration>> registrations, std::shared_ptr<Resolver> parent)
    : _registrations(std::move(registrations)), _parent(std::move(parent)) {
  for (const auto& registration : _registrations) {
    if (registration->contracts.empty())
      registration->contracts.push_back({registration->type, [](void* object) { return object; }});
    for (const auto& contract : registration->contracts)
      _entries[contract.type].push_back({registration.get(), contract.see, this});
  }
}

Resolver::~Resolver() = default;

// The nearest scope that has the type wins as a whole, so its registrations hide those of its
// parents here, whereas AppendAll joins them.
const std::vector<Resolver::Entry>* Resolver::Find(Type type) const {
  for (const auto* scope = this; scope; scope = scope->_parent.get())
    if (const auto found = scope->_entries.find(type); found != scope->_entries.end()) return &found->second;
  return nullptr;
}

bool Resolver::IsRegistered(Type type) const { return type == Type::Of<Resolver>() || Find(type); }

std::shared_ptr<void> Resolver::Resolve(Type type) {
  if (type == Type::Of<Resolver>()) return {Self(), this};
  const auto* entries = Find(type);
  if (!entries) throw KeyNotFoundException("No service is registered for " + Path(type));
  return Make(entries->back());
}

std::vector<std::shared_ptr<void>> Resolver::ResolveAll(Type type) {
  std::vector<std::shared_ptr<void>> all;
  AppendAll(type, *this, all);
  return all;
}

// Parents add theirs first. The scope that was asked is passed along unchanged, so that scoped
// objects from a parent's registrations are kept in that scope and not in the parent.
void Resolver::AppendAll(Type type, Resolver& scope, std::vector<std::shared_ptr<void>>& all) {
  if (_parent) _parent->AppendAll(type, scope, all);
  if (const auto found = _entries.find(type); found != _entries.end())
    for (const auto& entry : found->second) all.push_back(scope.Make(entry));
}

std::shared_ptr<void> Resolver::Make(const Entry& entry) {
  const auto& registration = *entry.registration;
  // A singleton belongs to the container that registered it, whichever container resolves it.
  auto& owner = registration.lifetime == Lifetime::Singleton ? *entry.owner : *this;
  std::shared_ptr<void> object;
  if (registration.lifetime == Lifetime::Transient) {
    object = owner.MakeObject(registration);
  } else if (const auto kept = owner._kept.find(&registration); kept != owner._kept.end()) {
    object = kept->second;
  } else {
    // Kept only once made, so a failure leaves nothing behind and the next request tries again.
    // Services made on the way are listed for disposal earlier, and are therefore disposed after
    // the object that needed them.
    object = owner.MakeObject(registration);
    owner._kept.emplace(&registration, object);
    if (registration.dispose) owner._disposables.emplace_back(registration.dispose, object);
  }
  // Shares ownership of the whole object but points to its contract part, which the static cast in
  // the typed Resolve relies on.
  return {object, entry.see(object.get())};
}

std::shared_ptr<void> Resolver::MakeObject(const detail::Registration& registration) {
  if (std::ranges::find(_making, &registration) != _making.end())
    throw InvalidOperationException("Circular dependency: " + Path(registration.type));
  _making.push_back(&registration);
  const detail::NextOwner none({});  // objects made on the way aren't the one that NextOwner names
  try {
    auto object = registration.make(*this);
    if (!object) throw InvalidOperationException("Nothing was made for " + Path({}));
    _making.pop_back();
    return object;
  } catch (...) {
    _making.pop_back();
    throw;
  }
}

std::string Resolver::Path(Type last) const {
  std::string path;
  for (const auto* registration : _making) path += registration->type.FullName() + " -> ";
  if (last) return path + last.FullName();
  return path.substr(0, path.size() - 4);
}

void Resolver::Dispose() {
  std::vector<std::exception_ptr> errors;
  while (!_disposables.empty()) {
    const auto [dispose, object] = std::move(_disposables.back());
    _disposables.pop_back();
    try {
      dispose(object.get());
    } catch (...) {
      errors.push_back(std::current_exception());
    }
  }
  // Cleared after the loop, so that a lookup during a disposal finds the kept object instead of
  // making a second one.
  _kept.clear();
  if (!errors.empty()) throw AggregateException(std::move(errors));
}

// The reference stays valid because the registration lives on the heap, and Build moves only the
// pointer to it. Resolving by type instead could reach a later registration of the same type.
void ContainerBuilder::MakeAtBuild(const detail::Registration& registration) {
  RegisterBuildCallback([&registration](Resolver& resolver) {
    resolver.Make({&registration, [](void* object) { return object; }, &resolver});
  });
}

void ContainerBuilder::RegisterBuildCallback(std::function<void(Resolver&)> callback) {
  _callbacks.push_back(std::move(callback));
}

std::shared_ptr<Resolver> ContainerBuilder::Build(std::shared_ptr<Resolver> parent) {
  auto resolver = New<Resolver>(std::exchange(_registrations, {}), std::move(parent));
  for (const auto& callback : std::exchange(_callbacks, {})) callback(*resolver);
  return resolver;
}

}  // namespace game
