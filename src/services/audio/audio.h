// The client's sounds: the banks that hold them, and its music.
#pragma once

#include <string>
#include <vector>

#include "platform/assets/asset_reference.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

// The banks that one feature needs.
struct AudioBankRefContainer {
  std::vector<AssetReference<TextAsset>> BankRefs;
  void Visit(Fields& fields) { fields("BankRefs", BankRefs); }
};

class IAudioBankLoader : public virtual Object {
 public:
  virtual Task<> LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token) = 0;
};

class IMusicPlayer : public virtual Object {
 public:
  virtual Task<> LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token) = 0;
  virtual Task<> Play(std::string eventReference, CancellationToken token) = 0;
};

// What the last run learned from the configuration about the music that plays before there is one.
class IMusicProtoConfigCache : public virtual Object {
 public:
  virtual std::string PreloaderBankContainerAddress() = 0;
  virtual std::string PreloaderEventReference() = 0;
};

}  // namespace game
