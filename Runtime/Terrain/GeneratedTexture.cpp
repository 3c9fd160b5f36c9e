#include "Runtime/Terrain/GeneratedTexture.h"

namespace Nuvak {

void GeneratedTexture::Upload() {
    const std::unique_ptr<Texture2D> draft = std::move(m_Draft);
    if (!draft) return;
    if (!Get()) m_Texture = OwnedObject(CreateObject<Texture2D>());
    Texture2D& texture = *Get();
    texture.SetWrapMode(kWrapClamp);
    texture.InitTexture(draft->GetWidth(), draft->GetHeight(), draft->GetTextureFormat(), draft->HasMipMap());
    for (int level = 0; level < texture.CountMipmaps(); ++level)
        std::ranges::copy(draft->GetLevelData(0, level), texture.GetLevelData(0, level).begin());
    texture.Awake(kAwakeCreated);
}

Texture2D* FindTextureFromAnyThread(PPtr<Texture2D> texture) {
    return DynamicCast<Texture2D>(FindOrLoadObjectFromAnyThread(texture.GetInstanceID()));
}

bool KeepsPixels(Texture2D& texture) { return texture.IsReadable() && !texture.GetLevelData().empty(); }

} // namespace Nuvak
