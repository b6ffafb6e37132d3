/*
 * Builds the pages of a popup from its configuration and turns between them. Setup makes the pages
 * by way of SetupPage, drops those that failed, and hands the places of the rest to the turner.
 * From then on the turner's current index is also an index into _shownPages, and the ids of pages
 * are found through it. Dispose takes the pages and the callback away again.
 */
#include "features/lobby/custom_popup/custom_popup_window.h"

#include <algorithm>

#include "framework/assets/asset_provider.h"
#include "framework/logging/log_manager.h"
#include "platform/scene/template.h"
#include "ui/widgets/page_turner.h"

namespace game::lobby {
namespace {

const LoggerOf<CustomPopupWindow> s_log;

}  // namespace

void CustomPopupWindow::OnAwake() { _turner->Turned.Subscribe(this, &CustomPopupWindow::OnTurned); }

void CustomPopupWindow::OnTurned(int) {
  if (_onPageChanged) _onPageChanged(CurrentPageId());
}

Task<> CustomPopupWindow::Setup(std::vector<CustomPopupPageConfig> pageConfigs, ButtonAction onButtonClicked,
                                PageChanged onPageChanged, std::shared_ptr<IAssetProvider> assetProvider,
                                CancellationToken token) {
  _shownPages = co_await WhenAll(StartAll(
      pageConfigs, [&](const auto& config) { return SetupPage(config, onButtonClicked, assetProvider, token); }));
  // A failed page is null here. It must go before the places are collected, or the turner's
  // indices would no longer match _shownPages: of three pages whose second failed, the turner gets
  // two, with the indices 0 and 1.
  std::erase(_shownPages, nullptr);
  _onPageChanged = std::move(onPageChanged);
  std::vector<Ref<RectTransform>> places;
  for (const auto& page : _shownPages) places.push_back(page->GetComponent<RectTransform>());
  _turner->SetPages(std::move(places));
}

Task<Ref<CustomPopupPage>> CustomPopupWindow::SetupPage(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                                                        std::shared_ptr<IAssetProvider> assetProvider,
                                                        CancellationToken token) {
  // If two entries of _pages have the same type, the first one is used.
  const auto info = std::ranges::find(_pages, pageConfig.type, &CustomPopupPageInfo::Type);
  if (info == _pages.end()) {
    s_log.Error("[SetupPage] Failed to find page by type: {0}", pageConfig.type);
    co_return nullptr;
  }
  const auto load = assetProvider->LoadAsync<CustomPopupPage>(info->PageRef, token);
  co_await load.Ended();
  // Cancellation is checked before the error, so a cancelled load is logged as a warning and not
  // as a failure.
  if (token.IsCancelled()) {
    s_log.Warning("[SetupPage] page loading was canceled for page {0}", pageConfig.id);
    co_return nullptr;
  }
  const auto original = load.Error() ? Ref<CustomPopupPage>() : load.Result();
  if (!original) {
    s_log.Error(load.Error(), "[SetupPage] failed to load page {0}", info->PageRef);
    co_return nullptr;
  }
  const auto page = Instantiate(original, _pagesLayout);
  co_await page->SetUp(std::move(pageConfig), std::move(onButtonClicked), assetProvider, token);
  co_return page;
}

void CustomPopupWindow::Dispose() {
  if (_turner) _turner->SetPages({});
  // The children of the layout are destroyed rather than _shownPages, because Setup fills that
  // list only after the last page is done. Pages of an unfinished Setup are thus removed too.
  if (_pagesLayout)
    for (const auto& page : _pagesLayout->Children()) Destroy(page->GetGameObject());
  _shownPages.clear();
  _onPageChanged = nullptr;
}

void CustomPopupWindow::GoToPage(const std::string& pageId) {
  const auto found = std::ranges::find(_shownPages, pageId, [](const auto& page) { return page->Id(); });
  if (found == _shownPages.end()) return s_log.Error("Failed to find page with id: {0}", pageId);
  _turner->TurnTo(static_cast<int>(found - _shownPages.begin()));
}

const std::string& CustomPopupWindow::CurrentPageId() const {
  // Needs at least one shown page: at() throws std::out_of_range on an empty list.
  return _shownPages.at(static_cast<std::size_t>(_turner->Current()))->Id();
}

void CustomPopupWindow::ShowNextContent() { _turner->ShowNext(); }
void CustomPopupWindow::ShowPrevContent() { _turner->ShowPrevious(); }

void CustomPopupWindow::CustomPopupPageInfo::Visit(Fields& fields) {
  fields("Type", Type);
  fields("PageRef", PageRef);
}

void CustomPopupWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_pages", _pages);
  fields("_pagesLayout", _pagesLayout);
  fields("_turner", _turner, ".");
}

}  // namespace game::lobby
