// Loads the banks that a feature needs into the mixer.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/assets/asset_reference.h"
#include "platform/core/cancellation.h"
#include "platform/tasks/task.h"

namespace game {

struct AudioBankRefContainer {
  std::string Name;  // the last part of its address
  std::vector<AssetReference<TextAsset>> BankRefs;

  void Visit(Fields& fields);
};

// There is no reference counting: a bank is loaded once, and unloading any container that lists it unloads it.
class IAudioBankLoader : public virtual Object {
 public:
  // Ends when the banks that this call has started are loaded. A bank that fails is logged and left out.
  virtual Task<> LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token = {}) = 0;
  virtual Task<Ref<AudioBankRefContainer>> LoadBanks(AssetReference<AudioBankRefContainer> reference,
                                                     CancellationToken token = {}) = 0;
  virtual void UnloadBanks(const std::vector<Ref<AudioBankRefContainer>>& containers) = 0;
  void UnloadBanks(Ref<AudioBankRefContainer> container) { UnloadBanks(std::vector{container}); }
};

class AddressedAudioBankLoader final : public Implements<IAudioBankLoader, IDisposable> {
 public:
  using IAudioBankLoader::UnloadBanks;

  Task<> LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token) override;
  Task<Ref<AudioBankRefContainer>> LoadBanks(AssetReference<AudioBankRefContainer> reference,
                                             CancellationToken token) override;
  void UnloadBanks(const std::vector<Ref<AudioBankRefContainer>>& containers) override;
  void Dispose() override;

 private:
  Task<> LoadBank(std::string address, CancellationToken token);
  Subscription MarkAsLoading(const std::string& address);
  CancellationToken OrOwn(const CancellationToken& token) const;

  // All by address.
  std::map<std::string, std::string> _loadedBanks;  // with the names that the mixer knows
  std::map<std::string, AssetHandle<AudioBankRefContainer>> _loadedContainers;
  std::set<std::string> _loadingData;
  CancellationTokenSource _cancellationTokenSource;
};

}  // namespace game
