/*
 * Lets the player browse the pages of a book, and keeps the opened ones as bits of one number in
 * the player's preferences. LoadHints rebuilds the list of lines, and each change of page goes
 * through SetTab, which hides the old page, selects the new line, saves its bit and starts loading
 * the page. HidePage cancels a load under way, so quick browsing leaves just the last chosen page.
 * The window, its lines and the save all count pages from 0.
 */
#include "tutorial/bootcamp/knowledge_base.h"

#include <algorithm>

#include "framework/storage/player_prefs_wrap.h"
#include "platform/assets/assets.h"
#include "platform/localisation/localisation.h"
#include "platform/scene/template.h"
#include "platform/storage/player_keys.h"
#include "platform/ui/label.h"
#include "platform/ui/scroll_view.h"
#include "ui/widgets/button.h"
#include "ui/windows/ui_window.h"

namespace game::tutorial {
namespace {

// Built anew at each call, so KeyOfPlayer is asked every time and no key of an earlier player is
// held.
PlayerPrefsWrapInt SeenInfoTabs() { return {KeyOfPlayer("LastOpenedHintIndex"), 0, nullptr, true}; }

// Index 33 gives 33 % 32 = 1, and so the value 2. Index 31 gives the sign bit, which makes the
// saved number negative; that is why WasOpened compares with != 0 and not with > 0.
int BitOf(int index) { return static_cast<int>(1u << (static_cast<unsigned>(index) % 32)); }

// A page's file is called like the term of its title.
std::string TitleOf(const std::string& page) { return Translate("KnowledgeBase/" + page.substr(page.rfind('/') + 1)); }

}  // namespace

bool OpenedInfopanelSave::WasOpened(int index) { return (SeenInfoTabs() & BitOf(index)) != 0; }

void OpenedInfopanelSave::SetOpened(int index) { SeenInfoTabs().SetValue(SeenInfoTabs() | BitOf(index)); }

// Looks no further than the unlocked pages, so a locked one is not reported as new. With 3
// unlocked and a saved value of 3, which is bits 0 and 1, the result is 2.
int OpenedInfopanelSave::GetFirstUnopened(int unlockedCount) {
  for (int i = 0; i < unlockedCount; ++i)
    if (!WasOpened(i)) return i;
  return -1;
}

void KnowledgeBaseWidget::OnWake() { _button->Clicked.PassTo(this, Clicked); }

void KnowledgeBaseWidget::SetData(bool hasNotification, int unlockedCount) const {
  _notification->SetActive(hasNotification);
  _count->SetText(TranslateWith("Tutorial/PAGES", unlockedCount));
}

void KnowledgeBaseWidget::Visit(Fields& fields) {
  fields("_button", _button);
  fields("_notification", _notification);
  fields("_count", _count);
}

void KnowledgeBaseSelectorLine::OnWake() {
  for (const auto& button : _buttons) button->Clicked.PassTo(this, Clicked);
}

void KnowledgeBaseSelectorLine::SetUp(const std::string& title, InfoState state) const {
  for (const auto& label : _titles) label->SetText(title);
  SetState(state);
}

void KnowledgeBaseSelectorLine::SetState(InfoState state) const {
  for (std::size_t i = 0; i < _states.size(); ++i) _states[i]->SetActive(i == static_cast<std::size_t>(state));
}

void KnowledgeBaseSelectorLine::Visit(Fields& fields) {
  fields("_states", _states);
  fields("_buttons", _buttons);
  fields("_titles", _titles);
}

void KnowledgeBaseWindow::OnWake() {
  _back->Clicked.PassTo(this, CloseClicked);
  _prevButton->Clicked.Subscribe(this, &KnowledgeBaseWindow::ShowPrevContent);
  _nextButton->Clicked.Subscribe(this, &KnowledgeBaseWindow::ShowNextContent);
}

void KnowledgeBaseWindow::OnEnable() { SetTab(GetCurrentTabIndex()); }

void KnowledgeBaseWindow::LoadHints(std::vector<std::string> pages, int unlockedCount) {
  // Has to come before the lines are destroyed, because it still changes the state of the old
  // selected line.
  HidePage();
  _clicks.clear();
  for (const auto& line : std::exchange(_lines, {})) Destroy(line->GetGameObject());
  _pages = std::move(pages);
  _availableTabsCount = unlockedCount;
  for (int i = 0; i < std::ssize(_pages); ++i) {
    using enum KnowledgeBaseSelectorLine::InfoState;
    const auto line = Instantiate(_line, _selectorPanel);
    line->GetGameObject()->SetActive(true);
    line->SetUp(TitleOf(_pages[i]), i >= unlockedCount                  ? Locked
                                    : OpenedInfopanelSave::WasOpened(i) ? NotSelectedNormal
                                                                        : NotSelectedNew);
    _clicks.push_back(line->Clicked.Subscribe([this, i] { SetTab(i); }));
    _lines.push_back(line);
  }
  // HidePage took the page away above, so it is loaded again and its new line selected. The index
  // is -1 until a page has been shown, and then page 0 is tried.
  if (IsActiveAndEnabled()) SetTab(std::max(_currentHintIndex, 0));  // The player may be reading.
}

// Prefers the first unread page, then the one shown last. With 4 unlocked and 0, 1 and 3 opened,
// it gives 2; once all are opened, it gives _currentHintIndex, or 0 if nothing has been shown.
int KnowledgeBaseWindow::GetCurrentTabIndex() const {
  const int unopened = OpenedInfopanelSave::GetFirstUnopened(_availableTabsCount);
  return unopened >= 0 ? unopened : std::max(_currentHintIndex, 0);
}

// While no page is open to the player, the book says how to get some.
void KnowledgeBaseWindow::SetTab(int index) {
  // Must run before _currentHintIndex changes, since it finds the line to deselect by the old
  // index.
  HidePage();
  if (index < 0 || index >= _availableTabsCount) return _pageNumber->SetText(Translate("Tutorial/NO_PAGES"));
  _currentHintIndex = index;
  _pageNumber->SetText(TranslateWith("Tutorial/PAGE", index + 1, _availableTabsCount));
  _lines[static_cast<std::size_t>(index)]->SetState(KnowledgeBaseSelectorLine::InfoState::Selected);
  // The page counts as opened once it is chosen, without waiting for its load.
  OpenedInfopanelSave::SetOpened(index);
  ShowPage(_pages[static_cast<std::size_t>(index)]).Forget();
}

void KnowledgeBaseWindow::HidePage() {
  _loading.Cancel();
  if (_page) Destroy(std::exchange(_page, nullptr));
  // The index may be -1, or lie beyond a list that has been rebuilt with fewer unlocked pages. The
  // smaller of the two counts keeps a locked line from being turned into a normal one.
  if (_currentHintIndex >= 0 && _currentHintIndex < std::min(static_cast<int>(_lines.size()), _availableTabsCount))
    _lines[static_cast<std::size_t>(_currentHintIndex)]->SetState(
        KnowledgeBaseSelectorLine::InfoState::NotSelectedNormal);
}

Task<> KnowledgeBaseWindow::ShowPage(std::string address) {
  const auto token = _loading.Begin(DisableToken());
  const auto page = co_await Assets::Instantiate<GameObject>(std::move(address), _infoPanelContainer);
  // A load that was cancelled may still deliver its object. Nothing else refers to it, so it is
  // destroyed here; otherwise it would lie in the container beside the page chosen later.
  if (token.IsCancelled()) co_return Destroy(page);
  _page = page;
  page->SetActive(true);
  ScrollToLine();
}

// Whoever turns the pages sees in the list where he is.
void KnowledgeBaseWindow::ScrollToLine() const {
  const auto list = _selectorPanel->GetComponentInParent<ScrollView>();
  if (!list) return;
  const auto seen = list->GetComponent<RectTransform>()->WorldCorners();
  const auto line = _lines[static_cast<std::size_t>(_currentHintIndex)]->GetComponent<RectTransform>()->WorldCorners();
  // Corner 0 is the lower left and corner 2 the upper right. A line that is wholly in view leaves
  // the list where the player has scrolled it.
  if (line[0].y >= seen[0].y && line[2].y <= seen[2].y) return;
  const auto last = std::max(static_cast<float>(_lines.size()) - 1, 1.0f);
  // Position 1 is the top of the list and 0 the bottom. For index 2 of 5 lines, last is 4 and the
  // position 1 - 2/4 = 0.5. The lower bound of 1 avoids a division by zero when there is a single
  // line.
  list->SetVerticalNormalizedPosition(1 - static_cast<float>(_currentHintIndex) / last);
}

void KnowledgeBaseWindow::ShowNextContent() {
  SetTab(_currentHintIndex + 1 < _availableTabsCount ? _currentHintIndex + 1 : 0);
}

// Goes round from the first page to the last unlocked one: with 3 unlocked, from 0 to 2. With none
// unlocked it passes -1, which SetTab answers with the text about missing pages.
void KnowledgeBaseWindow::ShowPrevContent() {
  SetTab(_currentHintIndex > 0 ? _currentHintIndex - 1 : _availableTabsCount - 1);
}

void KnowledgeBaseWindow::Visit(Fields& fields) {
  fields("_back", _back);
  fields("_infoPanelContainer", _infoPanelContainer);
  fields("_prevButton", _prevButton);
  fields("_nextButton", _nextButton);
  fields("_line", _line);
  fields("_selectorPanel", _selectorPanel);
  fields("_pageNumber", _pageNumber);
}

}  // namespace game::tutorial
