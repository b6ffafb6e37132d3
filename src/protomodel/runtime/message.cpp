/*
 * Reads and writes messages by their tables of fields. Reading finds the field of each tag and
 * lets its function store the value at the field's offset; what no field takes goes to
 * UnknownFields as raw bytes. Writing runs from the last field to the first, because Writer fills
 * its buffer from the end. Threads share one spare Writer, which changes hands by atomic exchange.
 */
#include "protomodel/runtime/message.h"

#include <atomic>
#include <memory>

#include "platform/core/errors.h"
#include "protomodel/runtime/codec.h"

namespace protomodel {

void UnknownFields::Add(std::string_view field) {
  if (!_fields) _fields = new std::vector<Bytes>();
  auto& [head, tail] = _fields->emplace_back();
  // A field of ten bytes puts eight into the head and two into the tail. A filled head isn't 0,
  // because reading refuses a tag that begins with a zero byte.
  if (field.size() >= sizeof(head)) field.remove_prefix(field.copy(reinterpret_cast<char*>(&head), sizeof(head)));
  tail = field;
}

void UnknownFields::Write(Writer& writer) const {
  if (!_fields) [[likely]]
    return;
  // Last field first and tail before head, so that the bytes come out in the order in which they
  // were read.
  for (auto field = _fields->rbegin(); field != _fields->rend(); ++field) {
    writer.Bytes(field->tail);
    if (field->head != 0) writer.Fixed(field->head);
  }
}

namespace detail {
namespace {

void* At(Message& message, std::size_t offset) { return reinterpret_cast<std::byte*>(&message) + offset; }
const void* At(const Message& message, std::size_t offset) { return At(const_cast<Message&>(message), offset); }

// Fields mostly arrive in the order of their numbers: the search goes on where the last one ended.
const Field* Find(const MessageType& type, const Field* from, std::uint32_t number) {
  const auto* const end = type.fields.data() + type.fields.size();
  // Needs a table in ascending order: after field 5, a tag of field 2 starts again from the front,
  // while another 5 stays where it is.
  if (from == end || from->number > number) from = type.fields.data();
  while (from != end && from->number < number) ++from;
  return from;
}

// Fresh pages for a large message cost more than writing it: one writer is kept, for whichever thread comes first.
std::string Written(const Message& message, const MessageType& type, bool sorted) {
  static constinit std::atomic<Writer*> s_spare = nullptr;
  std::unique_ptr<Writer> writer(s_spare.exchange(nullptr));
  if (!writer) writer = std::make_unique<Writer>();
  writer->Reset(sorted);
  Write(*writer, message, type);
  auto bytes = writer->Text();
  // If another thread has left its writer meanwhile, the exchange returns that one, and it is
  // deleted.
  delete s_spare.exchange(writer.release());
  return bytes;
}

}  // namespace

void RaiseMissing(std::string_view type) {
  throw game::MissingReferenceException("The " + std::string(type) + " is absent.");
}

void RaiseMissingKey(std::string_view key) {
  throw game::KeyNotFoundException("The map has no key " + std::string(key) + ".");
}
void RaiseMissingKey(std::int64_t key) { RaiseMissingKey(std::to_string(key)); }

void Read(Reader& reader, Message& message, const MessageType& type) {
  const auto* const end = type.fields.data() + type.fields.size();
  const auto* field = type.fields.data();
  while (!reader.AtEnd()) {
    const auto* const start = reader.Position();
    const auto tag = reader.ReadTag();
    field = Find(type, field, tag.Number());
    // A read function that returns false must leave the reader right behind the tag, where Skip
    // begins.
    if (field != end && field->number == tag.Number() && field->read(reader, tag.Type(), At(message, field->offset)))
      continue;
    reader.Skip(tag);
    static_cast<UnknownFields*>(At(message, type.unknownFields))
        ->Add({start, static_cast<std::size_t>(reader.Position() - start)});
  }
}

void Write(Writer& writer, const Message& message, const MessageType& type) {
  // Written first, these end up behind the known fields.
  static_cast<const UnknownFields*>(At(message, type.unknownFields))->Write(writer);
  for (auto field = type.fields.rbegin(); field != type.fields.rend(); ++field)
    field->write(writer, field->number, At(message, field->offset));
}

void Read(std::string_view bytes, Message& message, const MessageType& type) {
  Reader reader(bytes);
  Read(reader, message, type);
}

std::string Write(const Message& message, const MessageType& type) { return Written(message, type, false); }
std::string WriteSorted(const Message& message, const MessageType& type) { return Written(message, type, true); }

}  // namespace detail
}  // namespace protomodel
