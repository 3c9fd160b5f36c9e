#pragma once

#include "NuvakEngine/NuvakEngine.h"

namespace Nuvak {
class Mesh;
}

/// Lets waves run through the mesh of its game object, which hangs from x = 0 and faces along z.
class WavingFlag : public Script {
public:
    void Start();
    void Update();
    void OnDestroy();

private:
    Ref<Mesh> m_Mesh;
    std::vector<Vector3> m_Flat, m_Vertices, m_Normals;
};
