/*
 * Builds stock messages at run time from the descriptors that our types carry, fills them with
 * random content and writes them in a repeatable form. A type's name leads to a prototype in a
 * pool that lives as long as the program, and new messages are made from that prototype. Filling
 * walks the descriptor field by field and calls itself for messages within messages, with one
 * level less each time. The random generator belongs to the caller, so the same seed and content
 * give the same message.
 */
#include "protomodel/testing/stock_messages.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/dynamic_message.h>
#include <google/protobuf/io/coded_stream.h>
#include <google/protobuf/io/zero_copy_stream_impl_lite.h>

#include <algorithm>
#include <limits>

namespace protomodel {
namespace {

using google::protobuf::FieldDescriptor;
using google::protobuf::Reflection;
using Stock = google::protobuf::Message;
using Kind = FieldDescriptor::CppType;

class Prototypes {
 public:
  // The pool is built once, from the schemas of the first type asked for, so the types must share
  // one set of descriptors, and each name must be in it.
  static const Stock& Of(const MessageType& type) {
    static Prototypes s_all(*type.schemas);
    return *s_all._factory.GetPrototype(s_all._pool.FindMessageTypeByName(std::string(type.name)));
  }

 private:
  explicit Prototypes(std::string_view descriptors) {
    google::protobuf::FileDescriptorSet files;
    files.ParseFromArray(descriptors.data(), static_cast<int>(descriptors.size()));
    // BuildFile needs the imports of a file to be in the pool already, so the set must list them
    // before the files that use them.
    for (const auto& file : files.file()) _pool.BuildFile(file);
  }

  // Declared before the factory, and so destroyed after it: the factory's prototypes point to
  // descriptors in the pool.
  google::protobuf::DescriptorPool _pool;
  google::protobuf::DynamicMessageFactory _factory;
};

class Filler {
 public:
  Filler(std::mt19937& random, RandomContent content) : _random(random), _content(content) {}

  void Fill(Stock& message, int levels) {
    const auto* const type = message.GetDescriptor();
    if (type->file()->package() == "google.protobuf") return;  // takes only what has a meaning
    for (int i = 0; i < type->field_count(); ++i) {
      const auto* const field = type->field(i);
      // In a map entry, field 1 is the key. It is set without a throw of the dice, since entries
      // that lack it would all have the default key and replace one another.
      const bool isKey = type->options().map_entry() && field->number() == 1;
      if (isKey) {
        AddKey(message, *field);
        continue;
      }
      // One field in eight stays unset. Messages are left out at level 0, which ends the recursion
      // for types that contain themselves.
      if (Below(8) == 0 || (field->message_type() && levels == 0)) continue;
      // Lists shrink eightfold with each level, but not below 3. With 200 items and 4 levels the
      // limits are 200, 25, 3 and 3. A map entry takes up a level of its own, so messages in maps
      // shrink twice.
      const int items = std::max(_content.items >> (3 * (_content.levels - levels)), 3);
      const int count = field->is_repeated() ? Below(items + 1) : 1;
      for (int n = 0; n < count; ++n) AddValue(message, *field, levels);
    }
    // Map entries get no unknown field, because the two libraries differ in whether they keep it
    // there.
    if (_content.strange && !type->options().map_entry() && Below(8) == 0)
      message.GetReflection()->MutableUnknownFields(&message)->AddLengthDelimited(123456, Text());
  }

 private:
  int Below(int end) { return static_cast<int>(_random() % static_cast<unsigned>(end)); }

  template <class T>
  T Whole() {
    // A quarter of the strange values are extremes or raw 32-bit draws. For unsigned types the
    // minimum is simply 0.
    if (_content.strange && Below(4) == 0) return Below(2) ? std::numeric_limits<T>::min() : static_cast<T>(_random());
    return static_cast<T>(Below(20'000));
  }

  double Fraction() {
    constexpr double kStrange[] = {-0.0, 1e300, std::numeric_limits<double>::infinity()};
    // Eighths are exact in binary, so ordinary values up to 124.875 survive the cast to float
    // unchanged.
    return _content.strange && Below(4) == 0 ? kStrange[Below(3)] : Below(1000) / 8.0;
  }

  std::string Text() {
    if (_content.strange && Below(4) == 0) return Below(2) ? "" : "Б\xF0\x9F\x8E\x96 \"\\\n";
    std::string text = "unit_";
    for (int i = Below(20); i > 0; --i) text += static_cast<char>('a' + Below(26));
    return text;
  }

  int Enumerator(const FieldDescriptor& field) {
    if (_content.strange && Below(8) == 0) return 77'777;
    return field.enum_type()->value(Below(field.enum_type()->value_count()))->number();
  }

  // Keys are never the same, and don't arrive in their order.
  void AddKey(Stock& entry, const FieldDescriptor& field) {
    const auto* const reflection = entry.GetReflection();
    // One counter serves the whole message: keys run -1, -2, -3, each below the last. In a text
    // key the number at the end keeps it unique even if the random part repeats.
    const int number = -++_keys;
    switch (field.cpp_type()) {
      case Kind::CPPTYPE_INT32: return reflection->SetInt32(&entry, &field, number);
      case Kind::CPPTYPE_INT64: return reflection->SetInt64(&entry, &field, number);
      default: return reflection->SetString(&entry, &field, Text() + std::to_string(number));
    }
  }

  void AddValue(Stock& message, const FieldDescriptor& field, int levels) {
    // Takes both the setter and the adder, and lets the field decide: a repeated field gets one
    // more element, a single one is overwritten.
    const auto set = [&](auto setter, auto adder, auto value) {
      const auto* const reflection = message.GetReflection();
      field.is_repeated() ? (reflection->*adder)(&message, &field, value)
                          : (reflection->*setter)(&message, &field, value);
    };
    switch (field.cpp_type()) {
      case Kind::CPPTYPE_INT32: return set(&Reflection::SetInt32, &Reflection::AddInt32, Whole<std::int32_t>());
      case Kind::CPPTYPE_INT64: return set(&Reflection::SetInt64, &Reflection::AddInt64, Whole<std::int64_t>());
      case Kind::CPPTYPE_UINT32: return set(&Reflection::SetUInt32, &Reflection::AddUInt32, Whole<std::uint32_t>());
      case Kind::CPPTYPE_UINT64: return set(&Reflection::SetUInt64, &Reflection::AddUInt64, Whole<std::uint64_t>());
      case Kind::CPPTYPE_DOUBLE: return set(&Reflection::SetDouble, &Reflection::AddDouble, Fraction());
      case Kind::CPPTYPE_FLOAT:
        return set(&Reflection::SetFloat, &Reflection::AddFloat, static_cast<float>(Fraction()));
      case Kind::CPPTYPE_BOOL: return set(&Reflection::SetBool, &Reflection::AddBool, Below(2) == 1);
      case Kind::CPPTYPE_ENUM: return set(&Reflection::SetEnumValue, &Reflection::AddEnumValue, Enumerator(field));
      case Kind::CPPTYPE_STRING: return set(&Reflection::SetString, &Reflection::AddString, Text());
      case Kind::CPPTYPE_MESSAGE: {
        const auto* const reflection = message.GetReflection();
        return Fill(*(field.is_repeated() ? reflection->AddMessage(&message, &field)
                                          : reflection->MutableMessage(&message, &field)),
                    levels - 1);
      }
    }
  }

  std::mt19937& _random;
  RandomContent _content;
  int _keys = 0;
};

}  // namespace

StockMessage NewStockMessage(const MessageType& type) { return StockMessage(Prototypes::Of(type).New()); }

std::string SortedBytes(const Stock& message) {
  std::string bytes;
  google::protobuf::io::StringOutputStream stream(&bytes);
  google::protobuf::io::CodedOutputStream out(&stream);
  out.SetSerializationDeterministic(true);
  message.SerializeToCodedStream(&out);
  // The stream enlarges the string ahead of what is written. Trim gives back the unused end, which
  // would otherwise still be in the string when it is returned.
  out.Trim();
  return bytes;
}

void Fill(Stock& message, std::mt19937& random, RandomContent content) {
  Filler(random, content).Fill(message, content.levels);
}

}  // namespace protomodel
