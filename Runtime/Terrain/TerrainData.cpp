#include "Runtime/Terrain/TerrainData.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

void TerrainData::NotifyUsers(TerrainChangedFlags flags) {
    ForEachLiving<GameObject>({m_Users.begin(), m_Users.end()}, [&](GameObject& user) {
        user.DispatchMessage("OnTerrainChanged", static_cast<int>(flags));
    });
}

void TerrainData::AwakeOnLoadingThread() {
    m_SplatDatabase.RecalculateBasemap(m_Heightmap.GetSize(), GetInstanceID());
    m_DetailDatabase.BuildAtlasOnLoadingThread();
}

void TerrainData::Awake(AwakeMode mode) {
    Super::Awake(mode);
    if (mode != kAwakeLoadedOnThread) {
        m_SplatDatabase.CreateMissingAlphaTextures();
        m_SplatDatabase.RecalculateBasemap(m_Heightmap.GetSize(), GetInstanceID());
    }
    m_SplatDatabase.UploadBasemap();
    m_DetailDatabase.UpdateAtlasAndPrototypes();
    m_TreeDatabase.RefreshPrototypes();
    m_Heightmap.RecreateShapes();
    NotifyUsers(kTerrainRebuilt); // last, since a user may destroy the terrain
}

template <class TransferFunction> void TerrainData::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_SplatDatabase, "m_SplatDatabase");
    transfer.Transfer(m_DetailDatabase, "m_DetailDatabase");
    transfer.Transfer(m_Heightmap, "m_Heightmap");
}

IMPLEMENT_CLASS(TerrainData)

} // namespace Nuvak
