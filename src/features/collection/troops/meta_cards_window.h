// The window in which the player looks at his cards and builds his decks.
#pragma once

#include <string>

#include "features/collection/troops/card_collection_screen.h"
#include "ui/windows/ui_input_controller.h"
#include "ui/windows/ui_window.h"

namespace game {
class IScrollInputAction;
}

namespace game::collection {

class MetaCardsUIWindow final : public UIWindow,
                                public Implements<IUIWindowInputSwitchTab, IUIWindowInputSwitchContent> {
 public:
  Event<> OnCloseClick;  // not while the deck lacks a unit that can capture points

  void SetUp(const IScrollInputAction* scrollAction, CardSlot::GoToEvents onGoToEventsWindow);
  Event<protomodel::cards::Nation>& OnGoToNationInfo() { return _logic->OnGoToNationInfo; }
  Task<> SaveCurrentDeck();

  void SwitchTab() override { _logic->TrySelectNextNation(); }
  void ShowNextContent() override { _logic->TrySelectNextCard(false); }
  void ShowPrevContent() override { _logic->TrySelectNextCard(true); }
  bool OpenPreviousWindow() const override { return false; }
  void Visit(Fields& fields) override;

 protected:
  void OnBackClick() override;
  void OnUpdate() override;
  Task<> OnBeforeShow() override;
  Task<> OnBeforeCloseAsync() override;
  void OnClose() override;

 private:
  Ref<CardCollectionScreen> _logic;
  std::string _noConquerorTitleTooltipLocale = "TroopsManagment/NO_CONQUEROR_TITLE";
  std::string _noConquerorDescriptionTooltipLocale = "TroopsManagment/NO_CONQUEROR_DESC";
  Ref<Transform> _tooltipAnchorTransform;
  bool _initialized = false;  // since it was closed
  const IScrollInputAction* _scrollAction = nullptr;
  CardSlot::GoToEvents _onGoToEventsWindow;
};

}  // namespace game::collection
