// Keeps what importers made, one file for each asset, so that a build draws only the pictures and plays only the music
// that changed. An entry holds as long as the imported file, the text beside it, the other files that its importer read
// and the importers themselves stay the same. Files with mistakes get none.
#pragma once

#include "Tools/ContentFiles.h"

#include <cstddef>
#include <memory>
#include <span>

namespace Nuvak {

/// What an importer made of a file, as bytes.
struct StoredImport {
    struct Object {
        int classID;
        int instanceID; ///< what the pointers of the others hold
        std::span<const std::byte> bytes;
    };

    std::vector<Object> objects;
    std::string text;                       ///< the importer's
    std::shared_ptr<const void> owner = {}; ///< of the bytes
};

class ImportCache {
public:
    /// Without a folder nothing is kept.
    explicit ImportCache(std::string folder = {}) : m_Folder(std::move(folder)) {}

    /// Empty for an asset without an imported file, or with mistakes. The scale is that of ImportedFile.
    StoredImport Import(const std::string& path, const ContentSource& source, ContentErrors& errors,
                        int scale = 1) const;

    // What is missing is imported on all processors. Objects belong to the main thread, so these fork: with a folder,
    // only for a program that has no other threads yet.

    /// Also drops the entries of assets that are gone.
    void Fill(const ContentFiles& content) const;
    void Fill(const ContentFiles& content, const std::vector<std::string>& paths, int scale) const;

private:
    std::string GetEntryPath(std::string assetPath, int scale = 1) const;

    std::string m_Folder;
};

} // namespace Nuvak
