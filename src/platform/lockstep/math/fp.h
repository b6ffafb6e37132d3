// Numbers with 16 binary places. Every device computes the same last bit, with whole-number instructions only.
#pragma once

#include <compare>
#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>

namespace game::lockstep {

// Whole numbers convert by themselves; others are written 0.25_fp. Sums and products wrap when they overflow, products
// round down, quotients round towards zero, and whatever is divided by zero gives zero.
struct FP {
  std::int64_t raw = 0;

  constexpr FP() = default;
  template <std::integral T>
  constexpr FP(T whole) : raw(static_cast<std::int64_t>(static_cast<std::uint64_t>(whole) << 16)) {}  // NOLINT: 2 is 2
  static constexpr FP FromRaw(std::int64_t raw) {
    FP value;
    value.raw = raw;
    return value;
  }

  // "-0.05", rounded to the nearest value; raises a FormatException for other texts.
  static FP Parse(std::string_view text);

  static const FP kMin, kMax;  // kMin serves as "never"
  static const FP kUsableMax;  // its square doesn't overflow
  static const FP kEpsilon;    // the smallest step
  static const FP kPi, kRadiansToDegrees;

  // The whole part, rounded down.
  constexpr std::int32_t ToInt() const { return static_cast<std::int32_t>(raw >> 16); }

  friend constexpr auto operator<=>(FP, FP) = default;

  friend constexpr FP operator+(FP a, FP b) { return FromRaw(Wrapped(Bits(a.raw) + Bits(b.raw))); }
  friend constexpr FP operator-(FP a, FP b) { return FromRaw(Wrapped(Bits(a.raw) - Bits(b.raw))); }
  friend constexpr FP operator-(FP a) { return FromRaw(Wrapped(0 - Bits(a.raw))); }
  friend constexpr FP operator*(FP a, FP b) { return FromRaw(Wrapped(Bits(a.raw) * Bits(b.raw)) >> 16); }
  friend constexpr FP operator/(FP a, FP b) { return FromRaw(Quotient(Wrapped(Bits(a.raw) << 16), b.raw)); }
  friend constexpr FP operator%(FP a, FP b) { return b.raw == 0 || b.raw == -1 ? FP() : FromRaw(a.raw % b.raw); }

  // By a whole number: exact, or truncated once.
  template <std::integral T>
  friend constexpr FP operator*(FP a, T b) {
    return FromRaw(Wrapped(Bits(a.raw) * static_cast<std::uint64_t>(b)));
  }
  template <std::integral T>
  friend constexpr FP operator*(T a, FP b) {
    return b * a;
  }
  template <std::integral T>
  friend constexpr FP operator/(FP a, T b) {
    return FromRaw(Quotient(a.raw, static_cast<std::int64_t>(b)));
  }

  constexpr FP& operator+=(FP other) { return *this = *this + other; }
  constexpr FP& operator-=(FP other) { return *this = *this - other; }
  constexpr FP& operator*=(FP other) { return *this = *this * other; }
  constexpr FP& operator/=(FP other) { return *this = *this / other; }

 private:
  static constexpr std::uint64_t Bits(std::int64_t value) { return static_cast<std::uint64_t>(value); }
  static constexpr std::int64_t Wrapped(std::uint64_t value) { return static_cast<std::int64_t>(value); }
  static constexpr std::int64_t Quotient(std::int64_t a, std::int64_t b) {
    if (b == 0) return 0;
    return b == -1 ? Wrapped(0 - Bits(a)) : a / b;
  }
};

inline constexpr FP FP::kMin = FP::FromRaw(INT64_MIN);
inline constexpr FP FP::kMax = FP::FromRaw(INT64_MAX);
inline constexpr FP FP::kUsableMax = FP::FromRaw(INT32_MAX);
inline constexpr FP FP::kEpsilon = FP::FromRaw(1);
inline constexpr FP FP::kPi = FP::FromRaw(205887);
inline constexpr FP FP::kRadiansToDegrees = FP::FromRaw(3754936);

// 0.25_fp, rounded to the nearest value.
consteval FP operator""_fp(const char* text) {
  std::uint64_t whole = 0;
  std::uint64_t part = 0;
  std::uint64_t unit = 1;
  for (; *text && *text != '.'; ++text)
    if (*text != '\'') whole = whole * 10 + static_cast<std::uint64_t>(*text - '0');
  if (*text == '.')
    for (++text; *text && unit < 1'000'000'000'000; ++text, unit *= 10)
      part = part * 10 + static_cast<std::uint64_t>(*text - '0');
  return FP::FromRaw(static_cast<std::int64_t>((whole << 16) + ((part << 17) / unit + 1) / 2));
}

constexpr FP Abs(FP value) { return value < 0 ? -value : value; }
constexpr FP Min(FP a, FP b) { return b < a ? b : a; }
constexpr FP Max(FP a, FP b) { return a < b ? b : a; }
constexpr FP Clamp(FP value, FP low, FP high) { return value < low ? low : value > high ? high : value; }
constexpr FP Clamp01(FP value) { return Clamp(value, 0, 1); }
constexpr int Sign(FP value) { return value < 0 ? -1 : 1; }
constexpr FP Floor(FP value) { return FP::FromRaw(value.raw & ~std::int64_t{0xFFFF}); }
constexpr FP Ceiling(FP value) { return -Floor(-value); }
constexpr FP Round(FP value) { return Floor(value + FP::FromRaw(0x8000)); }  // halves upwards

// Both clamp the position between the ends.
constexpr FP Lerp(FP from, FP to, FP position) { return from + (to - from) * Clamp01(position); }
constexpr FP InverseLerp(FP from, FP to, FP value) { return Clamp01((value - from) / (to - from)); }

// The square root, rounded down; 0 of a negative number.
FP Sqrt(FP value);
std::uint32_t IntegerSqrt(std::uint64_t value);

// In radians, exact to the last place for angles up to some thousand turns.
FP Sin(FP angle);
FP Cos(FP angle);
FP Tan(FP angle);
FP Atan2(FP y, FP x);

// In degrees, where right angles have exact results.
FP SinDegrees(FP angle);
FP CosDegrees(FP angle);
FP Atan2Degrees(FP y, FP x);

// "-0.05": the shortest text with at most five decimals, which tell all values apart.
std::string ToString(FP value);

}  // namespace game::lockstep
