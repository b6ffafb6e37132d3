/*
 * Turns the asset system's events into one record per file id and into log lines. The record
 * provider stamps a time whenever a file enters a state, and intervals are worked out from the
 * stamps when asked for. The logger hears the same events but keeps no times: it looks up the
 * record and reads its intervals. So the provider must handle an event first; it does, as it is
 * made and subscribed before the logger's constructor runs.
 */
#include "framework/assets/asset_load_tracking.h"

#include <utility>

#include "framework/logging/log_manager.h"
#include "platform/core/container.h"

namespace game {
namespace {

const LoggerOf<AddressedLogger> s_log;

double Milliseconds(TimeSpan span) { return std::chrono::duration<double, std::milli>(span).count(); }

}  // namespace

// Takes the part after the last slash: "a/b/c" gives "c". Without a slash rfind returns npos, and
// npos + 1 wraps to 0, so the whole id is taken. This reads the member, not the moved-from
// parameter, and so needs _internalId to be declared first.
AddressedLoadInfo::AddressedLoadInfo(std::string internalId)
    : _internalId(std::move(internalId)), _bundleId(_internalId.substr(_internalId.rfind('/') + 1)) {}

// Keeps one time per state, so entering a state again overwrites its earlier time. A file loaded
// twice is measured by its latest load.
void AddressedLoadInfo::SwitchState(AddressedLoadState state) {
  _state = state;
  _stateTimes[state] = DeviceClock::UtcNow();
}

// After a second start the finish of the earlier round still stands until the new one comes. Ask
// when the finishing state has just been entered, as the logger does.
TimeSpan AddressedLoadInfo::GetStatesTimeDifference(AddressedLoadState startState,
                                                    AddressedLoadState finishState) const {
  const auto start = _stateTimes.find(startState);
  const auto finish = _stateTimes.find(finishState);
  return start == _stateTimes.end() || finish == _stateTimes.end() ? TimeSpan() : finish->second - start->second;
}

TimeSpan AddressedLoadInfo::LoadFromCDNTimeInterval() const {
  return GetStatesTimeDifference(AddressedLoadState::StartLoadFromCDN, AddressedLoadState::FinishLoadFromCDN);
}
TimeSpan AddressedLoadInfo::LoadToRAMTimeInterval() const {
  return GetStatesTimeDifference(AddressedLoadState::StartLoadToRAM, AddressedLoadState::FinishLoadToRAM);
}
TimeSpan AddressedLoadInfo::LifetimeInRAMTimeInterval() const {
  return GetStatesTimeDifference(AddressedLoadState::FinishLoadToRAM, AddressedLoadState::UnloadedFromRAM);
}
// Measures from the last unloading up to now, so the result grows from call to call, while the
// other intervals lie between two stamps. Loading the file again doesn't remove the old stamp.
TimeSpan AddressedLoadInfo::TillUnloadTimeInterval() const {
  const auto unloaded = _stateTimes.find(AddressedLoadState::UnloadedFromRAM);
  return unloaded == _stateTimes.end() ? TimeSpan() : DeviceClock::UtcNow() - unloaded->second;
}

AddressedLoadInfoProvider::AddressedLoadInfoProvider(std::shared_ptr<IAddressedEventsProvider> events) {
  auto& all = events->Events();
  all.StartedLoading.Subscribe(this, &AddressedLoadInfoProvider::OnStartedLoading);
  all.Loaded.Subscribe(this, &AddressedLoadInfoProvider::OnLoaded);
  all.Unloaded.Subscribe(this, &AddressedLoadInfoProvider::OnUnloaded);
  all.DownloadStarted.Subscribe(this, &AddressedLoadInfoProvider::OnDownloadStarted);
  all.DownloadFinished.Subscribe(this, &AddressedLoadInfoProvider::OnDownloadFinished);
  all.DownloadFailed.Subscribe(this, &AddressedLoadInfoProvider::OnDownloadFailed);
}

// Makes the record at the first mention of an id, whichever event brings it, so callers never get
// null. `info` refers to the slot in the map, so one assignment fills the slot and the list with
// the same record.
std::shared_ptr<AddressedLoadInfo> AddressedLoadInfoProvider::GetBundleLoadInfo(const std::string& internalId) {
  auto& info = _infosById[internalId];
  if (!info) _infos.push_back(info = std::make_shared<AddressedLoadInfo>(internalId));
  return info;
}

void AddressedLoadInfoProvider::OnStartedLoading(const std::string& id, const std::string& url) {
  const auto info = GetBundleLoadInfo(id);
  info->BundleUrl = url;
  info->SwitchState(AddressedLoadState::StartLoadToRAM);
}
void AddressedLoadInfoProvider::OnLoaded(const std::string& id) {
  GetBundleLoadInfo(id)->SwitchState(AddressedLoadState::FinishLoadToRAM);
}
void AddressedLoadInfoProvider::OnUnloaded(const std::string& id) {
  GetBundleLoadInfo(id)->SwitchState(AddressedLoadState::UnloadedFromRAM);
}
void AddressedLoadInfoProvider::OnDownloadStarted(const std::string& id, const std::string& url) {
  const auto info = GetBundleLoadInfo(id);
  info->BundleUrl = url;
  info->SwitchState(AddressedLoadState::StartLoadFromCDN);
}
void AddressedLoadInfoProvider::OnDownloadFinished(const std::string& id) {
  GetBundleLoadInfo(id)->SwitchState(AddressedLoadState::FinishLoadFromCDN);
}
// The error text stays in the record after a later success, as no other handler here clears it.
// State tells whether the failure is the latest event.
void AddressedLoadInfoProvider::OnDownloadFailed(const std::string& id, const std::string& error) {
  const auto info = GetBundleLoadInfo(id);
  info->SwitchState(AddressedLoadState::UnhandledErrorOccurred);
  info->ErrorDescription = error;
}

AddressedLogger::AddressedLogger(std::shared_ptr<IAddressedEventsProvider> events,
                                 std::shared_ptr<IAddressedLoadInfoProvider> infos)
    : _infos(std::move(infos)) {
  auto& all = events->Events();
  all.StartedLoading.Subscribe(this, &AddressedLogger::OnStartedLoading);
  all.Loaded.Subscribe(this, &AddressedLogger::OnLoaded);
  all.Unloaded.Subscribe(this, &AddressedLogger::OnUnloaded);
  all.DownloadStarted.Subscribe(this, &AddressedLogger::OnDownloadStarted);
  all.DownloadFinished.Subscribe(this, &AddressedLogger::OnDownloadFinished);
  all.DownloadFailed.Subscribe(this, &AddressedLogger::OnDownloadFailed);
}

void AddressedLogger::OnStartedLoading(const std::string& id, const std::string& url) {
  s_log.Information("AssetBundleStartedLoading {0}, from {1}", _infos->GetBundleLoadInfo(id)->BundleId(), url);
}
void AddressedLogger::OnLoaded(const std::string& id) {
  const auto info = _infos->GetBundleLoadInfo(id);
  s_log.Information("AssetBundleLoaded {0}, for {1} ms", info->BundleId(), Milliseconds(info->LoadToRAMTimeInterval()));
}
void AddressedLogger::OnUnloaded(const std::string& id) {
  const auto info = _infos->GetBundleLoadInfo(id);
  s_log.Information("AssetBundleUnloaded {0}, with lifetime {1} ms", info->BundleId(),
                    Milliseconds(info->LifetimeInRAMTimeInterval()));
}
void AddressedLogger::OnDownloadStarted(const std::string& id, const std::string& url) {
  s_log.Information("StartDownloadBundleFromCDN {0} from {1}", _infos->GetBundleLoadInfo(id)->BundleId(), url);
}
void AddressedLogger::OnDownloadFinished(const std::string& id) {
  const auto info = _infos->GetBundleLoadInfo(id);
  s_log.Information("FinishDownloadBundleFromCDN {0}, for {1}", info->BundleId(),
                    Milliseconds(info->LoadFromCDNTimeInterval()));
}
// This event brings no url, so the log shows the one noted when a download or load last started,
// or an empty one if none did.
void AddressedLogger::OnDownloadFailed(const std::string& id, const std::string& error) {
  const auto info = _infos->GetBundleLoadInfo(id);
  s_log.Information("DownloadBundleFromCDNError {0}, by url {1} with error: {2}", info->BundleId(), info->BundleUrl,
                    error);
}

// Both are singletons, so the logger reads the very records that others get from the provider.
void RegisterAssetLoadTracking(ContainerBuilder& builder) {
  builder.Register<AddressedLoadInfoProvider>(Lifetime::Singleton).AsImplementedInterfaces();
  builder.Register<AddressedLogger>(Lifetime::Singleton).Eager();
  builder.Register<AddressedEventsProvider>(Lifetime::Singleton).AsImplementedInterfaces();
}

}  // namespace game
