/*
 * Finds assets in the catalogues, loads them along with what they refer to, and shares each load
 * among all who ask. Load gets the AssetLoad of a type and address; its Run locates the file,
 * fetches it if it is remote, opens a draft and calls TryFinish until all needs are there. Wait
 * takes the same path within one call. Catalogues, the table of loads, the theme and the kept
 * pictures are in State, which has no lock, so only the beginning of drafts is sent to the
 * background.
 */
#include "platform/assets/assets.h"

#include <algorithm>
#include <memory>
#include <optional>
#include <unordered_map>
#include <unordered_set>
#include <utility>

#include "platform/assets/asset_catalogue.h"
#include "platform/assets/asset_downloads.h"
#include "platform/assets/content_theme.h"
#include "platform/assets/drawn_pictures.h"
#include "platform/core/call_safely.h"
#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/core/text.h"
#include "platform/device/application.h"
#include "platform/device/stand_in_phone.h"
#include "platform/graphics/texture.h"
#include "platform/scene/component_classes.h"
#include "platform/scene/life_cycle.h"
#include "platform/scene/scenes.h"
#include "platform/scene/template.h"
#include "platform/storage/files.h"
#include "platform/tasks/background.h"
#include "platform/tasks/frame_loop.h"
#include "platform/text/text.h"

namespace game {
namespace {

// 65,536 bytes; a file of exactly this size already goes to the background.
constexpr std::int64_t kLargeFile = 64 << 10;  // reading one at once would hold up the frame

class AssetLoad;

struct State {
  std::vector<AssetCatalogue> catalogues;
  // Weak, so that the table itself keeps nothing loaded. The type comes first, because one address
  // can be loaded both as a sprite and as its texture.
  std::unordered_map<Type, std::unordered_map<std::string, std::weak_ptr<AssetLoad>>> loads;  // by address
  AssetBundleEvents events;
  std::optional<Theme> theme;
  std::unordered_map<std::string, AssetOperation> kept;  // pictures that stay once they are loaded, by address
};

// Never destroyed, because assets may end with the program.
State& All() {
  static auto& state = *new State;
  return state;
}

// Initializes on first use, so searches go through here and not straight to the state.
const std::vector<AssetCatalogue>& Catalogues() {
  Assets::Initialize();
  return All().catalogues;
}

// Follows the order of the catalogues, and AssetLoad takes the first result: an earlier catalogue
// wins over a later one. The pointers are good only while their catalogue stays in the list.
std::vector<const AssetLocation*> Locate(const std::string& key) {
  std::vector<const AssetLocation*> all;
  for (const auto& catalogue : Catalogues())
    all.insert(all.end(), catalogue.Find(key).begin(), catalogue.Find(key).end());
  return all;
}

bool HasScheme(Type type, const std::string& address) {
  if (type == Type::Of<Font>()) return address.starts_with("font:");
  return (type == Type::Of<Sprite>() || type == Type::Of<Texture>()) && PictureSchemes::Has(address);
}

// Waits until no other slow picture is drawn in this frame.
Task<> TurnToDraw() {
  // The exchange notes the current frame and returns the one noted before. If one picture is drawn
  // in frame 10, the next caller finds 10 again and waits; in frame 11 it gets 10 back and may go
  // on, while any further caller waits for frame 12.
  static std::int64_t lastFrame = -1;
  while (std::exchange(lastFrame, GameTime::FrameCount()) == GameTime::FrameCount()) co_await NextFrame();
}

// One asset of one type, shared by all who ask for it.
class AssetLoad final : public detail::AssetWork {
 public:
  AssetLoad(const AssetType& type, const std::string& address) : _type(type) {
    _file.address = address;
    _file.name = std::filesystem::path(address).stem().string();
  }

  // An entry in the table goes first. The event is raised only for what was really loaded, and
  // through CallSafely, because an exception that leaves a destructor ends the program.
  ~AssetLoad() override {
    Forget();
    if (_owner && IsBundle()) CallSafely([this] { All().events.Unloaded.Raise(_location->source); });
  }

  // Expects an address that PictureSchemes::Complete has been through, as both callers see to;
  // otherwise one picture could be loaded twice under two spellings.
  static std::shared_ptr<AssetLoad> Get(const AssetType& type, const std::string& address) {
    auto& known = All().loads[type.type][address];
    auto load = known.lock();
    if (!load) known = load = New<AssetLoad>(type, address);
    return load;
  }

  // Once; ends the operation, if Wait doesn't do it before.
  void Begin() {
    if (!std::exchange(_isBegun, true)) Run().Forget();
  }

  // Begin comes first because it is what finds the location. After that a draft of its own is
  // opened here, whatever Run may have in the background; Run sees that the operation is done and
  // drops its own.
  void Wait() override {
    Begin();
    if (IsDone()) return;
    try {
      if (_location && !AssetDownloads::IsOnDevice(*_location))
        throw DownloadNeededException(Format("\"{0}\" has to be downloaded first.", _file.address));
      const auto draft = _type.begin(_type, _file);
      // Each round can bring up new needs. The list is copied because it may change during the
      // waits. A need that failed doesn't raise here but in the next TryFinish, when its asset is
      // asked for.
      while (!TryFinish(*draft))
        for (const auto& need : std::vector(_needs)) need->Wait();
    } catch (const DownloadNeededException&) {
      // Passed on without Break, so that Run can still complete the load once the download is
      // there.
      throw;
    } catch (...) {
      Break(std::current_exception());
    }
  }

  // The one added stands for the asset itself: with two of three needs done and the third at half,
  // it is 2.5 / 4, or 0.625.
  float Progress() const override {
    if (IsDone()) return 1;
    float sum = 0;
    for (const auto& need : _needs) sum += need->Progress();
    return sum / static_cast<float>(_needs.size() + 1);
  }

 private:
  Task<> Run() {
    std::exception_ptr error;
    try {
      Locate();
      if (_location) {
        // Ends at once for a local file or one that is already here.
        co_await AssetDownloads::Fetch(*_location);
        if (IsBundle()) All().events.StartedLoading.Raise(_location->source, _file.path.string());
      }
      auto draft = co_await Open();
      // Wait may have ended the operation during any of the awaits, and a second Finish must not
      // follow.
      while (!IsDone() && !TryFinish(*draft))
        for (const auto& need : std::vector(_needs)) co_await need->End().Ended();
    } catch (...) {
      error = std::current_exception();
    }
    if (error) Break(error);
  }

  // The catalogues come first, then addresses with a scheme, then plain templates: "Shop/Window"
  // without a file works as a template when there is a component class Window.
  void Locate() {
    if (const auto found = game::Locate(_file.address); !found.empty()) {
      // A copy, since the catalogue may be replaced while this load lives.
      _location = *found.front();
      _file.path = AssetDownloads::FileOf(*_location);
      return;
    }
    if (HasScheme(_type.type, _file.address)) return;
    if (_type.type != Type::Of<GameObject>() || !ComponentClasses::Find(_file.name))
      throw KeyNotFoundException("There is nothing at this address.");
  }

  Task<std::shared_ptr<AssetDraft>> Open() {
    const bool isDrawnSlowly = _type.type == Type::Of<Texture>() && !_location && PictureSchemes::IsSlow(_file.address);
    // IsBundle is asked first, as it makes sure that there is a file to read.
    const bool isLargeSvg = IsBundle() && _file.address.ends_with(".svg") && IsLargeSvg(ReadFile(_file.path));
    if (isDrawnSlowly || isLargeSvg)  // drawing it again takes too long
      All().kept.insert_or_assign(_file.address, AssetOperation(SharedOf(this)));
    // Small files are begun right here, which spares them the way through the background. So is
    // whatever has no file of its own to read, such as a sprite made of a picture.
    if (!isDrawnSlowly && !isLargeSvg && (!IsBundle() || _location->size < kLargeFile))
      co_return _type.begin(_type, _file);
    // Captures the type and a copy of the file instead of this load, so the background doesn't
    // touch its members.
    auto draft = co_await RunInBackground(
        [type = &_type, file = _file] { return std::shared_ptr<AssetDraft>(type->begin(*type, file)); });
    // Finish does its part of the drawing on the main thread, so only one slow picture gets there
    // in each frame.
    if (isDrawnSlowly) co_await TurnToDraw();
    co_return draft;
  }

  // False when it refers to assets that aren't there yet.
  bool TryFinish(AssetDraft& draft) {
    bool isComplete = true;
    // The finder starts loads as the draft asks for them, so all that one Read names load side by
    // side. What isn't done yet gets an empty reference for now; a failed need raises its error
    // here.
    draft.Read([&](Type type, const std::string& address) {
      const auto& need = Need(type, address);
      isComplete = isComplete && need.IsDone();
      return need.IsDone() ? need.Asset() : AnyRef();
    });
    // Finish must see every reference set, so the draft waits for another round.
    if (!isComplete) return false;
    auto [asset, owner] = draft.Finish();
    // Keeps the asset alive; it is in place before Succeed wakes those who wait.
    _owner = std::move(owner);
    if (IsBundle()) All().events.Loaded.Raise(_location->source);
    Succeed(asset);
    return true;
  }

  // A dependency whose load has failed isn't loaded again for the same asset.
  const AssetLoad& Need(Type type, const std::string& name) {
    const auto address = PictureSchemes::Complete(name);
    const auto known = std::ranges::find_if(
        _needs, [&](const auto& one) { return one->_type.type == type && one->_file.address == address; });
    if (known != _needs.end()) return **known;
    const auto need = Get(AssetTypes::Get(type), address);
    // If A needs B and B asks for A, then A is still waiting for B, and without this check both
    // would wait for good.
    if (need.get() == this || need->IsWaitingFor(*this))
      throw FormatException(Format("It refers to itself through \"{0}\".", address));
    // Added before Begin, which can go on to further needs at once: their check for circles has to
    // find this link already.
    _needs.push_back(need);
    need->Begin();
    return *need;
  }

  // The descent ends because Need refuses circles before they are added.
  bool IsWaitingFor(const AssetLoad& other) const {
    return !IsDone() && std::ranges::any_of(_needs, [&](const std::shared_ptr<AssetLoad>& need) {
      return need.get() == &other || need->IsWaitingFor(other);
    });
  }

  // Fails the operation; the next call for this asset loads it again.
  void Break(const std::exception_ptr& error) {
    // Out of the table before the failure is told, so that whoever loads again on hearing of it
    // gets a new load and not this one.
    Forget();
    _needs.clear();
    if (IsCancellation(error)) return Fail(error);  // the program ends
    // Wraps the cause, so when a need fails the message names each asset on the way down to it.
    Fail(std::make_exception_ptr(Exception(
        Format("Can't load the {0} \"{1}\": {2}", _type.type.Name(), _file.address, MessageOf(error)), error)));
  }

  void Forget() {
    auto& loads = All().loads[_type.type];
    const auto known = loads.find(_file.address);
    if (known == loads.end()) return;
    // Another load may have taken the place since, and then the entry stays. In the destructor
    // this load's own weak pointer no longer locks, which is why an expired entry goes too.
    const auto load = known->second.lock();
    if (!load || load.get() == this) loads.erase(known);
  }

  // A picture's file is read by its texture, whatever else is made of it.
  bool IsBundle() const {
    if (!_location) return false;
    const auto& source = _location->source;
    return _type.type == Type::Of<Texture>() || !(source.ends_with(".png") || source.ends_with(".svg"));
  }

  const AssetType& _type;
  AssetFile _file;
  std::optional<AssetLocation> _location;  // absent for plain templates and addresses with a scheme
  // Shared ownership keeps what the asset refers to loaded for as long as the asset is.
  std::vector<std::shared_ptr<AssetLoad>> _needs;
  // Declared after the needs and so destroyed before them: the asset goes before what it refers
  // to.
  std::shared_ptr<void> _owner;
  bool _isBegun = false;
};

// Keeps a template's assets loaded for as long as its copy lives.
class TemplateHold final : public Component {
 public:
  AssetOperation Original;
  void Visit(Fields& fields) override { fields("original", Original); }
};

class SceneLoad final : public detail::AssetWork {
 public:
  explicit SceneLoad(AssetHandle<GameObject> original) : _original(std::move(original)) {}

  // Opens nothing when the load has been given up meanwhile.
  static Task<> Run(std::weak_ptr<SceneLoad> load, AssetHandle<GameObject> original, std::string name) {
    // Doesn't raise; a failed template shows itself in Open, where Result raises and the scene's
    // operation fails with that error.
    co_await original.End().Ended();
    if (const auto scene = load.lock()) scene->Open(name);
  }

  float Progress() const override { return _original.Progress(); }
  void Wait() override { _original.Wait(); }

 private:
  void Open(const std::string& name) {
    try {
      const auto scene = Scenes::Load(_original.Result());
      scene->SetName(name);
      scene->AddComponent<TemplateHold>()->Original = _original;
      Succeed(scene);
    } catch (...) {
      Fail(std::current_exception());
    }
  }

  const AssetHandle<GameObject> _original;
};

// The locations of the keys and of what they need, each once, as far as they aren't on this device.
std::vector<AssetLocation> Missing(const std::vector<std::string>& keys) {
  std::vector<AssetLocation> missing;
  std::unordered_set<const AssetLocation*> seen;
  auto open = keys;
  // By index, because the list grows during the loop. If A needs B and B needs A, it becomes A, B,
  // A, and the second A adds nothing since its location has been seen.
  for (std::size_t i = 0; i < open.size(); ++i) {
    for (const auto* const location : Locate(open[i])) {
      if (!seen.insert(location).second) continue;
      open.insert(open.end(), location->needs.begin(), location->needs.end());
      if (!AssetDownloads::IsOnDevice(*location)) missing.push_back(*location);
    }
  }
  return missing;
}

std::string TextAt(const std::string& address) {
  const auto found = Locate(address);
  // A shared key such as a folder's path would find some asset too, so the address has to be the
  // very same.
  if (found.empty() || found.front()->address != address) throw FormatException("There is nothing at this address.");
  return ReadFile(AssetDownloads::FileOf(*found.front()));
}

// For <sprite name="..."> in texts, where the name is an address or that of a drawing in the folder of icons, in any
// letter case.
Ref<Sprite> SpriteForText(const std::string& name) {
  auto address = name;
  // A name without a colon or slash is looked for among the icons: "coin" finds "Icons/Coin.svg".
  if (name.find_first_of(":/") == std::string::npos)
    for (const auto& icon : Assets::Find("Icons"))
      if (ToLower(icon) == ToLower(Format("Icons/{0}.svg", name))) address = icon;
  if (Assets::Find(address).empty()) return nullptr;
  const auto sprite = Assets::Load<Sprite>(address);
  sprite.Wait();
  // Without this the sprite would go with the local handle, though the text still shows it.
  All().kept.insert_or_assign(address, sprite);
  return sprite.Status() == TaskStatus::Failed ? nullptr : sprite.Result();
}

}  // namespace

Theme& ContentTheme() {
  if (!All().theme) {
    // Filled on the side and stored only when complete, so an error in one file leaves no half
    // theme behind and the next call starts over.
    Theme theme(&TextAt);
    const auto* const variant = StandInPhone::IsInUse() ? "ThemeOnPhones" : "ThemeOnDesktops";
    for (const auto* const folder : {"Theme", variant})
      for (const auto& address : Assets::Find(folder)) theme.Add(address, TextAt(address));
    All().theme.emplace(std::move(theme));
  }
  return *All().theme;
}

AssetOperation Assets::Load(const AssetType& type, const std::string& address) {
  // Completed as in AssetLoad::Need, so that both find the same entry.
  const auto load = AssetLoad::Get(type, PictureSchemes::Complete(address));
  load->Begin();
  return AssetOperation(load);
}

Task<AnyRef> Assets::InstantiatePart(std::string address, Ref<Transform> parent, const detail::SceneType* part) {
  // Noted before the await, since a parent destroyed meanwhile looks the same afterwards as none
  // at all.
  const bool hasParent = parent != nullptr;
  const auto original = Load<GameObject>(address);
  const auto object = co_await original;
  if (hasParent && !parent) throw OperationCancelledException();
  // Checked on the template, before a copy exists that would have to be removed again.
  if (!detail::LifeCycle::FindPart(*object, *part))
    throw InvalidCastException(Format("The template \"{0}\" holds no {1}.", address, part->type.Name()));
  const auto copy = game::Instantiate(object, parent);
  copy->AddComponent<TemplateHold>()->Original = original;
  co_return detail::LifeCycle::FindPart(*copy, *part);
}

AssetHandle<GameObject> Assets::LoadScene(const std::string& address, std::string name) {
  const auto original = Load<GameObject>(address);
  const auto load = New<SceneLoad>(original);
  // Run holds the scene's load only weakly, so the returned handle decides whether the scene
  // opens.
  SceneLoad::Run(load, original, std::move(name)).Forget();
  return AssetHandle<GameObject>(AssetOperation(load));
}

// A key that stands in two catalogues comes twice.
std::vector<std::string> Assets::Keys() {
  std::vector<std::string> all;
  for (const auto& catalogue : Catalogues()) all.insert(all.end(), catalogue.Keys().begin(), catalogue.Keys().end());
  return all;
}

std::vector<std::string> Assets::Find(const std::string& key) {
  std::vector<std::string> addresses;
  for (const auto* const location : Locate(key)) addresses.push_back(location->address);
  // What needs no file is its own address, in line with what AssetLoad::Locate accepts.
  if (addresses.empty() &&
      (PictureSchemes::Has(key) || ComponentClasses::Find(std::filesystem::path(key).stem().string())))
    addresses.push_back(key);
  return addresses;
}

std::int64_t Assets::DownloadSize(const std::vector<std::string>& keys) {
  std::int64_t size = 0;
  for (const auto& location : Missing(keys)) size += location.size;
  return size;
}

AssetOperation Assets::Download(const std::vector<std::string>& keys) {
  return AssetDownloads::FetchAll(Missing(keys));
}

void Assets::Initialize() {
  // UseFolder always leaves a catalogue, so this runs once, and not at all after a folder has been
  // chosen.
  if (!All().catalogues.empty()) return;
  UseFolder(Application::ContentFolder());
  // Beside the program a build says which one it is. Without these notes the content's own hold.
  if (const auto notes = std::filesystem::read_symlink("/proc/self/exe").parent_path() / "build-notes";
      is_directory(notes))
    All().catalogues.insert(All().catalogues.begin(), AssetCatalogue::OfFolder(notes));
}

Task<> Assets::AddCatalogue(std::string url, CancellationToken token) {
  // Has to come before the new catalogue is added: with a list that isn't empty, the content
  // folder would never be taken in.
  Initialize();
  // Fetched and parsed before the list changes, so a failure leaves the former catalogue of this
  // URL in use.
  auto catalogue = AssetCatalogue::FromJson(co_await AssetDownloads::Get(url, std::move(token)), url);
  std::erase_if(All().catalogues, [&](const AssetCatalogue& former) { return former.Url() == url; });
  All().catalogues.push_back(std::move(catalogue));
  // Last, so that files that only the former catalogue listed go as well.
  AssetDownloads::Tidy(All().catalogues);
}

void Assets::UseFolder(const std::filesystem::path& folder) {
  // Read before anything is cleared: if it raises, the former content stays.
  auto catalogue = AssetCatalogue::OfFolder(folder);
  TextSprites::SetSource(&SpriteForText);
  All().theme.reset();
  All().kept.clear();
  // Loads that handles still hold live on, but later calls no longer join them and read from the
  // new folder.
  All().loads.clear();
  All().catalogues.clear();
  All().catalogues.push_back(std::move(catalogue));
}

AssetBundleEvents& Assets::BundleEvents() { return All().events; }

}  // namespace game
