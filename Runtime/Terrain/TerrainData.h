// All that a terrain is made of: heights, layers of textures, grass and trees. The loading thread does what it can of
// the textures that are made of them, and Awake does the rest.
#pragma once

#include "Runtime/Terrain/DetailDatabase.h"
#include "Runtime/Terrain/Heightmap.h"
#include "Runtime/Terrain/SplatDatabase.h"
#include "Runtime/Terrain/TreeDatabase.h"

#include <set>

namespace Nuvak {

/// What "OnTerrainChanged" says.
enum TerrainChangedFlags { kTerrainRebuilt = 8, kTerrainWillBeDestroyed = 256 };

class TerrainData : public NamedObject {
    DECLARE_CLASS(TerrainData, NamedObject)
public:
    ~TerrainData() override { NotifyUsers(kTerrainWillBeDestroyed); }

    const SplatDatabase& GetSplatDatabase() const { return m_SplatDatabase; }
    const TreeDatabase& GetTreeDatabase() const { return m_TreeDatabase; }
    const DetailDatabase& GetDetailDatabase() const { return m_DetailDatabase; }
    Heightmap& GetHeightmap() { return m_Heightmap; }

    /// It hears "OnTerrainChanged" for as long as it lives.
    void AddUser(const GameObject& user) { m_Users.insert(user.GetInstanceID()); }
    void NotifyUsers(TerrainChangedFlags flags);

    void AwakeOnLoadingThread() override;
    void Awake(AwakeMode mode) override;

private:
    SplatDatabase m_SplatDatabase;
    TreeDatabase m_TreeDatabase;
    DetailDatabase m_DetailDatabase{m_TreeDatabase};
    Heightmap m_Heightmap;
    std::set<int> m_Users;
};

} // namespace Nuvak
