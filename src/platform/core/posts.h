// The frame loop's side of PostToMainThread.
#pragma once

#include <chrono>

namespace game::detail {

void RunPosts();

// Returns as soon as something is posted, or when the time is over.
void WaitForPost(std::chrono::nanoseconds longest);

// At the end of the program: drops the posts that are left and all that come.
void ClosePosts();

}  // namespace game::detail
