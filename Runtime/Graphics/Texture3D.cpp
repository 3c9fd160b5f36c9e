#include "Runtime/Graphics/Texture3D.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

#include <bit>

bool Texture3D::InitTexture(int width, int height, TextureFormat format, bool mipMap, int depth) {
    for (const int side : {width, height, depth}) {
        if (std::has_single_bit(static_cast<unsigned>(side))) continue;
        ReportMessage("Texture has non-power of two size", kLogError, GetInstanceID());
        return false;
    }
    return Super::InitTexture(width, height, format, mipMap, depth);
}

template <class TransferFunction> void Texture3D::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Texture3D)
