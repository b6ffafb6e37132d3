// Load times of the files of assets, and how long these stay, in the log.
#pragma once

#include <memory>
#include <string>
#include <unordered_map>
#include <vector>

#include "platform/assets/assets.h"
#include "platform/core/date_time.h"

namespace game {

class ContainerBuilder;

enum class AddressedLoadState : std::uint8_t {
  None,
  StartLoadFromCDN,
  FinishLoadFromCDN,
  StartLoadToRAM,
  FinishLoadToRAM,
  UnloadedFromRAM,
  UnhandledErrorOccurred,
};

// The fate of one file.
class AddressedLoadInfo final {
 public:
  explicit AddressedLoadInfo(std::string internalId);

  const std::string& InternalId() const { return _internalId; }
  const std::string& BundleId() const { return _bundleId; }  // the id's last part
  std::string BundleUrl;                                     // where it came from last
  std::string ErrorDescription;

  AddressedLoadState State() const { return _state; }
  void SwitchState(AddressedLoadState state);

  // From one state to another; zero when it never had one of them.
  TimeSpan GetStatesTimeDifference(AddressedLoadState startState, AddressedLoadState finishState) const;
  TimeSpan LoadFromCDNTimeInterval() const;
  TimeSpan LoadToRAMTimeInterval() const;
  TimeSpan LifetimeInRAMTimeInterval() const;
  TimeSpan TillUnloadTimeInterval() const;

 private:
  const std::string _internalId;
  const std::string _bundleId;
  AddressedLoadState _state = AddressedLoadState::None;
  std::unordered_map<AddressedLoadState, DateTime> _stateTimes;
};

// The asset system's notices, for services.
class IAddressedEventsProvider : public virtual Object {
 public:
  virtual AssetBundleEvents& Events() = 0;
};

class AddressedEventsProvider final : public Implements<IAddressedEventsProvider> {
 public:
  AssetBundleEvents& Events() override { return Assets::BundleEvents(); }
};

class IAddressedLoadInfoProvider : public virtual Object {
 public:
  virtual std::vector<std::shared_ptr<AddressedLoadInfo>> GetAddressedLoadInfos() = 0;  // in the order of their coming
  virtual std::shared_ptr<AddressedLoadInfo> GetBundleLoadInfo(const std::string& internalId) = 0;
};

class AddressedLoadInfoProvider final : public Implements<IAddressedLoadInfoProvider> {
 public:
  explicit AddressedLoadInfoProvider(std::shared_ptr<IAddressedEventsProvider> events);

  std::vector<std::shared_ptr<AddressedLoadInfo>> GetAddressedLoadInfos() override { return _infos; }
  std::shared_ptr<AddressedLoadInfo> GetBundleLoadInfo(const std::string& internalId) override;

 private:
  void OnStartedLoading(const std::string& id, const std::string& url);
  void OnLoaded(const std::string& id);
  void OnUnloaded(const std::string& id);
  void OnDownloadStarted(const std::string& id, const std::string& url);
  void OnDownloadFinished(const std::string& id);
  void OnDownloadFailed(const std::string& id, const std::string& error);

  std::vector<std::shared_ptr<AddressedLoadInfo>> _infos;
  std::unordered_map<std::string, std::shared_ptr<AddressedLoadInfo>> _infosById;
};

// Logs the states of files. The container makes it by itself, so no other class refers to it.
class AddressedLogger final : public Object {
 public:
  // The provider of the records has subscribed before, so they are up to date when an event arrives here.
  AddressedLogger(std::shared_ptr<IAddressedEventsProvider> events, std::shared_ptr<IAddressedLoadInfoProvider> infos);

 private:
  void OnStartedLoading(const std::string& id, const std::string& url);
  void OnLoaded(const std::string& id);
  void OnUnloaded(const std::string& id);
  void OnDownloadStarted(const std::string& id, const std::string& url);
  void OnDownloadFinished(const std::string& id);
  void OnDownloadFailed(const std::string& id, const std::string& error);

  const std::shared_ptr<IAddressedLoadInfoProvider> _infos;
};

void RegisterAssetLoadTracking(ContainerBuilder& builder);

}  // namespace game
