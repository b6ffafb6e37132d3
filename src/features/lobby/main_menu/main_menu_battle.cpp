/*
 * Holds the battle part of the main menu: the check of the selected deck, the sign for a new
 * tutorial chapter, and what depends on the selected nation. The components don't tell one another
 * of changes but follow the profile and redraw from it. A chosen nation goes to the server, and
 * the picture and the nation's objects change when the profile does; only the selector's mark
 * moves at once. The warning and the selector are also brought up to date whenever they are
 * enabled.
 */
#include "features/lobby/main_menu/main_menu_battle.h"

#include "framework/locators/global_services.h"
#include "framework/scene/view_extensions.h"
#include "framework/storage/player_prefs_wrap.h"
#include "meta/rules/deck_collection.h"
#include "meta/rules/lists.h"
#include "meta/server/follow_profile.h"
#include "meta/server/meta_server.h"
#include "platform/animation/animator.h"
#include "platform/scene/scenes.h"
#include "platform/storage/player_keys.h"
#include "platform/ui/image.h"
#include "platform/ui/pointer.h"
#include "protomodel/config/config.h"
#include "protomodel/player/inventory/inventory.h"
#include "protomodel/player/profile.h"
#include "services/guidance/tutorial_controller.h"
#include "services/guidance/tutorials_config.h"
#include "ui/routes/lobby_scene.h"
#include "ui/widgets/dismissible.h"

namespace game::lobby {
namespace {

using protomodel::cards::Nation;

int NextChapter() { return MetaServer::Profile()->clientInfo.OrEmpty().nextTutorialChapter; }

// Older clients kept it on the device. What they have left there moves into the profile.
int LastOpenedChapter() {
  // Here -1 means that no chapter has been opened. It is the default on the device, and the
  // profile holds the index plus one, so a 0 there becomes -1 too.
  const int onDevice = PlayerPrefsWrapInt(KeyOfPlayer("BootcampLasOpenedChapter"), -1);
  const int inProfile = MetaServer::Profile()->clientInfo.OrEmpty().lastOpenedTutorialChapterInfo - 1;
  // If the profile holds 3, that is index 2, and the device has 4, then 5 is written to the
  // profile and 4 returned. At the next call both sides are 4 and nothing is written.
  if (inProfile < onDevice) MetaWidget::SetLastOpenedChapter(onDevice);
  return std::max(inProfile, onDevice);
}

}  // namespace

// Whoever owns no unit that captures flags fights without one.
bool IsSelectedDeckValid() {
  const auto profile = MetaServer::Profile();
  const auto config = MetaServer::Config();
  const auto& inventory = profile->inventory.OrEmpty();
  const auto deck = inventory.GetCurrentNationDeck(profile->SelectedNation());
  // The deck is tested for null first, because the conditions after it read its cards. With a
  // maxCards of 8, a deck of 1 to 8 cards passes this part, while an empty one or one of 9 fails.
  return deck && !deck->cardIds.empty() && std::ssize(deck->cardIds) <= config->deckSettings.OrEmpty().maxCards &&
         !DeckCollection::LacksConqueror(inventory, *config);
}

// Chapters count from 0: of 5 chapters, a next one of 4 is still to be played, while 5 means that
// all are done.
bool HasChaptersLeft() { return NextChapter() < TutorialConfigProvider::ChapterCount(); }

// Adds the one that LastOpenedChapter takes off again, so that chapter 0, stored as 1, differs
// from a profile that holds 0.
void MetaWidget::SetLastOpenedChapter(int index) {
  MetaServer::ModifyClientInfo([index](auto& clientInfo) { clientInfo.lastOpenedTutorialChapterInfo = index + 1; });
}

bool MetaWidget::HasNotification() {
  // This is called before the tutorial is looked at, because it also moves the device's value into
  // the profile.
  const int opened = LastOpenedChapter();
  const auto tutorial = TutorialController::Instance();
  // With 5 chapters, the next being 2 and the last opened 1, the sign shows; once chapter 2 has
  // been opened, it goes.
  return tutorial && tutorial->IsNewTutorialEnabled() && opened != NextChapter() && HasChaptersLeft();
}

void MetaWidget::UpdateNotificationSign() { SetVisible(_notificationSign, HasNotification()); }

// Other screens may have made a scene of their own the active one.
void MetaWidget::OnEnable() {
  // If the hangar's scene isn't found, the active scene stays as it is.
  if (const auto scene = Scenes::Find(GlobalServices::Get<ILobbyHangar>()->HangarScene())) Scenes::SetActive(scene);
}

void MetaWidget::Visit(Fields& fields) {
  fields("_battleButton", _battleButton, ".");
  fields("_notificationSign", _notificationSign, "");
}

void MainMenuBattle::OnWake() {
  _onProfile = FollowProfile(this, [this] { UpdateWarning(); });
  for (const auto& button : _nationsButtons) button->Clicked.Subscribe(this, &MainMenuBattle::HideShowFraction);
  _nations->Dismissed.Subscribe(this, &MainMenuBattle::HideNations);
}

void MainMenuBattle::OnEnable() { UpdateWarning(); }

void MainMenuBattle::UpdateWarning() { SetVisible(_invalidDeckWarning, !IsSelectedDeckValid()); }

// The second half of a double click on the button that opens them doesn't close them again.
void MainMenuBattle::HideShowFraction() {
  const bool isOpening = !_animator->GetBool("Show");
  _animator->SetBool("Show", isOpening);
  if (!isOpening) return;
  for (const auto& button : _nationsButtons) PointerInput::ForgetPress(button->GetGameObject());
}

// Sets the parameter instead of flipping it, so dismissing nations that are already hidden changes
// nothing.
void MainMenuBattle::HideNations() { _animator->SetBool("Show", false); }

void MainMenuBattle::Visit(Fields& fields) {
  fields("_animator", _animator, ".");
  fields("_invalidDeckWarning", _invalidDeckWarning, "");
  fields("_nationsButtons", _nationsButtons);
  fields("_nations", _nations);
}

void MainMenuBattleNation::OnWake() {
  _onProfile = FollowProfile(this, [this] { ShowNation(); });
}

void MainMenuBattleNation::ShowNation() {
  const auto nation = MetaServer::Profile()->SelectedNation();
  // Any nation but these two leaves the picture as it was.
  if (nation == Nation::Germany) _image->SetSprite(_germany);
  if (nation == Nation::USA) _image->SetSprite(_usa);
}

void MainMenuBattleNation::Visit(Fields& fields) {
  fields("_image", _image, ".");
  fields("_germany", _germany);
  fields("_usa", _usa);
}

void MetaMainNationSelection::Visit(Fields& fields) {
  fields("Nation", Nation);
  fields("Button", Button);
  fields("Mark", Mark, "Button/");
}

// The mark follows the profile too, because the backend may refuse a choice.
void MetaMainNationSelector::OnWake() {
  // Each handler gets its own copy of the nation, so it doesn't refer back to the entry.
  for (const auto& entry : _entries)
    _clicks.push_back(entry.Button->Clicked.Subscribe([this, nation = entry.Nation] { SelectNation(nation); }));
  _onProfile = FollowProfile(this, [this] { Mark(MetaServer::Profile()->SelectedNation()); });
}

void MetaMainNationSelector::OnEnable() {
  const auto config = MetaServer::Config();
  // Checked at each enabling, so the buttons follow the nations that the configuration allows by
  // then.
  for (const auto& entry : _entries)
    SetVisible(entry.Button, IsListed(entry.Nation, config->common.OrEmpty().nationsEnabled));
  Mark(MetaServer::Profile()->SelectedNation());
}

void MetaMainNationSelector::SelectNation(Nation nation) {
  // The answer isn't waited for, so the mark moves with the click.
  MetaServer::SetNation(nation).Forget();
  Mark(nation);
}

void MetaMainNationSelector::Mark(Nation nation) {
  // Every entry is set in the same pass, so the former mark goes out as the new one lights up. A
  // nation without an entry leaves none marked.
  for (const auto& entry : _entries) entry.Mark->SetActive(entry.Nation == nation);
}

void MetaMainNationSelector::Visit(Fields& fields) { fields("_entries", _entries); }

void NationDepentObject::OnWake() {
  // Subscribed once on waking and not on enabling, because UpdateActivity switches this very
  // object off, and it takes a later update of the profile to bring it back.
  _onProfile = FollowProfile(this, [this] { UpdateActivity(); });
}

void NationDepentObject::UpdateActivity() {
  GetGameObject()->SetActive(MetaServer::Profile()->SelectedNation() == _nation);
}

void NationDepentObject::Visit(Fields& fields) { fields("_nation", _nation); }

}  // namespace game::lobby
