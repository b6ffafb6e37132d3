/*
 * Converts messages to JSON and back by way of their wire bytes, leaving the conversion itself to
 * the protobuf library. ToJson writes the message to bytes first, while FromJson returns bytes
 * that the template in the header parses. Both ask Schemas for a resolver, built once for each set
 * of descriptors and shared under a lock. ToLogText takes the result of ToJson, parses it again
 * and blanks the secrets.
 */
#include "protomodel/runtime/json.h"

#include <google/protobuf/descriptor.h>
#include <google/protobuf/descriptor.pb.h>
#include <google/protobuf/util/json_util.h>
#include <google/protobuf/util/type_resolver_util.h>

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <nlohmann/json.hpp>

#include "platform/core/errors.h"

namespace protomodel::detail {
namespace {

namespace stock = google::protobuf;
using Json = nlohmann::ordered_json;

constexpr std::string_view kTypeUrls = "type.googleapis.com";

// What logs must not show, whatever message it stands in.
constexpr std::string_view kSecrets[] = {"secret", "token", "signature", "receipt", "notificationTokens", "link"};

class Schemas {
 public:
  explicit Schemas(std::string_view descriptors) {
    stock::FileDescriptorSet files;
    files.ParseFromArray(descriptors.data(), static_cast<int>(descriptors.size()));
    // BuildFile needs the imports of a file in the pool already, so the descriptors must list them
    // before it.
    for (const auto& file : files.file()) _pool.BuildFile(file);
    _resolver.reset(stock::util::NewTypeResolverForDescriptorPool(std::string(kTypeUrls), &_pool));
  }

  // Loads the descriptors at the first use.
  static stock::util::TypeResolver* ResolverOf(const MessageType& type) {
    if (!type.schemas) throw game::FormatException(std::string(type.name) + " has JSON only within a message.");
    static std::mutex s_mutex;
    // The key is the address of the descriptors, not their text. Entries are never removed, so the
    // resolver stays valid for callers after the lock is released.
    static std::map<const std::string_view*, std::unique_ptr<Schemas>> s_all;
    const std::lock_guard lock(s_mutex);
    auto& schemas = s_all[type.schemas];
    // Should the constructor throw, the entry stays null and the next call tries again.
    if (!schemas) schemas = std::make_unique<Schemas>(*type.schemas);
    return schemas->_resolver.get();
  }

 private:
  stock::DescriptorPool _pool;
  // Refers to _pool, so it is declared after it and destroyed before it.
  std::unique_ptr<stock::util::TypeResolver> _resolver;
};

std::string UrlOf(const MessageType& type) { return std::string(kTypeUrls) + "/" + std::string(type.name); }

void Check(const stock::util::Status& status, const MessageType& type) {
  if (!status.ok()) throw game::FormatException(std::string(type.name) + ": " + status.ToString());
}

// Replaces the whole value of a secret, be it a text, a list or an object, and otherwise descends:
// {"a": {"token": "x"}} becomes {"a": {"token": "***"}}.
void BlankSecrets(Json& json) {
  for (auto& [name, value] : json.items()) {
    if (json.is_object() && std::ranges::find(kSecrets, name) != std::end(kSecrets))
      value = "***";
    else if (value.is_structured())
      BlankSecrets(value);
  }
}

}  // namespace

std::string ToJson(const Message& message, const MessageType& type) {
  stock::util::JsonPrintOptions options;
  // Keeps the schema's spelling of names, which is what BlankSecrets compares with kSecrets.
  options.preserve_proto_field_names = true;
  std::string json;
  Check(stock::util::BinaryToJsonString(Schemas::ResolverOf(type), UrlOf(type), Write(message, type), &json, options),
        type);
  return json;
}

std::string FromJson(std::string_view json, const MessageType& type, bool ignoreUnknown) {
  constexpr std::string_view kByteOrderMark = "\xEF\xBB\xBF";  // some editors begin each file with it
  if (json.starts_with(kByteOrderMark)) json.remove_prefix(kByteOrderMark.size());
  stock::util::JsonParseOptions options;
  options.ignore_unknown_fields = ignoreUnknown;
  std::string bytes;
  Check(stock::util::JsonToBinaryString(Schemas::ResolverOf(type), UrlOf(type), {json.data(), json.size()}, &bytes,
                                        options),
        type);
  return bytes;
}

std::string ToLogText(const Message& message, const MessageType& type) {
  // Also catches the exception for a type without schemas, so that logging such a message yields
  // its name instead of an error.
  try {
    auto json = Json::parse(ToJson(message, type));
    BlankSecrets(json);
    return json.dump();
  } catch (const std::exception&) {
    return std::string(type.name) + " (unreadable)";  // the error's text might quote a secret
  }
}

}  // namespace protomodel::detail
