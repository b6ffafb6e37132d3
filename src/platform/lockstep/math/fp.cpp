/*
 * Computes roots, sines, arctangents and decimal text for FP with whole-number instructions.
 * Angles become a phase, from which Sine serves sines and cosines alike; Arctangent serves both
 * forms of Atan2 and leaves the last rounding to them. The square root goes its own way: a table
 * gives the first byte, two division steps refine it, and whole-number checks make it exact.
 */
#include "platform/lockstep/math/fp.h"

#include <algorithm>
#include <array>
#include <bit>

#include "platform/core/errors.h"

namespace game::lockstep {
namespace {

// Inside this file angles and ratios have 30 binary places.
constexpr int kPlaces = 30;
constexpr std::int64_t kOne = std::int64_t{1} << kPlaces;
constexpr std::int64_t kQuarterPi = 843314857;

// Rounds to the nearest, halves upwards: with one place, 3 becomes 2 and -3 becomes -1. There must
// be at least one place.
constexpr std::int64_t Rounded(std::int64_t value, int places) {
  return (value + (std::int64_t{1} << (places - 1))) >> places;
}

// A turn is 2^48, so that it wraps by itself.
using Phase = std::uint64_t;
constexpr Phase kQuarterTurn = Phase{1} << 46;
Phase FromRadians(FP angle) { return static_cast<Phase>(angle.raw) * 683565276; }
// The factor is 2^32 / 360 rounded up, so 90 degrees lands slightly past the quarter turn, by 26
// of 2^30 in Sine, which vanishes in its rounding. Negative angles wrap to the right phase, as
// 2^64 is a whole number of turns.
Phase FromDegrees(FP angle) { return static_cast<Phase>(angle.raw) * 11930465; }

FP Sine(Phase phase) {
  const auto quarter = phase / kQuarterTurn;
  auto t = static_cast<std::int64_t>(phase % kQuarterTurn >> 16);
  if (quarter & 1) t = kOne - t;
  const auto square = t * t >> kPlaces;
  std::int64_t sum = 0;  // the power series of sin(t * pi / 2)
  for (const std::int64_t term : {-3864, 172272, -5026995, 85569306, -693598668, 1686629713})
    sum = (sum * square >> kPlaces) + term;
  const auto sine = Rounded(t * sum >> kPlaces, kPlaces - 16);
  return FP::FromRaw(quarter & 2 ? -sine : sine);
}

std::uint64_t Magnitude(std::int64_t value) {
  return value < 0 ? 0 - static_cast<std::uint64_t>(value) : static_cast<std::uint64_t>(value);
}

std::int64_t Arctangent(std::int64_t y, std::int64_t x) {
  auto [low, high] = std::minmax({Magnitude(x), Magnitude(y)});
  if (high == 0) return 0;
  const bool steep = Magnitude(y) > Magnitude(x);
  // Keeps the larger one within 32 bits, so that products with kOne stay below 2^63.
  const int excess = std::max(0, static_cast<int>(std::bit_width(high)) - 32);
  const auto a = static_cast<std::int64_t>(low >> excess);
  const auto b = static_cast<std::int64_t>(high >> excess);

  // Above 22.5 degrees the series runs from 45 degrees.
  const bool upper = a * 70 > b * 29;
  // Uses atan(a / b) = 45 degrees + atan((a - b) / (a + b)), which keeps the ratio within about
  // 0.42, where the series converges fast.
  const auto ratio = upper ? (a - b) * kOne / (a + b) : a * kOne / b;
  const auto square = ratio * ratio >> kPlaces;
  std::int64_t sum = 0;
  for (const auto term : {kOne / 13, kOne / 11, kOne / 9, kOne / 7, kOne / 5, kOne / 3, kOne})
    sum = term - (sum * square >> kPlaces);
  auto angle = ratio * sum >> kPlaces;

  if (upper) angle += kQuarterPi;
  // Undoes the folding into the first eighth of a turn: for y = 2 and x = -1, 26.57 degrees become
  // 63.43, then 116.57.
  if (steep) angle = 2 * kQuarterPi - angle;
  if (x < 0) angle = 4 * kQuarterPi - angle;
  return y < 0 ? -angle : angle;
}

// For each upper byte of a number with its top two bits not both zero, the upper byte of its root.
constexpr auto kRoots = [] {
  std::array<std::uint8_t, 192> roots{};
  unsigned root = 128;
  for (unsigned i = 0; i < roots.size(); ++i) {
    while (root < 255 && (root + 1) * (root + 1) <= (i + 64) * 256 + 128) ++root;
    roots[i] = static_cast<std::uint8_t>(root);
  }
  return roots;
}();

}  // namespace

std::uint32_t IntegerSqrt(std::uint64_t value) {
  if (value == 0) return 0;
  const int shift = std::countl_zero(value) / 2;
  // An even shift, so that the root moves by exactly half of it: 10 goes up 60 bits, and its root
  // comes back down by 30, to 3.
  const auto scaled = value << 2 * shift;
  // Two steps of Newton's method, 8 to 16 to 32 bits.
  std::uint64_t root = kRoots[(scaled >> 56) - 64];
  root = (root << 7) + static_cast<std::uint32_t>(scaled >> 41) / static_cast<std::uint32_t>(root);
  root = (root << 15) + (scaled >> 17) / root;
  // Caps the estimate so that its square fits in 64 bits in the loops below, which then correct
  // it.
  root = std::min<std::uint64_t>(root, UINT32_MAX) >> shift;
  while (root * root > value) --root;
  while (root < UINT32_MAX && (root + 1) * (root + 1) <= value) ++root;
  return static_cast<std::uint32_t>(root);
}

FP Sqrt(FP value) {
  if (value <= 0) return 0;
  const auto raw = static_cast<std::uint64_t>(value.raw);
  // FP needs the root of raw * 2^16. Large numbers lack room for 16 more bits, so half of the
  // missing ones are made up after the root; for that the shift must be even.
  const int spare = std::min(std::countl_zero(raw), 16) & ~1;
  return FP::FromRaw(static_cast<std::int64_t>(IntegerSqrt(raw << spare)) << (16 - spare) / 2);
}

FP Sin(FP angle) { return Sine(FromRadians(angle)); }
FP Cos(FP angle) { return Sine(FromRadians(angle) + kQuarterTurn); }
FP Tan(FP angle) { return Sin(angle) / Cos(angle); }
FP SinDegrees(FP angle) { return Sine(FromDegrees(angle)); }
FP CosDegrees(FP angle) { return Sine(FromDegrees(angle) + kQuarterTurn); }

FP Atan2(FP y, FP x) { return FP::FromRaw(Rounded(Arctangent(y.raw, x.raw), kPlaces - 16)); }

FP Atan2Degrees(FP y, FP x) {
  constexpr std::int64_t kDegrees = 961263669;  // 180 / pi, with 24 binary places
  return FP::FromRaw(Rounded(Arctangent(y.raw, x.raw) * kDegrees, kPlaces + 24 - 16));
}

FP FP::Parse(std::string_view text) {
  const bool negative = text.starts_with('-');
  std::uint64_t whole = 0;
  std::uint64_t part = 0;
  std::uint64_t unit = 0;  // of the decimals read, once there is a point
  bool valid = text.find_first_of("0123456789") != std::string_view::npos;
  for (const char c : text.substr(negative ? 1 : 0)) {
    if (c == '.' && unit == 0) {
      unit = 1;
    } else if (c < '0' || c > '9') {
      valid = false;
    } else if (unit == 0) {
      whole = whole * 10 + static_cast<std::uint64_t>(c - '0');
      // 2^47 itself passes, as -2^47 is kMin; the check of raw below refuses the positive one.
      valid = valid && whole <= std::uint64_t{1} << 47;
    } else if (unit < 1'000'000'000'000) {
      part = part * 10 + static_cast<std::uint64_t>(c - '0');
      unit *= 10;
    }
  }
  // Rounds by way of twice the value: 0.05 gives 655360 / 100 = 6553, and (6553 + 1) / 2 = 3277.
  const auto raw = (whole << 16) + (unit ? ((part << 17) / unit + 1) / 2 : 0);
  if (!valid || raw > Magnitude(negative ? INT64_MIN : INT64_MAX))
    throw FormatException("\"" + std::string(text) + "\" is no fixed-point number.");
  return FromRaw(static_cast<std::int64_t>(negative ? 0 - raw : raw));
}

std::string ToString(FP value) {
  const auto raw = Magnitude(value.raw);
  auto part = ((raw & 0xFFFF) * 100'000 + 0x8000) >> 16;
  auto text = std::to_string((raw >> 16) + part / 100'000);
  part %= 100'000;
  if (part > 0) {
    // Adding 100,000 keeps the leading zeros: 5000 becomes 105000, then .05000, then .05.
    auto decimals = std::to_string(100'000 + part);
    decimals.front() = '.';
    text += decimals.substr(0, decimals.find_last_not_of('0') + 1);
  }
  return value < 0 ? "-" + text : text;
}

}  // namespace game::lockstep
