#pragma once

#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Graphics/Texture2D.h"
#include "Runtime/Terrain/OwnedObject.h"

namespace Nuvak {

/// A texture that a terrain makes of others. Any thread may paint its draft, which nobody else can see; the main thread
/// then uploads that to the texture, which stays the same object.
class GeneratedTexture {
public:
    Texture2D& StartDraft() { return *(m_Draft = std::make_unique<Texture2D>()); }
    bool HasDraft() const { return m_Draft != nullptr; }
    /// Nothing happens without a draft.
    void Upload();

    /// Null before the first upload.
    Texture2D* Get() const { return m_Texture.Get(); }

private:
    std::unique_ptr<Texture2D> m_Draft;
    OwnedObject<Texture2D> m_Texture;
};

Texture2D* FindTextureFromAnyThread(PPtr<Texture2D> texture);
/// Whether its pixels are in memory and stay there. The main thread may free those of others at any moment.
bool KeepsPixels(Texture2D& texture);

} // namespace Nuvak
