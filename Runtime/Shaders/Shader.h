#pragma once

#include "Runtime/Shaders/IntShader.h"
#include "Runtime/Shaders/TextAsset.h"

#include <memory>

/// An asset with a shader text, which the device runs once the object is awake. A text that can't run draws magenta.
class Shader : public TextAsset {
    DECLARE_CLASS(Shader, TextAsset)
public:
    void Awake(AwakeMode mode) override;
    /// The name that the text gives the shader.
    std::string_view GetName() const override { return m_ShaderName; }

    bool SetScript(std::string_view text) override;
    /// Whether the device runs the shader's own text.
    bool IsSupported();

    /// What draws: never null. Reads the text if nobody did so far.
    const Lumora::IntShader& GetIntShader();

    /// Draws magenta, and stands in for missing shaders. It is made when first asked for.
    static Shader& GetDefault();
    /// Forgets what shaders keep for the whole run. Afterwards the device may go.
    static void CleanupDefault();

private:
    void Parse();

    std::string m_ShaderName;
    std::shared_ptr<const Lumora::IntShader> m_IntShader; // null until the text is read
    bool m_IsParsing = false;
};
