/*
 * Connects each topic button to the support form of its category. One table gives both the field
 * name of a button and its category, and the index ties its rows to _buttons in Visit and OnShow
 * alike. Clicks are listened to only while the window is shown.
 */
#include "features/lobby/popups/support_message_ui_window.h"

#include "framework/locators/global_services.h"
#include "services/integrations/web_pages.h"

namespace game::lobby {
namespace {

constexpr struct {
  const char* button;
  SupportCategory category;
} kTopics[] = {
    {"_accountButton", SupportCategory::Other},
    {"_bugsButton", SupportCategory::ReportBug},
    {"_paymentsButton", SupportCategory::PaymentIssue},
    {"_technicalButton", SupportCategory::TechnicalIssue},
    {"_feedbackButton", SupportCategory::SuggestNewFeature},
    {"_playerReportButton", SupportCategory::Other},
    {"_otherButton", SupportCategory::Other},
};

}  // namespace

Task<> SupportMessageUIWindow::OnShow() {
  // Drops what an earlier show may have left, so that one click doesn't open the form twice.
  _clicks.clear();
  for (std::size_t i = 0; i < _buttons.size(); ++i)
    _clicks.push_back(_buttons[i]->Clicked.Subscribe(
        [i] { GlobalServices::Get<IContactSupportFacade>()->OpenContactSupport(kTopics[i].category); }));
  return CompletedTask();
}

void SupportMessageUIWindow::Visit(Fields& fields) {
  // Both loops index the table by button, so a topic added on one side only must stop the build.
  static_assert(std::size(kTopics) == std::tuple_size_v<decltype(_buttons)>);
  UIWindow::Visit(fields);
  for (std::size_t i = 0; i < _buttons.size(); ++i) fields(kTopics[i].button, _buttons[i]);
}

}  // namespace game::lobby
