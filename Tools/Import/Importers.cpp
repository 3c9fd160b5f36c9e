#include "Tools/Import/Importers.h"

#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>
#include <stdexcept>

std::vector<Object*> ImportShader(const std::string& path);

std::vector<Importer>& GetImporters() {
    static std::vector<Importer> importers = {
        {"shader", &ImportShader},
    };
    return importers;
}

std::vector<Object*> ImportFile(const std::string& path) {
    const std::string extension = ToLowerCopy(GetExtension(path));
    const auto importer = std::ranges::find(GetImporters(), extension, &Importer::extension);
    if (importer == GetImporters().end()) throw std::runtime_error("Nothing reads files of this kind.");
    return importer->import(path);
}
