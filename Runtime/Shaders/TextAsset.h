#pragma once

#include "Runtime/BaseClasses/NamedObject.h"

namespace Nuvak {

/// An asset that is a text, or any other bytes.
class TextAsset : public NamedObject {
    DECLARE_CLASS(TextAsset, NamedObject)
public:
    const std::string& GetScript() const { return m_Script; }
    // What scripts read.
    std::string GetText() const { return m_Script; }
    std::vector<uint8_t> GetBytes() const { return {m_Script.begin(), m_Script.end()}; }

    /// A text that isn't well-formed UTF-8 loses its bytes above 126, unless it is to be kept as it is.
    void SetScriptText(std::string_view text, bool keepAsIs);
    /// False when the text is of no use to the class.
    virtual bool SetScript(std::string_view text);

protected:
    std::string m_Script;

private:
    std::string m_PathName; // where the asset came from; not used at run time
};

} // namespace Nuvak
