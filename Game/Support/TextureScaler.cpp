#include "Game/Support/TextureScaler.h"

#include "NuvakEngine/SystemInfo.h"
#include "Runtime/BaseClasses/ScriptException.h"
#include "Runtime/Graphics/Texture2D.h"

#include <algorithm>
#include <thread>

using namespace Nuvak;

namespace {

/// What the workers read: no engine object.
struct Scaling {
    std::vector<ColorRGBAf> source;
    int sourceWidth, sourceHeight;
    int width, height;

    const ColorRGBAf& GetSource(int x, int y) const {
        return source[std::min(y, sourceHeight - 1) * sourceWidth + std::min(x, sourceWidth - 1)];
    }

    ColorRGBAf SamplePoint(int x, int y) const { return GetSource(x * sourceWidth / width, y * sourceHeight / height); }

    ColorRGBAf SampleBilinear(int x, int y) const {
        const float u = x * (sourceWidth - 1.0f) / width, v = y * (sourceHeight - 1.0f) / height;
        const int left = static_cast<int>(u), below = static_cast<int>(v);
        const auto sampleRow = [&](int row) { return Lerp(GetSource(left, row), GetSource(left + 1, row), u - left); };
        return Lerp(sampleRow(below), sampleRow(below + 1), v - below);
    }
};
using Sampler = ColorRGBAf (Scaling::*)(int x, int y) const;

/// Each processor gets a slice of the rows; the calling thread takes the last, with what is left over.
std::vector<ColorRGBAf> ComputePixels(const Scaling& scaling, Sampler sample) {
    std::vector<ColorRGBAf> result(static_cast<size_t>(scaling.width) * scaling.height);
    const auto fillRows = [&](int start, int end) {
        for (int y = start; y < end; ++y)
            for (int x = 0; x < scaling.width; ++x) result[y * scaling.width + x] = (scaling.*sample)(x, y);
    };
    const int slices = std::min(SystemInfo::GetProcessorCount(), scaling.height), rows = scaling.height / slices;
    {
        std::vector<std::jthread> workers;
        for (int i = 0; i < slices - 1; ++i) workers.emplace_back(fillRows, i * rows, (i + 1) * rows);
        fillRows((slices - 1) * rows, scaling.height);
    }
    return result;
}

void ScaleThreaded(Texture2D& texture, int width, int height, Sampler sample) {
    if (width < 1 || height < 1) throw ArgumentException("A texture can't be scaled to less than one pixel");
    const Scaling scaling = {texture.GetPixels(), texture.GetDataWidth(), texture.GetDataHeight(), width, height};
    if (scaling.source.empty() || !texture.Resize(width, height)) return;
    texture.SetPixels(ComputePixels(scaling, sample));
    texture.Apply();
}

} // namespace

void TextureScaler::ScalePoint(Texture2D& texture, int width, int height) {
    ScaleThreaded(texture, width, height, &Scaling::SamplePoint);
}

void TextureScaler::ScaleBilinear(Texture2D& texture, int width, int height) {
    ScaleThreaded(texture, width, height, &Scaling::SampleBilinear);
}
