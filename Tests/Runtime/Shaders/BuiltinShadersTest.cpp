// The shader texts that the game ships, on the real device.

#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Images/Image.h"
#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Shaders/IntShader.h"
#include "Tests/OffscreenWindow.h"
#include "Tests/Pictures.h"

#include <gmock/gmock.h>

#include <cmath>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <map>
#include <numbers>
#include <vector>

using namespace Lumora;

namespace {

std::string ReadText(const std::filesystem::path& path) {
    std::ifstream file(path);
    return {std::istreambuf_iterator<char>(file), {}};
}

/// All shaders of the folder by the names in their texts. Each is built when it is first asked for.
class ShaderFolder {
public:
    explicit ShaderFolder(const std::string& folder) {
        for (const auto& file : std::filesystem::directory_iterator(std::filesystem::path(SOURCE_FOLDER) / folder)) {
            ParserShader parsed;
            EXPECT_TRUE(ParseShaderText(ReadText(file.path()), parsed, m_Errors)) << file.path();
            EXPECT_TRUE(m_Shaders.try_emplace(parsed.name, Entry{parsed, nullptr}).second) << file.path();
        }
    }

    std::vector<std::string> Names() const {
        std::vector<std::string> names;
        for (const auto& [name, entry] : m_Shaders) names.push_back(name);
        return names;
    }

    const IntShader* Get(const std::string& name) {
        const auto found = m_Shaders.find(name);
        if (found == m_Shaders.end()) return nullptr;
        auto& [parsed, built] = found->second;
        if (!built)
            built = BuildShader(
                parsed, [&](const std::string& other) { return Get(other); }, m_Errors);
        return built.get();
    }

    const std::set<ShaderError>& Errors() const { return m_Errors.Entries(); }

private:
    struct Entry {
        ParserShader parsed;
        std::unique_ptr<IntShader> built;
    };
    std::map<std::string, Entry> m_Shaders;
    ShaderErrors m_Errors;
};

class BuiltinShaders : public testing::Test {
protected:
    BuiltinShaders() { InitializeGfxDevice(); }

    static constexpr int kCell = 64;
    OffscreenWindow window{8 * kCell, 8 * kCell};
    ShaderFolder shaders{"Content/Builtin/Shaders"};
};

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

template <class Paint> std::shared_ptr<const SampledTexture> MakeTexture(Paint paint) {
    constexpr int kSize = 64;
    std::vector<uint8_t> pixels(kSize * kSize * 4);
    for (int y = 0; y < kSize; ++y)
        for (int x = 0; x < kSize; ++x) {
            const auto color = ColorRGBA32::FromColorRGBAf(paint((x + 0.5f) / kSize, (y + 0.5f) / kSize));
            std::memcpy(&pixels[(y * kSize + x) * 4], &color, 4);
        }
    const int textureID = GfxDevice::CreateTextureID();
    GetGfxDevice().UploadTexture2D(textureID, pixels, kSize, kSize, TextureFormat::RGBA32, 1);
    GetGfxDevice().SetTextureParams(textureID, kFilterBilinear, kWrapRepeat, 1, false);
    return std::make_shared<SampledTexture>(SampledTexture{.id = textureID});
}

} // namespace

TEST_F(BuiltinShaders, AllRunOnThisDevice) {
    for (const std::string& name : shaders.Names()) {
        const IntShader* const shader = shaders.Get(name);
        ASSERT_TRUE(shader) << name;
        EXPECT_GE(shader->plainSubShader, 0) << name;
        EXPECT_GT(shader->subShaders[0].usablePassCount, 0u) << name;
    }
    for (const ShaderError& error : shaders.Errors()) ADD_FAILURE() << error.line << ": " << error.message;
}

TEST_F(BuiltinShaders, LookAsTheyShould) {
    GfxDevice& device = GetGfxDevice();
    PropertySheet& global = GetGlobalShaderValues().sheet;
    const auto plain = [](ColorRGBAf color) { return MakeTexture([=](float, float) { return color; }); };
    global.SetTexture(FastPropertyName("white"), plain({1, 1, 1, 1}));
    global.SetTexture(FastPropertyName("black"), plain({0, 0, 0, 0}));
    global.SetTexture(FastPropertyName("gray"), plain({0.5f, 0.5f, 0.5f, 0.5f}));
    global.SetTexture(FastPropertyName("bump"), plain({0.5f, 0.5f, 1, 0.5f}));
    const auto picture = MakeTexture([](float u, float v) {
        const bool odd = (u < 0.5f) != (v < 0.5f);
        return odd ? ColorRGBAf{0.9f, 0.55f, 0.2f, 1} : ColorRGBAf{0.95f, 0.9f, 0.8f, 0.3f};
    });
    const auto sky = MakeTexture([](float, float v) { return ColorRGBAf{0.3f, 0.5f + v / 2, v, 1}; });

    Ball ball;
    device.Clear(kClearAllBuffers, {0.35f, 0.45f, 0.55f, 1});
    int cell = 0;
    for (const std::string& name : shaders.Names()) {
        const PixelRectangle rect = {cell % 8 * kCell, (7 - cell / 8) * kCell, kCell, kCell};
        ++cell;
        device.SetViewport(rect);
        device.SetProjectionMatrix(Matrix4x4f().SetOrtho(-1.1f, 1.1f, -1.1f, 1.1f, 0.1f, 10));
        device.SetViewMatrix(Matrix4x4f().SetScale({1, 1, -1}) * Matrix4x4f().SetTranslate({0, 0, 3}));
        device.SetAmbient({0.15f, 0.15f, 0.15f, 0.5f});
        device.SetLight(0, {.position = {0.5f, -0.7f, 0.5f, 0}, .color = {0.5f, 0.5f, 0.5f, 1}});

        const IntShader& shader = *shaders.Get(name);
        PropertySheet sheet = shader.defaults;
        for (auto& [property, environment] : sheet.textures)
            if (environment.defaultTexture != FastPropertyName("bump"))
                environment.SetTexture(environment.texGen == kTexGenDisabled ? picture : sky);
        for (const auto& pass : shader.subShaders[shader.plainSubShader].UsablePasses())
            if (pass->GetLightMode() <= kVertex)
                if (const VertexChannelBindings* const channels = pass->ApplyPass(sheet)) ball.Draw(*channels);
    }
    ExpectPicture(ReadPicture(8 * kCell, 8 * kCell), "Tests/Runtime/Shaders/BuiltinShaders.png");
}
