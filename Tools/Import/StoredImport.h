// What an importer made of a file, as bytes.
#pragma once

#include "Tools/ContentFiles.h"

struct StoredImport {
    struct Object {
        int classID = 0;
        int instanceID = 0; ///< what the pointers of the others hold
        std::vector<std::byte> bytes;
    };

    std::vector<Object> objects;
    std::string text; ///< the importer's
};

/// Empty for a source without an imported file, or with mistakes.
StoredImport ImportToBytes(const ContentSource& source, ContentErrors& errors);
