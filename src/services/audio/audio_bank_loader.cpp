/*
 * Loads sound banks with their recordings into the mixer and unloads them again, keyed by asset
 * address. A container reference is resolved first, then its banks are loaded together, each
 * skipped if it is loaded or on its way. The shared state is the mixer names of loaded banks, the
 * container handles, and the addresses still loading.
 */
#include "services/audio/audio_bank_loader.h"

#include "framework/logging/log_manager.h"
#include "platform/audio/mixer.h"
#include "platform/audio/sound_bank.h"
#include "platform/tasks/combine.h"
#include "platform/tasks/frame_loop.h"

namespace game {
namespace {

const LoggerOf<AddressedAudioBankLoader> s_log;

// A recording that can't be loaded is left out.
Task<SoundBank> LoadRecordings(SoundBank bank, CancellationToken token) {
  std::vector<std::pair<SoundTrack*, AssetHandle<TextAsset>>> loads;
  // Every load is started before the first is awaited, so they can overlap. The pointers lead into
  // the bank's own tracks, so its events must not change until the loop below is done.
  for (auto& [path, event] : bank.events)
    for (auto& track : event.tracks)
      if (!track.file.empty()) loads.emplace_back(&track, Assets::Load<TextAsset>(track.file));
  for (auto& [track, load] : loads) {
    co_await load.End().Ended();
    token.ThrowIfCancelled();
    if (load.Error())
      s_log.Error(load.Error(), "The recording {0} stays silent.", track->file);
    else
      track->recording = std::make_shared<const std::string>(load.Result()->Content());
  }
  co_return bank;
}

}  // namespace

void AudioBankRefContainer::Visit(Fields& fields) {
  fields("Name", Name);
  fields("BankRefs", BankRefs);
}

Task<> AddressedAudioBankLoader::LoadBanks(Ref<AudioBankRefContainer> container, CancellationToken token) {
  std::vector<Task<>> loads;
  for (const auto& bank : container->BankRefs) {
    if (!bank)
      s_log.Error("Any Audio Bank reference in container \"{0}\" is invalid.", container->Name);
    else if (!_loadedBanks.contains(bank.Address()) && !_loadingData.contains(bank.Address()))
      loads.push_back(LoadBank(bank.Address(), OrOwn(token)));
  }
  return WhenAll(std::move(loads));
}

Task<Ref<AudioBankRefContainer>> AddressedAudioBankLoader::LoadBanks(AssetReference<AudioBankRefContainer> reference,
                                                                     CancellationToken token) {
  token = OrOwn(token);
  const auto& address = reference.Address();
  // Another call may be loading this container; if that succeeds, its handle is found below and no
  // second load starts.
  co_await WaitUntil([&] { return !_loadingData.contains(address); }, token);
  if (!_loadedContainers.contains(address)) {
    const auto loading = MarkAsLoading(address);
    const auto asset = Assets::Load<AudioBankRefContainer>(address);
    co_await WithCancellation(asset.End(), token);
    _loadedContainers[address] = asset;
  }
  const auto container = _loadedContainers.at(address).Result();
  co_await LoadBanks(container, token);
  co_return container;
}

Task<> AddressedAudioBankLoader::LoadBank(std::string address, CancellationToken token) {
  const auto loading = MarkAsLoading(address);
  const auto asset = Assets::Load<TextAsset>(address);
  try {
    co_await WithCancellation(asset.End(), token);
    token.ThrowIfCancelled();
    const auto name = asset.Result()->Name();
    Mixer::LoadBank(name, co_await LoadRecordings(SoundBank::FromText(asset.Result()->Content()), token));
    // Entered before the wait for readiness, so that a cancellation during that wait finds the
    // name and unloads the bank.
    _loadedBanks[address] = name;
    co_await WaitUntil([&] { return Mixer::IsBankReady(name); }, token);
  } catch (const OperationCancelledException&) {
    // There is no entry yet if the cancellation came earlier. The rethrow tells the caller, while
    // other failures are only logged, so one bad bank doesn't fail the rest.
    if (const auto loaded = _loadedBanks.extract(address)) Mixer::UnloadBank(loaded.mapped());
    throw;
  } catch (...) {
    s_log.Error(std::current_exception(), "Failed to load reference {0}.", address);
  }
}

void AddressedAudioBankLoader::UnloadBanks(const std::vector<Ref<AudioBankRefContainer>>& containers) {
  for (const auto& container : containers) {
    if (!container) continue;
    // Taking the entry out as it is read means that a bank listed in two containers is unloaded
    // once.
    for (const auto& bank : container->BankRefs)
      if (const auto loaded = _loadedBanks.extract(bank.Address())) Mixer::UnloadBank(loaded.mapped());
    std::erase_if(_loadedContainers, [&](const auto& entry) { return entry.second.Result() == container; });
  }
}

void AddressedAudioBankLoader::Dispose() {
  _cancellationTokenSource.Cancel();
  for (const auto& [address, name] : std::exchange(_loadedBanks, {})) Mixer::UnloadBank(name);
}

// The address counts as loading until the returned Subscription ends, so callers hold it in a
// local for the length of the load.
Subscription AddressedAudioBankLoader::MarkAsLoading(const std::string& address) {
  _loadingData.insert(address);
  return Subscription([this, address] { _loadingData.erase(address); });
}

// A token that can't be cancelled is replaced by the loader's own, which lets Dispose end such a
// load.
CancellationToken AddressedAudioBankLoader::OrOwn(const CancellationToken& token) const {
  return token.CanBeCancelled() ? token : _cancellationTokenSource.Token();
}

}  // namespace game
