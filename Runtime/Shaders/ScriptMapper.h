#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Shaders/Shader.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Nuvak {

/// Knows the project's shaders by name. The list comes with the stored manager.
class ScriptMapper : public GlobalGameManager {
    DECLARE_CLASS(ScriptMapper, GlobalGameManager)
public:
    /// Loads the shader when it isn't in memory. Some old names lead to the shaders that took over. Null when there is
    /// none.
    Shader* FindShader(std::string_view name);
    /// Of the shader that took over from one with an old name. Empty for any other.
    static std::string_view GetNewShaderName(std::string_view oldName);

private:
    Shader* FindByCurrentName(std::string_view name);

    struct NameToObjectMap {
        template <class TransferFunction> void Transfer(TransferFunction& transfer) {
            transfer.Transfer(m_ObjectToName, "m_ObjectToName");
        }
        std::vector<std::pair<PPtr<Shader>, std::string>> m_ObjectToName;
    };
    NameToObjectMap m_Shaders;
};

} // namespace Nuvak
