#pragma once

#include <vector>

#include "features/lobby/custom_popup/custom_popup_page.h"
#include "ui/windows/light_window.h"
#include "ui/windows/ui_input_controller.h"

namespace game {
class PageTurner;
class RectTransform;
}  // namespace game

namespace game::lobby {

// Holds the pages of a custom popup, which the player also turns with the keys.
class CustomPopupWindow final : public LightUIWindow<CustomPopupWindow>,
                                public Implements<IUIWindowInputSwitchContent, IDisposable> {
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
  const std::string& CurrentPageId() const;
  void GoToPage(const std::string& pageId);
  void ShowNextContent() override;
  void ShowPrevContent() override;

  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;

 private:
  Task<Ref<CustomPopupPage>> SetupPage(CustomPopupPageConfig pageConfig, ButtonAction onButtonClicked,
                                       std::shared_ptr<IAssetProvider> assetProvider, CancellationToken token);
  void OnTurned(int page);

  std::vector<CustomPopupPageInfo> _pages;
  Ref<RectTransform> _pagesLayout;
  Ref<PageTurner> _turner;

  std::vector<Ref<CustomPopupPage>> _shownPages;
  PageChanged _onPageChanged;
};

}  // namespace game::lobby
