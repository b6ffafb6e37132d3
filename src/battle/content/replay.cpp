/*
 * Writes a replay as one line of text followed by its serialized bytes, and reads it back. The
 * line holds a hash of those bytes, which Load checks before it deserializes them.
 */
#include "battle/content/replay.h"

#include "platform/core/errors.h"
#include "platform/core/format.h"
#include "platform/lockstep/asset.h"
#include "platform/lockstep/bit_stream.h"
#include "platform/storage/files.h"

namespace game::simulation {
namespace {

constexpr std::size_t kMostBytes = 1 << 26;
constexpr std::string_view kKind = "battle replay 1 ";

// The first line of the file: what it is, and a hash of the rest.
std::string HeadOf(std::string_view body) { return Format("{0}{1:X16}\n", kKind, lockstep::AssetIdOf(body)); }

}  // namespace

Replay Replay::Load(const std::filesystem::path& file) {
  const auto content = ReadFile(file);
  // Checked first, so that a file of another kind gets a different message from a damaged one.
  if (!content.starts_with(kKind)) throw FormatException(Format("{0} is no replay of this version.", file.string()));
  // Without a line break, find gives npos, and npos + 1 wraps to 0. The whole content is then the
  // body, and the next check fails because its head ends with a line break.
  const auto body = std::string_view(content).substr(content.find('\n') + 1);
  // The head is built anew from the body, so a change to either of them shows up as a difference.
  if (!content.starts_with(HeadOf(body))) throw FormatException(Format("{0} is damaged.", file.string()));
  Replay replay;
  lockstep::FromBytes({reinterpret_cast<const std::uint8_t*>(body.data()), body.size()}, replay);
  return replay;
}

void Replay::Save(const std::filesystem::path& file) const {
  const auto bytes = lockstep::ToBytes(*this, kMostBytes);
  const std::string body(bytes.begin(), bytes.end());
  ReplaceFile(file, HeadOf(body) + body);
}

void Replay::Visit(Fields& fields) {
  fields("recording", recording);
  fields("checksum", checksum);
}

}  // namespace game::simulation
