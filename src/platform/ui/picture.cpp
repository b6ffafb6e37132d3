/*
 * Flattens the trees of all root canvases into a list of items with placement, tint and clip, and
 * turns that list into vertices and ranges to draw. Update and ObjectsAt take a fresh view of the
 * scene, but only Update rebuilds the vertices, and only after some view has differed from the one
 * before it. LastSeenAt and LastSeenAround read the stored view as it stands. Items are in
 * painter's order, so searches for what a pointer hits run backwards. All of this shares one
 * state.
 */
#include "platform/ui/picture.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <ranges>
#include <tuple>
#include <type_traits>
#include <utility>

#include "platform/ui/canvas.h"
#include "platform/ui/graphic.h"
#include "platform/ui/image.h"
#include "platform/ui/screen.h"

namespace game {
namespace {

// A placement on the screen, where depth doesn't count.
struct Place {
  Vector2 x{1, 0};
  Vector2 y{0, 1};
  Vector2 origin;

  static Place Of(const Matrix4& matrix) {
    // Columns 0 and 1 are where the x and y axes go and column 3 is the shift. Column 2 belongs to
    // depth and is left out.
    const auto column = [&](int index) { return Vector2{matrix.columns[index][0], matrix.columns[index][1]}; };
    return {column(0), column(1), column(3)};
  }
  Vector2 operator*(Vector2 point) const { return x * point.x + y * point.y + origin; }
  // Not turned, skewed or mirrored: a box stays a box, and its placed minimum is still the lower
  // left corner.
  bool IsUpright() const { return x.y == 0 && y.x == 0 && x.x > 0 && y.y > 0; }
  bool operator==(const Place&) const = default;
};

bool IsNear(float a, float b) { return std::abs(a - b) < 0.0001f; }

// Two that are meant to be the same half must not go different ways.
Vector2 ToPixel(Vector2 point) {
  // Rounds up slightly before the half: 10.49 and 10.5 both become 11, so a tiny error in one of
  // them doesn't open a gap of a pixel.
  constexpr float kHalf = 0.5f + 1.0f / 64;
  return {std::floor(point.x + kHalf), std::floor(point.y + kHalf)};
}

// The area that the masks above leave visible. Upright ones make one box; the others add their sides.
struct Clip {
  // Without masks the box is infinite and there are no sides, so nothing is cut.
  Vector2 min{-HUGE_VALF, -HUGE_VALF};
  Vector2 max{HUGE_VALF, HUGE_VALF};
  std::vector<HalfPlane> sides;

  bool Contains(Vector2 point) const {
    // The upper limits are excluded, so a point on the common edge of two adjoining boxes belongs
    // to just one of them.
    return point.x >= min.x && point.x < max.x && point.y >= min.y && point.y < max.y &&
           std::ranges::all_of(sides, [point](const HalfPlane& side) { return side.DistanceTo(point) >= 0; });
  }
  bool ContainsAll(Vector2 low, Vector2 high) const {
    return low.x >= min.x && high.x <= max.x && low.y >= min.y && high.y <= max.y &&
           std::ranges::all_of(sides, [=](const HalfPlane& side) {
             // Testing one corner is enough: the one that lies least far along the normal. For a
             // normal of (1, -1) that is low.x with high.y; if it is inside, so are the other
             // three.
             return side.DistanceTo({side.normal.x > 0 ? low.x : high.x, side.normal.y > 0 ? low.y : high.y}) >= 0;
           });
  }
  bool operator==(const Clip& other) const {
    return min == other.min && max == other.max &&
           std::ranges::equal(sides, other.sides, [](const HalfPlane& a, const HalfPlane& b) {
             return a.normal == b.normal && a.distance == b.distance;
           });
  }
};

// One graphic as the walk through the tree found it. Pictures are equal when these are.
struct Item {
  Ref<Graphic> graphic;
  // Part of the comparison, so a graphic with a new version makes a different picture even when it
  // hasn't moved.
  std::uint64_t version;
  Place place;
  Color32 tint;
  // An index into the view's clips.
  std::uint32_t clip;
  bool isTarget;
  bool snaps;  // its corners come to whole pixels, so that neighbours meet
  bool operator==(const Item&) const = default;
};

// Items name their clips by index, so equal items alone don't prove an equal picture; the clips
// are compared too.
struct View {
  std::vector<Item> items;
  std::vector<Clip> clips;
  bool operator==(const View&) const = default;
};

// Handed down from parents to children.
struct Inherited {
  float alpha = 1;
  std::uint32_t clip = 0;
  bool takesPointers = true;
  bool isCanvasOpen = true;
  float scale = 1;  // of the canvas, when nothing is being scaled
};

// The sizes of the cut corners of the box that a mask shows, clockwise from the top left. Nothing sticks out there.
std::array<float, 4> CutCorners(const RectTransform& rect) {
  std::array<float, 4> sizes{};
  for (const auto* const graphic : rect.GetParts().graphics)
    if (const auto* const image = dynamic_cast<const Image*>(graphic))
      if (const auto& box = image->GetBox(); box && !box->round) sizes = box->corners;
  const auto area = rect.LocalRect();
  // No cut goes beyond half a side, so neighbouring cuts can't cross: 30 in a box of 100 by 40
  // becomes 20.
  for (auto& size : sizes) size = std::min({size, area.width / 2, area.height / 2});
  return sizes;
}

class Walk {
 public:
  // Clearing keeps the memory of the lists for the next view. Clip 0 is the unlimited one, with
  // which each root starts.
  explicit Walk(View& view) : _view(view) {
    _view.items.clear();
    _view.clips.assign(1, {});
  }

  void VisitRoot(const Canvas& canvas) {
    Inherited from;
    from.scale = canvas.ScaleFactor();
    Visit(*canvas.GetRect(), canvas.GetRect().Get(), from);
    // Canvases put aside during the walk come last and so are painted above the rest of their
    // root. Visiting one may put aside more, which makes the list grow: hence the index and the
    // copy of the entry instead of iterators and references. VisitParts is called directly, since
    // Visit would put the same canvas aside again.
    for (std::size_t i = 0; i < _onTop.size(); ++i) {
      auto [rect, inherited] = _onTop[i];
      // Masks above it don't cut a canvas on top, though it keeps the inherited alpha and pointer
      // settings.
      inherited.clip = 0;
      VisitParts(*rect, rect, inherited);
    }
    _onTop.clear();
  }

 private:
  void Visit(const Transform& transform, const RectTransform* rect, const Inherited& from) {
    const auto* const canvas = rect ? rect->GetParts().canvas : nullptr;
    if (canvas && canvas->IsOnTop() && !canvas->IsRoot())
      _onTop.emplace_back(rect, from);
    else
      VisitParts(transform, rect, from);
  }

  void VisitParts(const Transform& transform, const RectTransform* rect, Inherited from) {
    // The inherited values are a copy, so changes here reach the children but not the siblings. A
    // rectangle's own graphics are added before its mask takes effect: the mask cuts the children
    // alone.
    if (rect) {
      const auto& parts = rect->GetParts();
      if (parts.canvas) {
        // A disabled canvas hides everything below it, nested canvases included.
        if (!parts.canvas->IsEnabled()) return;
        const auto raycaster = parts.canvas->GetComponent<GraphicRaycaster>();
        // Each canvas decides this anew for its subtree, whatever the canvas above it says.
        from.isCanvasOpen = !raycaster || raycaster->IsEnabled();
      }
      if (parts.group) {
        const auto& group = *parts.group;
        // A group of 0.5 inside another of 0.5 gives 0.25, or 0.5 when it ignores its parents.
        from.alpha = group.Alpha() * (group.IgnoresParents() ? 1 : from.alpha);
        from.takesPointers = group.BlocksPointers() && (group.IgnoresParents() || from.takesPointers);
      }
      for (auto* const graphic : parts.graphics) Add(*graphic, *rect, from);
      if (parts.mask) from.clip = AddClip(*rect, from.clip);
    }
    for (auto* const child : transform.ChildList())
      if (child->IsOn()) Visit(*child, child->Peek<RectTransform>(), from);
  }

  void Add(Graphic& graphic, const RectTransform& rect, const Inherited& from) {
    const bool isTarget = graphic.IsPointerTarget() && from.takesPointers && from.isCanvasOpen;
    auto tint = graphic.Tint();
    tint.a *= from.alpha;
    // The default tint is passed on as the default Color32, which Place recognises as nothing to
    // multiply.
    const auto tint32 = tint == Color() ? Color32() : Color32::From(tint);
    // Something invisible stays in the list when pointers can hit it. Update leaves it out of the
    // drawing.
    if (!isTarget && (tint32.a == 0 || graphic.Mesh().Vertices.empty())) return;
    auto place = Place::Of(rect.LocalToWorld());
    const bool isEven = place.IsUpright() && IsNear(place.x.x, place.y.y);
    // Still means drawn at the very scale its canvas and its own sharpness call for. At any other
    // even scale the graphic is told the factor relative to the canvas: a placed scale of 3 on a
    // canvas of 2 is noted as 1.5.
    const bool isStill = isEven && IsNear(place.x.x, from.scale * graphic.SharpScale());
    if (isEven && !isStill) graphic.NoteScale(place.x.x / from.scale);
    // Such a graphic moves to the pixel grid as a whole, which keeps the distances within it. The
    // others have each corner rounded later, in Place. Nothing is rounded while the scale is a
    // different one.
    if (isStill && graphic.SnapsToPixels()) place.origin = ToPixel(place.origin);
    _view.items.push_back(
        {&graphic, graphic.Version(), place, tint32, from.clip, isTarget, isStill && !graphic.SnapsToPixels()});
  }

  std::uint32_t AddClip(const RectTransform& rect, std::uint32_t outer) {
    // Starts from a copy of the outer clip and only narrows it, so nested masks show what all of
    // them have in common.
    auto clip = _view.clips[outer];
    const auto place = Place::Of(rect.LocalToWorld());
    const auto area = rect.LocalRect();
    const auto min = place * area.Min();
    const auto max = place * area.Max();
    // The cross product of the two axes is negative when the rectangle is mirrored. Its corners
    // then run clockwise, and the normals have to be turned round to point inwards.
    const auto isMirrored = place.x.x * place.y.y < place.x.y * place.y.x;
    const auto add = [&](Vector2 point, Vector2 along) {
      // Going right along the lower side, (1, 0), gives the normal (0, 1), up into the box.
      // Normals keep the length of the scaled axes: cutting needs just the sign of a distance and
      // the ratio of two.
      const auto normal = isMirrored ? Vector2{along.y, -along.x} : Vector2{-along.y, along.x};
      clip.sides.push_back({normal, Dot(normal, point)});
    };
    if (place.IsUpright()) {
      clip.min = {std::max(clip.min.x, min.x), std::max(clip.min.y, min.y)};
      clip.max = {std::min(clip.max.x, max.x), std::min(clip.max.y, max.y)};
    } else {
      // Counterclockwise: lower, right, upper and left side.
      add(min, place.x);
      add(max, place.y);
      add(max, place.x * -1);
      add(min, place.y * -1);
    }
    const auto [left, low] = area.Min();
    const auto [right, high] = area.Max();
    const auto cuts = CutCorners(rect);
    // Each cut corner adds a slanted side in the same sense of rotation. With a cut of 10, the top
    // left corner of a box from (0, 0) to (100, 50) is cut along the line from (10, 50) to (0,
    // 40).
    if (cuts[0] > 0) add(place * Vector2{left + cuts[0], high}, place.x * -1 + place.y * -1);
    if (cuts[1] > 0) add(place * Vector2{right, high - cuts[1]}, place.x * -1 + place.y);
    if (cuts[2] > 0) add(place * Vector2{right - cuts[2], low}, place.x + place.y);
    if (cuts[3] > 0) add(place * Vector2{left, low + cuts[3]}, place.x + place.y * -1);
    _view.clips.push_back(std::move(clip));
    return static_cast<std::uint32_t>(_view.clips.size() - 1);
  }

  View& _view;
  std::vector<std::pair<const RectTransform*, Inherited>> _onTop;
};

struct State {
  View view;
  View before;
  std::vector<UIVertex> vertices;
  std::vector<UILayeredVertex> layeredVertices;
  std::vector<UIPicture::Range> ranges;
  std::uint64_t version = 0;
  bool isDrawn = true;  // the lists show the view
};

State& Now() {
  static auto& state = *new State;  // never destroyed: components may end with the program
  return state;
}

// The lower left and the upper right corner of the upright rectangle around it.
std::pair<Vector2, Vector2> Around(const Place& place, const Rect& bounds) {
  const auto min = bounds.Min();
  const auto max = bounds.Max();
  // Once turned, any corner may be the outermost, so all four are placed.
  const auto corners = {place * min, place * Vector2{min.x, max.y}, place * max, place * Vector2{max.x, min.y}};
  const auto [left, right] = std::ranges::minmax(corners, {}, &Vector2::x);
  const auto [low, high] = std::ranges::minmax(corners, {}, &Vector2::y);
  return {{left.x, low.y}, {right.x, high.y}};
}

enum class Visibility : std::uint8_t { None, Part, Whole };

// What lies beside the screen isn't drawn either.
Visibility Through(const Clip& clip, const Place& place, const Rect& bounds) {
  const auto [min, max] = Around(place, bounds);
  const auto screen = Screen::Size();
  // Decided by the upright rectangle around the item, so a turned one may count as partly visible
  // and still lose all its quads in the cutting; Draw copes with that. Reaching over the edge of
  // the screen alone doesn't call for cutting.
  if (max.x <= std::max(clip.min.x, 0.0f) || min.x >= std::min(clip.max.x, screen.x) ||
      max.y <= std::max(clip.min.y, 0.0f) || min.y >= std::min(clip.max.y, screen.y))
    return Visibility::None;
  return clip.ContainsAll(min, max) ? Visibility::Whole : Visibility::Part;
}

// Clips the quads from `first` on.
template <class Vertex>
void CutQuads(std::vector<Vertex>& vertices, std::size_t first, const Clip& clip) {
  const auto begin = vertices.begin() + static_cast<std::ptrdiff_t>(first);
  // The quads are copied out first, because cutting changes their number: one that loses a corner
  // has five corners and comes back as two quads.
  const std::vector<Vertex> all(begin, vertices.end());
  vertices.erase(begin, vertices.end());
  std::vector<Vertex> polygon;
  for (auto quad = all.begin(); quad != all.end(); quad += 4) {
    polygon.assign(quad, quad + 4);
    // An infinite limit makes every distance infinite and positive, so these cuts then leave the
    // polygon as it was.
    Cut(polygon, {{1, 0}, clip.min.x});
    Cut(polygon, {{-1, 0}, -clip.max.x});
    Cut(polygon, {{0, 1}, clip.min.y});
    Cut(polygon, {{0, -1}, -clip.max.y});
    for (const auto& side : clip.sides) Cut(polygon, side);
    AppendConvex(vertices, polygon);
  }
}

// Adds some of the item's vertices to the list.
template <class Vertex>
void Place(const Item& item, std::size_t from, std::size_t end, std::vector<Vertex>& to) {
  const auto& mesh = item.graphic->Mesh();
  const auto [place, tint, snaps] = std::tuple(item.place, item.tint, item.snaps);
  const bool isTinted = tint != Color32();
  auto next = to.size();
  to.resize(next + end - from);
  for (; from < end; ++from, ++next) {
    const auto& own = mesh.Vertices[from];
    auto& vertex = to[next];
    const auto position = place * own.position;
    vertex.position = snaps ? ToPixel(position) : position;
    vertex.uv = own.uv;
    vertex.color = isTinted ? own.color * tint : own.color;
    // A mesh without layers leaves the additional coordinates at their defaults.
    if constexpr (std::is_same_v<Vertex, UILayeredVertex>)
      if (!mesh.Layers.empty()) static_cast<UILayers&>(vertex) = mesh.Layers[from];
  }
}

template <class Vertex>
void Draw(const Item& item, const Clip& clip, std::vector<Vertex>& vertices, std::vector<UIPicture::Range>& ranges) {
  const auto visibility = Through(clip, item.place, item.graphic->MeshBounds());
  if (visibility == Visibility::None) return;
  const auto material = item.graphic->RenderedMaterial();
  std::size_t from = 0;
  for (const auto& [texture, end] : item.graphic->Mesh().Parts) {
    const auto first = vertices.size();
    // Parts that end at 4 and 12 are taken as 0 to 4 and 4 to 12. The start must move on even when
    // the part turns out to be cut away entirely.
    Place(item, std::exchange(from, end), end, vertices);
    if (visibility == Visibility::Part) CutQuads(vertices, first, clip);
    if (vertices.size() == first) continue;
    // Neighbouring parts with equal texture and material share a range, also across items. The
    // same material means the same vertex list, so the range stays in one piece.
    if (ranges.empty() || ranges.back().texture != texture || ranges.back().material != material)
      ranges.push_back({material, texture, first, first});
    ranges.back().end = vertices.size();
  }
}

std::vector<Canvas*> RootsInOrder() {
  // Kept sorted while it fills. A canvas goes behind those of equal order: 1, 0, 1 becomes 0, 1,
  // 1, and the two ones keep their sequence.
  std::vector<Canvas*> roots;
  for (auto* const canvas : Canvas::All())
    if (canvas->IsActiveAndEnabled() && canvas->IsRoot())
      roots.insert(std::ranges::upper_bound(roots, canvas->SortingOrder(), {}, &Canvas::SortingOrder), canvas);
  return roots;
}

void TakeView() {
  // Has to come before the walk, which reads the versions and meshes of the graphics.
  Graphic::RebuildChanged();
  auto& state = Now();
  // The last view becomes the one to compare with, and the older one lends its memory to the new.
  std::swap(state.view, state.before);
  Walk walk(state.view);
  for (const auto* const canvas : RootsInOrder()) walk.VisitRoot(*canvas);
  // Only ever cleared here. A change that ObjectsAt was the first to notice thus still reaches the
  // next Update, although the view then equals the one before.
  if (state.view != state.before) state.isDrawn = false;
}

// Not when it has been destroyed since the view was taken.
bool IsHit(const Item& item, Vector2 point) {
  return item.isTarget && item.graphic && Now().view.clips[item.clip].Contains(point) &&
         item.graphic->GetRect()->Contains(point);
}

}  // namespace

void UIPicture::Update() {
  TakeView();
  auto& state = Now();
  if (std::exchange(state.isDrawn, true)) return;

  ++state.version;
  state.vertices.clear();
  state.layeredVertices.clear();
  state.ranges.clear();
  for (const auto& item : state.view.items) {
    if (item.tint.a == 0) continue;
    const auto& clip = state.view.clips[item.clip];
    // Asks for the id as IsLayered does, so that a destroyed material still leads to the layered
    // list that its range refers to.
    if (item.graphic->RenderedMaterial().Id() == 0)
      Draw(item, clip, state.vertices, state.ranges);
    else
      Draw(item, clip, state.layeredVertices, state.ranges);
  }
}

const std::vector<UIVertex>& UIPicture::Vertices() { return Now().vertices; }
const std::vector<UILayeredVertex>& UIPicture::LayeredVertices() { return Now().layeredVertices; }
const std::vector<UIPicture::Range>& UIPicture::Ranges() { return Now().ranges; }
std::uint64_t UIPicture::Version() { return Now().version; }

std::vector<Ref<GameObject>> UIPicture::ObjectsAt(Vector2 point) {
  // A fresh view, so that changes made since the last frame count. An object is listed once for
  // each of its graphics that is hit.
  TakeView();
  std::vector<Ref<GameObject>> objects;
  for (const auto& item : Now().view.items | std::views::reverse)
    if (IsHit(item, point)) objects.push_back(item.graphic->GetGameObject());
  return objects;
}

Ref<GameObject> UIPicture::LastSeenAt(Vector2 point) {
  for (const auto& item : Now().view.items | std::views::reverse)
    if (IsHit(item, point)) return item.graphic->GetGameObject();
  return nullptr;
}

std::vector<UIPicture::Target> UIPicture::LastSeenAround(Vector2 point, float distance) {
  const auto screen = Screen::Size();
  std::vector<Target> targets;
  for (const auto& item : Now().view.items | std::views::reverse) {
    if (!item.isTarget || !item.graphic) continue;
    auto [min, max] = Around(item.place, item.graphic->GetRect()->LocalRect());
    const auto& clip = Now().view.clips[item.clip];
    // Limited to the clip's box and the screen; slanted sides of masks don't count here.
    min = {std::max({min.x, clip.min.x, 0.0f}), std::max({min.y, clip.min.y, 0.0f})};
    max = {std::min({max.x, clip.max.x, screen.x}), std::min({max.y, clip.max.y, screen.y})};
    const bool isSeen = min.x < max.x && min.y < max.y;
    // The rectangle grows by the distance on all sides, with the border itself excluded: from 100
    // to 200 with a distance of 10, 91 is close enough and 90 isn't.
    if (isSeen && point.x > min.x - distance && point.x < max.x + distance && point.y > min.y - distance &&
        point.y < max.y + distance)
      targets.push_back({item.graphic->GetGameObject(), min, max});
  }
  return targets;
}

}  // namespace game
