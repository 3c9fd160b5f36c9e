#include "Runtime/Shaders/ShaderTags.h"

#include "Runtime/Utilities/Text.h"

namespace Nuvak {

namespace Lumora {

const std::string* ShaderTags::Find(std::string_view name) const {
    for (const auto& [tagName, value] : m_Tags)
        if (CompareNoCase(tagName, name) == 0) return &value;
    return nullptr;
}

bool ShaderTags::Has(std::string_view name, std::string_view value) const {
    const std::string* const found = Find(name);
    return found && CompareNoCase(*found, value) == 0;
}

void ShaderTags::Set(std::string_view name, std::string_view value) {
    for (auto& [tagName, tagValue] : m_Tags)
        if (CompareNoCase(tagName, name) == 0) {
            tagValue = value;
            return;
        }
    m_Tags.emplace_back(name, value);
}

void ShaderTags::AddMissingFrom(const ShaderTags& other) {
    for (const auto& [name, value] : other.m_Tags)
        if (!Find(name)) m_Tags.emplace_back(name, value);
}

} // namespace Lumora

} // namespace Nuvak
