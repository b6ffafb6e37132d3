/*
 * Checks that both pools give back emptied objects, and that they refuse a use out of order.
 */
#include "framework/pools/collection_pools.h"

#include <gtest/gtest.h>

namespace game {
namespace {

TEST(CustomCollectionPoolTest, CollectionsComeBackEmptyWithTheirMemory) {
  // A type of the test's own gives a pool with its own factory and idle list, so the first Get
  // finds no factory.
  struct Row {};
  using Pool = CustomCollectionPool<std::vector<Row>>;
  EXPECT_THROW(Pool::Get(), InvalidOperationException);
  std::size_t made = 0;
  Pool::InitializeFactory([&] {
    ++made;
    return std::vector<Row>();
  });

  Pool::Get()->resize(3);
  auto rows = Pool::Get();
  EXPECT_TRUE(rows->empty() && rows->capacity() >= 3);
  Pool::Release(std::move(rows));

  for (int round = 0; round < 2; ++round) {
    std::vector<Pool::Handle> all;
    while (all.size() <= Pool::kMaxSize) all.push_back(Pool::Get());
  }
  // Round one needs 10,001 and finds one idle, so 10,001 are made by then; 10,000 are kept, and
  // round two makes one more: 10,002.
  EXPECT_EQ(made, Pool::kMaxSize + 2);  // one was too many to keep
}

TEST(StringBuilderPoolTest, BuildersComeBackInTheOrderOfTheirRelease) {
  auto& first = StringBuilderPool::Create();
  auto& second = StringBuilderPool::Create();
  std::string foreign;
  EXPECT_EQ(StringBuilderPool::GetStringAndRelease(second += "abc"), "abc");
  EXPECT_THROW(StringBuilderPool::GetStringAndRelease(second), Exception);
  EXPECT_THROW(StringBuilderPool::GetStringAndRelease(foreign), Exception);
  EXPECT_EQ(StringBuilderPool::GetStringAndRelease(first), "");
  EXPECT_EQ(&StringBuilderPool::Create(), &second);
  EXPECT_EQ(&StringBuilderPool::Create(), &first);
  EXPECT_EQ(second, "");
}

}  // namespace
}  // namespace game
