#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"

/// Gives a piece that has a material of its own the paints of the landscape.
class SharedTextureAssigner : public Script {
public:
    ScriptArray<Ref<Texture>> Textures; ///< one for each landscape
    SCRIPT_FIELDS(Textures)

    void Start();
    void OnDestroy() { Destroy(m_Material); }

private:
    Ref<Material> m_Material; ///< the renderer's own, which would outlive it
};
