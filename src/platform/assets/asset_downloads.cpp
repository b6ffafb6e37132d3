/*
 * Brings remote assets into one folder, where each file bears the hash of its content as its name.
 * FetchAll starts a FetchWork, whose lines take one location after another and pass it to Fetch;
 * that joins an open download of the same hash or begins one. Content is checked before it is
 * written, so that a file's presence is enough to count it as downloaded. The table of open
 * downloads has no lock; the work sent to the background doesn't touch it.
 */
#include "platform/assets/asset_downloads.h"

#include <openssl/evp.h>

#include <unordered_map>
#include <utility>

#include "platform/assets/assets.h"
#include "platform/core/format.h"
#include "platform/device/application.h"
#include "platform/http/http.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/combine.h"

namespace game {
namespace {

// Holds for one FetchWork: two that run side by side can have twelve downloads open.
constexpr int kAtOnce = 6;
constexpr std::chrono::seconds kLongestSilence{30};  // a lost line would hold up a download for good

// An entry lives from Fetch's start of a download until its end, whether that is a success or not.
std::unordered_map<std::string, Task<>>& OpenDownloads() {
  static auto& downloads = *new std::unordered_map<std::string, Task<>>;  // by the content's hash
  return downloads;
}

std::filesystem::path Folder() { return Application::PersistentDataFolder() / "assets"; }

// The hash is compared before anything is written, because IsOnDevice later asks only whether the
// file exists.
void Store(const AssetLocation& location, const std::string& content) {
  if (AssetDownloads::HashOf(content) != location.hash)
    throw FormatException(Format("{0} isn't what the catalogue says.", location.source));
  create_directories(Folder());
  ReplaceFile(AssetDownloads::FileOf(location), content);
}

Task<> Download(AssetLocation location) {
  auto content = co_await AssetDownloads::Get(location.source);
  co_await RunInBackground([location, content = std::move(content)] { Store(location, content); });
}

// Ended waits without raising, so that a failure can be announced first; the last await then
// raises it for the caller.
Task<> DownloadWithNotices(AssetLocation location) {
  auto& events = Assets::BundleEvents();
  events.DownloadStarted.Raise(location.source, location.source);
  const auto download = Download(location);
  co_await download.Ended();
  if (const auto error = download.Error())
    events.DownloadFailed.Raise(location.source, MessageOf(error));
  else
    events.DownloadFinished.Raise(location.source);
  co_await download;
}

// The total comes from the catalogue's sizes, and a file counts only once it is complete. With
// files of 300 and 100 bytes, progress goes from 0 to 0.75 when the larger one ends first.
class FetchWork final : public detail::AssetWork {
 public:
  explicit FetchWork(std::vector<AssetLocation> locations) : _locations(std::move(locations)) {
    for (const auto& location : _locations) _status.TotalBytes += location.size;
  }

  Task<> Run() {
    std::vector<Task<>> lines;
    for (int i = 0; i < kAtOnce; ++i) lines.push_back(FetchRest());
    const auto all = WhenAll(std::move(lines));
    co_await all.Ended();
    // Set after a failure too. With no locations it is what makes the fraction 1.
    _status.IsDone = true;
    if (const auto error = all.Error())
      Fail(error);
    else
      Succeed({});
  }

  float Progress() const override { return _status.Fraction(); }
  DownloadStatus Download() const override { return _status; }
  // Raises at once instead of blocking. Once the work has ended, even in failure, it returns
  // quietly.
  void Wait() override {
    if (!IsDone()) throw DownloadNeededException("A download can't end within a call.");
  }

 private:
  Task<> FetchRest() {
    while (_next < _locations.size()) {
      // The index is taken and raised with no await in between, so no two lines get the same
      // entry. Of eight files the lines take 0 to 5, and the first line to finish takes 6.
      const auto& location = _locations[_next++];
      const auto fetch = AssetDownloads::Fetch(location);
      co_await fetch.Ended();
      // Leaves nothing for the other lines: they complete the file they are at and then stop.
      if (fetch.Status() != TaskStatus::Succeeded) _next = _locations.size();
      co_await fetch;
      _status.DownloadedBytes += location.size;
    }
  }

  // Constant, because FetchRest keeps a reference to an element while it waits.
  const std::vector<AssetLocation> _locations;
  std::size_t _next = 0;
  DownloadStatus _status;
};

}  // namespace

Task<std::string> AssetDownloads::Get(std::string url, CancellationToken token) {
  auto response = co_await SendHttp({.url = url, .longestSilence = kLongestSilence}, std::move(token));
  if (response.status != 200) throw Exception(Format("The server answers {0} for {1}.", response.status, url));
  co_return std::move(response.body);
}

// Two lowercase digits for each byte, so SHA-256's 32 bytes give 64 characters and a byte of 10
// becomes "0a". Store compares the text as it is, so a catalogue has to use the same form.
std::string AssetDownloads::HashOf(std::string_view content) {
  unsigned char bytes[EVP_MAX_MD_SIZE];
  unsigned int size = 0;
  EVP_Digest(content.data(), content.size(), bytes, &size, EVP_sha256(), nullptr);
  std::string text;
  for (unsigned int i = 0; i < size; ++i) text += Format("{0:x2}", bytes[i]);
  return text;
}

// The name has no extension, and addresses with equal content share one file.
std::filesystem::path AssetDownloads::FileOf(const AssetLocation& location) {
  return location.IsRemote() ? Folder() / location.hash : std::filesystem::path(location.source);
}

bool AssetDownloads::IsOnDevice(const AssetLocation& location) {
  return !location.IsRemote() || exists(FileOf(location));
}

Task<> AssetDownloads::Fetch(AssetLocation location) {
  if (const auto open = OpenDownloads().find(location.hash); open != OpenDownloads().end()) {
    // A copy of the task, since the entry is erased while this waits.
    const auto download = open->second;
    co_await download;
  } else if (!IsOnDevice(location)) {
    const auto download = DownloadWithNotices(location);
    // No await lies between the search and this line, so a second call for the same hash finds the
    // entry.
    OpenDownloads().emplace(location.hash, download);
    // Waits without raising, so that the entry goes after a failure too and the next call tries
    // again.
    co_await download.Ended();
    OpenDownloads().erase(location.hash);
    co_await download;
  }
}

AssetOperation AssetDownloads::FetchAll(std::vector<AssetLocation> locations) {
  const auto work = New<FetchWork>(std::move(locations));
  work->Run().Forget();
  return AssetOperation(work);
}

void AssetDownloads::Tidy(const std::vector<AssetCatalogue>& catalogues) {
  // An open download may be about to write its file, so nothing is deleted until a later call
  // finds none open.
  if (!is_directory(Folder()) || !OpenDownloads().empty()) return;
  std::unordered_map<std::string, std::uintmax_t> sizes;  // by hash
  for (const auto& catalogue : catalogues)
    for (const auto& location : catalogue.Locations())
      sizes[location.hash] = static_cast<std::uintmax_t>(location.size);
  // The name has to be a listed hash and the size has to match: a file of 4096 bytes goes when its
  // catalogue says 5120.
  for (const auto& entry : std::filesystem::directory_iterator(Folder()))
    if (const auto listed = sizes.find(entry.path().filename().string());
        listed == sizes.end() || entry.file_size() != listed->second)
      DeleteFile(entry.path());
}

}  // namespace game
