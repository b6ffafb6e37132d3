/*
 * Writes a record as a graph of objects in the layout of .NET's BinaryFormatter, and reads such
 * bytes back into a record of the same type. Graph walks the fields in one way for both directions
 * and tells a Stream about each step: Writer appends what it is given, while Reader compares the
 * fixed parts with its bytes and stores the values. So a reader accepts just the layout that a
 * writer would produce, names and ids included. Nested objects stand in place, but lists wait in a
 * queue until the root is complete. Ids are counted along the walk, so a change of its order
 * changes the format.
 */
#include "net/relay/object_graph.h"

#include <cstdint>
#include <cstring>
#include <deque>
#include <unordered_map>
#include <vector>

#include "platform/core/errors.h"

namespace game {
namespace {

constexpr std::size_t kLargestGraph = 256 << 10;
constexpr std::int32_t kRootId = 1;
constexpr std::int32_t kLibraryId = 2;

enum class RecordKind : std::uint8_t {
  SerializedStreamHeader = 0,
  ClassWithId = 1,
  ClassWithMembersAndTypes = 5,
  BinaryObjectString = 6,
  BinaryArray = 7,
  MemberReference = 9,
  ObjectNull = 10,
  MessageEnd = 11,
  BinaryLibrary = 12,
  ArraySinglePrimitive = 15,
  ArraySingleString = 17,
};

enum class BinaryKind : std::uint8_t { Primitive = 0, String = 1, Class = 4, StringArray = 6, PrimitiveArray = 7 };

enum class ArrayKind : std::uint8_t { Single = 0, Jagged = 1 };

enum class PrimitiveKind : std::uint8_t {
  None = 0,
  Boolean = 1,
  Byte = 2,
  Double = 6,
  Int16 = 7,
  Int32 = 8,
  Int64 = 9,
  SByte = 10,
  Single = 11,
  UInt16 = 14,
  UInt32 = 15,
  UInt64 = 16,
};

// None means that the value isn't written as a bare number. Enumerations get it too, and so count
// as classes further on. A Signed field of 4 bytes gives Int32.
PrimitiveKind PrimitiveOf(const FieldType& type) {
  using enum PrimitiveKind;
  const auto bySize = [&](PrimitiveKind one, PrimitiveKind two, PrimitiveKind four, PrimitiveKind eight) {
    return type.size == 1 ? one : type.size == 2 ? two : type.size == 4 ? four : eight;
  };
  switch (type.kind) {
    case FieldKind::Bool: return Boolean;
    case FieldKind::Signed: return bySize(SByte, Int16, Int32, Int64);
    case FieldKind::Unsigned: return bySize(Byte, UInt16, UInt32, UInt64);
    case FieldKind::Single: return Single;
    case FieldKind::Double: return Double;
    default: return None;
  }
}

[[noreturn]] void RaiseUnsupported() { throw NotSupportedException("An object graph can't hold such a field."); }

// An optional number is refused because bare numbers have no record kind before them: a reader
// couldn't tell a null from a number whose first byte is 10.
FieldType Required(const FieldType& type) {
  if (type.kind != FieldKind::Optional) return type;
  if (PrimitiveOf(type.element()) != PrimitiveKind::None) RaiseUnsupported();
  return type.element();
}

BinaryKind KindOf(const FieldType& type) {
  const auto required = Required(type);
  if (PrimitiveOf(required) != PrimitiveKind::None) return BinaryKind::Primitive;
  if (required.kind == FieldKind::Text) return BinaryKind::String;
  if (required.kind != FieldKind::List) return BinaryKind::Class;
  // A list of texts is a StringArray, but a list of such lists is a Class, which needs its name
  // spelled out: "String[][]".
  switch (KindOf(required.element())) {
    case BinaryKind::Primitive: return BinaryKind::PrimitiveArray;
    case BinaryKind::String: return BinaryKind::StringArray;
    default: return BinaryKind::Class;
  }
}

std::string NameOf(const FieldType& type) {
  const auto required = Required(type);
  switch (required.kind) {
    case FieldKind::List: return NameOf(required.element()) + "[]";
    case FieldKind::Record:
    case FieldKind::Enum: return required.self.FullName();
    case FieldKind::Text: return "String";
    // KindOf lets these two pass as classes. They are refused here, once their name is needed.
    case FieldKind::Map:
    case FieldKind::Reference: RaiseUnsupported();
    default: return ToString(PrimitiveOf(required));
  }
}

// One direction of the way between a record and its bytes. Both see the same calls in the same order.
class Stream {
 public:
  // Bytes that every stream has at this place.
  virtual void Fixed(const void* bytes, std::size_t size) = 0;
  // A writer reads the value behind the pointer, a reader overwrites it.
  virtual void Value(void* value, const FieldType& type) = 0;
  virtual void Text(std::string& text) = 0;
  // A writer returns the count it is given. A reader ignores that one and returns what the bytes
  // say.
  virtual std::size_t Count(std::size_t count) = 0;
  // Whether a null stands here.
  virtual bool Null(bool isNull) = 0;

  template <class T>
    requires std::is_arithmetic_v<T> || std::is_enum_v<T>
  void Fixed(T number) {
    // The number goes out as it lies in memory. The format is little-endian, so the machine has to
    // be as well.
    Fixed(&number, sizeof(number));
  }
  void Fixed(std::string text);

 protected:
  ~Stream() = default;
};

class Writer final : public Stream {
 public:
  std::string bytes;

 private:
  void Fixed(const void* data, std::size_t size) override { bytes.append(static_cast<const char*>(data), size); }
  void Value(void* value, const FieldType& type) override { Fixed(value, type.size); }
  void Text(std::string& text) override {
    auto rest = text.size();
    // The length goes out seven bits at a time, the lowest first, and a set high bit says that
    // more follows. 300 becomes AC 02.
    for (; rest > 127; rest >>= 7) bytes += static_cast<char>(rest | 128);
    bytes += static_cast<char>(rest);
    bytes += text;
  }
  std::size_t Count(std::size_t count) override {
    Stream::Fixed(static_cast<std::int32_t>(count));
    return count;
  }
  bool Null(bool isNull) override {
    if (isNull) Stream::Fixed(RecordKind::ObjectNull);
    return isNull;
  }
};

class Reader final : public Stream {
 public:
  explicit Reader(std::string_view bytes) : _rest(bytes) {
    if (bytes.size() > kLargestGraph) Fail();
  }

  void ExpectEnd() const {
    if (!_rest.empty()) Fail();
  }

 private:
  void Fixed(const void* data, std::size_t size) override {
    // Any other class name, field order or id than the walk expects ends the reading here.
    if (std::memcmp(Take(size), data, size) != 0) Fail();
  }

  void Value(void* value, const FieldType& type) override {
    const auto* const data = Take(type.size);
    // Zeroed first, because a shorter value fills only the low bytes. No value may be larger than
    // 8 bytes.
    std::uint64_t number = 0;
    std::memcpy(&number, data, type.size);
    if (type.kind == FieldKind::Bool && number > 1) Fail();
    // With names present the number is an index into them, and gaps are refused as well. A
    // negative number reads as a huge one here and fails too.
    if (type.names && (number >= type.nameCount || type.names[number].empty())) Fail();
    std::memcpy(value, data, type.size);
  }

  void Text(std::string& text) override {
    std::size_t size = 0;
    std::uint8_t part = 128;
    for (int shift = 0; part & 128; shift += 7) {
      part = static_cast<std::uint8_t>(*Take(1));
      // At most five bytes, and no zero at the end of a longer length, so that each length has one
      // spelling: AC 82 00 is refused for 300. A single zero byte is an empty text.
      if (shift > 28 || (shift > 0 && part == 0)) Fail();
      size |= std::size_t{part & 127u} << shift;
    }
    text.assign(Take(size), size);
  }

  std::size_t Count(std::size_t) override {
    // Unsigned, so that a negative count becomes a huge one and fails the check below before any
    // element is made.
    std::uint32_t count = 0;
    std::memcpy(&count, Take(sizeof(count)), sizeof(count));
    if (count > _rest.size()) Fail();  // an element takes a byte at least
    return count;
  }

  bool Null(bool) override {
    // Only looks at the byte. Unless it is a null it stays, being the record kind of the value
    // that follows.
    const bool isNull = !_rest.empty() && _rest.front() == static_cast<char>(RecordKind::ObjectNull);
    if (isNull) _rest.remove_prefix(1);
    return isNull;
  }

  const char* Take(std::size_t size) {
    if (size > _rest.size()) Fail();
    const auto* const data = _rest.data();
    _rest.remove_prefix(size);
    return data;
  }

  [[noreturn]] static void Fail() { throw FormatException("The bytes aren't a record of this class."); }

  std::string_view _rest;
};

void Stream::Fixed(std::string text) {
  Writer writer;
  // Encodes the length and the characters as Writer does, so that a reader can compare both as
  // plain bytes. The cast is needed because Writer's own overrides are private.
  static_cast<Stream&>(writer).Text(text);
  Fixed(writer.bytes.data(), writer.bytes.size());
}

struct Member {
  const char* name;
  void* value;
  const FieldType* type;
};

// Gathers the fields before any is written, since a class's description names them all ahead of
// the first value.
class Members final : public Fields {
 public:
  std::vector<Member> all;

 private:
  void Field(const char* name, void* value, const FieldType& type) override { all.push_back({name, value, &type}); }
};

// Leads a record through a stream.
class Graph {
 public:
  explicit Graph(Stream& stream) : _stream(stream) {}

  void Run(void* record, const FieldType& type) {
    _stream.Fixed(RecordKind::SerializedStreamHeader);
    for (const std::int32_t number : {kRootId, -1, 1, 0}) _stream.Fixed(number);  // the version is 1.0
    _stream.Fixed(RecordKind::BinaryLibrary);
    _stream.Fixed(kLibraryId);
    _stream.Fixed("Game");
    Object(kRootId, record, type);
    // A list may hold further lists or objects with lists, which join the end of the queue. If the
    // root has a list and then a text, they get the ids 3 and 4, yet the list's content comes
    // behind both.
    while (!_lists.empty()) {
      const auto list = _lists.front();
      _lists.pop_front();
      List(list.id, list.value, *list.type);
    }
    _stream.Fixed(RecordKind::MessageEnd);
  }

 private:
  struct PendingList {
    std::int32_t id;
    void* value;
    const FieldType* type;
  };

  void Value(void* value, const FieldType& type) {
    switch (type.kind) {
      case FieldKind::Optional: return Optional(value, type);
      case FieldKind::Text:
        _stream.Fixed(RecordKind::BinaryObjectString);
        _stream.Fixed(++_lastId);
        return _stream.Text(*static_cast<std::string*>(value));
      case FieldKind::List:  // stands behind the object that refers to it
        _stream.Fixed(RecordKind::MemberReference);
        _stream.Fixed(++_lastId);
        return _lists.push_back({_lastId, value, &type});
      case FieldKind::Enum:
      case FieldKind::Record: return Object(++_lastId, value, type);
      default: return _stream.Value(value, type);
    }
  }

  void Optional(void* value, const FieldType& type) {
    const bool isNull = type.count(value) == 0;
    // The bytes decide for a reader: an empty optional gets an element when a value follows, and a
    // full one is cleared below when a null does.
    if (!_stream.Null(isNull)) return Value(isNull ? type.add(value, {}) : type.at(value, 0), type.element());
    if (!isNull) type.clear(value);
  }

  void Object(std::int32_t id, void* value, const FieldType& type) {
    Members members;
    auto number = type;  // an enumeration is an object with one number
    // One byte gives Byte, four give Int32. The copy keeps the names, so a reader still checks the
    // number against them. It may be local because numbers are never queued.
    number.kind = type.size == 1 ? FieldKind::Unsigned : FieldKind::Signed;
    if (type.kind == FieldKind::Enum)
      members.all.push_back({"value__", value, &number});
    else
      type.visit(value, members);

    // The first object of a class describes it, the others refer to the first.
    const auto [described, isFirst] = _classes.try_emplace(&type, id);
    // If objects 4 and 5 share a class, 4 carries the description and 5 is followed by a 4. The
    // class is entered before the values are walked, so an object of the same class inside the
    // first one already refers to it.
    _stream.Fixed(isFirst ? RecordKind::ClassWithMembersAndTypes : RecordKind::ClassWithId);
    _stream.Fixed(id);
    if (isFirst)
      Describe(type, members.all);
    else
      _stream.Fixed(described->second);
    for (const auto& member : members.all) Value(member.value, *member.type);
  }

  void Describe(const FieldType& type, const std::vector<Member>& members) {
    _stream.Fixed(NameOf(type));
    _stream.Fixed(static_cast<std::int32_t>(members.size()));
    // Names, kinds and details are three separate runs over the members, not one run with all
    // three for each.
    for (const auto& member : members) _stream.Fixed(member.name);
    for (const auto& member : members) _stream.Fixed(KindOf(*member.type));
    for (const auto& member : members) DescribeKind(*member.type);
    _stream.Fixed(kLibraryId);
  }

  // The details that a kind leaves open.
  void DescribeKind(const FieldType& type) {
    switch (KindOf(type)) {
      case BinaryKind::Primitive: return _stream.Fixed(PrimitiveOf(type));
      case BinaryKind::PrimitiveArray: return _stream.Fixed(PrimitiveOf(Required(type).element()));
      case BinaryKind::Class: _stream.Fixed(NameOf(type)); return _stream.Fixed(kLibraryId);
      default: return;
    }
  }

  void List(std::int32_t id, void* value, const FieldType& type) {
    const auto& element = type.element();
    const auto kind = KindOf(type);
    _stream.Fixed(kind == BinaryKind::PrimitiveArray ? RecordKind::ArraySinglePrimitive
                  : kind == BinaryKind::StringArray  ? RecordKind::ArraySingleString
                                                     : RecordKind::BinaryArray);
    _stream.Fixed(id);
    if (kind == BinaryKind::Class) {
      _stream.Fixed(Required(element).kind == FieldKind::List ? ArrayKind::Jagged : ArrayKind::Single);
      _stream.Fixed(std::int32_t{1});  // dimension
    }
    // The count stands between the array's shape and the details of its elements.
    const auto count = _stream.Count(type.count(value));
    if (kind == BinaryKind::Class) _stream.Fixed(KindOf(element));
    if (kind != BinaryKind::StringArray) DescribeKind(element);

    // Only a reader gets here. All elements are made before the first is read, because the queue
    // keeps the addresses of inner lists, and growing later could move them.
    if (count != type.count(value)) {
      type.clear(value);
      for (std::size_t i = 0; i < count; ++i) type.add(value, {});
    }
    for (std::size_t i = 0; i < count; ++i) Value(type.at(value, i), element);
  }

  Stream& _stream;
  // 1 and 2 belong to the root and the library, so the first id given out is 3.
  std::int32_t _lastId = kLibraryId;
  // The key is the address of the type, not its content. A copied FieldType would count as a new
  // class and be described again.
  std::unordered_map<const FieldType*, std::int32_t> _classes;
  std::deque<PendingList> _lists;
};

}  // namespace

std::string WriteObjectGraph(const void* record, const FieldType& type) {
  Writer writer;
  Graph(writer).Run(const_cast<void*>(record), type);  // a writer changes nothing
  return std::move(writer.bytes);
}

// Fills the record while it reads. After an exception some fields may already have changed, so the
// record shouldn't be used then.
void ReadObjectGraph(std::string_view bytes, void* record, const FieldType& type) {
  Reader reader(bytes);
  Graph(reader).Run(record, type);
  reader.ExpectEnd();
}

}  // namespace game
