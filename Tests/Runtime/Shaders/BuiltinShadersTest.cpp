// The shader texts that the game ships, on the real device.

#include "Runtime/Graphics/Texture2D.h"
#include "Tests/Pictures.h"
#include "Tests/Runtime/Shaders/ShaderAssets.h"
#include "Tools/Import/Importers.h"

#include <cmath>
#include <filesystem>
#include <numbers>
#include <set>

namespace {

/// The near half of a ball, with a colour for each vertex.
class Ball {
public:
    Ball() {
        constexpr int kColumns = 24, kRows = 12;
        for (int row = 0; row <= kRows; ++row)
            for (int column = 0; column <= kColumns; ++column) {
                const float u = static_cast<float>(column) / kColumns, v = static_cast<float>(row) / kRows;
                const float around = (u + 1) * std::numbers::pi_v<float>, up = (v - 0.5f) * std::numbers::pi_v<float>;
                m_Vertices.push_back({std::cos(around) * std::cos(up), std::sin(up), std::sin(around) * std::cos(up)});
                m_Colors.push_back(ColorRGBA32::FromColorRGBAf({1, v, 0.5f, v}));
                m_TexCoords.push_back({u * 2, v * 2});
                if (row == kRows || column == kColumns) continue;
                const int first = row * (kColumns + 1) + column, above = first + kColumns + 1;
                for (const int index : {first, above, first + 1, first + 1, above, above + 1})
                    m_Indices.push_back(static_cast<uint16_t>(index));
            }
        VertexStreamData streams;
        streams.channels = {m_Vertices.data(),  m_Vertices.data(), m_Colors.data(),
                            m_TexCoords.data(), nullptr,           nullptr};
        streams.vertexCount = static_cast<int>(m_Vertices.size());
        streams.indices = m_Indices.data();
        streams.indexCount = static_cast<int>(m_Indices.size());
        m_Buffer.UpdateVertexData(streams);
        m_Buffer.UpdateIndexData(streams);
    }

    void Draw(const VertexChannelBindings& channels) {
        const int count = static_cast<int>(m_Indices.size());
        m_Buffer.DrawIndexed(channels, {0, count, false, count / 3, 0, static_cast<int>(m_Vertices.size())});
    }

private:
    std::vector<Vector3f> m_Vertices;
    std::vector<ColorRGBA32> m_Colors;
    std::vector<Vector2f> m_TexCoords;
    std::vector<uint16_t> m_Indices;
    VBO m_Buffer;
};

template <class Paint> Texture2D* MakeTexture(Paint paint) {
    constexpr int kSize = 64;
    std::vector<ColorRGBAf> colors;
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) colors.push_back(paint((x + 0.5f) / kSize, (y + 0.5f) / kSize));
    Texture2D* const texture = Texture2D::Create(kSize, kSize, TextureFormat::RGBA32, false);
    texture->SetPixels(colors);
    texture->Apply();
    return texture;
}

} // namespace

TEST_F(ShaderAssets, OfTheGameLookAsTheyShould) {
    std::set<std::filesystem::path> paths;
    for (const auto& file : std::filesystem::directory_iterator(SOURCE_FOLDER "/Content/Builtin/Shaders"))
        paths.insert(file.path());
    std::vector<Shader*> shaders;
    for (const auto& path : paths) {
        shaders.push_back(static_cast<Shader*>(ImportFile(path).objects[0]));
        List(shaders.back(), std::string(shaders.back()->GetName()));
    }
    shaders.push_back(&Shader::GetDefault());

    Texture2D* const picture = MakeTexture([](float u, float v) {
        const bool odd = (u < 0.5f) != (v < 0.5f);
        return odd ? ColorRGBAf{0.9f, 0.55f, 0.2f, 1} : ColorRGBAf{0.95f, 0.9f, 0.8f, 0.3f};
    });
    Texture2D* const sky = MakeTexture([](float, float v) { return ColorRGBAf{0.3f, 0.5f + v / 2, v, 1}; });

    constexpr int kCell = 64;
    Ball ball;
    GfxDevice& device = GetGfxDevice();
    device.Clear(kClearAllBuffers, {0.35f, 0.45f, 0.55f, 1});
    int cell = 0;
    for (Shader* shader : shaders) {
        device.SetViewport({cell % 8 * kCell, (7 - cell / 8) * kCell, kCell, kCell});
        ++cell;
        device.SetProjectionMatrix(Matrix4x4f().SetOrtho(-1.1f, 1.1f, -1.1f, 1.1f, 0.1f, 10));
        device.SetViewMatrix(Matrix4x4f().SetScale({1, 1, -1}) * Matrix4x4f().SetTranslate({0, 0, 3}));
        device.SetAmbient({0.15f, 0.15f, 0.15f, 0.5f});
        device.SetLight(0, {.position = {0.5f, -0.7f, 0.5f, 0}, .color = {0.5f, 0.5f, 0.5f, 1}});

        EXPECT_EQ(shader->IsSupported(), shader != &Shader::GetDefault()) << shader->GetName();
        Nuvak::Material& material = *Nuvak::Material::CreateMaterial(*shader);
        for (const auto& [name, environment] : shader->GetIntShader().defaults.textures)
            if (environment.defaultTexture != FastPropertyName("bump"))
                material.SetTexture(name, environment.texGen == kTexGenDisabled ? picture : sky);

        const int subShader = shader->GetIntShader().GetActiveSubShader(false);
        const auto passes = shader->GetIntShader().subShaders.at(subShader).UsablePasses();
        for (int pass = 0; pass < static_cast<int>(passes.size()); ++pass)
            if (passes[pass]->GetLightMode() <= Lumora::kVertex)
                ball.Draw(*material.SetPassWithShader(pass, *shader, subShader));
    }
    ExpectPicture(ReadPicture(512, 512), "Tests/Runtime/Shaders/BuiltinShaders.png");
    Object::DeleteObject(picture);
    Object::DeleteObject(sky);
}
