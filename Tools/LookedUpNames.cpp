#include "Tools/LookedUpNames.h"

#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"

namespace Nuvak {

LookedUpNames::LookedUpNames(const TextNode& managers) {
    const auto listEntries = [&](std::string_view manager, std::string_view field) {
        const TextNode* fields = managers.Find(manager);
        return fields && fields->Find(field) ? fields->Find(field)->children : std::vector<TextNode>();
    };
    for (const TextNode& tag : listEntries("TagManager", "tags")) m_Names[ContentName::kTag].insert(tag.scalar);
    for (const TextNode& level : listEntries("BuildSettings", "levels"))
        m_Names[ContentName::kScene].insert(ToLowerCopy(GetFileNamePart(level.scalar)));
    for (const TextNode& pair : listEntries("ResourceManager", "m_Container"))
        m_Names[ContentName::kResource].insert(ToLowerCopy(pair.children.empty() ? pair.key : pair.children[0].scalar));
}

void LookedUpNames::Add(const ContentNode& node) {
    if (node.IsGameObject()) {
        m_Names[ContentName::kObject].insert(node.name);
        for (const TextNode* text : node.objects[0].texts)
            if (const TextNode* tag = text->Find("tag")) m_Names[ContentName::kTag].insert(tag->scalar);
    }
    for (const auto& child : node.children) Add(*child);
}

void LookedUpNames::Check(std::span<const ContentName> lookedUp, ContentErrors& errors) {
    constexpr const char* kKinds[] = {"game object", "tag", "level", "resource"};
    for (const ContentName& name : lookedUp) {
        const std::vector<std::string> names = {m_Names[name.kind].begin(), m_Names[name.kind].end()};
        const bool ignoresCase = name.kind == ContentName::kScene || name.kind == ContentName::kResource;
        const std::string text(name.text);
        if (std::ranges::count(names, ignoresCase ? ToLowerCopy(text) : text) == 0)
            errors.Add(name.file, name.line,
                       "The content has no " + std::string(kKinds[name.kind]) + " '" + text + "'." +
                           SuggestName(text, names));
    }
}

} // namespace Nuvak
