#include "Runtime/Loading/PreloadLevelOperation.h"

#include "Runtime/Loading/LoadingThread.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Loading/PreloadData.h"
#include "Runtime/Settings/BuildSettings.h"

PreloadLevelOperation::PreloadLevelOperation(int levelIndex, LevelLoadMode mode, bool mustCompleteNow)
    : m_Level{levelIndex, mode}, m_LevelPath(GetManager<BuildSettings>()->GetLevelPath(levelIndex)),
      m_SharedAssetsPath("sharedassets" + std::to_string(levelIndex) + ".assets"), m_MustCompleteNow(mustCompleteNow) {}

void PreloadLevelOperation::Advance(LoadingThread& thread, const LoadingHooks& hooks, double seconds) {
    hooks.beforeIntegration();
    switch (m_Stage) {
    case kQueued:
        m_Stage = kSharedAssets;
        thread.Begin([this] { ReadSharedAssets(); });
        break;
    case kSharedAssets:
        if (!GetPersistentManager()->IntegratePendingObjects(seconds)) break;
        m_Stage = kLevel;
        thread.Begin([this] { ReadLevel(); });
        break;
    case kLevel:
        SetProgress(0.9f);
        hooks.finishLevelLoad(m_Level);
        SetProgress(1);
        break;
    }
}

void PreloadLevelOperation::ReadSharedAssets() const {
    PersistentManager& files = *GetPersistentManager();
    const int preloadDataID = files.GetInstanceIDOfStoredObject(m_SharedAssetsPath, PreloadData::kPathID);
    if (const auto* preloadData = DynamicCast<PreloadData>(files.ReadObjectForLoadingThread(preloadDataID)))
        for (const PPtr<Object>& asset : preloadData->GetAssets())
            files.ReadObjectForLoadingThread(asset.GetInstanceID());
    files.ReadAllObjectsOfFile(m_SharedAssetsPath);
}

void PreloadLevelOperation::ReadLevel() {
    // A level that joins the scene brings no managers but its lightmaps.
    const int managerClassID =
        m_Level.mode == kLoadAdditive ? GetClassTableEntry("LightmapSettings").id : LevelGameManager::kClassID;
    GetPersistentManager()->ReadFileAsNewObjects(m_LevelPath, [&](int classID, int instanceID) {
        const bool isManager = IsDerivedFromClassID(classID, GameManager::kClassID);
        if (isManager && !IsDerivedFromClassID(classID, managerClassID)) return false;
        (isManager ? m_Level.managerIDs : m_Level.objectIDs).push_back(instanceID);
        return true;
    });
    if (!GetPersistentManager()->IsMemoryStream(m_LevelPath)) GetPersistentManager()->CloseFile(m_LevelPath);
}
