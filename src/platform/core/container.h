// Dependency injection: classes are registered once and made with the services that their constructor names.
//
//   builder.Register<PlayerPrefs>(Lifetime::Singleton).AsImplementedInterfaces();
//   builder.Register<AtlasLoader>(Lifetime::Transient, std::string("Meta"));   // values behind the services
//   auto container = builder.Build();
//   auto prefs = container->Resolve<IPlayerPrefs>();
//
// A constructor may take shared pointers to services, a vector of shared pointers (all registrations of a contract, in
// their order) and registered functions. Of several constructors the one with the most services wins.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <type_traits>
#include <unordered_map>
#include <utility>
#include <vector>

#include "platform/core/object.h"
#include "platform/core/type.h"

namespace game {

class ContainerBuilder;
class Resolver;

enum class Lifetime : std::uint8_t {
  Transient,  // a new object for each that asks
  Singleton,  // one object, made when it is first asked for
  Scoped,     // one object a scope
};

namespace detail {

// One registered class or function. What it makes is kept as a pointer to the class itself; `contracts` say how to see
// it as each type that it is registered under.
struct Registration {
  struct Contract {
    Type type;
    void* (*see)(void* object);
  };

  Type type;
  Lifetime lifetime;
  std::function<std::shared_ptr<void>(Resolver&)> make;
  void (*dispose)(void* object) = nullptr;
  std::vector<Contract> contracts;
};

template <class T, class As>
void* See(void* object) {
  return static_cast<As*>(static_cast<T*>(object));
}

template <class T>
void DisposeObject(void* object) {
  static_cast<IDisposable*>(static_cast<T*>(object))->Dispose();
}

template <class T>
constexpr bool kHasInterfaces = requires { typename T::Interfaces; };

}  // namespace detail

// How a class is offered. Without any call it is found under its own type.
template <class T>
class RegistrationBuilder {
 public:
  RegistrationBuilder(ContainerBuilder& container, detail::Registration& registration)
      : _container(container), _registration(registration) {}

  template <class Contract>
  RegistrationBuilder& As() {
    for (const auto& contract : _registration.contracts)
      if (contract.type == Type::Of<Contract>()) return *this;
    _registration.contracts.push_back({Type::Of<Contract>(), &detail::See<T, Contract>});
    return *this;
  }

  RegistrationBuilder& AsSelf() { return As<T>(); }

  // Every interface that the class implements, and those that these extend.
  RegistrationBuilder& AsImplementedInterfaces() {
    static_assert(detail::kHasInterfaces<T>,
                  "The class has no list of interfaces, or one from each of several bases: then it declares its own, "
                  "using Interfaces = void(IOne, IOther)");
    AsEach(static_cast<typename T::Interfaces*>(nullptr));
    return *this;
  }

  // Made as soon as the container is built, in turn with the build callbacks.
  RegistrationBuilder& Eager();

 private:
  template <class... Contracts>
  void AsEach(void (*)(Contracts...)) {
    (AsInterface<Contracts>(), ...);
  }

  template <class Contract>
  void AsInterface() {
    As<Contract>();
    if constexpr (detail::kHasInterfaces<Contract>) AsEach(static_cast<typename Contract::Interfaces*>(nullptr));
  }

  ContainerBuilder& _container;
  detail::Registration& _registration;
};

// Makes and keeps the registered services. Main thread only.
class Resolver final : public Object {
 public:
  explicit Resolver(std::vector<std::unique_ptr<detail::Registration>> registrations,
                    std::shared_ptr<Resolver> parent = nullptr);
  ~Resolver() override;

  // The service; of several registrations of one type the last. Raises an error that names the path of dependencies
  // when the type isn't registered or needs itself.
  template <class T>
  std::shared_ptr<T> Resolve() {
    return std::static_pointer_cast<T>(Resolve(Type::Of<T>()));
  }

  // All services of a type in the order of registration; the list may be empty.
  template <class T>
  std::vector<std::shared_ptr<T>> ResolveAll() {
    std::vector<std::shared_ptr<T>> all;
    for (auto& service : ResolveAll(Type::Of<T>())) all.push_back(std::static_pointer_cast<T>(std::move(service)));
    return all;
  }

  bool IsRegistered(Type type) const;

  // By a type that is known only when the program runs. The pointer is one to that very type.
  std::shared_ptr<void> Resolve(Type type);
  std::vector<std::shared_ptr<void>> ResolveAll(Type type);

  // Disposes what this container has made and kept, last made first, and lets go of it. Transient objects are left to
  // those who asked for them. A failure keeps nothing from being disposed; all are raised together at the end.
  void Dispose();

 private:
  friend class ContainerBuilder;
  struct Entry {
    const detail::Registration* registration;
    void* (*see)(void* object);
    Resolver* owner;
  };

  const std::vector<Entry>* Find(Type type) const;
  void AppendAll(Type type, Resolver& scope, std::vector<std::shared_ptr<void>>& all);
  std::shared_ptr<void> Make(const Entry& entry);
  std::shared_ptr<void> MakeObject(const detail::Registration& registration);
  std::string Path(Type last) const;

  std::vector<std::unique_ptr<detail::Registration>> _registrations;
  std::shared_ptr<Resolver> _parent;
  std::unordered_map<Type, std::vector<Entry>> _entries;
  std::unordered_map<const detail::Registration*, std::shared_ptr<void>> _kept;
  std::vector<std::pair<void (*)(void*), std::shared_ptr<void>>> _disposables;
  std::vector<const detail::Registration*> _making;
};

namespace detail {

// Stands for any service in a constructor's list of parameters.
template <class Owner>
struct AnyService {
  Resolver* resolver;

  template <class T>
    requires(!std::is_same_v<std::remove_const_t<T>, Owner>)
  operator std::shared_ptr<T>() const {
    return resolver->Resolve<std::remove_const_t<T>>();
  }
  template <class T>
  operator std::vector<std::shared_ptr<T>>() const {
    return resolver->ResolveAll<T>();
  }
  template <class Result, class... Arguments>
  operator std::function<Result(Arguments...)>() const {
    return *resolver->Resolve<std::function<Result(Arguments...)>>();
  }
};

inline constexpr std::size_t kMostServices = 16;

template <class T, class... Values, std::size_t... I>
constexpr bool TakesServices(std::index_sequence<I...>) {
  return requires(AnyService<T> service, Values... values) { T((void(I), service)..., values...); };
}

template <class T, std::size_t Count, class... Values>
constexpr std::size_t CountServices() {
  static_assert(!std::is_aggregate_v<T>, "a service needs a constructor");
  if constexpr (TakesServices<T, Values...>(std::make_index_sequence<Count>())) {
    return Count;
  } else {
    static_assert(Count > 0, "no constructor takes services, followed by the values given at registration");
    if constexpr (Count > 0)
      return CountServices<T, Count - 1, Values...>();
    else
      return 0;
  }
}

template <class T, std::size_t... I, class... Values>
std::shared_ptr<void> MakeWith(Resolver& resolver, std::index_sequence<I...>, const Values&... values) {
  return New<T>((void(I), AnyService<T>{&resolver})..., values...);
}

}  // namespace detail

class ContainerBuilder {
 public:
  template <class T, class... Values>
  RegistrationBuilder<T> Register(Lifetime lifetime, Values... values) {
    return Add<T>(lifetime, [... values = std::move(values)](Resolver& resolver) {
      constexpr auto kCount = detail::CountServices<T, detail::kMostServices, Values...>();
      return detail::MakeWith<T>(resolver, std::make_index_sequence<kCount>(), values...);
    });
  }

  // A class that something else makes.
  template <class T>
  RegistrationBuilder<T> RegisterFactory(Lifetime lifetime, std::function<std::shared_ptr<T>(Resolver&)> make) {
    return Add<T>(lifetime,
                  [make = std::move(make)](Resolver& resolver) -> std::shared_ptr<void> { return make(resolver); });
  }

  // An object that exists. The container doesn't dispose it.
  template <class T>
  RegistrationBuilder<T> RegisterInstance(std::shared_ptr<T> instance) {
    auto builder = Add<T>(Lifetime::Singleton, [instance](Resolver&) -> std::shared_ptr<void> { return instance; });
    _registrations.back()->dispose = nullptr;
    return builder;
  }

  // A function as a service: constructors take it as std::function of the same signature.
  template <class Signature>
  void RegisterFunction(std::function<Signature> function) {
    RegisterInstance(std::make_shared<std::function<Signature>>(std::move(function)));
  }

  // Called in the order of registration once all is registered, before Build returns.
  void RegisterBuildCallback(std::function<void(Resolver&)> callback);

  // A container of its own, or a scope within a parent. The builder is empty afterwards.
  std::shared_ptr<Resolver> Build(std::shared_ptr<Resolver> parent = nullptr);

 private:
  template <class T>
  friend class RegistrationBuilder;

  void MakeAtBuild(const detail::Registration& registration);

  template <class T>
  RegistrationBuilder<T> Add(Lifetime lifetime, std::function<std::shared_ptr<void>(Resolver&)> make) {
    auto registration = std::make_unique<detail::Registration>();
    registration->type = Type::Of<T>();
    registration->lifetime = lifetime;
    registration->make = std::move(make);
    if constexpr (std::is_base_of_v<IDisposable, T>) registration->dispose = &detail::DisposeObject<T>;
    _registrations.push_back(std::move(registration));
    return RegistrationBuilder<T>(*this, *_registrations.back());
  }

  std::vector<std::unique_ptr<detail::Registration>> _registrations;
  std::vector<std::function<void(Resolver&)>> _callbacks;
};

template <class T>
RegistrationBuilder<T>& RegistrationBuilder<T>::Eager() {
  _container.MakeAtBuild(_registration);
  return *this;
}

}  // namespace game
