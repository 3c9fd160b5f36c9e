// The texture units of GL: what is bound, how each combines its texture with the one before, and where its coordinates
// come from. GL ES 1.1 can't generate coordinates, but the same comes out when the positions or normals of the object
// go in as coordinates and the texture matrix does the rest.
#pragma once

#include "Runtime/GfxDevice/GfxDeviceStats.h"
#include "Runtime/GfxDevice/GraphicsCaps.h"
#include "Runtime/GfxDevice/TextureStage.h"

#include <array>
#include <span>

class TextureUnits {
public:
    explicit TextureUnits(GfxDeviceStats& stats) : m_Stats(stats) {}

    /// Turns all units off and sends everything anew from now on.
    void Invalidate();

    /// Binds one stage to each unit, from unit 0 on, and turns the others off.
    void Apply(std::span<const TextureStage> stages);
    /// Binds a texture to unit 0, to change or to fill it.
    void BindToChange(int textureID);
    /// The texture was deleted. Its name may come back as another one.
    void Forget(int textureID);

    /// The units with coordinates that the vertices don't have, one bit each.
    uint32_t GetUnitsFromPositions() const { return m_FromPositions & m_Enabled; }
    uint32_t GetUnitsFromNormals() const { return m_FromNormals & m_Enabled; }

    /// Right before a draw: loads the matrices that changed, or that depend on where the object stands.
    void LoadMatrices(const Matrix4x4f& view, const Matrix4x4f& world) {
        if ((m_ChangedMatrices | m_FollowingObject) & m_Enabled) LoadMatricesOf(view, world);
    }

private:
    struct Unit {
        int textureID = -1;
        CombinerWord color = kUnknownCombiner;
        CombinerWord alpha = kUnknownCombiner;
        TexGenMode texGen = kTexGenDisabled;
        bool identity = true;
        float mipBias = kUnknownBias;
        ColorRGBAf constantColor = {-1, -1, -1, -1};
        Matrix4x4f matrix;
    };
    static constexpr CombinerWord kUnknownCombiner = {0, 0, 0, 0};
    static constexpr float kUnknownBias = 1000000;

    bool IsEnabled(int unit) const { return m_Enabled & 1u << unit; }
    void Activate(int unit);
    void Bind(int unit, int textureID);
    void SetCoordinates(int unit, TexGenMode mode, const Matrix4x4f* matrix);
    void SetCombiners(int unit, CombinerWord color, CombinerWord alpha);
    void LoadMatricesOf(const Matrix4x4f& view, const Matrix4x4f& world);

    GfxDeviceStats& m_Stats;
    std::array<Unit, kMaxTextureUnits> m_Units;
    int m_UnitCount = 0;
    int m_Active = -1;
    // One bit for each unit.
    uint32_t m_Enabled = 0;
    uint32_t m_FromPositions = 0;
    uint32_t m_FromNormals = 0;
    uint32_t m_ChangedMatrices = 0;
    uint32_t m_FollowingObject = 0;
};
