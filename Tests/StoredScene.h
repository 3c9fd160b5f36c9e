// Game objects with transforms as files store them, written field by field, so that tests can also store what no live
// object would hold.
#pragma once

#include "Runtime/BaseClasses/Transform.h"
#include "Runtime/Serialize/BinaryWriteTransfer.h"
#include "Tools/SerializedFileWriter.h"

using namespace Nuvak;

namespace Nuvak {
inline namespace Tests {

/// A file ID and a path ID. Within the same file the first one is 0.
using StoredPointer = std::pair<int, int>;

template <class... Fields> std::vector<std::byte> StoreFields(Fields... fields) {
    std::vector<std::byte> bytes;
    BinaryWriteTransfer transfer(bytes);
    (transfer.Transfer(fields, ""), ...);
    return bytes;
}

struct StoredGameObject {
    std::string name;
    std::vector<std::pair<int, StoredPointer>> components; ///< with their class IDs
    bool isActive = true;
    int tag = 0;

    SerializedObject Store(int pathID) const {
        return {pathID, GameObject::kClassID,
                StoreFields(components, uint32_t{0}, name, static_cast<uint16_t>(tag), isActive)};
    }
};

struct StoredTransform {
    StoredPointer gameObject;
    StoredPointer father = {};
    std::vector<StoredPointer> children = {};
    Vector3f position = Vector3f::kZero;

    SerializedObject Store(int pathID) const {
        return {pathID, Transform::kClassID,
                StoreFields(gameObject, Quaternionf::kIdentity, position, Vector3f::kOne, children, father)};
    }
};

/// Game objects with transforms in a row of families: every `familySize`-th is a root, and the others of its family are
/// its children. Game object i, counted from 0, has the path ID 2i + 1, its transform the next one.
inline std::vector<SerializedObject> StoreFamilies(int count, int familySize) {
    std::vector<SerializedObject> objects;
    for (int i = 0; i < count; ++i) {
        const int pathID = 2 * i + 1;
        const int root = i - i % familySize;
        StoredTransform transform{.gameObject = {0, pathID}, .position = {static_cast<float>(i), 1, 0}};
        if (i != root)
            transform.father = {0, 2 * root + 2};
        else
            for (int child = i + 1; child < std::min(i + familySize, count); ++child)
                transform.children.emplace_back(0, 2 * child + 2);
        objects.push_back(StoredGameObject{.name = "Object " + std::to_string(i),
                                           .components = {{Transform::kClassID, {0, pathID + 1}}}}
                              .Store(pathID));
        objects.push_back(transform.Store(pathID + 1));
    }
    return objects;
}

} // namespace Tests
} // namespace Nuvak
