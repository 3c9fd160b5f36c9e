#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Images/TextureFormat.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Shaders/ScriptMapper.h"
#include "Tests/OffscreenWindow.h"

#include <gmock/gmock.h>

using namespace Lumora;

namespace {

/// Shader assets as a level has them: read, and listed by name.
class ShaderAssets : public testing::Test {
protected:
    ShaderAssets() {
        InitializeGfxDevice();
        const auto texture = std::make_shared<SampledTexture>(SampledTexture{.id = GfxDevice::CreateTextureID()});
        const uint8_t grey[4] = {128, 128, 128, 128};
        GetGfxDevice().UploadTexture2D(texture->id, grey, 1, 1, TextureFormat::RGBA32, 1);
        GetGlobalShaderValues().sheet.SetTexture(FastPropertyName("grey"), texture);
    }
    ~ShaderAssets() override {
        for (const auto& [shader, name] : m_Names) Object::DeleteObject(shader);
        Object::DeleteObject(GetManager<ScriptMapper>());
        Shader::CleanupDefault();
    }

    Shader* Add(const std::string& name, const std::string& items) {
        auto* const shader = CreateObject<Shader>();
        Read(*shader, std::string(), "Shader \"" + name + "\" {" + items + "}", std::string());
        m_Names.emplace_back(shader, name);
        auto* const mapper = CreateObject<ScriptMapper>();
        Read(*mapper, m_Names);
        Object::DeleteObject(GetManager<ScriptMapper>());
        SetGameManager(FindManagerSlot(ScriptMapper::kClassID), mapper);
        return shader;
    }

    static const std::string& FirstPassOf(Shader& shader) {
        return shader.GetIntShader().subShaders[0].passes[0]->GetName();
    }

private:
    /// Fills an object from the stored form of its fields.
    template <class... Fields> static void Read(Object& object, Fields... fields) {
        std::vector<std::byte> bytes;
        BinaryWriteTransfer writer(bytes);
        (writer.Transfer(fields, ""), ...);
        MemoryCacher cache(bytes);
        BinaryReadTransfer reader(cache, 0, bytes.size());
        object.VirtualTransfer(reader);
    }

    OffscreenWindow m_Window;
    std::vector<std::pair<PPtr<Shader>, std::string>> m_Names;
};

} // namespace

TEST_F(ShaderAssets, FallBackToShadersThatNobodyHasReadYet) {
    Shader* const shader = Add("First", "Fallback \"Second\"");
    Add("Second", "SubShader { Pass { Name \"Found\" } }");
    shader->Awake(kAwakeLoaded);
    EXPECT_EQ(shader->GetName(), "First");
    EXPECT_TRUE(shader->IsSupported());
    EXPECT_EQ(FirstPassOf(*shader), "FOUND");
}

TEST_F(ShaderAssets, EndWhereTheyFallBackInACircle) {
    Shader* const a = Add("A", "SubShader { Pass { Name \"A\" } } Fallback \"B\"");
    Shader* const b = Add("B", "Fallback \"A\"");
    a->Awake(kAwakeLoaded);
    EXPECT_EQ(FirstPassOf(*a), "A");
    EXPECT_FALSE(b->IsSupported());
    EXPECT_TRUE(b->SetScript("Shader \"B\" { Fallback \"A\" }"));
    EXPECT_EQ(FirstPassOf(*b), "A");
}

TEST_F(ShaderAssets, DrawMagentaWithATextThatDoesntParse) {
    Shader* const shader = Add("Broken", "SubShader { Pass { Blend } }");
    testing::internal::CaptureStdout();
    shader->Awake(kAwakeLoaded);
    EXPECT_EQ(testing::internal::GetCapturedStdout(), "Unsupported: Broken\n");
    EXPECT_FALSE(shader->IsSupported());

    const Pass& pass = *shader->GetIntShader().subShaders[0].passes[0];
    GfxDevice& device = GetGfxDevice();
    device.SetViewport({0, 0, 64, 64});
    device.Clear(kClearAllBuffers, {});
    const VertexChannelBindings* const channels = pass.ApplyPass(PropertySheet());
    ASSERT_TRUE(channels);
    device.ImmediateBegin(kImmediateQuads);
    for (const auto& [x, y] : {std::pair(-1, -1), {-1, 1}, {1, 1}, {1, -1}})
        device.ImmediateVertex(static_cast<float>(x), static_cast<float>(y), 0);
    device.ImmediateEnd();
    EXPECT_EQ(ReadPixel(32, 32), 0xFF00FFFFu);
}

TEST_F(ShaderAssets, AreFoundByNameAndByTheirOldNames) {
    Shader* const hidden = Add("Twice", "");
    Shader* const shown = Add("Twice", "");
    Shader* const transparent = Add("Transparent/Diffuse", "");
    hidden->SetHideFlags(kHideAndDontSave);
    ScriptMapper& mapper = *GetManager<ScriptMapper>();
    EXPECT_EQ(mapper.FindShader("Twice"), shown);
    EXPECT_EQ(mapper.FindShader("Alpha/Diffuse"), transparent);
    EXPECT_EQ(mapper.FindShader("Missing"), nullptr);
    Object::DeleteObject(shown);
    EXPECT_EQ(mapper.FindShader("Twice"), hidden);
}

TEST(TextAsset, LosesBytesThatNoTextHas) {
    TextAsset asset;
    asset.SetScript("Gr\xC3\xBC\xC3\x9F"
                    "e");
    EXPECT_EQ(asset.GetScript(), "Gr\xC3\xBC\xC3\x9F"
                                 "e");
    asset.SetScript("Gr\xFC\xDF"
                    "e");
    EXPECT_EQ(asset.GetScript(), "Gre");
}
