// Puts built files into the Data folder, so that it holds one build and never parts of two.
#pragma once

#include "Tools/ContentBuilder.h"

namespace Nuvak {

/// Makes the folder if need be, and removes the levels of an earlier build that had more. Other files stay. False, with
/// the files as they were, when not all of the new ones can be written.
bool WriteDataFolder(std::span<const DataFile> files, const std::string& folder);

} // namespace Nuvak
