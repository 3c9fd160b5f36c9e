// What copying and keeping objects is made of: their state as bytes, and the pointers between them.
#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <cstddef>
#include <span>
#include <utility>
#include <vector>

namespace Nuvak {

/// The stored fields of an object; its pointers as instance IDs.
std::vector<std::byte> WriteObjectToBuffer(Object& object);
void ReadObjectFromBuffer(Object& object, std::span<const std::byte> bytes);

/// Gives an object the state of another one of the same class, and awakes it as a copy.
void CopySerializedData(Object& source, Object& destination);

/// The object and all that it reaches through strong references, such as the components and descendants of a game
/// object: each once, the object that leads to another before it.
std::vector<Object*> CollectStrongReferences(Object& object);

/// Makes the pointers of a copy lead to copies. `newIDs` holds pairs of old and new instance IDs, by ascending old
/// ones. Other pointers stay, unless their fields say otherwise.
void RemapObjectPointers(Object& object, std::span<const std::pair<int, int>> newIDs);

} // namespace Nuvak
