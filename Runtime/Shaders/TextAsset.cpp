#include "Runtime/Shaders/TextAsset.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

void TextAsset::SetScriptText(std::string_view text, bool keepAsIs) {
    m_Script = text;
    std::vector<uint16_t> units;
    if (!keepAsIs && !UTF8ToUTF16String(text, units))
        std::erase_if(m_Script, [](char c) { return static_cast<uint8_t>(c) > 126; });
}

bool TextAsset::SetScript(std::string_view text) {
    SetScriptText(text, false);
    return true;
}

template <class TransferFunction> void TextAsset::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Script, "m_Script");
    transfer.Transfer(m_PathName, "m_PathName");
}

IMPLEMENT_CLASS(TextAsset)

} // namespace Nuvak
