#pragma once

#include <vector>

#include "features/lobby/custom_popup/custom_popup_page.h"
#include "platform/ui/pointer.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
class Paginator;
class RectTransform;
}  // namespace game

namespace game::lobby {

// Holds the pages of a custom popup side by side. The player turns them with the arrows, the keys or a swipe.
class CustomPopupWindow final
    : public LightUIWindow<CustomPopupWindow>,
      public Implements<IUIWindowInputSwitchContent, IDisposable, IDragHandler, IEndDragHandler> {
 public:
  // The template for pages of one type.
  struct CustomPopupPageInfo {
    protomodel::custompopup::CustomPopupType Type{};
    std::string PageRef;
    void Visit(Fields& fields);
  };
  using PageChanged = std::function<void(const std::string& pageId)>;

  // A page that can't be made is logged and left out.
  Task<> Setup(std::vector<CustomPopupPageConfig> pageConfigs, ButtonAction onButtonClicked, PageChanged onPageChanged,
               std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token);
  void Dispose() override;  // takes the pages away

  int PageCount() const { return static_cast<int>(_shownPages.size()); }
  const std::string& CurrentPageId() const { return _shownPages.at(_currentPage)->Id(); }
  void GoToPage(const std::string& pageId);
  void ShowNextContent() override { TurnTo(_currentPage + 1); }
  void ShowPrevContent() override { TurnTo(_currentPage - 1); }

  void OnDrag(PointerEvent& event) override;
  void OnEndDrag(PointerEvent& event) override;
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  void OnUpdate() override;

 private:
  Task<Ref<CustomPopupPage>> SetupPage(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                                       std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token);
  void TurnTo(int page);
  void ShowControls();
  void PlacePages();

  std::vector<CustomPopupPageInfo> _pages;
  Ref<RectTransform> _pagesLayout;
  Ref<UIButton> _previousButton;
  Ref<UIButton> _nextButton;
  Ref<Paginator> _paginator;

  std::vector<Ref<CustomPopupPage>> _shownPages;
  PageChanged _onPageChanged;
  int _currentPage = 0;
  float _position = 0;  // in pages; it glides to the current one unless the player drags it
  bool _isDragged = false;
};

}  // namespace game::lobby
