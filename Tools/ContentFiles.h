// What the Content folder holds, by the paths that references use: "Prefabs/Bike" for Prefabs/Bike.yaml.
#pragma once

#include "Tools/TextNode.h"

#include <map>

namespace Nuvak {

struct ContentSource {
    TextNode text;            ///< null without a text
    std::string importedFile; ///< the file that an importer reads, empty without; a text beside it changes its objects

    /// Where mistakes of the whole asset are reported.
    std::string GetFile() const { return text.file ? *text.file : importedFile; }
};

struct ContentFiles {
    /// The paths that begin with `folder`.
    std::vector<std::string> ListAssets(std::string_view folder) const;

    TextNode managers = TextNode::Map(); ///< the global managers by class, as Project.yaml holds them
    std::map<std::string, ContentSource> assets;
};

/// Reads a folder: texts at its top, assets in the folders below. A text at the top can also hold whole assets, each
/// behind a line that names it, "--- # Levels/Hills": what `data show` prints can be built again. `path` may be such a
/// text, too.
///
/// An asset whose text says `like: Materials/Wood` starts as that one, and the rest of its text is laid over it (see
/// LayOver). It takes the other's imported file too, unless it has its own.
ContentFiles ReadContentFiles(const std::string& path, ContentErrors& errors);

/// Only the assets in Builtin.
ContentFiles ReadBuiltinFiles(const std::string& contentFolder, ContentErrors& errors);

/// The line that begins an asset in a text that holds several.
std::string PrintAssetHeader(const std::string& path);

} // namespace Nuvak
