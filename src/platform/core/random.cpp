/*
 * Draws all numbers from a generator that each thread has for itself, so draws need no lock and
 * Seed affects only the calling thread.
 */
#include "platform/core/random.h"

#include <random>

namespace game {
namespace {

thread_local std::mt19937 s_generator;

}  // namespace

void Random::Seed(std::uint32_t seed) { s_generator.seed(seed); }

int Random::Between(int first, int end) {
  if (end <= first) throw ArgumentOutOfRangeException("end");
  // The distribution includes both its bounds, hence the - 1: Between(0, 3) gives 0, 1 or 2.
  return std::uniform_int_distribution(first, end - 1)(s_generator);
}

float Random::Between(float lowest, float highest) {
  constexpr auto kSteps = 0xFFFFFF;  // what a float can tell apart
  // Keeps 24 random bits, which a float holds exactly; when all are set the quotient is 1, which
  // gives `highest`.
  return lowest + (highest - lowest) * (static_cast<float>(s_generator() & kSteps) / kSteps);
}

Random::result_type Random::operator()() const { return s_generator(); }

}  // namespace game
