// Pictures in the interface.
#pragma once

#include <cstdint>
#include <optional>

#include "platform/graphics/sprite.h"
#include "platform/ui/box.h"
#include "platform/ui/graphic.h"

namespace game {

enum class ImageType : std::uint8_t {
  Simple,  // the sprite over the whole rectangle
  Sliced,  // its border keeps its size
  Tiled,   // repeated; its border too
  Filled,  // only a part of it, for progress
};

enum class FillMethod : std::uint8_t { Horizontal, Vertical, Radial90, Radial180, Radial360 };

// Shows a sprite; without one its box, or else a plain rectangle.
class Image : public Graphic {
 public:
  Ref<Sprite> GetSprite() const { return _sprite; }
  void SetSprite(Ref<Sprite> sprite);
  // For a sprite that is still being loaded: nothing is drawn until one is set. This one is due for as long as no other
  // has been set or awaited since.
  int AwaitSprite();
  bool IsDue(int turn) const { return turn == _spriteTurn; }
  const std::optional<Box>& GetBox() const { return _box; }
  bool HasLook() const { return _sprite || _box; }
  void SetType(ImageType type);
  bool PreservesAspect() const { return _preservesAspect; }

  // In a filled image 0 shows nothing, 1 all. It grows from the left, the bottom, or clockwise from the top; `origin`
  // counts on from there, to the right and the top or by quarter turns.
  float FillAmount() const { return _fillAmount; }
  void SetFillAmount(float amount);
  void SetFill(FillMethod method, int origin = 0, bool isClockwise = true);

  Ref<Texture> MainTexture() override;
  void SetNativeSize() override;
  LayoutSize GetLayoutSize(Axis axis) override;

  void Visit(Fields& fields) override;

 protected:
  void BuildMesh(UIMesh& mesh) override;

 private:
  void BuildSliced(UIMesh& mesh, const Rect& place) const;
  void BuildTiled(UIMesh& mesh, const Rect& place) const;
  void BuildWhole(UIMesh& mesh, const Rect& place);
  void BuildFilled(UIMesh& mesh, const Rect& place);
  Rect Place() const;

  Ref<Sprite> _sprite;
  int _spriteTurn = 0;
  bool _isSpriteAwaited = false;
  std::optional<Box> _box;
  ImageType _type = ImageType::Simple;
  bool _preservesAspect = false;
  bool _covers = false;  // one that preserves its aspect: stands out of the rectangle and leaves nothing of it free
  FillMethod _fillMethod = FillMethod::Horizontal;
  int _fillOrigin = 0;
  bool _isFillClockwise = true;
  float _fillAmount = 1;
};

// Shows a texture, or the part of it that `uv` names.
class RawImage : public Graphic {
 public:
  Ref<Texture> MainTexture() override { return _texture; }
  void SetTexture(Ref<Texture> texture);
  void SetUv(const Rect& uv);
  void SetNativeSize() override;

  void Visit(Fields& fields) override;

 protected:
  void BuildMesh(UIMesh& mesh) override;

 private:
  Ref<Texture> _texture;
  Rect _uv{0, 0, 1, 1};
};

}  // namespace game
