#pragma once

namespace Nuvak {
class Texture2D;
}

using namespace Nuvak;

/// Gives a readable texture another size, on all processors, and returns when it is done. A size below 1 is an
/// ArgumentException.
namespace TextureScaler {

void ScalePoint(Texture2D& texture, int width, int height);
void ScaleBilinear(Texture2D& texture, int width, int height);

} // namespace TextureScaler
