// Importers make ordinary objects from files that aren't text: pictures, models, sounds, fonts. Each kind of file has a
// source file of its own in this folder and a line in Importers.cpp.
#pragma once

#include <string>
#include <string_view>
#include <vector>

class Object;

struct Importer {
    std::string_view extension; ///< in lower case: "png"
    /// Makes the objects of an asset, with CreateObject; the caller deletes them. The first is the one that paths mean.
    /// They may point to each other. Throws std::runtime_error for a file that it can't read.
    std::vector<Object*> (*import)(const std::string& path);
};

std::vector<Importer>& GetImporters();

/// The objects of a file. Throws std::runtime_error, also for a kind of file that nothing reads.
std::vector<Object*> ImportFile(const std::string& path);
