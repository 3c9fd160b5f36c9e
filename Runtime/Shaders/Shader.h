#pragma once

#include "Runtime/BaseClasses/Checked.h"
#include "Runtime/Shaders/IntShader.h"
#include "Runtime/Shaders/TextAsset.h"

#include <memory>

namespace Nuvak {

/// An asset with a shader text, which the device runs once the object is awake. The shader is then called as its text
/// says. A text that can't run draws magenta, and the console names its errors.
class Shader : public TextAsset {
    DECLARE_CLASS(Shader, TextAsset)
public:
    /// The project's shader of this name, null when it has none.
    static Checked<Shader> Find(std::string_view name);

    void Awake(AwakeMode mode) override;
    bool SetScript(std::string_view text) override;
    /// Whether the device runs the shader's own text.
    bool IsSupported();

    /// What draws: never null. Reads the text if nobody did so far.
    const Lumora::IntShader& GetIntShader();

    /// Draws magenta, and stands in for missing shaders. It is made when first asked for.
    static Shader& GetDefault();
    /// Forgets what shaders keep for the whole run, before the device goes.
    static void CleanupDefault();

private:
    void Parse();

    std::shared_ptr<const Lumora::IntShader> m_IntShader; // null until the text is read
    bool m_IsParsing = false;
};

} // namespace Nuvak
