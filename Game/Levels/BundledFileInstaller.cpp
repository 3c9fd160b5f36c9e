#include "Game/Levels/BundledFileInstaller.h"

#include "Game/Levels/LevelStore.h"
#include "Game/Support/FileModifier.h"
#include "Runtime/Scripting/ImplementScript.h"

Coroutine BundledFileInstaller::Start() {
    Installed = false;
    for (const Ref<TextAsset>& file : Files) {
        LevelStore level(ToLevelFileName(std::string(file->GetName())));
        if (level.Exists(LevelStore::kBuiltIn)) continue;
        if (level.ReadFromData(file->GetScript()) == LevelReading::Done && level.Write(LevelStore::kBuiltIn))
            FileModifier::MarkNoBackup(level.GetFilePath(LevelStore::kBuiltIn));
        co_yield nullptr;
    }
    Installed = true;
}

IMPLEMENT_SCRIPT(BundledFileInstaller)
