/*
 * Turns typed values into stored texts and back. A value to save is serialized, then encoded, then
 * handed to the storage under its key; loading takes the same path in reverse. The serializer
 * works on untyped pointers with a field description, which the header's templates supply.
 */
#include "framework/storage/data_provider.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"
#include "platform/core/json.h"

namespace game {
namespace {

const LoggerOf<JsonSerializer> s_log;

}  // namespace

bool JsonSerializer::Read(std::string_view text, void* value, const FieldType& fields, Type type) {
  // A key without a value ends here, so it yields the default without an error in the log.
  if (text.empty()) return false;
  // Strings skip JSON in both directions: abc is stored as abc, without quotes. Read and Write
  // must agree on this.
  if (fields.kind == FieldKind::Text) {
    *static_cast<std::string*>(value) = text;
    return true;
  }
  try {
    FromJson(text, value, fields);
    return true;
  } catch (const FormatException&) {
    // The value may be half filled by now. Returning false makes Deserialize discard it for a
    // fresh default.
    s_log.Error(std::current_exception(), "{0} | data deserialization error - type: {1}", Type::Of<JsonSerializer>(),
                type.Name());
    return false;
  }
}

std::string JsonSerializer::Write(const void* value, const FieldType& fields) {
  return fields.kind == FieldKind::Text ? *static_cast<const std::string*>(value) : ToJson(value, fields);
}

DataProviderBase::DataProviderBase(std::shared_ptr<IDataStorage> dataStorage, std::shared_ptr<ISerializer> serializer,
                                   std::shared_ptr<IEncoder> encoder)
    : _dataStorage(std::move(dataStorage)), _serializer(std::move(serializer)), _encoder(std::move(encoder)) {}

std::string DataProviderBase::Load(const std::string& key) { return _encoder->Decode(_dataStorage->Get(key)); }

void DataProviderBase::Save(const std::string& key, const std::string& text) {
  if (!key.empty()) _dataStorage->Set(key, _encoder->Encode(text));
}

Task<> DataProviderBase::SaveAsync(std::string key, std::string text) {
  if (!key.empty()) co_await _dataStorage->SetAsync(std::move(key), _encoder->Encode(text));
}

// As singletons, all users share one storage and so the same texts in memory.
void RegisterDataStorage(ContainerBuilder& builder) {
  builder.Register<JsonSerializer>(Lifetime::Singleton).As<ISerializer>();
  builder.Register<DataProviderBase>(Lifetime::Singleton).As<IDataProvider>();
  builder.Register<PlayerDataFileDataStorage>(Lifetime::Singleton).As<IDataStorage>();
  builder.Register<CryptEncoder>(Lifetime::Singleton).As<IEncoder>();
}

}  // namespace game
