#pragma once

#include "Runtime/GfxDevice/GfxDevice.h"
#include "Runtime/Serialize/BinaryReadTransfer.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Shaders/Material.h"
#include "Runtime/Shaders/ScriptMapper.h"
#include "Tests/OffscreenWindow.h"

#include <gmock/gmock.h>

namespace Nuvak {
inline namespace Tests {

/// Fills an object from the stored form of its fields.
template <class... Fields> void ReadObject(Object& object, Fields... fields) {
    std::vector<std::byte> bytes;
    BinaryWriteTransfer writer(bytes);
    (writer.Transfer(fields, ""), ...);
    MemoryCacher cache(bytes);
    BinaryReadTransfer reader(cache, 0, bytes.size());
    object.VirtualTransfer(reader);
}

/// The device, and shader assets as a level has them: read and listed by name, but not awake.
class ShaderAssets : public testing::Test {
protected:
    ShaderAssets() {
        InitializeGfxDevice();
        Lumora::Initialize();
    }
    ~ShaderAssets() override {
        for (Object* material : FindAllObjects<Material>()) Object::DeleteObject(material);
        for (const auto& [shader, name] : m_Names) Object::DeleteObject(shader);
        Object::DeleteObject(GetManager<ScriptMapper>());
        Shader::CleanupDefault();
    }

    Shader* Add(const std::string& name, const std::string& items) {
        auto* const shader = CreateObject<Shader>();
        ReadObject(*shader, std::string(), "Shader \"" + name + "\" {" + items + "}", std::string());
        List(shader, name);
        return shader;
    }

    void List(Shader* shader, const std::string& name) {
        m_Names.emplace_back(shader, name);
        auto* const mapper = CreateObject<ScriptMapper>();
        ReadObject(*mapper, m_Names);
        Object::DeleteObject(GetManager<ScriptMapper>());
        SetGameManager(FindManagerSlot(ScriptMapper::kClassID), mapper);
    }

    OffscreenWindow m_Window{512, 512};

private:
    std::vector<std::pair<PPtr<Shader>, std::string>> m_Names;
};

} // namespace Tests
} // namespace Nuvak
