/*
 * Builds the quads of interface elements and cuts convex polygons along lines. The adding methods
 * append vertices first and then close them into a part, a run of vertices with one texture; a
 * null texture gives way to the atlas's white area before that. The two templates at the end serve
 * both kinds of vertices and are instantiated here, because their bodies aren't in the header.
 */
#include "platform/ui/mesh.h"

#include <algorithm>
#include <cmath>
#include <tuple>
#include <utility>

#include "platform/text/glyph_atlas.h"

namespace game {
namespace {

UIVertex Between(const UIVertex& a, const UIVertex& b, float part) {
  const auto channel = [part](std::uint8_t from, std::uint8_t to) {
    // The difference is an int, so it may be negative. Half way from 0 to 255 is 127.5, which
    // rounds to 128.
    return static_cast<std::uint8_t>(std::lround(static_cast<float>(from) + static_cast<float>(to - from) * part));
  };
  return {Lerp(a.position, b.position, part),
          Lerp(a.uv, b.uv, part),
          {channel(a.color.r, b.color.r), channel(a.color.g, b.color.g), channel(a.color.b, b.color.b),
           channel(a.color.a, b.color.a)}};
}

UILayeredVertex Between(const UILayeredVertex& a, const UILayeredVertex& b, float part) {
  return {Between(static_cast<const UIVertex&>(a), static_cast<const UIVertex&>(b), part),
          {Lerp(a.uv1, b.uv1, part), Lerp(a.uv2, b.uv2, part)}};
}

}  // namespace

void UIMesh::Clear() {
  Vertices.clear();
  Layers.clear();
  Parts.clear();
}

void UIMesh::EndPart(Ref<Texture> texture) {
  // A part stores just its end and begins where the one before it ends, so the vertices must be in
  // place before this call. Two quads in a row with the same texture make one part that ends at 8.
  if (Parts.empty() || Parts.back().texture != texture)
    Parts.push_back({texture, Vertices.size()});
  else
    Parts.back().end = Vertices.size();
}

void UIMesh::AddQuad(Ref<Texture> texture, const Rect& place, const Rect& uv, Color32 color) {
  auto area = uv;
  if (!texture) std::tie(texture, area) = GlyphAtlas::White();  // so that boxes and texts are drawn together
  const auto min = place.Min();
  const auto max = place.Max();
  const auto from = area.Min();
  const auto to = area.Max();
  // Lower left, upper left, upper right, lower right. The vertical texture coordinate runs the
  // other way, so the lower corners take to.y.
  Vertices.insert(Vertices.end(), {{min, {from.x, to.y}, color},
                                   {{min.x, max.y}, from, color},
                                   {max, {to.x, from.y}, color},
                                   {{max.x, min.y}, to, color}});
  EndPart(texture);
}

void UIMesh::AddConvex(Ref<Texture> texture, const std::vector<UIVertex>& polygon) {
  const auto first = Vertices.size();
  AppendConvex(Vertices, polygon);
  if (!texture) {
    const auto [white, area] = GlyphAtlas::White();
    texture = white;
    // One point in the middle of the white area serves all the new vertices, whatever coordinates
    // the polygon brought.
    for (auto i = first; i < Vertices.size(); ++i) Vertices[i].uv = Lerp(area.Min(), area.Max(), 0.5f);
  }
  // With fewer than three corners nothing was appended, so there is no part to close.
  if (polygon.size() > 2) EndPart(texture);
}

template <class Vertex>
void AppendConvex(std::vector<Vertex>& quads, const std::vector<Vertex>& polygon) {
  // A fan around corner 0, two triangles to a quad. Five corners give 0 1 2 3 and 0 3 4 4: when
  // the number is odd, the last quad repeats its last corner and covers a triangle.
  for (std::size_t i = 1; i + 1 < polygon.size(); i += 2)
    for (const auto corner : {std::size_t{0}, i, i + 1, std::min(i + 2, polygon.size() - 1)})
      quads.push_back(polygon[corner]);
}

template <class Vertex>
void Cut(std::vector<Vertex>& polygon, const HalfPlane& side) {
  // Kept between calls to reuse its memory, one for each kind of vertex. Calls for the same kind
  // must not overlap.
  static std::vector<Vertex> all;
  std::swap(all, polygon);
  polygon.clear();
  for (std::size_t i = 0; i < all.size(); ++i) {
    const auto& from = all[i];
    const auto& to = all[(i + 1) % all.size()];
    const auto here = side.DistanceTo(from.position);
    const auto there = side.DistanceTo(to.position);
    if (here >= 0) polygon.push_back(from);
    // The edge crosses the line, so the crossing point is added: distances of 3 and -1 put it at 3
    // / 4 of the way. The two lie on different sides, so the divisor can't be zero.
    if ((here >= 0) != (there >= 0)) polygon.push_back(Between(from, to, here / (here - there)));
  }
}

template void AppendConvex(std::vector<UIVertex>& quads, const std::vector<UIVertex>& polygon);
template void AppendConvex(std::vector<UILayeredVertex>& quads, const std::vector<UILayeredVertex>& polygon);
template void Cut(std::vector<UIVertex>& polygon, const HalfPlane& side);
template void Cut(std::vector<UILayeredVertex>& polygon, const HalfPlane& side);

}  // namespace game
