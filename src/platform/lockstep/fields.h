// The way from components' lists of fields to what lies in a frame.
#pragma once

#include <functional>

#include "platform/core/fields.h"
#include "platform/lockstep/storage.h"

namespace game::lockstep::detail {

// While it lives, collections that are visited on this thread are looked up, and made, in this storage.
class VisitScope {
 public:
  explicit VisitScope(Storage& storage);
  ~VisitScope();
  VisitScope(const VisitScope&) = delete;

 private:
  Storage* const _outer;
};

bool IsCollection(const FieldType& type);

// Calls back for each field of a record, one level deep.
template <class Callback>
class Each final : public Fields {
 public:
  explicit Each(Callback& callback) : _callback(callback) {}

 private:
  void Field(const char*, void* value, const FieldType& type) override { _callback(type, value); }

  Callback& _callback;
};

// The parts of a record, or the elements of an array or collection.
template <class Callback>
void ForEachPart(const FieldType& type, void* value, Callback callback) {
  if (type.kind == FieldKind::Record) {
    Each<Callback> each(callback);
    type.visit(value, each);
  } else if (type.element) {
    for (std::size_t i = 0; i < type.count(value); ++i) callback(type.element(), type.at(value, i));
  }
}

bool HasCollections(const FieldType& type, void* value);
// With all that they hold themselves; except those that `kept`, another value of the type, names too.
void FreeCollections(Storage& storage, const FieldType& type, void* value, const void* kept = nullptr);

// Makes a value that was copied from another storage one of this storage: gives it collections of its own and turns
// numbers of the map's entities into references.
using FindOnMap = std::function<EntityRef(std::int32_t number)>;
void Settle(Storage& storage, const Storage& from, const FieldType& type, void* value, const FindOnMap& findOnMap);

}  // namespace game::lockstep::detail
