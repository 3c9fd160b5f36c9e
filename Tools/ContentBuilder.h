// Makes the Data folder that the player reads from the texts and files of Content.
//
//   mainData                global managers and the first level
//   level0, level1, ...     the second level, the third, ...
//   sharedassets0.assets    what the first level uses, and so on: each asset lies where the lowest level needs it
//   resources.assets        what only the global managers name: loaded when somebody asks for it
//   *.streamingResourceImage  beside any of these: its sounds that are streamed from disk
//   *.2x, *.3x              the same: its pictures and fonts for the GUI, as large windows need them
//   nuvak default resources all of Builtin, each object under the path ID of the built-in resource with its name
#pragma once

#include "NuvakEngine/ContentName.h"
#include "Tools/Import/ImportCache.h"

#include <cstddef>
#include <span>

namespace Nuvak {

struct DataFile {
    std::string name;
    std::vector<std::byte> bytes;
};

/// Nothing when there are errors. It is one when the content lacks a name that scripts look up.
std::vector<DataFile> BuildContent(const ContentFiles& content, ContentErrors& errors,
                                   std::span<const ContentName> lookedUp = {},
                                   const ImportCache& cache = ImportCache());

/// The packed file with which a game downloads a level and all assets that it needs. The level needn't be in the
/// project's list. Nothing when there are errors.
std::string BuildPack(const ContentFiles& content, ContentErrors& errors, const std::string& level);

} // namespace Nuvak
