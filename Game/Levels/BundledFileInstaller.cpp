#include "Game/Levels/BundledFileInstaller.h"

#include "Game/Levels/LevelStore.h"
#include "Game/Support/FileModifier.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Web/Digests.h"

#include <algorithm>

Coroutine BundledFileInstaller::Start() {
    Installed = false;
    RemoveFormerFiles();
    for (const Ref<TextAsset>& file : Files) {
        LevelStore level(ToLevelFileName(std::string(file->GetName())));
        if (level.Exists(LevelStore::kBuiltIn)) continue;
        if (level.ReadFromData(file->GetScript()) == LevelReading::Done && level.Write(LevelStore::kBuiltIn))
            FileModifier::MarkNoBackup(level.GetFilePath(LevelStore::kBuiltIn));
        co_yield nullptr;
    }
    Installed = true;
}

void BundledFileInstaller::RemoveFormerFiles() const {
    for (const auto& [name, path] : LevelStore::FindFiles(LevelStore::kBuiltIn)) {
        std::string bytes;
        if (ReadWholeFileToString(bytes, path) && std::ranges::count(FormerFiles, MD5HexString(bytes)) > 0)
            RemovePath(path);
    }
}

IMPLEMENT_SCRIPT(BundledFileInstaller)
