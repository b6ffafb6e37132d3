// A plugin for protoc that writes the messages of the schema files as plain structs: a header and a source for each
// file. What the structs can do stands in protomodel/runtime; here is only what differs from message to message.
//
// protoc --protomodel_opt=FILE names a list of the hand-written headers, "player/profile.h" for example: the fields of
// such a message go into a struct that the hand-written class derives from.
//
// With the option "schemas" it writes what concerns all files at once: their descriptors in one source, and a header
// that visits all messages, for tests.
#include <google/protobuf/compiler/code_generator.h>
#include <google/protobuf/compiler/plugin.h>
#include <google/protobuf/descriptor.h>
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/io/printer.h>
#include <google/protobuf/io/zero_copy_stream.h>

#include <cctype>
#include <fstream>
#include <functional>
#include <map>
#include <memory>
#include <set>
#include <string>
#include <vector>

namespace {

using namespace google::protobuf;  // NOLINT: this program is about little else
using io::Printer;
using Kind = FieldDescriptor::CppType;

// Names

std::string Replaced(std::string text, const std::string& from, const std::string& to) {
  // The search goes on behind the inserted text, so a replacement that contains the sought text
  // isn't replaced again. The sought text must not be empty. "a.b.c" becomes "a::b::c".
  for (std::size_t at = 0; (at = text.find(from, at)) != std::string::npos; at += to.size())
    text.replace(at, from.size(), to);
  return text;
}

std::string NameOf(const std::string& name) {
  // A field named "class" becomes the member class_. This concerns C++ names alone: the names that
  // the tables and visitors carry stay as the schema spells them.
  static const std::set<std::string> s_reserved{
      "and",     "auto",    "bool",      "break",    "case",     "catch",  "char",   "class",   "const",  "continue",
      "default", "delete",  "do",        "double",   "else",     "enum",   "export", "extern",  "false",  "float",
      "for",     "friend",  "goto",      "if",       "inline",   "int",    "long",   "new",     "not",    "operator",
      "or",      "private", "protected", "public",   "register", "return", "short",  "signed",  "sizeof", "static",
      "struct",  "switch",  "template",  "this",     "throw",    "true",   "try",    "typedef", "union",  "unsigned",
      "using",   "virtual", "void",      "volatile", "while",    "xor"};
  return s_reserved.contains(name) ? name + "_" : name;
}

std::string NamespaceOf(const FileDescriptor* file) {
  // The standard messages of protobuf are taken from the runtime, where they stand in its own
  // namespace.
  return file->package() == "google.protobuf" ? "protomodel" : Replaced(file->package(), ".", "::");
}

// A nested type stands beside the message that it belongs to, so that headers can declare it.
template <class Type>
std::string LocalName(const Type* type) {
  // Inner inside Middle inside Outer becomes Outer_Middle_Inner.
  return type->containing_type() ? LocalName(type->containing_type()) + "_" + type->name() : type->name();
}

template <class Type>
std::string FullName(const Type* type) {
  return NamespaceOf(type->file()) + "::" + LocalName(type);
}

std::string HeaderOf(const FileDescriptor* file) {
  // Must agree with the file name that Generate writes to: "player/profile.proto" gives
  // "player/profile.proto.h".
  return file->package() == "google.protobuf" ? "protomodel/runtime/well_known.h" : "protomodel/" + file->name() + ".h";
}

// "player/profile.h" for the message Profile of player/profile.proto
std::string HandWrittenHeaderOf(const Descriptor* message) {
  auto path = message->file()->name();
  // Keeps the folder with its slash. Without a slash, rfind gives npos, adding one wraps to 0, and
  // the whole name is erased.
  path.erase(path.rfind('/') + 1);
  const auto name = LocalName(message);
  for (std::size_t i = 0; i < name.size(); ++i) {
    const auto isUpper = [&](std::size_t at) { return at < name.size() && std::isupper(name[at]) != 0; };
    // A capital starts a word after a character that isn't one, or as the last of a row of
    // capitals before something else: InGameEvent gives in_game_event, and HTTPServer gives
    // http_server. The underscore of a nested name isn't doubled, so Outer_Inner gives
    // outer_inner.
    const bool startsWord =
        isUpper(i) && i > 0 && name[i - 1] != '_' && (!isUpper(i - 1) || (i + 1 < name.size() && !isUpper(i + 1)));
    if (startsWord) path += '_';
    path += static_cast<char>(std::tolower(name[i]));
  }
  return path + ".h";
}

// Types of members

std::string ValueType(const FieldDescriptor* field) {
  switch (field->cpp_type()) {
    case Kind::CPPTYPE_INT32: return "std::int32_t";
    case Kind::CPPTYPE_INT64: return "std::int64_t";
    case Kind::CPPTYPE_UINT32: return "std::uint32_t";
    case Kind::CPPTYPE_UINT64: return "std::uint64_t";
    case Kind::CPPTYPE_DOUBLE: return "double";
    case Kind::CPPTYPE_FLOAT: return "float";
    case Kind::CPPTYPE_BOOL: return "bool";
    // Covers bytes as well, which have the same C++ type in protobuf; CodecOf tells the two apart.
    case Kind::CPPTYPE_STRING: return "String";
    case Kind::CPPTYPE_ENUM: return FullName(field->enum_type());
    // The wrapper lets a struct hold a message that is only declared so far, be it from another
    // file or the struct itself.
    case Kind::CPPTYPE_MESSAGE: return "Part<" + FullName(field->message_type()) + ">";
  }
  return {};
}

std::string MemberType(const FieldDescriptor* field) {
  // Has to be asked first, since a map field also counts as repeated: its entries are messages
  // with a key and a value.
  if (field->is_map()) {
    const auto* const key = field->message_type()->map_key();
    const auto keyType = key->cpp_type() == Kind::CPPTYPE_STRING ? "std::string" : ValueType(key);
    return "Map<" + keyType + ", " + ValueType(field->message_type()->map_value()) + ">";
  }
  // Comes before the general case, which would make it a plain vector.
  if (field->is_repeated() && field->cpp_type() == Kind::CPPTYPE_DOUBLE) return "Doubles";
  if (field->is_repeated()) return "std::vector<" + ValueType(field) + ">";
  return ValueType(field);
}

std::string VariantType(const OneofDescriptor* oneof) {
  // The empty state takes index 0, so the alternatives are one further along than the fields in
  // the oneof. CodecOf relies on this shift. They have to be told apart by index, because two
  // fields may have the same type.
  std::string type = "std::variant<std::monostate";
  for (int i = 0; i < oneof->field_count(); ++i) type += ", " + ValueType(oneof->field(i));
  return type + ">";
}

// The constructors are defaulted, so a number or an enum without an initializer would hold an
// arbitrary value. Types that construct themselves need nothing.
const char* InitialValue(const FieldDescriptor* field) {
  if (field->is_repeated()) return "";
  switch (field->cpp_type()) {
    case Kind::CPPTYPE_STRING:
    case Kind::CPPTYPE_MESSAGE: return "";
    case Kind::CPPTYPE_BOOL: return " = false";
    case Kind::CPPTYPE_ENUM: return "{}";
    default: return " = 0";
  }
}

std::string MemberName(const FieldDescriptor* field) {
  // The "real" one leaves out the oneof that protobuf invents for an optional field. The fields of
  // a true oneof share one member and so get the same name here.
  const auto* const oneof = field->real_containing_oneof();
  return NameOf(oneof ? oneof->name() : field->name());
}

// Why the field can't be generated; nothing when it can.
std::string FaultOf(const FieldDescriptor* field) {
  if (field->is_map()) {
    // The key and value are fields of the entry message and go through the same checks; the first
    // fault is the one reported.
    auto fault = FaultOf(field->message_type()->map_key());
    return fault.empty() ? FaultOf(field->message_type()->map_value()) : fault;
  }
  // A message can be absent by itself, while a plain number has no value left that means "not
  // set".
  if (field->has_optional_keyword() && !field->message_type())
    return field->full_name() + ": only messages can be optional yet";
  // Types that break out of the switch are refused below it; those that return are accepted.
  switch (field->type()) {
    case FieldDescriptor::TYPE_SINT32:
    case FieldDescriptor::TYPE_SINT64:
    case FieldDescriptor::TYPE_FIXED32:
    case FieldDescriptor::TYPE_FIXED64:
    case FieldDescriptor::TYPE_SFIXED32:
    case FieldDescriptor::TYPE_SFIXED64:
    case FieldDescriptor::TYPE_GROUP: break;
    case FieldDescriptor::TYPE_BOOL:
      // A repeated one would become std::vector<bool>, whose elements aren't real bools in memory.
      if (!field->is_repeated()) return {};
      break;
    case FieldDescriptor::TYPE_BYTES:  // only in a member of its own
      // Bytes need a codec named for the member as a whole. In a vector, a variant or the value of
      // a map, CodecOf has no place to name it.
      if (!field->is_repeated() && !field->real_containing_oneof() && !field->containing_type()->options().map_entry())
        return {};
      break;
    default: return {};
  }
  return field->full_name() + ": the messages have no such type of field yet";
}

// Traversal

using Messages = std::vector<const Descriptor*>;

void AddMessages(const Descriptor* message, Messages& all) {
  // Entries of maps are messages that protobuf makes up; they become a Map member and get no
  // struct.
  if (message->options().map_entry()) return;
  // Nested messages, however deep, come before the one that holds them.
  for (int i = 0; i < message->nested_type_count(); ++i) AddMessages(message->nested_type(i), all);
  all.push_back(message);
}

Messages MessagesOf(const FileDescriptor* file) {
  Messages all;
  for (int i = 0; i < file->message_type_count(); ++i) AddMessages(file->message_type(i), all);
  return all;
}

std::vector<const EnumDescriptor*> EnumsOf(const FileDescriptor* file) {
  std::vector<const EnumDescriptor*> all;
  for (int i = 0; i < file->enum_type_count(); ++i) all.push_back(file->enum_type(i));
  // MessagesOf has already gone down the nesting, so one level of enums per message is enough.
  for (const auto* message : MessagesOf(file))
    for (int i = 0; i < message->enum_type_count(); ++i) all.push_back(message->enum_type(i));
  return all;
}

// In the order of their numbers.
std::vector<const FieldDescriptor*> FieldsOf(const Descriptor* message) {
  // The map does the sorting, and numbers are unique within a message, so no field is lost.
  std::map<int, const FieldDescriptor*> fields;
  for (int i = 0; i < message->field_count(); ++i) fields[message->field(i)->number()] = message->field(i);
  std::vector<const FieldDescriptor*> all;
  for (const auto& [number, field] : fields) all.push_back(field);
  return all;
}

int AlignmentOf(const FieldDescriptor* field) {
  // Maps are included, being repeated. The fields of a oneof all answer alike because they share
  // one variant, whatever each would need alone.
  if (field->is_repeated() || field->real_containing_oneof()) return 8;
  switch (field->cpp_type()) {
    case Kind::CPPTYPE_BOOL: return 1;
    case Kind::CPPTYPE_INT32:
    case Kind::CPPTYPE_UINT32:
    case Kind::CPPTYPE_FLOAT:
    case Kind::CPPTYPE_ENUM: return 4;
    default: return 8;
  }
}

// In the order in which they leave no gaps in a struct.
std::vector<const FieldDescriptor*> MembersOf(const Descriptor* message) {
  // For a bool, a 64-bit and a 32-bit number in that order, the three alone would take 24 bytes;
  // sorted as 64-bit, 32-bit, bool they take 16. Within one alignment the order of the numbers
  // stays.
  std::vector<const FieldDescriptor*> all;
  for (const int alignment : {8, 4, 1})
    for (const auto* field : FieldsOf(message))
      if (AlignmentOf(field) == alignment) all.push_back(field);
  return all;
}

// What the field holds: for a map, the value of its entries.
const FieldDescriptor* ValueOf(const FieldDescriptor* field) {
  return field->is_map() ? field->message_type()->map_value() : field;
}

// The code for one schema file.
class File {
 public:
  // Both are kept by reference or pointer and have to outlive this object.
  File(const FileDescriptor* file, const std::set<std::string>& handWritten) : _file(file), _handWritten(handWritten) {}

  void WriteHeader(Printer& out) const {
    out.Print(
        "// Generated from $file$.\n"
        "#pragma once\n\n"
        "#include <cstdint>\n"
        "#include <string>\n"
        "#include <variant>\n"
        "#include <vector>\n\n"
        "#include \"platform/core/enum_names.h\"\n"
        "#include \"protomodel/runtime/doubles.h\"\n"
        "#include \"protomodel/runtime/map.h\"\n"
        "#include \"protomodel/runtime/message.h\"\n"
        "#include \"protomodel/runtime/part.h\"\n\n",
        "file", _file->name());
    // Goes before the file's own namespace is opened, since these types may belong to other ones.
    WriteForeignDeclarations(out);
    out.Print("namespace $namespace$ {\n", "namespace", NamespaceOf(_file));
    // Enums are written before the structs, whose members hold them by value.
    for (const auto* type : EnumsOf(_file)) WriteEnum(out, type);
    out.Print("\n");
    // Declaring the messages up front lets them refer to each other in any order, and in circles.
    // The name is that of the finished type, even where the struct written below holds just its
    // fields.
    for (const auto* message : MessagesOf(_file)) out.Print("struct $name$;\n", "name", LocalName(message));
    for (const auto* message : MessagesOf(_file)) WriteStruct(out, message);
    out.Print("\n}  // namespace $namespace$\n", "namespace", NamespaceOf(_file));
    // The extern form tells code that includes the header not to instantiate Part itself; the
    // source does it once.
    WriteParts(out, "extern ");
  }

  void WriteSource(Printer& out) const {
    // The source creates, copies and destroys parts, so it needs their full definitions and not
    // the declarations that were enough for the header. The set removes repeats and keeps the
    // order stable.
    std::set<std::string> headers;
    for (const auto* message : MessagesOf(_file)) {
      AddHeaders(message, headers);
      for (const auto* field : FieldsOf(message))
        if (const auto* const part = ValueOf(field)->message_type()) AddHeaders(part, headers);
    }
    out.Print("// Generated from $file$.\n#include \"$header$\"\n\n#include <cstddef>\n\n", "file", _file->name(),
              "header", HeaderOf(_file));
    for (const auto& header : headers) out.Print("#include \"$header$\"\n", "header", header);
    // The descriptors are defined in the source that the option "schemas" writes, so both have to
    // be linked together.
    out.Print(
        "#include \"protomodel/runtime/codec.h\"\n\n"
        "namespace protomodel {\nextern const std::string_view kSchemas;\n}\n\n"
        "namespace $namespace$ {\n",
        "namespace", NamespaceOf(_file));
    for (const auto* type : EnumsOf(_file)) WriteNames(out, type);
    for (const auto* message : MessagesOf(_file)) WriteMembers(out, message);
    out.Print("\n}  // namespace $namespace$\n", "namespace", NamespaceOf(_file));
    // The same lines without the keyword are the definitions that the header promised.
    WriteParts(out, "");
  }

 private:
  bool IsHandWritten(const Descriptor* message) const { return _handWritten.contains(HandWrittenHeaderOf(message)); }

  // The struct that holds the fields: the message itself, or what its hand-written class derives from.
  std::string StructOf(const Descriptor* message) const {
    // InGameEvent is an example: its fields go into InGameEventFields, and the class in
    // events/in_game_event.h derives from that.
    return LocalName(message) + (IsHandWritten(message) ? "Fields" : "");
  }

  void AddHeaders(const Descriptor* message, std::set<std::string>& headers) const {
    headers.insert(HeaderOf(message->file()));
    // Added to the generated header, not in its place, because that one has just the base.
    if (IsHandWritten(message)) headers.insert("protomodel/" + HandWrittenHeaderOf(message));
  }

  // Types of other files are only declared.
  void WriteForeignDeclarations(Printer& out) const {
    // Grouped by namespace, so that each is opened once; the inner set drops a type that several
    // fields use.
    std::map<std::string, std::set<std::string>> declarations;
    for (const auto* message : MessagesOf(_file)) {
      for (const auto* field : FieldsOf(message)) {
        const auto* const value = ValueOf(field);
        if (const auto* const part = value->message_type(); part && part->file() != _file)
          declarations[NamespaceOf(part->file())].insert("struct " + LocalName(part) + ";\n");
        // An enum may be a member by value without its list of names, because the declaration
        // fixes its size. The declaration of its names goes along with it.
        if (const auto* const type = value->enum_type(); type && type->file() != _file)
          declarations[NamespaceOf(type->file())].insert(Declaration(type) + ";\n" + NamesDeclaration(type));
      }
    }
    for (const auto& [name, all] : declarations) {
      out.Print("namespace $name$ {\n", "name", name);
      for (const auto& one : all) out.PrintRaw(one);
      out.Print("}\n");
    }
  }

  static std::string Declaration(const EnumDescriptor* type) {
    // Serves the declaration and the definition alike, since C++ demands the same underlying type
    // in both.
    return "enum class " + LocalName(type) + " : std::int32_t";
  }
  static std::string NamesDeclaration(const EnumDescriptor* type) {
    // The argument is there to choose the overload by its type; its value isn't used.
    return "std::span<const game::Enumerator> EnumeratorsOf(" + LocalName(type) + ");\n";
  }

  static void WriteEnum(Printer& out, const EnumDescriptor* type) {
    out.PrintRaw("\n" + Declaration(type) + " {\n");
    for (int i = 0; i < type->value_count(); ++i)
      out.Print("  $name$ = $number$,\n", "name", NameOf(type->value(i)->name()), "number",
                std::to_string(type->value(i)->number()));
    out.PrintRaw("};\n" + NamesDeclaration(type));
  }

  static void WriteNames(Printer& out, const EnumDescriptor* type) {
    out.Print("\nstd::span<const game::Enumerator> EnumeratorsOf($name$) {\n", "name", LocalName(type));
    // Static, because the span that is returned refers to it after the function has ended.
    out.Print("  static constexpr game::Enumerator kAll[] = {\n");
    for (int i = 0; i < type->value_count(); ++i)
      out.Print("      {$number$, \"$name$\"},\n", "name", type->value(i)->name(), "number",
                std::to_string(type->value(i)->number()));
    out.Print("  };\n  return kAll;\n}\n");
  }

  void WriteStruct(Printer& out, const Descriptor* message) const {
    const auto name = StructOf(message);
    out.Print("\nstruct $name$ : Message {\n", "name", name);
    // The aliases let code write Outer::Inner although the type is really Outer_Inner.
    for (int i = 0; i < message->nested_type_count(); ++i)
      if (const auto* const type = message->nested_type(i); !type->options().map_entry()) WriteAlias(out, type);
    for (int i = 0; i < message->enum_type_count(); ++i) WriteAlias(out, message->enum_type(i));
    out.Print("  UnknownFields unknownFields;\n");
    for (const auto* field : MembersOf(message)) {
      const auto* const oneof = field->real_containing_oneof();
      // A oneof gives one member, written when its first field comes up; the others would repeat
      // it.
      if (oneof && oneof->field(0) != field) continue;
      out.Print("  $type$ $name$$value$;\n", "type", oneof ? VariantType(oneof) : MemberType(field), "name",
                MemberName(field), "value", oneof ? "" : InitialValue(field));
    }
    // Declared here and defined in the source, because the types of parts may be incomplete in the
    // header. Defining them in place would demand each part's definition from whoever includes it.
    out.Print(
        "\n  $name$();\n"
        "  $name$(const $name$&);\n"
        "  $name$($name$&&) noexcept;\n"
        "  $name$& operator=(const $name$&);\n"
        "  $name$& operator=($name$&&) noexcept;\n"
        "  ~$name$();\n\n"
        "  static const MessageType kType;\n"
        "  template <class Visitor>\n"
        "  static void VisitFields([[maybe_unused]] Visitor&& visit) {\n",
        "name", name);
    // The fields of a oneof are visited one by one, each with its own number and name but with the
    // same member.
    for (const auto* field : FieldsOf(message))
      out.Print("    visit($number$, \"$field$\", &$name$::$member$);\n", "number", std::to_string(field->number()),
                "field", field->name(), "name", name, "member", MemberName(field));
    out.Print("  }\n};\n");
  }

  // Part<T> is compiled with T.
  void WriteParts(Printer& out, const char* keyword) const {
    // An explicit instantiation has to stand in the namespace of the template, so the messages are
    // named in full.
    out.Print("\nnamespace protomodel {\n");
    for (const auto* message : MessagesOf(_file))
      out.Print("$keyword$template class Part<$name$>;\n", "keyword", keyword, "name", FullName(message));
    out.Print("}  // namespace protomodel\n");
  }

  template <class Type>
  static void WriteAlias(Printer& out, const Type* type) {
    out.Print("  using $name$ = $full$;\n", "name", type->name(), "full", LocalName(type));
  }

  void WriteMembers(Printer& out, const Descriptor* message) const {
    const auto name = StructOf(message);
    out.Print("\n");
    // C++ has no arrays of length zero, so a message without fields gets no table and passes empty
    // braces instead.
    if (message->field_count() > 0) {
      out.Print("static constexpr Field k$name$[] = {\n", "name", name);
      for (const auto* field : FieldsOf(message)) {
        // Type and offset are both taken from the struct itself, so the table stays right although
        // its order follows the numbers and that of the members the alignment.
        const auto member = "decltype(" + name + "::" + MemberName(field) + ")";
        out.Print("    FieldOf<$type$$codec$>($number$, offsetof($name$, $member$)),\n", "type", member, "codec",
                  CodecOf(field, member), "number", std::to_string(field->number()), "name", name, "member",
                  MemberName(field));
      }
      out.Print("};\n");
    }
    // The type is ready before any dynamic initialization runs, which works because just the
    // address of the descriptors is needed. The copy assignment first makes a full copy and then
    // moves it in: if copying throws, the target is unchanged, and the source may even be a part
    // of the target.
    out.Print(
        "constinit const MessageType $name$::kType{\"$full$\", $fields$, offsetof($name$, unknownFields), &kSchemas};\n"
        "$name$::$name$() = default;\n"
        "$name$::$name$(const $name$&) = default;\n"
        "$name$::$name$($name$&&) noexcept = default;\n"
        "$name$& $name$::operator=(const $name$& other) { return *this = $name$(other); }\n"
        "$name$& $name$::operator=($name$&&) noexcept = default;\n"
        "$name$::~$name$() = default;\n",
        "name", name, "full", message->full_name(), "fields", message->field_count() > 0 ? "k" + name : "{}");
  }

  // The text continues a list of template arguments, hence the leading comma; an empty one leaves
  // the default codec. The second field of a oneof has index 1 there and is alternative 2 of the
  // variant.
  static std::string CodecOf(const FieldDescriptor* field, const std::string& member) {
    if (field->real_containing_oneof())
      return ", detail::AlternativeCodec<" + member + ", " + std::to_string(field->index_in_oneof() + 1) + ">";
    return field->type() == FieldDescriptor::TYPE_BYTES ? ", detail::BytesCodec" : "";
  }

  const FileDescriptor* _file;
  const std::set<std::string>& _handWritten;
};

// What is written once for all files

void AddWithImports(const FileDescriptor* file, FileDescriptorSet& all, std::set<std::string>& added) {
  // Marked before going deeper, so that a file imported along several paths is added once.
  if (!added.insert(file->name()).second) return;
  // Imports go in ahead of the file that needs them, because a descriptor pool can build a file
  // only after those it depends on.
  for (int i = 0; i < file->dependency_count(); ++i) AddWithImports(file->dependency(i), all, added);
  file->CopyTo(all.add_file());
}

void WriteDescriptors(Printer& out, const std::vector<const FileDescriptor*>& files) {
  FileDescriptorSet all;
  std::set<std::string> added;
  for (const auto* file : files) AddWithImports(file, all, added);
  const auto bytes = all.SerializeAsString();
  out.Print("#include <string_view>\n\nnamespace protomodel {\n\nstatic constexpr unsigned char kBytes[] = {");
  std::string text;
  // The cast keeps bytes from 128 up positive: 255 could otherwise come out as -1, which can't
  // initialize an unsigned char in braces.
  for (std::size_t i = 0; i < bytes.size(); ++i)
    text += (i % 32 == 0 ? "\n" : "") + std::to_string(static_cast<unsigned char>(bytes[i])) + ",";
  out.PrintRaw(text);
  // A constant is private to its source unless it has been declared extern, so the declaration
  // comes first. The length is given explicitly, since the bytes may contain zeros.
  out.Print(
      "};\nextern const std::string_view kSchemas;\n"
      "const std::string_view kSchemas(reinterpret_cast<const char*>(kBytes), sizeof(kBytes));\n\n}\n");
}

void WriteListOfMessages(Printer& out, const std::vector<const FileDescriptor*>& files,
                         const std::set<std::string>& handWritten) {
  out.Print("// All messages, for tests that go over them.\n#pragma once\n\n");
  for (const auto* file : files) out.Print("#include \"$header$\"\n", "header", HeaderOf(file));
  // A hand-written message is complete only with its own header, and a visitor gets the finished
  // type, not the base with the fields.
  for (const auto* file : files)
    for (const auto* message : MessagesOf(file))
      if (const auto header = HandWrittenHeaderOf(message); handWritten.contains(header))
        out.Print("#include \"protomodel/$header$\"\n", "header", header);
  out.Print("\nnamespace protomodel {\n\ntemplate <class Visitor>\nvoid VisitMessages(Visitor&& visit) {\n");
  // The visitor is called with the type alone and no argument, so it has to be something like a
  // lambda with an explicit template parameter.
  for (const auto* file : files)
    for (const auto* message : MessagesOf(file))
      out.Print("  visit.template operator()<$name$>();\n", "name", FullName(message));
  out.Print("}\n\n}  // namespace protomodel\n");
}

class Generator final : public compiler::CodeGenerator {
 public:
  // Without this, protoc refuses schema files that use "optional" in proto3.
  std::uint64_t GetSupportedFeatures() const override { return FEATURE_PROTO3_OPTIONAL; }

  bool Generate(const FileDescriptor* file, const std::string& parameter, compiler::GeneratorContext* context,
                std::string* error) const override {
    // The whole file is checked before an output is opened, and the first fault ends the run for
    // it with the reason as the error.
    for (const auto* message : MessagesOf(file))
      for (const auto* field : FieldsOf(message))
        if (auto fault = FaultOf(field); !fault.empty()) return *error = std::move(fault), false;
    // Lives here because the File below refers to it.
    const auto handWritten = ReadList(parameter);
    const File output(file, handWritten);
    Write(context, file->name() + ".h", [&](Printer& out) { output.WriteHeader(out); });
    Write(context, file->name() + ".cpp", [&](Printer& out) { output.WriteSource(out); });
    return true;
  }

  bool GenerateAll(const std::vector<const FileDescriptor*>& files, const std::string& parameter,
                   compiler::GeneratorContext* context, std::string* error) const override {
    // The comma belongs to the prefix, and the path of the list follows it: "schemas,list.txt"
    // reads list.txt. Other parameters go to the base class, which calls Generate for each file
    // with the parameter as the path.
    constexpr std::string_view kSchemas = "schemas,";
    if (!parameter.starts_with(kSchemas)) return CodeGenerator::GenerateAll(files, parameter, context, error);
    const auto handWritten = ReadList(parameter.substr(kSchemas.size()));
    Write(context, "schemas.cpp", [&](Printer& out) { WriteDescriptors(out, files); });
    Write(context, "all_messages.h", [&](Printer& out) { WriteListOfMessages(out, files, handWritten); });
    return true;
  }

 private:
  static std::set<std::string> ReadList(const std::string& path) {
    std::set<std::string> lines;
    std::ifstream in(path);
    // Lines have to match the result of HandWrittenHeaderOf exactly. A file that can't be opened
    // gives an empty list, and then no message counts as hand-written.
    for (std::string line; std::getline(in, line);) lines.insert(line);
    return lines;
  }

  static void Write(compiler::GeneratorContext* context, const std::string& name,
                    const std::function<void(Printer&)>& write) {
    // Declared before the printer so that it's destroyed after it: the printer hands the unused
    // rest of its buffer back to the stream at its end.
    const std::unique_ptr<io::ZeroCopyOutputStream> stream(context->Open(name));
    Printer printer(stream.get(), '$');
    write(printer);
  }
};

}  // namespace

int main(int argc, char** argv) {
  const Generator generator;
  // Reads the request of protoc from standard input and writes the generated files or the error to
  // standard output.
  return compiler::PluginMain(argc, argv, &generator);
}
