/*
 * Turns the layout words of one object into components of the interface. ComponentsForWords passes
 * one growing result through WritePlace, WriteGroup and WriteLooks, which look the words up in the
 * object and add what they stand for; the small converters before them make points, sizes and
 * sides of the values. Nothing is kept between calls. The object must come with its names of
 * values replaced and its nulls dropped, because much of the code asks only whether a word is
 * there. A value that can't be converted ends in a FormatException that begins with its word.
 */
#include "platform/theme/layout_words.h"

#include <algorithm>
#include <array>
#include <string>
#include <utility>

namespace game::detail {
namespace {

using Json = nlohmann::ordered_json;
using Pair = std::array<double, 2>;

// A new word has to be listed here as well as read below: Theme refuses words it doesn't know, and
// it keeps the listed ones out of the finished object.
constexpr std::string_view kWords[] = {"size",  "at",  "inset",   "row",  "column", "grid",  "flow", "pad",
                                       "align", "box", "picture", "text", "sample", "color", "touch"};

// An object with room for so many members. Those that outgrow their room are copied with all that is in them.
Json ObjectFor(std::size_t members) {
  auto object = Json::object();
  object.get_ref<Json::object_t&>().reserve(members);
  return object;
}

// What the function makes of the word's value, or the fallback where the object doesn't have the word.
template <class T, class Function>
T Read(const Json& object, const char* word, T fallback, Function read) {
  // The conversion to T takes place inside Within, so a value of the wrong type is reported with
  // its word too.
  const auto found = object.find(word);
  return found == object.end() ? fallback : Within(word, [&]() -> T { return read(*found); });
}

// Left, right, top and bottom, from one number, from two for across and up, or from all four.
using Sides = std::array<double, 4>;
// Two numbers such as [10, 4] become 10, 10, 4, 4. RectOf and the padding of a group rely on this
// order.
Sides SidesOf(const Json& room) {
  if (room.is_number()) return {room, room, room, room};
  if (room.size() == 2) return {room.at(0), room.at(0), room.at(1), room.at(1)};
  if (room.size() != 4) throw FormatException("Expected one, two or four numbers.");
  return room;
}

// Heights count upwards, so the bottom is 0 and the top is 1. A name that isn't a text throws in
// get_ref, before the message below is reached.
Pair PointOf(const Json& name) {
  static constexpr std::pair<std::string_view, Pair> kPoints[] = {
      {"topLeft", {0, 1}}, {"top", {0.5, 1}},      {"topRight", {1, 1}}, {"left", {0, 0.5}},     {"center", {0.5, 0.5}},
      {"right", {1, 0.5}}, {"bottomLeft", {0, 0}}, {"bottom", {0.5, 0}}, {"bottomRight", {1, 0}}};
  for (const auto& [known, point] : kPoints)
    if (known == name.get_ref<const std::string&>()) return point;
  throw FormatException(Format("There is no place {0}.", name.dump()));
}

struct Anchor {
  Pair point{0.5, 0.5};
  Pair shift{};  // counted inwards
};
// Either a place alone or a place with two distances: ["bottomRight", 40, 32] gives the point 1, 0
// and the shift 40, 32.
Anchor AnchorOf(const Json& at) {
  return at.is_array() ? Anchor{PointOf(at.at(0)), {at.at(1), at.at(2)}} : Anchor{PointOf(at)};
}

// The units stay 0 unless the kind is Fixed; RectOf and WriteWishes use them without asking for
// the kind again.
struct Extent {
  enum class Kind : std::uint8_t { Fixed, Fills, Fits };
  Kind kind;
  double units = 0;
};
using Size = std::array<Extent, 2>;

Extent ExtentOf(const Json& size) {
  if (size.is_number()) return {Extent::Kind::Fixed, size};
  if (size == "*") return {Extent::Kind::Fills};
  if (size == "fit") return {Extent::Kind::Fits};
  throw FormatException(Format(R"(Expected a number, "*" or "fit", but found {0}.)", size.dump()));
}
// One value counts for both axes, while ["*", 80] fills the width and fixes the height at 80.
Size SizeOf(const Json& size) {
  return size.is_array() ? Size{ExtentOf(size.at(0)), ExtentOf(size.at(1))} : Size{ExtentOf(size), ExtentOf(size)};
}

// Comparing exactly is fine here, because the points come from literals of 0, 0.5 and 1.
void Align(Json& fields, Pair point) {
  fields["horizontalAlignment"] = point[0] == 0 ? "Left" : point[0] == 1 ? "Right" : "Center";
  fields["verticalAlignment"] = point[1] == 0 ? "Bottom" : point[1] == 1 ? "Top" : "Middle";
}

// Expects one of the four words to be there; without row, grid or flow it takes the object for a
// column.
void WriteGroup(const Json& object, Json& made) {
  if (object.count("row") + object.count("column") + object.count("grid") + object.count("flow") > 1)
    throw FormatException("Only one of row, column, grid and flow can arrange the children; null takes one away.");
  const bool isGrid = object.contains("grid");
  const bool isFlow = object.contains("flow");
  const bool isRow = object.contains("row");
  auto& group = made[isGrid   ? "GridLayoutGroup"
                     : isFlow ? "FlowLayoutGroup"
                     : isRow  ? "HorizontalLayoutGroup"
                              : "VerticalLayoutGroup"];
  if (isGrid) {
    // The third number of a grid is the gap in both directions: [100, 80, 8] makes cells of 100 by
    // 80 that are 8 apart.
    const auto [width, height, gap] =
        Read(object, "grid", std::array<double, 3>(), [](const Json& grid) { return grid; });
    group["cellSize"] = {width, height};
    group["spacing"] = {gap, gap};
  } else if (isFlow) {
    group["spacing"] = Read(object, "flow", Pair(), [](const Json& gaps) { return gaps; });
  } else {
    group["spacing"] = Read(object, isRow ? "row" : "column", 0.0, [](const Json& gap) { return gap; });
  }
  // The first push_back turns the missing padding into a list. Fractions are cut off, so 4.5
  // becomes 4.
  for (const auto side : Read(object, "pad", Sides(), SidesOf)) group["padding"].push_back(static_cast<int>(side));
  // Unless told otherwise, a row starts at the left in the middle, and the other groups start at
  // the top left.
  Align(group, Read(object, "align", Pair{0, isRow ? 0.5 : 1}, PointOf));
}

// Each axis is worked out alone, so an object can fill the width and have a fixed height. A filled
// axis uses only the insets, and any other axis only the anchor's shift.
Json RectOf(const Size& size, const Anchor& anchor, const Sides& inset) {
  Pair min, max, pivot, position, delta;
  for (const std::size_t axis : {0u, 1u}) {
    const auto point = anchor.point[axis];
    // Axis 0 runs from left to right and axis 1 from bottom to top, while Sides has the top before
    // the bottom; hence 3 for the low side and 2 for the high one.
    const auto low = inset[axis ? 3 : 0];
    const auto high = inset[axis ? 2 : 1];
    const bool fills = size[axis].kind == Extent::Kind::Fills;
    min[axis] = fills ? 0 : point;
    max[axis] = fills ? 1 : point;
    pivot[axis] = fills ? 0.5 : point;
    // Insets of 30 on the left and 10 on the right give a position of 10 and a size of -40. A
    // shift of 40 from the right edge becomes -40, from the left edge or the middle it stays 40.
    position[axis] = fills ? (low - high) / 2 : point == 1 ? -anchor.shift[axis] : anchor.shift[axis];
    delta[axis] = fills ? -low - high : size[axis].units;
  }
  auto rect = ObjectFor(5);
  rect["anchorMin"] = min;
  rect["anchorMax"] = max;
  rect["pivot"] = pivot;
  rect["anchoredPosition"] = position;
  rect["sizeDelta"] = delta;
  return rect;
}

// The object's wishes to a group. Its flexibility is always written, so that none is handed up from within.
void WriteWishes(Json& element, const std::string& axis, const Extent& extent) {
  // An extent that fills gets a flexibility of 1 with a minimum and preferred size of 0, so it
  // lives on the room that is left over. One that fits leaves both sizes unwritten.
  element["flexible" + axis] = extent.kind == Extent::Kind::Fills ? 1 : 0;
  if (extent.kind == Extent::Kind::Fits) return;
  element["min" + axis] = extent.units;
  element["preferred" + axis] = extent.units;
}

void WritePlace(const Json& object, Json& made, bool isInGroup) {
  const bool hasAnchor = object.contains("at");
  // Inside a group, "at" or "inset" takes the object out of the arrangement, and it is placed like
  // an object outside of one.
  const bool isArranged = isInGroup && !hasAnchor && !object.contains("inset");
  // Without a size, an object that is arranged or anchored is as large as its content, and any
  // other covers its parent.
  const Extent usual{isArranged || hasAnchor ? Extent::Kind::Fits : Extent::Kind::Fills};
  const auto size = Read(object, "size", Size{usual, usual}, SizeOf);
  made["RectTransform"] = RectOf(size, Read(object, "at", Anchor(), AnchorOf), Read(object, "inset", Sides(), SidesOf));
  if (isInGroup && !isArranged) made["LayoutElement"]["ignoresLayout"] = true;
  for (const std::size_t axis : {0u, 1u}) {
    const auto kind = size[axis].kind;
    // An arranged object gets no fitter, since its group already sets its size and the two would
    // compete.
    if (!isArranged && kind == Extent::Kind::Fits)
      made["ContentSizeFitter"][axis ? "vertical" : "horizontal"] = "Preferred";
    // A template's top may be put into a group later.
    if (isArranged || (!isInGroup && kind == Extent::Kind::Fixed))
      WriteWishes(made["LayoutElement"], axis ? "Height" : "Width", size[axis]);
  }
}

// The class that shows the object's picture: the one that the object names itself, if any.
std::string ImageClassOf(const Json& object) {
  // The first match in written order wins. A class with another ending isn't recognised, and its
  // object's picture would go to a separate Image.
  for (const auto& [key, value] : object.items())
    if (key.ends_with("Image") || key == "Graphic") return key;
  return "Image";
}

void WriteLooks(const Json& object, Json& made) {
  const auto copy = [&](const char* word, const std::string& component, const char* field) {
    if (const auto found = object.find(word); found != object.end()) made[component][field] = *found;
  };
  const auto image = ImageClassOf(object);
  // The long form's Label makes the object a text just as the words do, so that "color" and
  // "align" reach the Label.
  const bool isText = object.contains("Label") || object.contains("text") || object.contains("sample");
  if (isText && (object.contains("box") || object.contains("picture")))
    throw FormatException("A text can't have a box or a picture of its own; make it a child.");
  const auto graphic = isText ? "Label" : image;
  copy("box", image, "box");
  copy("picture", image, "sprite");
  copy("sample", "Label", "sample");
  copy("color", graphic, "color");
  // An object that is both a text and a group has its "align" used twice: here for the text and in
  // WriteGroup for the children.
  if (isText && object.contains("align")) Align(made["Label"], Read(object, "align", Pair(), PointOf));

  const bool takesPointers = Read(object, "touch", false, [](const Json& touch) { return touch; });
  // Has to come after the copies above, because a box, picture or color puts the graphic into the
  // result.
  const bool isSeen = isText || object.contains(graphic) || made.contains(graphic);
  // Something has to be there to take the pointer, so an object that shows nothing gets a graphic
  // with an opacity of 0.
  if (takesPointers && !isSeen) made[graphic]["color"] = {1, 1, 1, 0};
  if (takesPointers || isSeen) made[graphic]["pointerTarget"] = takesPointers;
  copy("text", "LocalizedText", "term");
}

}  // namespace

bool IsLayoutWord(std::string_view word) { return std::ranges::find(kWords, word) != std::end(kWords); }

bool ArrangesChildren(const Json& object) {
  return object.contains("row") || object.contains("column") || object.contains("grid") || object.contains("flow");
}

Json ComponentsForWords(const Json& object, bool isInGroup) {
  // One object gets at most six components here, so the result never outgrows its room.
  auto made = ObjectFor(8);
  const bool saysPlace = object.contains("size") || object.contains("at") || object.contains("inset");
  // A RectTransform in the long form stands alone unless a word of place is there too; then Theme
  // merges the long form over the one made here.
  if (saysPlace || !object.contains("RectTransform")) WritePlace(object, made, isInGroup);
  if (ArrangesChildren(object)) WriteGroup(object, made);
  WriteLooks(object, made);
  return made;
}

}  // namespace game::detail
