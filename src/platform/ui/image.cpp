/*
 * Turns sprites, boxes and textures into the quads of a graphic's mesh. Setting a sprite, a fill
 * or a texture stores it and marks what has to be made anew; BuildMesh runs later, finds the
 * rectangle with Place and picks one of four builders. Sliced and tiled images make their quads
 * straight from the sprite, while a filled one first builds the whole picture and then cuts each
 * quad. A turn counter, raised by SetSprite and AwaitSprite, tells a late load whether its sprite
 * is still due.
 */
#include "platform/ui/image.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <tuple>

#include "platform/core/fields.h"
#include "platform/text/glyph_atlas.h"
#include "platform/ui/layout.h"

namespace game {
namespace {

// Where a sprite's border cuts its rectangle and its texture, along one axis.
struct Cuts {
  std::array<float, 4> place;
  // Belongs to the place of the same index; for rows it falls while the place rises.
  std::array<float, 4> uv;
};

// A small rectangle squeezes the border, evenly all around: round corners stay round.
float BorderScale(const Sprite& sprite, const Rect& place) {
  const auto& border = sprite.Border();
  const auto width = static_cast<float>(border.Left + border.Right);
  const auto height = static_cast<float>(border.Top + border.Bottom);
  // Both axes share the smaller ratio. Borders of 20 and 20 in a width of 30 ask for 0.75; if the
  // height asks for 0.5, that holds for both.
  return std::min(width > place.width ? place.width / width : 1.0f,
                  height > place.height ? place.height / height : 1.0f);
}

// Only places are scaled, not the texture's cuts: a squeezed border still shows all of its
// picture. Over 100 units, with 30 pixels, borders of 10 and a scale of 1, the places are 0, 10,
// 90, 100 and the uv 0, 1/3, 2/3, 1.
Cuts CutAlong(float from, float size, float uvFrom, float uvSize, float pixels, int first, int last, float scale) {
  const auto low = static_cast<float>(first);
  const auto high = static_cast<float>(last);
  return {{from, from + low * scale, from + size - high * scale, from + size},
          {uvFrom, uvFrom + uvSize * low / pixels, uvFrom + uvSize * (1 - high / pixels), uvFrom + uvSize}};
}

// Texture rows count from the top.
Cuts CutRows(const Sprite& sprite, const Rect& place) {
  const auto uv = sprite.OuterUv();
  // Places rise from the bottom, so the uv starts at its far end with a negative size, and the
  // bottom border comes first.
  return CutAlong(place.y, place.height, uv.y + uv.height, -uv.height, sprite.Size().y, sprite.Border().Bottom,
                  sprite.Border().Top, BorderScale(sprite, place));
}

Cuts CutColumns(const Sprite& sprite, const Rect& place) {
  const auto uv = sprite.OuterUv();
  return CutAlong(place.x, place.width, uv.x, uv.width, sprite.Size().x, sprite.Border().Left, sprite.Border().Right,
                  BorderScale(sprite, place));
}

// Keeps what lies clockwise between two rays from the centre, less than half a turn apart. Degrees count from the top.
void CutSector(std::vector<UIVertex>& polygon, Vector2 center, float from, float to) {
  const auto ray = [](float degrees) {
    const auto angle = degrees * std::numbers::pi_v<float> / 180;
    return Vector2{std::sin(angle), std::cos(angle)};
  };
  const auto first = ray(from);
  const auto last = ray(to);
  // Each normal points into the sector, to the side that is kept. From 0 to 90 degrees they are
  // (1, 0) and (0, 1), which leaves the quarter above and to the right of the centre.
  const Vector2 right{first.y, -first.x};
  const Vector2 left{-last.y, last.x};
  Cut(polygon, {right, Dot(right, center)});
  Cut(polygon, {left, Dot(left, center)});
}

// The point that the filling turns around, in parts of the rectangle, and the first ray when it turns clockwise.
struct Turn {
  Vector2 center;
  float from;
  float range;
};

Turn TurnOf(FillMethod method, int origin) {
  constexpr Vector2 kCorners[] = {{0, 0}, {0, 1}, {1, 1}, {1, 0}};            // from the bottom left clockwise
  constexpr Vector2 kSides[] = {{0.5f, 0}, {0, 0.5f}, {0.5f, 1}, {1, 0.5f}};  // from the bottom clockwise
  const auto quarter = static_cast<std::size_t>(origin & 3);
  const auto turned = static_cast<float>(quarter) * 90;
  if (method == FillMethod::Radial90) return {kCorners[quarter], turned, 90};
  // Half a turn starts a quarter earlier: for origin 0, at the bottom, it goes from -90, the left,
  // over the top to 90.
  if (method == FillMethod::Radial180) return {kSides[quarter], turned - 90, 180};
  return {{0.5f, 0.5f}, turned, 360};
}

}  // namespace

void Image::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("sprite", _sprite);
  fields("box", _box);
  fields("type", _type);
  fields("preservesAspect", _preservesAspect);
  fields("covers", _covers);
  fields("fillMethod", _fillMethod);
  fields("fillOrigin", _fillOrigin);
  fields("fillClockwise", _isFillClockwise);
  fields("fillAmount", _fillAmount);
}

void Image::SetSprite(Ref<Sprite> sprite) {
  ++_spriteTurn;
  const bool wasAwaited = std::exchange(_isSpriteAwaited, false);
  // After AwaitSprite even the same sprite must go on, as the mesh may have been built empty
  // meanwhile. Null is never skipped.
  if (sprite == _sprite && sprite && !wasAwaited) return;
  _sprite = sprite;
  SetVerticesDirty();
  SetMaterialDirty();
  Layout::Mark(*GetRect());
}

// The old sprite stays and still counts for the layout. Whoever loads keeps the returned turn and
// asks IsDue before setting: after turn 5, another SetSprite makes it 6, and the first load comes
// too late.
int Image::AwaitSprite() {
  _isSpriteAwaited = true;
  SetVerticesDirty();
  return ++_spriteTurn;
}

void Image::SetType(ImageType type) {
  _type = type;
  SetVerticesDirty();
}

void Image::SetFillAmount(float amount) {
  // Clamped before it is compared, so that 1.5 on a full image asks for no new mesh.
  amount = std::clamp(amount, 0.0f, 1.0f);
  if (amount == _fillAmount) return;
  _fillAmount = amount;
  SetVerticesDirty();
}

void Image::SetFill(FillMethod method, int origin, bool isClockwise) {
  _type = ImageType::Filled;
  _fillMethod = method;
  _fillOrigin = origin;
  _isFillClockwise = isClockwise;
  SetVerticesDirty();
}

Ref<Texture> Image::MainTexture() { return _sprite ? _sprite->GetTexture() : nullptr; }

void Image::SetNativeSize() {
  if (!_sprite) return;
  GetRect()->SetAnchorMax(GetRect()->AnchorMin());
  GetRect()->SetSizeDelta(_sprite->Size());
}

LayoutSize Image::GetLayoutSize(Axis axis) {
  if (!_sprite) return {};
  const auto& border = _sprite->Border();
  const auto borders = axis == Axis::Horizontal ? border.Left + border.Right : border.Top + border.Bottom;
  const bool keepsBorder = _type == ImageType::Sliced || _type == ImageType::Tiled;
  // The middle can take any size, so only the borders count: 12 and 8 prefer 20.
  return {0, keepsBorder ? static_cast<float>(borders) : Along(_sprite->Size(), axis), 0};
}

Rect Image::Place() const {
  auto place = GetRect()->LocalRect();
  if (!_preservesAspect || !_sprite) return place;
  // A sprite of 100 by 50 in 200 by 200 gives 2 and 4: it becomes 200 by 100, or 400 by 200 if it
  // covers. The braces make std::minmax return values; with two arguments it would return
  // references to temporaries.
  const auto [smaller, larger] = std::minmax({place.width / _sprite->Size().x, place.height / _sprite->Size().y});
  const auto scale = _covers ? larger : smaller;
  const auto size = _sprite->Size() * scale;
  const auto pivot = GetRect()->Pivot();
  // The pivot shares out the free room: of 100, a pivot of 0.5 leaves 50 below. For one that
  // covers, the room is negative and it stands out instead.
  return {place.x + (place.width - size.x) * pivot.x, place.y + (place.height - size.y) * pivot.y, size.x, size.y};
}

void Image::BuildMesh(UIMesh& mesh) {
  if (_isSpriteAwaited) return;
  const auto place = Place();
  _snapsToPixels = _box && !_sprite;
  // Filled comes first, as it works without a sprite too; sliced and tiled need one and otherwise
  // end in BuildWhole.
  if (_type == ImageType::Filled)
    BuildFilled(mesh, place);
  else if (_sprite && _type == ImageType::Sliced)
    BuildSliced(mesh, place);
  else if (_sprite && _type == ImageType::Tiled)
    BuildTiled(mesh, place);
  else
    BuildWhole(mesh, place);
}

void Image::BuildWhole(UIMesh& mesh, const Rect& place) {
  if (_box && !_sprite) return _box->Build(mesh, place, GetColor(), 1 / PixelsPerUnit());
  if (GetColor().a <= 0 && !GetMaterial()) return;  // it only takes clicks
  auto texture = MainTexture();
  auto uv = _sprite ? _sprite->OuterUv() : Rect();
  // Shaders of materials count on the whole texture.
  if (texture && texture->UsesMipmaps && !GetMaterial())
    std::tie(texture, uv) = GlyphAtlas::Shrunken(texture, uv, Vector2{place.width, place.height} * PixelsPerUnit());
  mesh.AddQuad(texture, place, uv, Color32::From(GetColor()));
}

void Image::BuildSliced(UIMesh& mesh, const Rect& place) const {
  const auto columns = CutColumns(*_sprite, place);
  const auto rows = CutRows(*_sprite, place);
  const auto color = Color32::From(GetColor());
  for (std::size_t row = 0; row < 3; ++row) {
    for (std::size_t column = 0; column < 3; ++column) {
      const Rect part{columns.place[column], rows.place[row], columns.place[column + 1] - columns.place[column],
                      rows.place[row + 1] - rows.place[row]};
      // A side without a border gives an empty strip, and so does a squeezed middle: borders of 20
      // and 20 in 30 both cut at 15.
      if (part.width <= 0 || part.height <= 0) continue;
      mesh.AddQuad(_sprite->GetTexture(), part,
                   {columns.uv[column], rows.uv[row + 1], columns.uv[column + 1] - columns.uv[column],
                    rows.uv[row] - rows.uv[row + 1]},
                   color);
    }
  }
}

void Image::BuildTiled(UIMesh& mesh, const Rect& place) const {
  constexpr int kMostTiles = 100;  // along an axis; then they grow
  const auto uv = _sprite->OuterUv();
  const auto size = _sprite->Size();
  // A sprite 4 wide over 1000 gets tiles of 10. Where there is room to fill, a tile is larger than
  // 0, so the loops end even for an empty sprite.
  const Vector2 tile{std::max(size.x, place.width / kMostTiles), std::max(size.y, place.height / kMostTiles)};
  const auto color = Color32::From(GetColor());
  for (float y = 0; y < place.height; y += tile.y) {
    for (float x = 0; x < place.width; x += tile.x) {
      const auto width = std::min(tile.x, place.width - x);
      const auto height = std::min(tile.y, place.height - y);
      // The last tiles are cut, not squeezed: 32 into 80 leaves 16, which shows half of the uv.
      const auto uvHeight = uv.height * height / tile.y;
      mesh.AddQuad(_sprite->GetTexture(), {place.x + x, place.y + y, width, height},
                   {uv.x, uv.y + uv.height - uvHeight, uv.width * width / tile.x, uvHeight}, color);
    }
  }
}

void Image::BuildFilled(UIMesh& mesh, const Rect& place) {
  if (_fillAmount <= 0) return;
  UIMesh whole;
  BuildWhole(whole, place);
  std::vector<UIVertex> polygon;
  // The polygon is filled afresh for each quad, as the cut changes it. If BuildWhole adds nothing,
  // the loop doesn't run and no part is asked for its texture.
  const auto addCut = [&](auto cut) {
    for (auto quad = whole.Vertices.begin(); quad != whole.Vertices.end(); quad += 4) {
      polygon.assign(quad, quad + 4);
      cut();
      mesh.AddConvex(whole.Parts.front().texture, polygon);
    }
  };
  if (_fillAmount >= 1) return addCut([] {});
  if (_fillMethod == FillMethod::Horizontal || _fillMethod == FillMethod::Vertical) {
    const bool isHorizontal = _fillMethod == FillMethod::Horizontal;
    const auto size = isHorizontal ? place.width : place.height;
    const auto from = isHorizontal ? place.x : place.y;
    const Vector2 up = isHorizontal ? Vector2{1, 0} : Vector2{0, 1};
    // From 10 over a width of 100, an amount of 0.3 keeps x up to 40 for origin 0, and from 80 on
    // for others.
    const auto side = _fillOrigin == 0 ? HalfPlane{up * -1, -(from + size * _fillAmount)}
                                       : HalfPlane{up, from + size * (1 - _fillAmount)};
    return addCut([&] { Cut(polygon, side); });
  }
  const auto [part, first, range] = TurnOf(_fillMethod, _fillOrigin);
  const Vector2 center{place.x + place.width * part.x, place.y + place.height * part.y};
  const auto filled = range * _fillAmount;
  // Counterclockwise the end stays fixed and the start moves back: with origin 0, a quarter of the
  // full turn goes from 270 to 360.
  const auto start = _isFillClockwise ? first : first + range - filled;
  // CutSector can't take half a turn or more, hence steps of 90: 0.6 of 360 is 216, cut as 90, 90
  // and 36.
  for (float turned = 0; turned < filled; turned += 90)
    addCut([&] { CutSector(polygon, center, start + turned, start + std::min(turned + 90, filled)); });
}

void RawImage::Visit(Fields& fields) {
  Graphic::Visit(fields);
  fields("texture", _texture);
  fields("uv", _uv);
}

void RawImage::SetTexture(Ref<Texture> texture) {
  _texture = texture;
  SetVerticesDirty();
  SetMaterialDirty();
}

void RawImage::SetUv(const Rect& uv) {
  _uv = uv;
  SetVerticesDirty();
}

void RawImage::SetNativeSize() {
  if (!_texture) return;
  GetRect()->SetAnchorMax(GetRect()->AnchorMin());
  // Only the part shown counts: half of a texture 256 wide makes 128.
  GetRect()->SetSizeDelta(
      {static_cast<float>(_texture->Width()) * _uv.width, static_cast<float>(_texture->Height()) * _uv.height});
}

void RawImage::BuildMesh(UIMesh& mesh) {
  mesh.AddQuad(_texture, GetRect()->LocalRect(), _uv, Color32::From(GetColor()));
}

}  // namespace game
