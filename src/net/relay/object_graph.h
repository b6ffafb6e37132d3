// Records in the remoting binary format [MS-NRBF], as players of one room exchange them.
#pragma once

#include <string>
#include <string_view>

#include "platform/core/fields.h"

namespace game {

// The stream names the record's class, its fields and theirs, and holds their values. Texts and lists that may be
// absent are optional fields. References and maps aren't supported.
std::string WriteObjectGraph(const void* record, const FieldType& type);

// Reads what WriteObjectGraph wrote for a record of the same class, and nothing else: any other class, order or
// reference, a value that its field can't have, and a stream beyond 256 KB raise a FormatException. The bytes come from
// other players, so none of them decides what is made.
void ReadObjectGraph(std::string_view bytes, void* record, const FieldType& type);

}  // namespace game
