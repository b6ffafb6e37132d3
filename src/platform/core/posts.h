// The frame loop's side of PostToMainThread.
#pragma once

namespace game::detail {

void RunPosts();

}  // namespace game::detail
