#include "Runtime/Serialize/TypeTree.h"

#include <algorithm>

namespace Nuvak {

const TypeTree* FindTypeTreeByPath(const TypeTree& tree, std::string_view path) {
    const size_t dot = path.find('.');
    const std::string_view name = path.substr(0, dot);
    const auto child = std::ranges::find_if(tree.children, [&](const auto& node) { return node->name == name; });
    if (child == tree.children.end()) return nullptr;
    return dot == path.npos ? child->get() : FindTypeTreeByPath(**child, path.substr(dot + 1));
}

void TypeTreeBuildTransfer::OpenNode(std::string_view name, std::string_view type, void* field, uint32_t flags) {
    TypeTree* node = &m_Root;
    if (m_Current) {
        node = m_Current->children.emplace_back(std::make_unique<TypeTree>()).get();
        node->father = m_Current;
        flags = (flags | m_Current->flags) & ~kHasAlignedField;
    }
    node->name = name;
    node->type = type;
    node->flags = flags;
    m_Current = node;

    if (m_IsInsideArray || !field) return;
    node->fieldPointer = field;
    // Compared as addresses: the field may lie in memory of its own.
    const uintptr_t position = reinterpret_cast<uintptr_t>(field) - reinterpret_cast<uintptr_t>(m_Object);
    if (position < m_ObjectSize) node->bytePosition = static_cast<int>(position);
}

void TypeTreeBuildTransfer::CloseNode() {
    const TypeTree& closed = *m_Current;
    m_Current = closed.father;
    if (!m_Current) return;
    m_Current->byteSize =
        closed.byteSize == -1 || m_Current->byteSize == -1 ? -1 : m_Current->byteSize + closed.byteSize;
    m_Current->flags |= closed.flags & kHasAlignedField;
}

void TypeTreeBuildTransfer::AddLeaf(std::string_view name, std::string_view type, void* field, int size,
                                    uint32_t flags) {
    OpenNode(name, type, field, flags);
    m_Current->byteSize = size;
    CloseNode();
}

void TypeTreeBuildTransfer::Align() {
    if (m_Current->children.empty()) return;
    m_Current->children.back()->flags |= kAlignedAfter;
    m_Current->flags |= kHasAlignedField;
}

} // namespace Nuvak
