// Makes packed files, which the engine only reads.
#pragma once

#include <string>
#include <utility>
#include <vector>

using FilesToPack = std::vector<std::pair<std::string, std::string>>; ///< names and contents

/// With an entry for each file.
std::string Pack(const FilesToPack& files, unsigned entriesBeforeStart);
inline std::string Pack(const FilesToPack& files) { return Pack(files, static_cast<unsigned>(files.size())); }

// The steps, for files that are wrong in one of them.
std::string MakePackHeader(const std::vector<unsigned>& entryEnds, unsigned entriesBeforeStart, unsigned version = 2);
std::string JoinWithDirectory(const FilesToPack& files);
/// Without a mark at their end.
std::string Compress(const std::string& bytes);

/// Bytes that pack to about half.
std::string MakeFiller(size_t size, unsigned seed = 1);
