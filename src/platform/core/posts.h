// The frame loop's side of PostToMainThread.
#pragma once

namespace game::detail {

void RunPosts();

// At the end of the program: drops the posts that are left and all that come.
void ClosePosts();

}  // namespace game::detail
