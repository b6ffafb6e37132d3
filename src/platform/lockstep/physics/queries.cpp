/*
 * Stores questions until the physics step and answers them in one pass, in the order they were
 * asked. The number given out is the question's position, and the same position in `_ends` leads
 * to its hits. Answering empties the list of questions, so numbers start again at 0 and one kept
 * from an earlier tick may mean another query.
 */
#include "platform/lockstep/physics/queries.h"

#include "platform/core/format.h"

namespace game::lockstep {

std::int32_t QueuedQueries::AddLineCast(FPVector3 from, FPVector3 to, const ColliderFilter& filter, Hits wanted) {
  _asked.push_back({.isLine = true, .wanted = wanted, .filter = filter, .from = from, .to = to});
  return static_cast<std::int32_t>(_asked.size()) - 1;
}

std::int32_t QueuedQueries::AddOverlap(const Shape3D& shape, FPVector3 position, FPQuaternion rotation,
                                       const ColliderFilter& filter) {
  _asked.push_back({.isLine = false, .filter = filter, .from = position, .shape = shape, .rotation = rotation});
  return static_cast<std::int32_t>(_asked.size()) - 1;
}

void QueuedQueries::Answer(const CollisionWorld& world) {
  _hits.clear();
  _ends.clear();
  for (const auto& query : _asked) {
    if (Hit nearest; !query.isLine)
      world.Overlap(query.shape, query.from, query.rotation, query.filter, _hits);
    else if (query.wanted == Hits::All)
      world.LineCastAll(query.from, query.to, query.filter, _hits);
    else if (world.LineCast(query.from, query.to, query.filter, nearest))
      _hits.push_back(nearest);
    // Written even for a query without hits, to keep numbers and ends in step. Queries with 2, 0
    // and 1 hits give ends 2, 2, 3, so query 1 reads an empty range.
    _ends.push_back(_hits.size());
  }
  _asked.clear();
}

std::span<const Hit> QueuedQueries::HitsOf(std::int32_t query) const {
  const auto index = static_cast<std::size_t>(query);
  if (query < 0 || index >= _ends.size())
    throw IndexOutOfRangeException(Format("The physics query {0} isn't one of this tick", query));
  const auto start = index == 0 ? 0 : _ends[index - 1];
  // A view into `_hits`, good only until the next `Answer`.
  return std::span(_hits).subspan(start, _ends[index] - start);
}

}  // namespace game::lockstep
