/*
 * Puts the card collection screen into a window and turns the window's events into calls on it.
 * SetUp hands over the scroll input and the callback for the events window; showing then fills the
 * screen, and closing releases it. Whether the player may leave depends on his deck: without a
 * conqueror the back button explains this in a tooltip and raises no close. The deck is saved on
 * the way out, before the screen is released.
 */
#include "features/collection/troops/meta_cards_window.h"

#include "framework/assets/asset_references.h"
#include "platform/localisation/localisation.h"
#include "platform/tasks/frame_loop.h"
#include "services/guidance/game_triggers.h"
#include "ui/input/ui_input_actions.h"
#include "ui/items/tooltip_extensions.h"
#include "ui/popups/waiting_screen.h"
#include "ui/screens/screen_events.h"
#include "ui/windows/ui_service.h"

namespace game::collection {
namespace {

constexpr float kInventoryScrollSpeed = 2;

}  // namespace

void MetaCardsUIWindow::Visit(Fields& fields) {
  UIWindow::Visit(fields);
  fields("_logic", _logic);
  fields("_noConquerorTitleTooltipLocale", _noConquerorTitleTooltipLocale);
  fields("_noConquerorDescriptionTooltipLocale", _noConquerorDescriptionTooltipLocale);
  fields("_tooltipAnchorTransform", _tooltipAnchorTransform, "");
}

void MetaCardsUIWindow::SetUp(const IScrollInputAction* scrollAction, CardSlot::GoToEvents onGoToEventsWindow) {
  _scrollAction = scrollAction;
  _onGoToEventsWindow = std::move(onGoToEventsWindow);
}

Task<> MetaCardsUIWindow::OnBeforeShow() {
  // The first showing since the last close builds the screen, later ones refresh its inventory.
  // OnClose clears the flag again.
  if (std::exchange(_initialized, true))
    _logic->UpdateInventory();
  else
    _logic->Initialize([window = Ref(this)](const std::string& eventId) {
      // Reads the callback at the moment of use, so one passed by a later SetUp counts without a
      // new Initialize.
      if (window && window->_onGoToEventsWindow) window->_onGoToEventsWindow(eventId);
    });
  return CompletedTask();
}

void MetaCardsUIWindow::OnBackClick() {
  if (_logic->HasConqueror()) {
    if (_logic->IsCardSelected())
      _logic->ResetSelectedCard();
    else
      OnCloseClick.Raise();
    return;
  }
  const auto anchor = _tooltipAnchorTransform ? _tooltipAnchorTransform : BackButton()->GetTransform();
  TooltipExtensions::ShowSimpleTooltip(
      {Translate(_noConquerorTitleTooltipLocale), Translate(_noConquerorDescriptionTooltipLocale)}, anchor->Position());
}

void MetaCardsUIWindow::OnUpdate() {
  // A selected card holds the inventory still. The shift grows with the frame's time, so the speed
  // doesn't depend on the frame rate.
  if (!_logic->IsCardSelected() && _scrollAction && _scrollAction->IsActive())
    _logic->InventoryScrollShift(GameTime::Delta() * _scrollAction->Axis().y * kInventoryScrollSpeed);
}

Task<> MetaCardsUIWindow::SaveCurrentDeck() {
  if (const auto saving = _logic->SaveCurrentDeck(); !saving.IsDone()) {  // Often there is nothing to save.
    // Lives to the end of this block, so the waiting screen is let go before the exit is
    // announced.
    const auto waiting = co_await UIWaitingScreen::ShowWithDisposableHide();
    co_await saving;
  }
  co_await UIService::RaiseEventAsync(UIService::GetEvent<CardCollectionExited>());
}

Task<> MetaCardsUIWindow::OnBeforeCloseAsync() {
  co_await _logic->SaveCurrentDeck();  // The state has told of the exit.
  ReportButtonClick(UIElementId::Meta_ButtonBack);
}

void MetaCardsUIWindow::OnClose() {
  _logic->Release();
  _initialized = false;
  AddressedUnloader::Instance().OnAssetsScopeEnd(AssetReferenceLifeTimeScope::CardsCollection);
}

}  // namespace game::collection
