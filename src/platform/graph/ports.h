// Ports, which a node's list of fields may hold beside its settings: values that other nodes give, values for others,
// lists of nodes, and objects of a class that only the data names.
#pragma once

#include <any>
#include <functional>
#include <map>
#include <memory>
#include <string>
#include <type_traits>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/fields.h"

namespace game::graph {

namespace detail {

template <class T>
inline constexpr bool kIsNumber = std::is_arithmetic_v<T> && !std::is_same_v<T, bool>;

// Numbers of every kind fit each other.
template <class T>
constexpr Type PortType() {
  return Type::Of<std::conditional_t<kIsNumber<T>, double, T>>();
}

template <class Port>
FieldType PortField(Type value) {
  FieldType type{FieldKind::Reference, 0};
  type.reference = {Type::Of<Port>(), value};
  return type;
}

struct FlowList;
class GraphReader;

}  // namespace detail

class OutputPort {
 public:
  virtual std::any Read() const = 0;
  virtual Type ValueType() const = 0;

 protected:
  ~OutputPort() = default;
};

// A value for other nodes, computed anew each time when one reads it.
template <class T>
class Output final : public OutputPort {
 public:
  Output() = default;
  explicit Output(std::function<T()> read) : _read(std::move(read)) {}
  void Set(T value) {
    _read = [value = std::move(value)] { return value; };
  }

  std::any Read() const override {
    if (!_read) return {};
    if constexpr (detail::kIsNumber<T>)
      return static_cast<double>(_read());
    else
      return _read();
  }
  Type ValueType() const override { return detail::PortType<T>(); }
  static FieldType DescribeField() { return detail::PortField<OutputPort>(Type::Of<T>()); }

 private:
  std::function<T()> _read;
};

class InputPort {
 public:
  virtual bool Accepts(Type value) const = 0;
  virtual const FieldType& ConstantType() const = 0;
  virtual void* Constant() = 0;
  void Connect(const OutputPort& source) { _source = &source; }

 protected:
  ~InputPort() = default;
  const OutputPort* _source = nullptr;  // of a node of the same graph
};

// A value that stands in the data or comes from another node.
template <class T>
class Input final : public InputPort {
 public:
  Input() = default;
  explicit Input(T value) : _constant(std::move(value)) {}

  T Get() const {
    if (!_source) return _constant;
    if constexpr (std::is_same_v<T, std::any>) {
      return _source->Read();
    } else {
      const auto value = _source->Read();
      const auto* const found = std::any_cast<std::conditional_t<detail::kIsNumber<T>, double, T>>(&value);
      return found ? static_cast<T>(*found) : T{};
    }
  }

  bool Accepts(Type value) const override {
    return value == detail::PortType<T>() || value == Type::Of<std::any>() || std::is_same_v<T, std::any>;
  }
  const FieldType& ConstantType() const override { return FieldTypeOf<Constant_>(); }
  void* Constant() override { return &_constant; }
  static FieldType DescribeField() { return detail::PortField<InputPort>(Type::Of<T>()); }

 private:
  // A constant of any type is written as a text.
  using Constant_ = std::conditional_t<std::is_same_v<T, std::any>, std::string, T>;
  Constant_ _constant{};
};

// A list of nodes inside another node. A flow that reaches its end goes on behind that node.
class Branch final {
 public:
  static FieldType DescribeField() { return detail::PortField<Branch>(Type::Of<Branch>()); }

 private:
  friend class detail::GraphReader;
  friend struct Exit;
  const detail::FlowList* _list = nullptr;
};

// The classes that data can name where a Base is wanted: { "ClassName": { its fields } }.
template <class Base>
class ClassesOf {
 public:
  template <class... T>
  static void Register() {
    (RegisterAs<T>(Type::Of<T>().Name()), ...);
  }
  template <class T>
  static void RegisterAs(std::string name) {
    All().insert_or_assign(std::move(name), [] { return std::shared_ptr<Base>(New<T>()); });
  }
  static bool Has(const std::string& name) { return All().contains(name); }
  static std::shared_ptr<Base> Make(const std::string& name) {
    const auto found = All().find(name);
    if (found == All().end()) throw FormatException("There is no " + Type::Of<Base>().Name() + " " + name + ".");
    return found->second();
  }

 private:
  static std::map<std::string, std::function<std::shared_ptr<Base>()>>& All() {
    static std::map<std::string, std::function<std::shared_ptr<Base>()>> all;
    return all;
  }
};

// How the fields of an object are visited whose class only its base knows.
template <class Base>
const FieldType& FieldsOfAny() {
  static const FieldType type = [] {
    FieldType made{FieldKind::Record, 0};
    made.visit = [](void* object, Fields& fields) { static_cast<Base*>(object)->Visit(fields); };
    return made;
  }();
  return type;
}

class PartPort {
 public:
  virtual std::pair<void*, const FieldType*> Make(const std::string& className) = 0;

 protected:
  ~PartPort() = default;
};

// An object of one of those classes, which belongs to the node.
template <class Base>
class Part final : public PartPort {
 public:
  explicit operator bool() const { return _object != nullptr; }
  const std::shared_ptr<Base>& Get() const { return _object; }
  Base* operator->() const { return _object.get(); }

  std::pair<void*, const FieldType*> Make(const std::string& className) override {
    _object = ClassesOf<Base>::Make(className);
    return {_object.get(), &FieldsOfAny<Base>()};
  }
  static FieldType DescribeField() { return detail::PortField<PartPort>(Type::Of<Base>()); }

 private:
  std::shared_ptr<Base> _object;
};

}  // namespace game::graph
