// Records of the game's own that players of a room exchange through the relay: as properties of the room and its
// players and as the content of events.
//
//   RegisterSessionCustomType<RoomPlayerProfile>(builder, 0);
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>

#include "net/relay/object_graph.h"
#include "platform/core/container.h"

namespace game {

// One such record, known to the relay by its code. The container has all of them.
class ISessionCustomType : public virtual Object {
 public:
  virtual std::uint8_t TypeCode() const = 0;
  virtual Type RecordType() const = 0;
  virtual std::string Serialize(const void* record) const = 0;
  // Raises a FormatException for anything but such a record.
  virtual std::shared_ptr<void> Deserialize(std::string_view bytes) const = 0;
};

template <class T>
class SessionCustomTypeSerializer final : public Implements<ISessionCustomType> {
 public:
  explicit SessionCustomTypeSerializer(std::uint8_t typeCode) : _typeCode(typeCode) {}

  std::uint8_t TypeCode() const override { return _typeCode; }
  Type RecordType() const override { return Type::Of<T>(); }
  std::string Serialize(const void* record) const override { return WriteObjectGraph(record, FieldTypeOf<T>()); }
  std::shared_ptr<void> Deserialize(std::string_view bytes) const override {
    auto record = std::make_shared<T>();
    ReadObjectGraph(bytes, record.get(), FieldTypeOf<T>());
    return record;
  }

 private:
  std::uint8_t _typeCode;
};

template <class T>
void RegisterSessionCustomType(ContainerBuilder& builder, std::uint8_t typeCode) {
  builder.Register<SessionCustomTypeSerializer<T>>(Lifetime::Singleton, typeCode).AsImplementedInterfaces();
}

}  // namespace game
