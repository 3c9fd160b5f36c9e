#include "Runtime/Graphics/Texture3D.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

#include <algorithm>
#include <bit>

namespace Nuvak {

bool Texture3D::InitTexture(int width, int height, TextureFormat format, bool mipMap, int depth) {
    const auto isPowerOfTwo = [](int side) { return side > 0 && std::has_single_bit(static_cast<unsigned>(side)); };
    if (std::ranges::all_of(std::array{width, height, depth}, isPowerOfTwo))
        return Super::InitTexture(width, height, format, mipMap, depth);
    ReportMessage("Texture has non-power of two size", kLogError, GetInstanceID());
    return false;
}

void Texture3D::UploadTexture() {
    ReportMessage("3D textures are not supported by OpenGLES!", kLogError, GetInstanceID());
}

int Texture3D::GetGLMipMapCount() const {
    return HasMipMap() ? CalculateMipMapCount(GetGLWidth(), GetGLHeight(), GetImageCount()) : 1;
}

template <class TransferFunction> void Texture3D::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Texture3D)

} // namespace Nuvak
