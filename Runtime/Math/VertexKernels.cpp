#include "Runtime/Math/VertexKernels.h"

#include "Runtime/Math/Float4.h"

#include <cstdint>
#include <type_traits>

namespace Nuvak {

namespace {

/// Calls `run` with the one of `Numbers` that equals `number`, as a constant: each gets a loop of its own, without a
/// decision inside.
template <int... Numbers, class Run> void WithConstant(int number, Run run) {
    ((number == Numbers ? run(std::integral_constant<int, Numbers>()) : void()), ...);
}
template <class Run> void WithLayout(VertexLayout layout, Run run) {
    WithConstant<VertexLayout::kNone, VertexLayout::kNormal, VertexLayout::kNormalAndTangent>(
        layout.directions, [&](auto directions) {
            WithConstant<0, 1, 2, 3, 4, 5>(layout.extraWords, [&](auto words) { run(directions, words); });
        });
}

/// The axes and the translation of a matrix. The bottom row goes along unused.
struct Columns {
    Float4 x, y, z, translation;

    explicit Columns(const Matrix4x4f& matrix)
        : x(LoadFloat4(matrix.m)), y(LoadFloat4(matrix.m + 4)), z(LoadFloat4(matrix.m + 8)),
          translation(LoadFloat4(matrix.m + 12)) {}

    Columns& operator*=(float weight) {
        x *= weight, y *= weight, z *= weight, translation *= weight;
        return *this;
    }
    Columns& operator+=(const Columns& other) {
        x += other.x, y += other.y, z += other.z, translation += other.translation;
        return *this;
    }

    Float4 MovePoint(const float* v) const { return translation + x * v[0] + y * v[1] + z * v[2]; }
    Float4 Turn(const float* v) const { return x * v[0] + y * v[1] + z * v[2]; }
};

void StoreThree(float* to, const Float4& value) {
    to[0] = value[0];
    to[1] = value[1];
    to[2] = value[2];
}

template <int Directions, int ExtraWords> void MoveVertex(const Columns& matrix, const float* position,
                                                          const float* extraWords, const float* tangent,
                                                          float* destination) {
    StoreThree(destination, matrix.MovePoint(position));
    destination += 3;
    if constexpr (Directions >= VertexLayout::kNormal) {
        StoreThree(destination, matrix.Turn(position + 3));
        destination += 3;
    }
    if constexpr (ExtraWords > 0) std::memcpy(destination, extraWords, ExtraWords * sizeof(float));
    destination += ExtraWords;
    if constexpr (Directions == VertexLayout::kNormalAndTangent) {
        StoreThree(destination, matrix.Turn(tangent));
        destination[3] = tangent[3];
    }
}

template <int Bones> struct Influence {
    float weights[Bones];
    int32_t bones[Bones];

    Columns Blend(const Matrix4x4f* matrices) const {
        Columns sum(matrices[bones[0]]);
        sum *= weights[0];
        for (int i = 1; i < Bones; ++i) {
            Columns next(matrices[bones[i]]);
            next *= weights[i];
            sum += next;
        }
        return sum;
    }
};
template <> struct Influence<1> {
    int32_t bone;

    Columns Blend(const Matrix4x4f* matrices) const { return Columns(matrices[bone]); }
};

} // namespace

void SkinVertices(VertexLayout layout, int bonesPerVertex, const Matrix4x4f* bones, const void* influences,
                  const void* source, void* destination, size_t count) {
    WithConstant<1, 2, 4>(bonesPerVertex, [&](auto bonesOfOne) {
        WithLayout(layout, [&](auto directions, auto words) {
            constexpr VertexLayout kLayout = {VertexLayout::Directions(directions()), words()};
            constexpr size_t kFloats = kLayout.GetSize() / sizeof(float);
            constexpr size_t kWordsStart = directions() == VertexLayout::kNone ? 3 : 6;
            const auto* influence = static_cast<const Influence<bonesOfOne()>*>(influences);
            const auto* from = static_cast<const float*>(source);
            auto* to = static_cast<float*>(destination);
            for (size_t i = 0; i < count; ++i, ++influence, from += kFloats, to += kFloats)
                MoveVertex<directions(), words()>(influence->Blend(bones), from, from + kWordsStart,
                                                  from + kWordsStart + words(), to);
        });
    });
}

void TransformVertices(VertexLayout layout, const Matrix4x4f& matrix, const StridedVertices& source, void* destination,
                       size_t count) {
    const Columns columns(matrix);
    WithLayout(layout, [&](auto directions, auto words) {
        constexpr VertexLayout kLayout = {VertexLayout::Directions(directions()), words()};
        const auto at = [&](const void* first, size_t i) {
            return reinterpret_cast<const float*>(static_cast<const std::byte*>(first) + i * source.stride);
        };
        // A part that the layout hasn't got may be null.
        const void* extraWords = words() > 0 ? source.extraWords : source.positions;
        const void* tangents = directions() == VertexLayout::kNormalAndTangent ? source.tangents : source.positions;
        auto* to = static_cast<float*>(destination);
        for (size_t i = 0; i < count; ++i, to += kLayout.GetSize() / sizeof(float))
            MoveVertex<directions(), words()>(columns, at(source.positions, i), at(extraWords, i), at(tangents, i), to);
    });
}

} // namespace Nuvak
