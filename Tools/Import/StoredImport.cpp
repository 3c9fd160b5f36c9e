#include "Tools/Import/StoredImport.h"

#include "Runtime/BaseClasses/TransferUtility.h"
#include "Tools/Import/Importers.h"

StoredImport ImportToBytes(const ContentSource& source, ContentErrors& errors) {
    if (source.importedFile.empty()) return {};
    const ImportedAsset asset = ImportFile(source.importedFile, source.text, errors);
    StoredImport stored{.objects = {}, .text = std::string(asset.text)};
    for (Object* object : asset.objects)
        stored.objects.push_back({object->GetClassID(), object->GetInstanceID(), WriteObjectToBuffer(*object)});
    for (Object* object : asset.objects) Object::DeleteObject(object);
    return stored;
}
