#include "Tools/Import/Importers.h"

#include <algorithm>

std::vector<Importer>& GetImporters() {
    static std::vector<Importer> importers = {
        // {"png", &ImportPicture},
    };
    return importers;
}

const Importer* FindImporter(std::string_view extension) {
    const auto importer = std::ranges::find(GetImporters(), extension, &Importer::extension);
    return importer == GetImporters().end() ? nullptr : &*importer;
}
