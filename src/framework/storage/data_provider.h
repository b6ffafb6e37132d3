// Small pieces of local state by key, of any type that lists its fields.
//
//   _dataProvider->Set("WatchedRankedMatch", true);
//   const bool watched = _dataProvider->Get<bool>("WatchedRankedMatch");
#pragma once

#include <memory>
#include <string>
#include <string_view>

#include "framework/storage/data_storage.h"
#include "framework/storage/encoder.h"
#include "platform/core/fields.h"
#include "platform/core/type.h"

namespace game {

class ContainerBuilder;

// Texts from and to values. A text stands for itself.
class ISerializer : public virtual Object {
 public:
  // A default value when there is no text or it can't be read.
  template <class T>
  T Deserialize(std::string_view text) {
    T value{};
    return Read(text, &value, FieldTypeOf<T>(), Type::Of<T>()) ? value : T{};
  }

  template <class T>
  std::string Serialize(const T& value) {
    return Write(&value, FieldTypeOf<T>());
  }

 private:
  virtual bool Read(std::string_view text, void* value, const FieldType& fields, Type type) = 0;
  virtual std::string Write(const void* value, const FieldType& fields) = 0;
};

class JsonSerializer final : public Implements<ISerializer> {
 private:
  bool Read(std::string_view text, void* value, const FieldType& fields, Type type) override;
  std::string Write(const void* value, const FieldType& fields) override;
};

// A key that was never set reads as the default value of its type; an empty key is ignored.
class IDataProvider : public virtual Object {
 public:
  template <class T>
  T Get(const std::string& key) {
    return Serializer().Deserialize<T>(Load(key));
  }

  // Returns when the value is on the disk.
  template <class T>
  void Set(const std::string& key, const T& value) {
    Save(key, Serializer().Serialize(value));
  }

  // The value is seen at once; the task ends when it, or a newer one, is on the disk.
  template <class T>
  Task<> SetAsync(std::string key, const T& value) {
    return SaveAsync(std::move(key), Serializer().Serialize(value));
  }

 private:
  virtual ISerializer& Serializer() = 0;
  virtual std::string Load(const std::string& key) = 0;
  virtual void Save(const std::string& key, const std::string& text) = 0;
  virtual Task<> SaveAsync(std::string key, std::string text) = 0;
};

class DataProviderBase final : public Implements<IDataProvider> {
 public:
  DataProviderBase(std::shared_ptr<IDataStorage> dataStorage, std::shared_ptr<ISerializer> serializer,
                   std::shared_ptr<IEncoder> encoder);

 private:
  ISerializer& Serializer() override { return *_serializer; }
  std::string Load(const std::string& key) override;
  void Save(const std::string& key, const std::string& text) override;
  Task<> SaveAsync(std::string key, std::string text) override;

  std::shared_ptr<IDataStorage> _dataStorage;
  std::shared_ptr<ISerializer> _serializer;
  std::shared_ptr<IEncoder> _encoder;
};

// One stored record with its own place.
template <class T>
class IRepository : public virtual Object {
 public:
  virtual T Get() = 0;
  virtual void Update(T value) = 0;
};

template <class T, class Change>
void Update(IRepository<T>& repository, Change change) {
  auto value = repository.Get();
  change(value);
  repository.Update(std::move(value));
}

// The services above, with the player's encrypted files.
void RegisterDataStorage(ContainerBuilder& builder);

}  // namespace game
