/*
 * Plays two overlapping sends against answers that the test gives by hand, and checks which calls
 * go out, what counts as unanswered and what a refusal takes away.
 */
#include "meta/server/tapped_steps.h"

#include <gmock/gmock.h>

#include <map>
#include <string>

#include "platform/core/text.h"
#include "platform/tasks/completion_source.h"
#include "platform/testing/frames.h"

namespace game {
namespace {

using ::testing::ElementsAre;
using ::testing::IsEmpty;

TEST(TappedStepsTest, WhatIsTappedMeanwhileGoesWithTheNextBatchUnlessItBuildsOnRefusedSteps) {
  const auto steps = New<TappedSteps<std::string, char>>();
  std::vector<std::string> calls;
  std::map<std::string, TaskCompletionSource<bool>> answers;
  const auto send = [&] {
    return steps->Send([&](auto batch) {
      calls.push_back(batch.key + ": " + std::string(batch.steps.begin(), batch.steps.end()));
      // A new source under the key replaces the one already answered, so the second gun batch
      // waits for an answer of its own.
      return (answers[batch.key] = TaskCompletionSource<bool>()).Task();
    });
  };
  const auto unanswered = [&] {
    std::string all;
    for (const auto& batch : steps->Unanswered()) all.append(batch.steps.begin(), batch.steps.end());
    return all;
  };

  steps->Add("tank", 'a');
  steps->Add("gun", 'b');
  steps->Add("tank", 'c');
  const auto first = send();
  EXPECT_THAT(calls, ElementsAre("tank: ac", "gun: b"));
  steps->Add("tank", 'd');
  steps->Add("gun", 'e');
  const auto second = send();
  // The second send still waits for its turn, so d and e count as waiting and follow ac and b,
  // which are on their way.
  EXPECT_EQ(unanswered(), "acbde");

  answers["tank"].TrySetResult(false);
  // The refusal drops d, which was tapped on top of ac, and ac itself is answered. Only gun's b
  // and e remain.
  EXPECT_EQ(unanswered(), "be");
  answers["gun"].TrySetResult(true);
  Frames(2);
  ASSERT_TRUE(first.IsDone());
  EXPECT_THAT(calls, ElementsAre("tank: ac", "gun: b", "gun: e"));
  answers["gun"].TrySetResult(true);
  Frames(2);
  ASSERT_TRUE(second.IsDone());
  EXPECT_THAT(steps->Unanswered(), IsEmpty());
}

}  // namespace
}  // namespace game
