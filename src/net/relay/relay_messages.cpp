/*
 * Turns messages into bytes and back, and computes the proof that answers a challenge. Encode
 * writes the message's place in the variant, then its Visit hands the fields to a MessageWriter.
 * Decode reads the place, makes an empty message of that type and lets the same Visit fill it
 * through a MessageReader. Neither field names nor kinds are written, so both ends need the same
 * Visit functions and the same order in the variant.
 */
#include "net/relay/relay_messages.h"

#include <openssl/hmac.h>

#include <cstring>
#include <utility>

namespace game::relay {
namespace {

// A message is its fields in their order. Numbers take seven bits a byte; texts, lists and maps begin with their size.
class MessageWriter final : public Fields {
 public:
  std::string bytes;

  // The lowest seven bits go first, and a set high bit says that another byte follows: 300 becomes
  // 0xAC 0x02.
  void Number(std::uint64_t number) {
    for (; number >= 0x80; number >>= 7) bytes += static_cast<char>(number | 0x80);
    bytes += static_cast<char>(number);
  }

 private:
  void Text(const std::string& text) {
    Number(text.size());
    bytes += text;
  }

  void Field(const char* name, void* value, const FieldType& type) override {
    switch (type.kind) {
      case FieldKind::Text: return Text(*static_cast<std::string*>(value));
      case FieldKind::Record: return type.visit(value, *this);
      case FieldKind::List:
      case FieldKind::Map:
        Number(type.count(value));
        for (std::size_t i = 0; i < type.count(value); ++i) {
          if (type.kind == FieldKind::Map) Text(type.keyAt(value, i));
          Field(name, type.at(value, i), type.element());
        }
        return;
      default:
        // Bools and numbers end up here, and may take eight bytes at most. On a little-endian
        // machine the copy gives the value without extending its sign: an int32 of -1 becomes
        // 0xFFFFFFFF, which takes five bytes.
        std::uint64_t number = 0;
        std::memcpy(&number, value, type.size);
        Number(number);
    }
  }
};

class MessageReader final : public Fields {
 public:
  explicit MessageReader(std::string_view bytes) : _rest(bytes) {}

  bool IsAtEnd() const { return _rest.empty(); }

  std::uint64_t Number() {
    std::uint64_t number = 0;
    // The shifts run from 0 to 63, so a number has ten bytes at most. Running out of input and a
    // tenth byte that still announces another both lead to the exception.
    for (int shift = 0; shift < 64 && !_rest.empty(); shift += 7) {
      const auto byte = static_cast<std::uint8_t>(_rest.front());
      _rest.remove_prefix(1);
      number |= std::uint64_t{byte & 0x7Fu} << shift;
      if (byte < 0x80) return number;
    }
    throw FormatException("A number of the relay's message doesn't end.");
  }

 private:
  // Every element takes at least a byte, so no size can exceed what is left.
  std::size_t Size() {
    const auto size = Number();
    if (size > _rest.size()) throw FormatException("The relay's message is too short.");
    return size;
  }

  std::string_view Text() {
    const auto size = Size();
    return std::exchange(_rest, _rest.substr(size)).substr(0, size);
  }

  void Field(const char* name, void* value, const FieldType& type) override {
    switch (type.kind) {
      case FieldKind::Text: *static_cast<std::string*>(value) = Text(); return;
      case FieldKind::Record: return type.visit(value, *this);
      // A bool may only hold 0 or 1, so the number is compared instead of copied: a 2 on the wire
      // becomes true.
      case FieldKind::Bool: *static_cast<bool*>(value) = Number() != 0; return;
      case FieldKind::List:
      case FieldKind::Map:
        // A map's key is read just before its element, as the writer put them. A list adds its
        // elements with an empty key.
        for (auto count = Size(); count > 0; --count)
          Field(name, type.add(value, type.kind == FieldKind::Map ? Text() : ""), type.element());
        return;
      // Undoes the writer's copy by taking only the lowest type.size bytes: 0xFFFFFFFF becomes -1
      // again in an int32.
      default: const auto number = Number(); std::memcpy(value, &number, type.size);
    }
  }

  // Points into the caller's bytes, which must outlive the reader, and shrinks from the front as
  // they are read.
  std::string_view _rest;
};

// Finds the type for an index known only at run time by comparing it with 0, 1, 2 and so on. For
// 1, the second step makes a Ping with its default values. An index past the last type raises the
// exception.
template <std::size_t Index = 0>
Message EmptyMessage(std::uint64_t index) {
  if constexpr (Index == std::variant_size_v<Message>)
    throw FormatException("The relay has no such message.");
  else
    return index == Index ? Message(std::in_place_index<Index>) : EmptyMessage<Index + 1>(index);
}

}  // namespace

std::span<const Enumerator> EnumeratorsOf(JoinCode) {
  static constexpr Enumerator kCodes[] = {
      {32746, "AlreadyActive"}, {32748, "NotAmongInactive"}, {32757, "OtherVersion"}, {32758, "NoSuchRoom"},
      {32764, "RoomClosed"},    {32765, "RoomFull"},         {32766, "RoomExists"}};
  return kCodes;
}

// The order of the calls, here and in the Visits below, is the order on the wire. Whoever swaps,
// adds or removes one must change both ends together.
void RoomOptions::Visit(Fields& fields) {
  fields("maxPlayers", maxPlayers);
  fields("isOpen", isOpen);
  fields("isVisible", isVisible);
}

void Order::Visit(Fields& fields) {
  fields("seat", seat);
  fields("isPlayerData", isPlayerData);
  fields("bytes", bytes);
}

void TickInput::Visit(Fields& fields) {
  fields("tick", tick);
  fields("seat", seat);
  fields("kind", kind);
  fields("actor", actor);
  fields("bytes", bytes);
}

void Hello::Visit(Fields& fields) {
  fields("userId", userId);
  fields("version", version);
  fields("proof", proof);
}

void Ping::Visit(Fields& fields) { fields("number", number); }

void Enter::Visit(Fields& fields) {
  fields("mode", mode);
  fields("room", room);
  fields("options", options);
}

void Leave::Visit(Fields& fields) { fields("keepsPlace", keepsPlace); }

void SetProperties::Visit(Fields& fields) {
  fields("actor", actor);
  fields("changes", changes);
}

void SetOptions::Visit(Fields& fields) { fields("options", options); }

void RoomEvent::Visit(Fields& fields) {
  fields("code", code);
  fields("sender", sender);
  fields("content", content);
}

void AskSeats::Visit(Fields& fields) {
  fields("playerCount", playerCount);
  fields("setup", setup);
}

void Orders::Visit(Fields& fields) {
  fields("first", first);
  fields("orders", orders);
}

void Challenge::Visit(Fields& fields) { fields("bytes", bytes); }

void Region::Visit(Fields& fields) {
  fields("code", code);
  fields("host", host);
  fields("port", port);
}

void RegionList::Visit(Fields& fields) { fields("regions", regions); }

void RoomList::Visit(Fields& fields) { fields("names", names); }

void Entered::Visit(Fields& fields) {
  fields("room", room);
  fields("options", options);
  fields("actor", actor);
  fields("master", master);
  fields("isCreated", isCreated);
}

void EnterFailed::Visit(Fields& fields) { fields("code", code); }

void MemberChanged::Visit(Fields& fields) {
  fields("actor", actor);
  fields("userId", userId);
  fields("presence", presence);
}

void MasterChanged::Visit(Fields& fields) { fields("actor", actor); }

void Started::Visit(Fields& fields) {
  fields("players", players);
  fields("setup", setup);
  fields("seats", seats);
}

void Inputs::Visit(Fields& fields) {
  fields("lastTick", lastTick);
  fields("count", count);
  fields("first", first);
  fields("inputs", inputs);
}

void Goodbye::Visit(Fields& fields) {
  fields("reason", reason);
  fields("mayReturn", mayReturn);
}

// A Ping with the number 5 becomes two bytes: 1 for its place in the variant, then 5.
std::string Encode(const Message& message) {
  MessageWriter writer;
  writer.Number(message.index());
  // Visit isn't const because the reader fills fields through it. The writer only reads them, so
  // the message stays unchanged.
  std::visit([&](auto& content) { content.Visit(writer); }, const_cast<Message&>(message));
  return std::move(writer.bytes);
}

Message Decode(std::string_view bytes) {
  if (bytes.size() > kLargestMessage) throw FormatException("The relay's message is too large.");
  MessageReader reader(bytes);
  auto message = EmptyMessage(reader.Number());
  std::visit([&](auto& content) { content.Visit(reader); }, message);
  // Bytes left over show that the fields didn't fit the message, even if each of them could be
  // read.
  if (!reader.IsAtEnd()) throw FormatException("The relay's message is too long.");
  return message;
}

std::string ProofOf(std::string_view secret, std::string_view challenge) {
  const auto text = "relay " + std::string(challenge);  // Such a proof is good for nothing else.
  unsigned char proof[EVP_MAX_MD_SIZE];
  unsigned size = 0;
  HMAC(EVP_sha256(), secret.empty() ? "" : secret.data(), static_cast<int>(secret.size()),
       reinterpret_cast<const unsigned char*>(text.data()), text.size(), proof, &size);
  // These are the 32 raw bytes of the HMAC, not text. Both ends are given because zeros may be
  // among them.
  return {proof, proof + size};
}

}  // namespace game::relay
