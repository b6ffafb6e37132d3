/*
 * Turns "SCHEME:NAME" addresses and SVG text into pixels. An address is split at its first colon,
 * and the part before it selects a registered Scheme from a table shared by all threads. Begin
 * runs the scheme's source and returns the function that finishes the picture on the main thread.
 * SVG text goes through SDL_image instead and then has its clear pixels tinted.
 */
#include "platform/assets/drawn_pictures.h"

#include <SDL_image.h>

#include <charconv>
#include <map>
#include <memory>
#include <mutex>
#include <utility>

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/text/icon_font.h"

namespace game {
namespace {

constexpr int kIconSize = 192;
constexpr std::int64_t kLargeArea = 256 * 256;

std::mutex s_mutex;  // of the sources

struct Scheme {
  PictureSchemes::Source source;
  PictureSchemes::NameCompletion complete;
};

// Callers must hold s_mutex while they use the reference. std::less<> allows a lookup by
// string_view without making a string. The icon source only captures the name, so its drawing
// happens in the finishing step.
auto& Schemes() {
  static std::map<std::string, Scheme, std::less<>> schemes{
      {"icon", {[](const std::string& name) { return [name] { return DrawIcon(name, kIconSize); }; }, {}}}};
  return schemes;
}

// Returns a copy, so the scheme's functions run without the lock and a Register meanwhile can't
// pull them away. An unknown name gives empty functions.
Scheme SchemeOf(std::string_view name) {
  const std::lock_guard lock(s_mutex);
  const auto known = Schemes().find(name);
  return known == Schemes().end() ? Scheme() : known->second;
}

// The first attribute that begins like this is the drawing's own.
std::int64_t NumberAfter(std::string_view svg, std::string_view attribute) {
  // Stays 0 when the attribute is missing or no number follows. Parsing stops at the first other
  // character, so "9.5" gives 9.
  int number = 0;
  if (const auto at = svg.find(attribute); at != std::string_view::npos)
    std::from_chars(svg.data() + at + attribute.size(), svg.data() + svg.size(), number);
  return number;
}

// Gives the clear pixels the mean colour of the others. Black ones would darken the edges of a shrunken picture.
void TintClearPixels(std::vector<Color32>& pixels) {
  // Weighted by alpha, so faint pixels count little: reds of 200 at alpha 255 and 100 at alpha 51
  // give 56100 / 306 = 183.
  std::uint64_t r = 0, g = 0, b = 0, weight = 0;
  for (const auto pixel : pixels) {
    r += std::uint64_t{pixel.r} * pixel.a;
    g += std::uint64_t{pixel.g} * pixel.a;
    b += std::uint64_t{pixel.b} * pixel.a;
    weight += pixel.a;
  }
  // A wholly clear picture has no colour to spread, and the mean would divide by zero.
  if (weight == 0) return;
  const auto mean = [weight](std::uint64_t sum) { return static_cast<std::uint8_t>(sum / weight); };
  const Color32 clear{mean(r), mean(g), mean(b), 0};
  for (auto& pixel : pixels)
    if (pixel.a == 0 && pixel.r == 0 && pixel.g == 0 && pixel.b == 0) pixel = clear;
}

}  // namespace

void PictureSchemes::Register(const std::string& scheme, Source source, NameCompletion complete) {
  const std::lock_guard lock(s_mutex);
  Schemes()[scheme] = {std::move(source), std::move(complete)};
}

std::string PictureSchemes::Complete(const std::string& address) {
  const auto colon = address.find(':');
  if (colon == std::string::npos) return address;
  const auto complete = SchemeOf(std::string_view(address).substr(0, colon)).complete;
  // Only the name is completed; the scheme and its colon stay as they are.
  return complete ? address.substr(0, colon + 1) + complete(address.substr(colon + 1)) : address;
}

bool PictureSchemes::Has(std::string_view address) {
  const auto colon = address.find(':');
  return colon != std::string_view::npos && SchemeOf(address.substr(0, colon)).source;
}

bool PictureSchemes::IsSlow(std::string_view address) { return Has(address) && !address.starts_with("icon:"); }

PictureSchemes::Finish PictureSchemes::Begin(std::string_view address) {
  const auto colon = address.find(':');
  const auto source = SchemeOf(address.substr(0, colon)).source;
  if (!source) throw KeyNotFoundException(Format("Nobody draws \"{0}\".", address));
  return source(std::string(address.substr(colon + 1)));
}

Texture::Picture DrawSvg(const std::string& name, std::string_view svg) {
  // Reads straight from the caller's text without copying it. Being declared first, it is closed
  // after the surface is freed.
  const std::unique_ptr<SDL_RWops, decltype(&SDL_RWclose)> source(
      SDL_RWFromConstMem(svg.data(), static_cast<int>(svg.size())), &SDL_RWclose);
  const std::unique_ptr<SDL_Surface, decltype(&SDL_FreeSurface)> surface(
      source ? IMG_LoadSizedSVG_RW(source.get(), 0, 0) : nullptr, &SDL_FreeSurface);
  if (!surface) throw FormatException(Format("{0} isn't a drawing.", name));
  const auto* const pixels = static_cast<const Color32*>(surface->pixels);
  Texture::Picture picture{surface->w, surface->h, {pixels, pixels + std::ptrdiff_t{surface->w} * surface->h}};
  TintClearPixels(picture.pixels);
  return picture;
}

bool IsLargeSvg(std::string_view svg) {
  // The space before each attribute keeps "stroke-width" from matching. A drawing of 256 by 256
  // isn't large yet, one of 300 by 300 is, and one without a size counts as 0.
  return NumberAfter(svg, " width=\"") * NumberAfter(svg, " height=\"") > kLargeArea;
}

}  // namespace game
