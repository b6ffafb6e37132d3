/*
 * Writes a snapshot's blocks one behind the other and reads them back, and packs and unpacks bytes
 * as gzip. Join and Split mirror each other, so a block added, moved or resized in one has to
 * change in the other. Reading goes through Take, which cuts pieces off the front of a view and
 * checks each length first. Packing is a step apart: Join returns plain bytes and Split expects
 * them.
 */
#include "platform/lockstep/snapshot.h"

#define ZLIB_CONST
#include <zlib.h>

#include <algorithm>
#include <bit>
#include <cstring>
#include <memory>
#include <new>

#include "platform/core/errors.h"
#include "platform/lockstep/bit_stream.h"

namespace game::lockstep::detail {
namespace {

static_assert(std::endian::native == std::endian::little, "frames are exchanged as they lie in memory");

using Bytes = std::span<const std::uint8_t>;

// Adding 16 to the window bits tells zlib to use the gzip header and trailer instead of its own.
// Both directions need the same value.
constexpr int kGzipWindow = MAX_WBITS + 16;

// Split unpacks this by position, so the order of the fields matters there.
struct SavedPlayer {
  std::int32_t index = 0;
  std::int32_t actor = 0;
  std::vector<std::uint8_t> record;
  void Visit(Fields& fields) {
    fields("index", index);
    fields("actor", actor);
    fields("record", record);
  }
};

// A view of the number itself, which has to live as long as the view is used.
template <class T>
Bytes BytesOf(const T& number) {
  return {reinterpret_cast<const std::uint8_t*>(&number), sizeof(T)};
}

// The length covers both parts: a fingerprint of 8 bytes before 1000 bytes of memory gives 1008.
// An empty block is just its four bytes of length.
void AddBlock(std::vector<std::uint8_t>& to, Bytes first, Bytes second = {}) {
  const auto length = static_cast<std::uint32_t>(first.size() + second.size());
  for (const auto bytes : {BytesOf(length), first, second}) to.insert(to.end(), bytes.begin(), bytes.end());
}

Bytes Take(Bytes& from, std::size_t size) {
  if (size > from.size()) throw FormatException("The snapshot ends early.");
  const auto taken = from.first(size);
  from = from.subspan(size);
  return taken;
}

// Copies instead of casting, because a block can begin at any address.
template <class T>
T NumberIn(Bytes bytes) {
  if (bytes.size() != sizeof(T)) throw FormatException("A block of the snapshot has the wrong length.");
  T number;
  std::memcpy(&number, bytes.data(), sizeof(T));
  return number;
}

// Both calls move the same view, so the outer one starts right behind the length.
Bytes TakeBlock(Bytes& from) { return Take(from, NumberIn<std::uint32_t>(Take(from, sizeof(std::uint32_t)))); }

void SetInput(z_stream& stream, Bytes bytes) {
  stream.next_in = bytes.data();
  stream.avail_in = static_cast<uInt>(bytes.size());
}

void SetOutput(z_stream& stream, std::span<std::uint8_t> room) {
  stream.next_out = room.data();
  stream.avail_out = static_cast<uInt>(room.size());
}

}  // namespace

std::vector<std::uint8_t> SnapshotBlocks::Join() const {
  std::vector<SavedPlayer> saved;
  std::size_t room = sizeof(std::int32_t);
  for (const auto& input : players) {
    saved.push_back({input.player.Index(), input.actor, input.bytes});
    room += sizeof(SavedPlayer) + input.bytes.size();
  }
  const auto playerBytes = ToBytes(saved, room);

  std::vector<std::uint8_t> bytes;
  // Besides players and memory there are six lengths (24 bytes), the mode and number (8), and the
  // checksum and fingerprint (16). That makes 48, so 64 is enough to avoid growing.
  bytes.reserve(playerBytes.size() + memory.size() + 64);
  AddBlock(bytes, BytesOf(mode));
  AddBlock(bytes, BytesOf(number));
  AddBlock(bytes, BytesOf(checksum));
  AddBlock(bytes, playerBytes);
  AddBlock(bytes, BytesOf(fingerprint), memory);
  AddBlock(bytes, {});
  return bytes;
}

SnapshotBlocks SnapshotBlocks::Split(Bytes bytes) {
  SnapshotBlocks blocks;
  blocks.mode = NumberIn<SerializeMode>(TakeBlock(bytes));
  if (blocks.mode != SerializeMode::FieldWise && blocks.mode != SerializeMode::Raw)
    throw FormatException("The snapshot has an unknown mode.");
  blocks.number = NumberIn<std::int32_t>(TakeBlock(bytes));
  blocks.checksum = NumberIn<std::uint64_t>(TakeBlock(bytes));

  std::vector<SavedPlayer> saved;
  FromBytes(TakeBlock(bytes), saved);
  for (auto& [index, actor, record] : saved) {
    // Checked against the most that any battle can have; Load checks against the players of its
    // own battle.
    if (index < 0 || index >= kMostPlayers) throw FormatException("The snapshot names unknown players.");
    blocks.players.push_back({0, PlayerRef(index), InputKind::PlayerData, actor, std::move(record)});
  }

  blocks.memory = TakeBlock(bytes);
  // Moves the view past the fingerprint, so that the frame's memory alone is left in it.
  blocks.fingerprint = NumberIn<std::uint64_t>(Take(blocks.memory, sizeof(std::uint64_t)));
  // The order counts: the last block is taken first, and then nothing may be left behind it.
  if (!TakeBlock(bytes).empty() || !bytes.empty()) throw FormatException("The snapshot goes on behind the frame.");
  return blocks;
}

void Gzip(Bytes bytes, std::vector<std::uint8_t>& buffer) {
  z_stream stream{};
  // The fastest level: a snapshot is taken between two ticks.
  if (deflateInit2(&stream, Z_BEST_SPEED, Z_DEFLATED, kGzipWindow, 8, Z_DEFAULT_STRATEGY) != Z_OK)
    throw std::bad_alloc();
  // Frees zlib's state also when the resize below throws.
  const std::unique_ptr<z_stream, int (*)(z_stream*)> end(&stream, deflateEnd);
  const auto begin = buffer.size();
  // Makes room for the worst case, so one call can finish the stream, and then cuts off the rest.
  // With 4 bytes already there and 900 written, 904 stay.
  buffer.resize(begin + deflateBound(&stream, bytes.size()));
  SetInput(stream, bytes);
  SetOutput(stream, std::span(buffer).subspan(begin));
  deflate(&stream, Z_FINISH);  // can't fail with so much room
  buffer.resize(begin + stream.total_out);
}

std::vector<std::uint8_t> Gunzip(Bytes packed, std::size_t mostBytes) {
  // The stream ends with its unpacked length, which zlib checks.
  constexpr auto kTail = sizeof(std::uint32_t);
  // Fewer than four bytes give a shorter view, which NumberIn refuses.
  const auto size = NumberIn<std::uint32_t>(packed.last(std::min(packed.size(), kTail)));
  // Checked before the buffer is made, so a false length can't ask for more than the caller
  // allows.
  if (size == 0 || size > mostBytes) throw FormatException("The snapshot has a length that can't be.");
  std::vector<std::uint8_t> bytes(size);

  z_stream stream{};
  if (inflateInit2(&stream, kGzipWindow) != Z_OK) throw std::bad_alloc();
  SetInput(stream, packed);
  SetOutput(stream, bytes);
  // The buffer has just the stated length. A stream that holds more doesn't come to its end and is
  // refused below.
  const auto result = inflate(&stream, Z_FINISH);
  inflateEnd(&stream);
  // The second condition turns away bytes that follow a complete stream.
  if (result != Z_STREAM_END || stream.total_in != packed.size()) throw FormatException("The snapshot is damaged.");
  return bytes;
}

}  // namespace game::lockstep::detail
