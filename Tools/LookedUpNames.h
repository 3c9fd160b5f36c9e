// Holds the names that scripts look up against those that the content has.
#pragma once

#include "NuvakEngine/ContentName.h"
#include "Tools/ContentFiles.h"
#include "Tools/ContentTree.h"

#include <set>

namespace Nuvak {

class LookedUpNames {
public:
    /// Knows the tags, levels and resources that the global managers name.
    explicit LookedUpNames(const TextNode& managers);

    /// Notes the names and tags in a tree that goes into a file.
    void Add(const ContentNode& node);
    void Check(std::span<const ContentName> lookedUp, ContentErrors& errors);

private:
    std::map<ContentName::Kind, std::set<std::string>> m_Names; // levels and resources in lower case
};

} // namespace Nuvak
