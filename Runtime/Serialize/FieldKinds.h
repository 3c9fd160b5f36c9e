// How the transfer kinds tell one sort of field from another, and the flags that a field can carry.
//
// A class names its stored fields once, in order, in its `Transfer` function. Each transfer kind runs that same
// function and does something else with the fields: TypeTreeBuildTransfer describes them, BinaryWriteTransfer and
// BinaryReadTransfer move them to bytes and back, PPtrVisitTransfer looks at the pointers between objects.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Quaternionf.h"
#include "Runtime/Math/Vector2f.h"
#include "Runtime/Math/Vector3f.h"
#include "Runtime/Math/Vector4f.h"
#include "Runtime/Utilities/SmallVector.h"

#include <concepts>
#include <cstdint>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <vector>

namespace Nuvak {

enum TransferFlags : uint32_t {
    kNoTransferFlags = 0,
    kKeepWhenCopied = 0x2,     ///< a copy keeps pointing at the original's target
    kClearWhenCloned = 0x4,    ///< a clone starts without this pointer
    kStrongReference = 0x40,   ///< copying and collecting follow this pointer: the target belongs to the object
    kClearWhenUnmapped = 0x80, ///< a clone loses this pointer when its target isn't cloned with it
    kAlignedAfter = 0x4000,    ///< padding follows this field
    kHasAlignedField = 0x8000, ///< a field somewhere below carries kAlignedAfter
};

template <class T>
concept BasicField = std::is_arithmetic_v<T> || std::is_enum_v<T>;

/// A pointer to another object: it holds an instance ID and knows its target's class name.
template <class T>
concept PointerField = requires(T pointer, int instanceID) {
    { pointer.GetInstanceID() } -> std::same_as<int>;
    pointer.SetInstanceID(instanceID);
    { T::GetTargetClassName() } -> std::convertible_to<std::string_view>;
};

template <class T>
concept MapField = requires {
    typename T::key_type;
    typename T::mapped_type;
};

template <class T> inline constexpr bool kIsVector = false;
template <class T> inline constexpr bool kIsVector<std::vector<T>> = true;
template <class T, size_t kCount> inline constexpr bool kIsVector<SmallVector<T, kCount>> = true;
template <class T>
concept ArrayField = kIsVector<T>;

template <class T> inline constexpr bool kIsPair = false;
template <class A, class B> inline constexpr bool kIsPair<std::pair<A, B>> = true;
template <class T>
concept PairField = kIsPair<T>;

/// Types whose stored bytes are their bytes in memory, so that they and arrays of them are copied in one piece.
template <class T> inline constexpr bool kStoredAsInMemory = std::is_arithmetic_v<T> && !std::same_as<T, bool>;
template <> inline constexpr bool kStoredAsInMemory<Vector2f> = true;
template <> inline constexpr bool kStoredAsInMemory<Vector3f> = true;
template <> inline constexpr bool kStoredAsInMemory<Vector4f> = true;
template <> inline constexpr bool kStoredAsInMemory<Quaternionf> = true;
template <> inline constexpr bool kStoredAsInMemory<ColorRGBAf> = true;

/// The name of a type without its namespace, as type trees show it, unless it gives another as `kTypeName`.
template <class T> constexpr std::string_view GetTypeName() {
    if constexpr (std::is_enum_v<T>) return GetTypeName<std::underlying_type_t<T>>();
    if constexpr (requires { T::kTypeName; }) return T::kTypeName;
    if constexpr (std::same_as<T, bool>) return "bool";
    if constexpr (std::same_as<T, char>) return "char";
    if constexpr (std::same_as<T, float>) return "float";
    if constexpr (std::same_as<T, double>) return "double";
    if constexpr (std::is_integral_v<T>) {
        constexpr std::string_view kSigned[] = {"SInt8", "SInt16", "SInt32", "SInt64"};
        constexpr std::string_view kUnsigned[] = {"UInt8", "UInt16", "UInt32", "UInt64"};
        constexpr int width = sizeof(T) == 1 ? 0 : sizeof(T) == 2 ? 1 : sizeof(T) == 4 ? 2 : 3;
        return std::is_signed_v<T> ? kSigned[width] : kUnsigned[width];
    }
    // "... [with T = Nuvak::GameObject; ...]"
    std::string_view name = __PRETTY_FUNCTION__;
    name.remove_prefix(name.find("T = ") + 4);
    name = name.substr(0, name.find_first_of(";]"));
    const size_t scope = name.rfind("::");
    return scope == name.npos ? name : name.substr(scope + 2);
}

} // namespace Nuvak
