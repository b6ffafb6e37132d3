/*
 * Lets the player look through avatars and frames and put on one he owns. The window builds the
 * offers of the open tab from the config and the profile, and the selection controller loads their
 * pictures and shows them in pooled views. A tap comes back as Selected and updates the texts, the
 * sample and the button; applying asks the server and then sets the tab up again. _state says
 * which collection is meant, so it has to be set before Collection or SetTexts is used. Tapped ids
 * gather in _clickedIds until they are sent as no longer new.
 */
#include "features/friends/select_portrait_ui_window.h"

#include <algorithm>

#include "framework/assets/asset_provider.h"
#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/time/time_service.h"
#include "framework/utils/stable_sort.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/localisation/localisation.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "protomodel/config/config.h"
#include "protomodel/customization/customization.proto.h"
#include "protomodel/player/profile.h"
#include "ui/popups/something_went_wrong.h"
#include "ui/profile/player_portrait_controller.h"
#include "ui/screens/screen_events.h"
#include "ui/widgets/toggle_buttons.h"

namespace game::friends {
namespace {

using Offer = PlayerPortraitSelectionController::Offer;
using protomodel::customization::AppearanceCollection;

// A profile without a customization part yields an empty collection, so nothing counts as owned.
const AppearanceCollection& AvatarsOf(const protomodel::player::Profile& profile) {
  return profile.customization.OrEmpty().avatars.OrEmpty();
}
const AppearanceCollection& FramesOf(const protomodel::player::Profile& profile) {
  return profile.customization.OrEmpty().frames.OrEmpty();
}

// What the player got last comes first, and what he lacks keeps its order.
template <class Configs>
std::vector<Offer> OffersOf(const Configs& configs, const AppearanceCollection& collection) {
  std::vector<Offer> offers;
  for (const auto& [id, config] : configs) {
    const auto* const owned = collection.items.Find(id);
    // An item he lacks is read from an empty one. The conditional yields a temporary here, which
    // the const reference keeps alive until the end of this pass.
    const auto& item = owned ? owned->OrEmpty() : protomodel::customization::AppearanceItem();
    offers.push_back({id, config.OrEmpty().sprite, item.receivedDate, owned != nullptr, item.isNew});
  }
  // Negating the date puts the latest first: 100 and 300 become -100 and -300, so 300 leads. Items
  // he lacks have the empty date 0 and come after both.
  StableSortBy(offers, [](const Offer& offer) { return -offer.receivedDate; });
  return offers;
}

std::string ShortDate(std::int64_t milliseconds) {
  const auto time = TimeUtils::ToDateTimeLocalFromEpochMilli(milliseconds);
  // The time is cut down to its day, as a calendar date can't be made from a finer time point.
  const std::chrono::year_month_day date(std::chrono::floor<std::chrono::days>(time));
  return TranslateWith("Common/SHORT_DATE", static_cast<int>(date.year()), static_cast<unsigned>(date.month()),
                       static_cast<unsigned>(date.day()));
}

}  // namespace

void PlayerPortraitSelectionController::SetUp(std::vector<Offer> offers, std::size_t ownedCount, std::string chosenId) {
  _offers = std::move(offers);
  _ownedCount = ownedCount;
  _chosenId = std::move(chosenId);
  // The selection starts at the item in use, so nothing is pending until the player taps another.
  _selectedId = _chosenId;
  // While the component is off, the offers just wait here and OnEnable loads them.
  if (IsActiveAndEnabled()) Load().Forget();
}

void PlayerPortraitSelectionController::ScrollToTop() {
  // In a normalized vertical position, 1 is the top and 0 the bottom.
  _content->GetComponentInParent<ScrollView>()->SetVerticalNormalizedPosition(1);
}

// A window that opens again is set up before it goes on.
void PlayerPortraitSelectionController::OnEnable() {
  if (!_offers.empty()) Load().Forget();
}

// A picture that can't be loaded leaves its place out.
Task<> PlayerPortraitSelectionController::Load() {
  const auto load = _load.Begin(DisableToken());
  if (!_assetProvider) _assetProvider = GlobalServices::Get<IAssetProvider>();
  // A copy, because SetUp may replace _offers during the waits below, and the pictures must still
  // match their offers by index.
  const auto offers = _offers;
  std::vector<Task<Ref<Sprite>>> pictures;
  for (const auto& offer : offers) pictures.push_back(_assetProvider->LoadAsync<Sprite>(offer.sprite));
  // Waits for every picture, failed ones too; the errors are looked at one by one below.
  for (const auto& picture : pictures) co_await picture.Ended();
  // Asked after the last wait and before any view is touched, so a cancelled load leaves the shown
  // items as they are.
  if (load.IsCancelled()) co_return;

  // The old views stay until the new pictures are there, so the list isn't empty while loading.
  for (const auto& item : std::exchange(_items, {})) _playerPortraitSelectableViewPool->Release(item.view);
  for (std::size_t i = 0; i < offers.size(); ++i) {
    if (pictures[i].Error()) continue;
    const auto view = _playerPortraitSelectableViewPool->GetOrCreate(_content);
    // The id is captured by value, since the offers belong to this coroutine and are gone by the
    // time of a tap. The states are shown before the event, so listeners find the views up to
    // date.
    view->Initialize(pictures[i].Result(), offers[i].isNew, [this, id = offers[i].id](const auto&) {
      _selectedId = id;
      ShowStates();
      Selected.Raise(_selectedId);
    });
    _items.push_back({view, offers[i]});
  }
  // The total counts offers, not views: with 12 owned out of 40 and one picture that failed, it
  // still says "12/40".
  _portraitsCount->SetText(Format("{0}/{1}", _ownedCount, offers.size()));
  ShowStates();
}

// Chosen is the item in use, selected the one tapped last. Being chosen is tested first, then
// being owned, and what is left is locked. If A is in use and the player taps B, which he lacks, A
// becomes ChosenNotSelected and B LockedSelected.
void PlayerPortraitSelectionController::ShowStates() {
  using enum UIPortraitItemView::PortraitItemState;
  for (const auto& [view, offer] : _items) {
    const bool isSelected = offer.id == _selectedId;
    if (offer.id == _chosenId)
      view->SetState(isSelected ? ChosenSelected : ChosenNotSelected);
    else if (offer.isOwned)
      view->SetState(isSelected ? NormalSelected : NormalNotSelected);
    else
      view->SetState(isSelected ? LockedSelected : LockedNotSelected);
  }
}

// Asks the views on show, so the answer holds for the open tab only.
bool PlayerPortraitSelectionController::IsAnyFlagNewActive() const {
  return std::ranges::any_of(_items, [](const Item& item) { return item.view->IsFlagNewActive(); });
}

void PlayerPortraitSelectionController::OnDisable() {
  // The provider is fetched by the first Load, so there is none if the component goes off before
  // that.
  if (_assetProvider) _assetProvider->Dispose();
}

void PlayerPortraitSelectionController::Visit(Fields& fields) {
  fields("_playerPortraitSelectableViewPool", _playerPortraitSelectableViewPool);
  fields("_content", _content);
  fields("_portraitsCount", _portraitsCount);
}

void SelectPortraitUIWindow::OnAwake() {
  using Self = SelectPortraitUIWindow;
  for (const auto& tab : {_avatarsToggle, _framesToggle})
    tab->OnToggleButtonClickEvent.Subscribe(this, &Self::SwitchTab);
  _selection->Selected.Subscribe(this, &Self::OnSelected);
  _portraitSelectButton->SetCallback([this] { Apply(); });
  // A new profile refreshes only the marks on the tabs. A full SetUp here would throw away what
  // the player has selected but not applied.
  _onProfile = FollowProfile(this, [this] { ShowNews(); });
}

Task<> SelectPortraitUIWindow::OnBeforeShow() {
  SetUp(SelectionState::Avatars);
  _selection->ScrollToTop();
  return CompletedTask();
}

// Asks for the current profile on each call, which is how ApplyAsync sees the change after its
// wait.
const AppearanceCollection& SelectPortraitUIWindow::Collection() const {
  const auto profile = MetaServer::Profile();
  return _state == SelectionState::Avatars ? AvatarsOf(*profile) : FramesOf(*profile);
}

Task<> SelectPortraitUIWindow::SwitchTab(Ref<UIToggleButton> tab) {
  // Has to come before SetUp: the clicked ids belong to the old tab, and _state, which SetUp
  // changes, decides whether they are sent as avatars or frames.
  MarkAppearanceItemsAsOld();
  SetUp(tab == _avatarsToggle ? SelectionState::Avatars : SelectionState::Frames);
  _selection->ScrollToTop();
  return CompletedTask();
}

void SelectPortraitUIWindow::SetUp(SelectionState state) {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  const bool isAvatars = state == SelectionState::Avatars;
  // Set before the calls to Collection and SetTexts below, which read it.
  _state = state;
  _avatarsToggle->Toggle(isAvatars);
  _framesToggle->Toggle(!isAvatars);
  _avatarsToggle->SetFlagNewState(profile->HasNewIcon());
  _framesToggle->SetFlagNewState(profile->HasNewFrame());
  SetTexts(Collection().selected);
  _selection->SetUp(isAvatars ? OffersOf(config->GetAvailableAvatars(), Collection())
                              : OffersOf(config->GetAvailableProfileFrames(), Collection()),
                    Collection().items.size(), Collection().selected);
  // The selection is back at the item in use, so there is nothing to apply.
  _portraitSelectButton->SetState(UIPortraitSelectButton::SelectionState::Unchanged);
  _samplePortrait->SetUp(*profile);
}

void SelectPortraitUIWindow::OnSelected(const std::string& id) {
  using enum UIPortraitSelectButton::SelectionState;
  const auto profile = MetaServer::Profile();
  const bool isAvatars = _state == SelectionState::Avatars;
  // Only the field of the open tab is filled in the event.
  UIService::RaiseNew<PortraitSelectionChanged>(
      [&](auto& event) { (isAvatars ? event.avatarId : event.frameId) = id; });
  SetTexts(id);
  // The sample joins the tapped item with the other half in use: on the frames tab, that is the
  // present avatar in the tapped frame.
  _samplePortrait
      ->SetUpUnchangeable(isAvatars ? id : std::string(profile->Icon()), isAvatars ? std::string(profile->Frame()) : id,
                          profile->Id())
      .Forget();
  const auto* const item = Collection().items.Find(id);
  // The item in use gives Unchanged, another owned one Changed, and one he lacks Locked.
  _portraitSelectButton->SetState(Collection().selected == id ? Unchanged : item ? Changed : Locked);
  // Added before the check below, because marking sends the whole list and empties it, and this id
  // has to be among them.
  _clickedIds.push_back(id);
  if (item && item->OrEmpty().isNew) MarkAppearanceItemsAsOld();  // or the next profile would bring its mark back
  (isAvatars ? _avatarsToggle : _framesToggle)->SetFlagNewState(_selection->IsAnyFlagNewActive());
}

// The date comes from the player's collection, while the title and description come from the
// config and are there for items he lacks too. An id the config doesn't know leaves those two
// texts as they were.
void SelectPortraitUIWindow::SetTexts(const std::string& id) {
  const auto* const item = Collection().items.Find(id);
  _dateText->SetText(item ? Translate("ProfileWidget/COLLECTED") + " : " + ShortDate(item->OrEmpty().receivedDate)
                          : Translate("ProfileWidget/NOT_COLLECTED"));
  const auto show = [&](const auto& config) {
    _portraitLabel->SetText(Translate(config.titleLocalization));
    _portraitDescription->SetText(Translate(config.descriptionLocalization));
  };
  const auto config = MetaServer::Config();
  if (_state == SelectionState::Avatars) {
    if (const auto& avatar = config->profileAvatars.Get(id)) show(*avatar);
  } else if (const auto& frame = config->profileFrames.Get(id)) {
    show(*frame);
  }
}

void SelectPortraitUIWindow::ShowNews() {
  _avatarsToggle->SetFlagNewState(MetaServer::Profile()->HasNewIcon());
  _framesToggle->SetFlagNewState(MetaServer::Profile()->HasNewFrame());
}

// Whatever the backend answers, the window shows what it has made of the profile.
Task<> SelectPortraitUIWindow::ApplyAsync() {
  const auto turn = _change.TryEnter();
  const auto id = _selection->SelectedId();
  // Stops if another change is running, if he doesn't own the item, or if it is already in use.
  if (!turn || !Collection().items.Find(id) || Collection().selected == id) co_return;
  // The player may switch tabs during the wait. The old state is kept to compare with, so an
  // answer for avatars neither reports a failure nor resets the selection once the frames are
  // open.
  const auto state = _state;
  const auto change = co_await (state == SelectionState::Avatars ? MetaServer::ChangeProfileAvatar(id)
                                                                 : MetaServer::ChangeProfileFrame(id));
  // The profile decides whether the change failed, and the verdict only tells how. If the item is
  // in use after all, no failure is shown.
  if (Collection().selected != id && _state == state) TellOfFailure(change.verdict);
  if (_state == state) SetUp(state);
}

void SelectPortraitUIWindow::MarkAppearanceItemsAsOld() {
  // Taken out at once, so the same ids aren't sent twice. Without any taps there is no request.
  auto ids = std::exchange(_clickedIds, {});
  if (ids.empty()) return;
  (_state == SelectionState::Avatars ? MetaServer::MarkProfileAvatarsAsOld(std::move(ids))
                                     : MetaServer::MarkProfileFramesAsOld(std::move(ids)))
      .Forget();
}

void SelectPortraitUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_selection", _selection);
  fields("_portraitSelectButton", _portraitSelectButton);
  fields("_avatarsToggle", _avatarsToggle);
  fields("_framesToggle", _framesToggle);
  fields("_samplePortrait", _samplePortrait);
  fields("_dateText", _dateText);
  fields("_portraitLabel", _portraitLabel);
  fields("_portraitDescription", _portraitDescription);
}

}  // namespace game::friends
