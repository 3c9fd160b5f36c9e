#pragma once

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace Nuvak {

namespace Lumora {

/// The tags of a subshader or pass, such as "Queue" = "Transparent". Letter case counts in neither names nor values.
class ShaderTags {
public:
    /// Null when there is no tag of that name.
    const std::string* Find(std::string_view name) const;
    bool Has(std::string_view name, std::string_view value) const;

    void Set(std::string_view name, std::string_view value);
    /// Takes the tags whose names are new.
    void AddMissingFrom(const ShaderTags& other);

private:
    std::vector<std::pair<std::string, std::string>> m_Tags;
};

} // namespace Lumora

} // namespace Nuvak
