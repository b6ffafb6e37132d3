#pragma once

#include <string>

#include "platform/assets/assets.h"
#include "platform/ui/image.h"

namespace game {

// Shows a picture that takes long to draw, such as a map's. Its page doesn't wait for it: the picture fades in once the
// page has opened. In its template the image is clear.
class LatePicture final : public Component {
 public:
  void Visit(Fields& fields) override;

 protected:
  void OnEnable() override;

 private:
  Task<> Load(std::string address);

  std::string _address;
  std::string _shown;  // the address of the picture that is there
  Ref<Image> _image;
  AssetHandle<Sprite> _picture;
};

}  // namespace game
