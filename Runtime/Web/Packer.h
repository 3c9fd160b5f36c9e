// Makes packed files, as CompressedFileStream.h describes them. The data tool does; a player only reads them.
#pragma once

#include <string>
#include <utility>
#include <vector>

namespace Nuvak {

using FilesToPack = std::vector<std::pair<std::string, std::string>>; ///< names and contents

/// With an entry for each file. So many of them must have come before the download can be used.
std::string Pack(const FilesToPack& files, unsigned entriesBeforeStart);
inline std::string Pack(const FilesToPack& files) { return Pack(files, static_cast<unsigned>(files.size())); }

// The steps, for files that are wrong in one of them.
std::string MakePackHeader(const std::vector<unsigned>& entryEnds, unsigned entriesBeforeStart, unsigned version = 2);
std::string JoinWithDirectory(const FilesToPack& files);
/// Without a mark at their end.
std::string Compress(const std::string& bytes);

} // namespace Nuvak
