#include "features/lobby/custom_popup/custom_popup_window.h"

#include <algorithm>
#include <cmath>

#include "framework/assets/asset_provider.h"
#include "framework/logging/log_manager.h"
#include "platform/scene/template.h"
#include "platform/ui/canvas.h"
#include "ui/widgets/paginator.h"

namespace game::lobby {
namespace {

constexpr float kGlideSpeed = 4;  // pages a second
constexpr float kSwipe = 0.15f;   // the part of a page that a drag has to cover to turn it

const LoggerOf<CustomPopupWindow> s_log;

}  // namespace

void CustomPopupWindow::OnAwake() {
  _previousButton->Clicked.Subscribe(this, &CustomPopupWindow::ShowPrevContent);
  _nextButton->Clicked.Subscribe(this, &CustomPopupWindow::ShowNextContent);
}

Task<> CustomPopupWindow::Setup(std::vector<CustomPopupPageConfig> pageConfigs, ButtonAction onButtonClicked,
                                PageChanged onPageChanged, std::shared_ptr<IAssetProvider> assetProvider,
                                CancellationToken token) {
  _shownPages = co_await WhenAll(StartAll(
      pageConfigs, [&](const auto& config) { return SetupPage(config, onButtonClicked, assetProvider, token); }));
  std::erase(_shownPages, nullptr);
  _onPageChanged = std::move(onPageChanged);
  _currentPage = 0;
  _position = 0;
  _isDragged = false;  // the last popup may have closed in mid-drag
  _paginator->GetGameObject()->SetActive(PageCount() > 1);
  _paginator->Initialize(PageCount());
  ShowControls();
  PlacePages();
}

Task<Ref<CustomPopupPage>> CustomPopupWindow::SetupPage(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                                                        std::shared_ptr<IAssetProvider> assetProvider,
                                                        CancellationToken token) {
  const auto info = std::ranges::find(_pages, pageConfig.type, &CustomPopupPageInfo::Type);
  if (info == _pages.end()) {
    s_log.Error("[SetupPage] Failed to find page by type: {0}", pageConfig.type);
    co_return nullptr;
  }
  const auto load = assetProvider->LoadAsync<CustomPopupPage>(info->PageRef, token);
  co_await load.Ended();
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
  if (_pagesLayout)
    for (const auto& page : _pagesLayout->Children()) Destroy(page->GetGameObject());
  _shownPages.clear();
  _onPageChanged = nullptr;
}

void CustomPopupWindow::GoToPage(const std::string& pageId) {
  const auto found = std::ranges::find(_shownPages, pageId, [](const auto& page) { return page->Id(); });
  if (found == _shownPages.end()) return s_log.Error("Failed to find page with id: {0}", pageId);
  TurnTo(static_cast<int>(found - _shownPages.begin()));
}

void CustomPopupWindow::TurnTo(int page) {
  if (page < 0 || page >= PageCount() || std::exchange(_currentPage, page) == page) return;
  ShowControls();
  if (_onPageChanged) _onPageChanged(CurrentPageId());
}

void CustomPopupWindow::ShowControls() {
  _paginator->SwitchIndicator(_currentPage);
  for (const auto& button : {_previousButton, _nextButton}) button->GetGameObject()->SetActive(PageCount() > 1);
  _previousButton->SetInteractable(_currentPage > 0);
  _nextButton->SetInteractable(_currentPage + 1 < PageCount());
}

void CustomPopupWindow::OnDrag(PointerEvent& event) {
  if (PageCount() < 2) return;
  _isDragged = true;
  const float pageWidth = _pagesLayout->LocalRect().width * GetCanvas()->ScaleFactor();
  _position = std::clamp(_position - event.Delta.x / pageWidth, 0.f, static_cast<float>(PageCount() - 1));
}

void CustomPopupWindow::OnEndDrag(PointerEvent&) {
  _isDragged = false;
  const float way = _position - static_cast<float>(_currentPage);
  if (std::abs(way) > kSwipe) TurnTo(_currentPage + (way > 0 ? 1 : -1));
}

void CustomPopupWindow::OnUpdate() {
  const float step = _isDragged ? 0 : kGlideSpeed * GameTime::RealDelta();
  _position = std::clamp(static_cast<float>(_currentPage), _position - step, _position + step);
  PlacePages();
}

// Pages that are out of sight are switched off.
void CustomPopupWindow::PlacePages() {
  for (int i = 0; i < PageCount(); ++i) {
    const float offset = static_cast<float>(i) - _position;
    _shownPages[i]->GetGameObject()->SetActive(std::abs(offset) < 1);
    _shownPages[i]->GetComponent<RectTransform>()->SetAnchoredPosition({offset * _pagesLayout->LocalRect().width, 0});
  }
}

void CustomPopupWindow::CustomPopupPageInfo::Visit(Fields& fields) {
  fields("Type", Type);
  fields("PageRef", PageRef);
}

void CustomPopupWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_pages", _pages);
  fields("_pagesLayout", _pagesLayout);
  fields("_previousButton", _previousButton);
  fields("_nextButton", _nextButton);
  fields("_paginator", _paginator);
}

}  // namespace game::lobby
