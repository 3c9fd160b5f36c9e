#include "Runtime/Graphics/Cubemap.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/LogReporter.h"

#include <bit>

namespace Nuvak {

bool Cubemap::InitTexture(int width, int height, TextureFormat format, bool mipMap, int) {
    const auto isPowerOfTwo = [](int side) { return std::has_single_bit(static_cast<unsigned>(side)); };
    const char* error = !isPowerOfTwo(width) || !isPowerOfTwo(height) ? "Texture has non-power of two size"
                        : width != height                             ? "Cubemap faces must be square"
                                                                      : nullptr;
    if (!error) return Super::InitTexture(width, height, format, mipMap, 6);
    ReportMessage(error, kLogError, GetInstanceID());
    return false;
}

template <class TransferFunction> void Cubemap::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }

IMPLEMENT_CLASS(Cubemap)

} // namespace Nuvak
