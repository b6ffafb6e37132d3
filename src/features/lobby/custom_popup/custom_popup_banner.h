#pragma once

#include <memory>

#include "platform/tasks/latest_load.h"
#include "ui/widgets/button.h"

namespace protomodel::custompopup {
struct CustomPopupTriggerConfig;
}

namespace game {
class IAssetProvider;
class Image;
}  // namespace game

namespace game::lobby {

using CustomPopupConfigPtr = std::shared_ptr<const protomodel::custompopup::CustomPopupTriggerConfig>;

struct AdvertisedPopup {
  CustomPopupConfigPtr config;  // null when there is none
  bool isNew = false;
};

// Advertises a custom popup in the main menu. It is seen only once its picture has been loaded.
class CustomPopupBanner final : public Component {
 public:
  Event<const CustomPopupConfigPtr&> OnClick;

  void Initialize(std::shared_ptr<IAssetProvider> assetProvider) { _assetProvider = std::move(assetProvider); }
  void UpdateView(const AdvertisedPopup& popup);
  void SetFlagNewState(bool hasNew) { _flagNew->SetActive(hasNew); }
  void Visit(Fields& fields) override;

 protected:
  void OnWake() override { _button->Clicked.Subscribe(this, &CustomPopupBanner::OnBannerClicked); }

 private:
  Task<> LoadAndSetImage(CustomPopupConfigPtr config, CancellationToken token);
  void OnBannerClicked() { OnClick.Raise(CustomPopupConfigPtr(_popupConfig)); }

  Ref<GameObject> _flagNew;
  Ref<UIButton> _button;
  Ref<Image> _image;
  Ref<Label> _title;
  Ref<Label> _subTitle;
  std::shared_ptr<IAssetProvider> _assetProvider;
  CustomPopupConfigPtr _popupConfig;
  LatestLoad _load;
};

}  // namespace game::lobby
