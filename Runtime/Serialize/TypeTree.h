// The described layout of an object: one node for each field, in stored order. The data tool writes and reads any class
// over it; animation finds a field's place in an object by its path.
#pragma once

#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Runtime/Serialize/EnumNames.h"

#include <cstddef>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace Nuvak {

struct TypeTree {
    std::string type;
    std::string name;
    std::vector<std::unique_ptr<TypeTree>> children;
    TypeTree* father = nullptr;
    int byteSize = 0; ///< -1 when it varies
    int version = 1;
    uint32_t flags = kNoTransferFlags;
    bool isArray = false;
    FieldNames names;

    int bytePosition = -1;        ///< from the object's start, -1 for fields outside the object's own memory
    void* fieldPointer = nullptr; ///< the field in the described object; null inside arrays

    std::vector<std::byte> defaultElement; ///< of an array node: the stored bytes of a new element
};

/// The node at a path of field names, "m_LocalPosition.x", or null.
const TypeTree* FindTypeTreeByPath(const TypeTree& tree, std::string_view path);

class TypeTreeBuildTransfer {
public:
    static constexpr bool kIsReading = false;

    /// Describes the object of `objectSize` bytes at `object` into `root`.
    TypeTreeBuildTransfer(TypeTree& root, void* object, size_t objectSize)
        : m_Root(root), m_Object(static_cast<std::byte*>(object)), m_ObjectSize(objectSize) {}

    template <class T> void Transfer(T& value, const char* name, uint32_t flags = kNoTransferFlags) {
        if constexpr (BasicField<T>) {
            AddLeaf(name, GetTypeName<T>(), &value, sizeof(T), flags);
            if constexpr (std::is_enum_v<T>) SetNames({.list = &ListEnumNames<T>});
        } else if constexpr (PointerField<T>) {
            OpenNode(name, "PPtr<" + std::string(T::GetTargetClassName()) + ">", &value, flags);
            AddLeaf("m_FileID", "SInt32", nullptr, 4, kNoTransferFlags);
            AddLeaf("m_PathID", "SInt32", nullptr, 4, kNoTransferFlags);
            CloseNode();
        } else if constexpr (std::same_as<T, std::string>) {
            OpenNode(name, "string", &value, flags);
            DescribeArray<char>();
            Align();
            CloseNode();
        } else if constexpr (ArrayField<T>) {
            OpenNode(name, "vector", &value, flags);
            DescribeArray<typename T::value_type>();
            if constexpr (std::is_arithmetic_v<typename T::value_type> && sizeof(typename T::value_type) == 1) Align();
            CloseNode();
        } else if constexpr (MapField<T>) {
            OpenNode(name, "map", &value, flags);
            DescribeArray<std::pair<typename T::key_type, typename T::mapped_type>>();
            CloseNode();
        } else if constexpr (PairField<T>) {
            OpenNode(name, "pair", &value, flags);
            Transfer(value.first, "first");
            Transfer(value.second, "second");
            CloseNode();
        } else {
            OpenNode(name, GetTypeName<T>(), &value, flags);
            value.Transfer(*this);
            CloseNode();
        }
    }

    /// Marks the last field as followed by padding to a multiple of 4.
    void Align();

    /// Of the last field.
    void SetNames(FieldNames names) { m_Current->children.back()->names = names; }

    void SetVersion(int version) { m_Current->version = version; }

    void OpenNode(std::string_view name, std::string_view type, void* field, uint32_t flags = kNoTransferFlags);
    void CloseNode();

private:
    void AddLeaf(std::string_view name, std::string_view type, void* field, int size, uint32_t flags);

    /// Describes one new element, which stands for all, and keeps its bytes.
    template <class Element> void DescribeArray() {
        OpenNode("Array", "Array", nullptr);
        m_Current->isArray = true;
        AddLeaf("size", "SInt32", nullptr, 4, kNoTransferFlags);

        const bool wasInsideArray = std::exchange(m_IsInsideArray, true);
        Element element{};
        Transfer(element, "data");
        BinaryWriteTransfer(m_Current->defaultElement).Transfer(element, "data");
        m_IsInsideArray = wasInsideArray;

        m_Current->byteSize = -1;
        CloseNode();
    }

    TypeTree& m_Root;
    TypeTree* m_Current = nullptr;
    std::byte* m_Object;
    size_t m_ObjectSize;
    bool m_IsInsideArray = false;
};

} // namespace Nuvak
