#pragma once

#include <cstdint>
#include <map>
#include <string>
#include <vector>

#include "meta/events/meta_events.h"
#include "platform/tasks/latest_load.h"
#include "platform/tasks/one_at_a_time.h"
#include "ui/profile/portrait_item_view.h"
#include "ui/windows/ui_window.h"

namespace protomodel::customization {
struct AppearanceCollection;
}

namespace game {
class IAssetProvider;
class Label;
class PlayerPortraitController;
class UIToggleButton;
}  // namespace game

namespace game::friends {

// The avatars or the frames that the game offers, the player's own first.
class PlayerPortraitSelectionController final : public Component {
 public:
  struct Offer {
    std::string id;
    std::string sprite;  // its address
    std::int64_t receivedDate = 0;
    bool isOwned = false;
    bool isNew = false;
  };

  Event<const std::string&> Selected;

  // Shows them when their pictures are there. The player may own some that aren't offered any more.
  void SetUp(std::vector<Offer> offers, std::size_t ownedCount, std::string chosenId);
  void ScrollToTop();
  const std::string& SelectedId() const { return _selectedId; }
  bool IsAnyFlagNewActive() const;

  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;
  void OnDisable() override;

 private:
  struct Item {
    Ref<UIPortraitItemView> view;
    Offer offer;
  };

  Task<> Load();
  void ShowStates();

  Ref<PlayerPortraitSelectableViewLocalPool> _playerPortraitSelectableViewPool;
  Ref<Transform> _content;
  Ref<Label> _portraitsCount;
  std::vector<Offer> _offers;
  std::vector<Item> _items;
  std::size_t _ownedCount = 0;
  std::string _chosenId;
  std::string _selectedId;
  std::shared_ptr<IAssetProvider> _assetProvider;
  LatestLoad _load;
};

// Where the player chooses the avatar and the frame that everybody sees.
class SelectPortraitUIWindow final : public UIWindow {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnAwake() override;
  Task<> OnBeforeShow() override;
  void OnClose() override { MarkAppearanceItemsAsOld(); }

 private:
  enum class SelectionState : std::uint8_t { Avatars, Frames };

  const protomodel::customization::AppearanceCollection& Collection() const;
  Task<> SwitchTab(Ref<UIToggleButton> tab);
  void SetUp(SelectionState state);
  void OnSelected(const std::string& id);
  void SetTexts(const std::string& id);
  void ShowNews();
  void Apply() { ApplyAsync().Forget(); }
  Task<> ApplyAsync();
  void MarkAppearanceItemsAsOld();

  Ref<PlayerPortraitSelectionController> _selection;
  Ref<UIPortraitSelectButton> _portraitSelectButton;
  Ref<UIToggleButton> _avatarsToggle;
  Ref<UIToggleButton> _framesToggle;
  Ref<PlayerPortraitController> _samplePortrait;
  Ref<Label> _dateText;
  Ref<Label> _portraitLabel;
  Ref<Label> _portraitDescription;

  SelectionState _state{};
  std::vector<std::string> _clickedIds;  // of this tab, which aren't news any more
  OneAtATime _change;
  Subscription _onProfile;
};

}  // namespace game::friends
