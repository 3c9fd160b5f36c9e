#pragma once

#include <string>
#include <vector>

namespace Nuvak {

/// All that the player does: reads its options, starts the game and runs its frames. Answers with the exit status; why
/// it isn't 0 stands on the standard error stream.
int RunPlayer(const std::vector<std::string>& arguments);

} // namespace Nuvak
