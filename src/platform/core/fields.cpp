/*
 * Compares and copies values whose types are known only through a FieldType, recursing through
 * records and collections down to single values. A record is opened by having it show its fields
 * to a visitor: FieldList gathers them for a comparison, RecordCopier copies each one as it is
 * shown.
 */
#include "platform/core/fields.h"

#include <algorithm>
#include <cstring>

namespace game {
namespace {

// Two records can't be visited in step, so each is listed first and the lists are then compared.
// The entries point into the record and must not outlive it.
class FieldList final : public Fields {
 public:
  FieldList(const void* record, const FieldType& type) { type.Visit(record, *this); }

  std::vector<std::pair<void*, const FieldType*>> all;

 private:
  void Field(const char*, void* value, const FieldType& type) override { all.emplace_back(value, &type); }
};

// A field stands at the same place in both records.
class RecordCopier final : public Fields {
 public:
  RecordCopier(const void* from, void* to, const CopiedReference& copied)
      : _from(static_cast<const char*>(from)), _to(static_cast<char*>(to)), _copied(copied) {}

 private:
  void Field(const char*, void* value, const FieldType& type) override {
    // The visited record is the target, so a field 8 bytes into it is read from 8 bytes into the
    // source.
    CopyFields(_from + (static_cast<char*>(value) - _to), value, type, _copied);
  }

  const char* _from;
  char* _to;
  const CopiedReference& _copied;
};

}  // namespace

bool EqualFields(const void* a, const void* b, const FieldType& type) {
  switch (type.kind) {
    // Compared as numbers, not bytes: 0.0 equals -0.0, and NaN differs even from itself.
    case FieldKind::Single: return *static_cast<const float*>(a) == *static_cast<const float*>(b);
    case FieldKind::Double: return *static_cast<const double*>(a) == *static_cast<const double*>(b);
    case FieldKind::Text: return *static_cast<const std::string*>(a) == *static_cast<const std::string*>(b);
    case FieldKind::Record: {
      const FieldList x(a, type);
      const FieldList y(b, type);
      return std::equal(x.all.begin(), x.all.end(), y.all.begin(), y.all.end(), [](const auto& one, const auto& other) {
        return EqualFields(one.first, other.first, *one.second);
      });
    }
    case FieldKind::List:
    case FieldKind::Map:
    case FieldKind::Optional: {
      // An optional counts 0 or 1, so an empty and a filled one already differ here.
      const auto count = type.count(a);
      if (count != type.count(b)) return false;
      for (std::size_t i = 0; i < count; ++i) {
        if (type.keyAt && type.keyAt(a, i) != type.keyAt(b, i)) return false;
        if (!EqualFields(type.At(a, i), type.At(b, i), type.element())) return false;
      }
      return true;
    }
    // Numbers, enumerations and trivially copyable values bring no `equal` and are compared by
    // their bytes.
    default: return type.equal ? type.equal(a, b) : std::memcmp(a, b, type.size) == 0;
  }
}

void CopyFields(const void* from, void* to, const FieldType& type, const CopiedReference& copied) {
  switch (type.kind) {
    case FieldKind::Text: *static_cast<std::string*>(to) = *static_cast<const std::string*>(from); break;
    case FieldKind::Record: {
      RecordCopier copier(from, to, copied);
      type.visit(to, copier);
      break;
    }
    case FieldKind::List:
    case FieldKind::Map:
    case FieldKind::Optional:
      // The target is emptied first, so it must not be the source itself. A fixed array keeps its
      // length and gets default elements.
      type.clear(to);
      for (std::size_t i = 0; i < type.count(from); ++i)
        CopyFields(type.At(from, i), type.add ? type.add(to, type.keyAt ? type.keyAt(from, i) : "") : type.at(to, i),
                   type.element(), copied);
      break;
    case FieldKind::Reference:
      type.copy(from, to);
      // Called after the copy, so that a change it makes to the reference stays.
      if (copied) copied(to, type);
      break;
    default:
      if (type.copy)
        type.copy(from, to);
      else
        std::memcpy(to, from, type.size);
  }
}

}  // namespace game
