#include "Runtime/Shaders/FastPropertyName.h"

#include <deque>
#include <mutex>
#include <string>
#include <unordered_map>

namespace Nuvak {

namespace {

constexpr const char* kBuiltinVectors[] = {
    "nuvak_LightColor0",
    "nuvak_LightColor1",
    "nuvak_LightColor2",
    "nuvak_LightColor3",
    "nuvak_LightPosition0",
    "nuvak_LightPosition1",
    "nuvak_LightPosition2",
    "nuvak_LightPosition3",
    "glstate_light0_spotDirection",
    "glstate_light1_spotDirection",
    "glstate_light2_spotDirection",
    "glstate_light3_spotDirection",
    "nuvak_LightAtten0",
    "nuvak_LightAtten1",
    "nuvak_LightAtten2",
    "nuvak_LightAtten3",
    "glstate_lightmodel_ambient",
    "_WorldSpaceLightPos0",
    "_LightColor0",
    "_WorldSpaceCameraPos",
    "_ProjectionParams",
    "_ScreenParams",
    "_ZBufferParams",
    "_LightPositionRange",
    "nuvak_Ambient",
    "nuvak_LightmapFade",
    "_ShadowOffsets0",
    "_ShadowOffsets1",
    "_ShadowOffsets2",
    "_ShadowOffsets3",
    "_LightShadowData",
    "nuvak_LightShadowBias",
    "_LightSplitsNear",
    "_LightSplitsFar",
    "nuvak_ShadowSplitSpheres0",
    "nuvak_ShadowSplitSpheres1",
    "nuvak_ShadowSplitSpheres2",
    "nuvak_ShadowSplitSpheres3",
    "nuvak_ShadowSplitSqRadii",
    "nuvak_ShadowFadeCenterAndType",
    "nuvak_Scale",
    "nuvak_SHAr",
    "nuvak_SHAg",
    "nuvak_SHAb",
    "nuvak_SHBr",
    "nuvak_SHBg",
    "nuvak_SHBb",
    "nuvak_SHC",
    "_Time",
    "_SinTime",
    "_CosTime",
    "_PiTime",
    "nuvak_4LightPosX0",
    "nuvak_4LightPosY0",
    "nuvak_4LightPosZ0",
    "nuvak_4LightAtten0",
    "nuvak_LightmapST",
    "nuvak_FogStart",
    "nuvak_FogEnd",
    "nuvak_FogDensity",
    "nuvak_FogColor",
    "white_TexelSize",
    "black_TexelSize",
    "red_TexelSize",
    "gray_TexelSize",
    "grey_TexelSize",
    "grayscaleRamp_TexelSize",
    "greyscaleRamp_TexelSize",
    "bump_TexelSize",
    "lightmap_TexelSize",
    "nuvak_Lightmap_TexelSize",
    "nuvak_LightmapInd_TexelSize",
    "_LightTextureB0_TexelSize",
    "_GUIClipTexture_TexelSize",
};

constexpr const char* kBuiltinMatrices[] = {
    "_WorldToCamera",     "_CameraToWorld", "_World2Shadow",         "_World2Shadow1",
    "_World2Shadow2",     "_World2Shadow3", "nuvak_LightmapMatrix",  "_Projector",
    "_ProjectorDistance", "_ProjectorClip", "_GUIClipTextureMatrix", "_LightMatrix0",
};

constexpr const char* kBuiltinTextures[] = {
    "white",
    "black",
    "red",
    "gray",
    "grey",
    "grayscaleRamp",
    "greyscaleRamp",
    "bump",
    "lightmap",
    "nuvak_Lightmap",
    "nuvak_LightmapInd",
};

/// A second spelling of a built-in name.
struct Alias {
    const char* name;
    const char* of;
};

constexpr Alias kAliases[] = {
    {"glstate_light0_diffuse", "nuvak_LightColor0"},
    {"glstate_light1_diffuse", "nuvak_LightColor1"},
    {"glstate_light2_diffuse", "nuvak_LightColor2"},
    {"glstate_light3_diffuse", "nuvak_LightColor3"},
    {"glstate_light0_position", "nuvak_LightPosition0"},
    {"glstate_light1_position", "nuvak_LightPosition1"},
    {"glstate_light2_position", "nuvak_LightPosition2"},
    {"glstate_light3_position", "nuvak_LightPosition3"},
    {"glstate_light0_attenuation", "nuvak_LightAtten0"},
    {"glstate_light1_attenuation", "nuvak_LightAtten1"},
    {"glstate_light2_attenuation", "nuvak_LightAtten2"},
    {"glstate_light3_attenuation", "nuvak_LightAtten3"},
    {"nuvak_World2Shadow", "_World2Shadow"},
    {"nuvak_World2Shadow0", "_World2Shadow"},
    {"nuvak_World2Shadow1", "_World2Shadow1"},
    {"nuvak_World2Shadow2", "_World2Shadow2"},
    {"nuvak_World2Shadow3", "_World2Shadow3"},
};

} // namespace

/// Every name of the run. Names are never forgotten: code keeps them in statics.
class FastPropertyName::Table {
public:
    static Table& Get() {
        static Table table;
        return table;
    }

    uint32_t Intern(std::string_view name) {
        const std::lock_guard lock(m_Mutex);
        const auto known = m_Values.find(name);
        return known != m_Values.end() ? known->second : Add(name, 0);
    }

    const std::string& NameOf(uint32_t value) {
        const std::lock_guard lock(m_Mutex);
        return m_Names[value & ~kKindMask];
    }

private:
    Table() {
        for (const char* name : kBuiltinVectors) Add(name, kBuiltinVector);
        for (const char* name : kBuiltinMatrices) Add(name, kBuiltinMatrix);
        for (const char* name : kBuiltinTextures) Add(name, kBuiltinTexture);
        for (const Alias& alias : kAliases) m_Values.emplace(alias.name, m_Values.at(alias.of));
    }

    uint32_t Add(std::string_view name, uint32_t kind) {
        const uint32_t value = kind | static_cast<uint32_t>(m_Names.size());
        m_Values.emplace(m_Names.emplace_back(name), value);
        return value;
    }

    std::mutex m_Mutex;
    std::deque<std::string> m_Names; // by the low bits; a deque keeps its texts in place as it grows
    std::unordered_map<std::string_view, uint32_t> m_Values;
};

void FastPropertyName::SetName(std::string_view name) { m_Value = Table::Get().Intern(name); }

const std::string& FastPropertyName::GetName() const {
    static const std::string unset = "<noninit>";
    return IsSet() ? Table::Get().NameOf(m_Value) : unset;
}

} // namespace Nuvak
