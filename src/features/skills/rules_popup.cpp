/*
 * Shows the skill rules on tabs, each of which starts from the same scroll position. Opening the
 * popup initializes the tabs and resets the scrolling, and each tab switch resets it again.
 */
#include "features/skills/rules_popup.h"

#include "platform/ui/scroll_view.h"
#include "ui/widgets/toggle_buttons.h"
#include "ui/windows/register_screen.h"

namespace game::skills {
namespace {

class SkillRulesPopup final : public RawLightUIWindow<SkillRulesPopup>, public Implements<ISkillRulesPopup> {
 public:
  void Begin() override {
    _tabController->Init();
    ResetScroll();
  }
  bool RunOutOfUiServiceHistory() const override { return true; }
  void Visit(Fields& fields) override {
    UIWindow::Visit(fields);
    fields("_closeButton", _closeButton);
    fields("_scrollRect", _scrollRect, "3");
    fields("_tabController", _tabController, ".");
  }

 private:
  void OnAwake() override {
    _closeButton->Clicked.Subscribe(this, &SkillRulesPopup::InvokeBackButton);
    _tabController->onTabSwitched.Subscribe(this, &SkillRulesPopup::OnTabSwitched);
  }
  // The arguments do not matter, because the scroll views of all tabs are reset together,
  // whichever tab was selected or left.
  void OnTabSwitched(const std::string& /*tabName*/, bool /*isSelected*/) { ResetScroll(); }
  void ResetScroll() {
    // Goes through the hidden tabs' texts too, so a page does not reappear where the player had
    // left it.
    for (const auto& text : _scrollRect) text->SetNormalizedPosition({0, 1});
  }

  Ref<UIButton> _closeButton;
  std::vector<Ref<ScrollView>> _scrollRect;  // one for each tab
  Ref<UITabController> _tabController;
};

}  // namespace

void RegisterSkillRules(ContainerBuilder& builder) {
  RegisterScreen<PopupSkillsRulesState, SkillRulesPopup, ISkillRulesPopup>(builder);
}

}  // namespace game::skills
