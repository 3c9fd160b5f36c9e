// Importers make ordinary objects from files of other forms: pictures, models, sounds, fonts. Each kind of file has a
// source file of its own in this folder and a line in Importers.cpp.
#pragma once

#include "Tools/TextNode.h"

#include <stdexcept>

namespace Nuvak {

class Object;

/// Why a file can't be imported.
struct ImportError : std::runtime_error {
    explicit ImportError(const std::string& message, int errorLine = 0) : runtime_error(message), line(errorLine) {}

    int line; ///< 0 for the whole file
};

/// The same for a value of a text.
struct RecipeMistake {
    TextNode place;
    std::string message;
};

struct ImportedFile {
    /// The one way for an importer to read further files: the asset is imported again when they change, come or go.
    bool ReadOtherFile(std::string& otherBytes, const std::string& otherPath) const;

    std::string path, bytes;
    std::string assetPath; ///< "Textures/Sun", wherever Content lies
    const TextNode& text;  ///< what stands beside the file and will be laid over its objects
    ContentErrors& errors; ///< for files that are YAML themselves
    int scale = 1;         ///< how much larger than asked for a picture or a font is to be drawn
    mutable std::vector<std::string> otherFiles = {};
};

/// What the text of an asset says of a field, such as a font's size, before any object is made. Null for nothing.
const TextNode* FindAssetField(const TextNode& text, std::string_view className, std::string_view field);

struct Importer {
    std::string_view extension; ///< in lower case: "png"
    /// Makes the objects of an asset, with CreateObject; the caller deletes them. The first is the one that paths mean.
    /// They may point to each other. Throws ImportError or RecipeMistake, before it has made any.
    std::vector<Object*> (*import)(const ImportedFile& file);
    /// Laid over the objects before the text beside the file: what only paths can say.
    std::string_view text = {};
    /// Whether it follows ImportedFile::scale.
    bool isScalable = false;
    /// Whether it asks the game's classes, or is the game's own: what it made is void when a script changes.
    bool knowsGame = false;
};

struct ImportedAsset {
    std::vector<Object*> objects;
    std::string_view text; ///< the importer's
    std::vector<std::string> otherFiles;
};

/// Where this system looks for fonts. With another one there, a font's name may lead to another file.
std::vector<std::string> ListFontFolders();

std::vector<Importer>& GetImporters();
/// Null for a kind of file that nothing reads.
const Importer* FindImporter(const std::string& path);

/// No objects, and the reason in `errors`, for a file with mistakes or of a kind that nothing reads.
ImportedAsset ImportFile(const std::string& path, const TextNode& text, ContentErrors& errors,
                         const std::string& assetPath = {}, int scale = 1);

} // namespace Nuvak
