#include "Runtime/Shaders/Shader.h"
#include "Runtime/Utilities/File.h"
#include "Tools/Import/Importers.h"

#include <gmock/gmock.h>

#include <stdexcept>

TEST(ShaderImporter, TakesOnlyTextsThatParse) {
    const std::string path = testing::TempDir() + "Test.shader";
    const std::string text = "Shader \"Test\" {\n SubShader { Pass {} }\n}";
    WriteBufferToNewFile(text.data(), text.size(), path);
    const std::vector<Object*> imported = ImportFile(path).objects;
    ASSERT_EQ(imported.size(), 1u);
    EXPECT_EQ(DynamicCast<Shader>(imported[0])->GetScript(), text);
    Object::DeleteObject(imported[0]);

    WriteBufferToNewFile(text.data(), text.size() - 1, path);
    EXPECT_THAT([&] { ImportFile(path); }, testing::ThrowsMessage<std::runtime_error>("Parse error: syntax error"));
    RemovePath(path);
}
