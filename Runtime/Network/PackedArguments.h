// What remote calls carry. Their messages hold values without types, so a call is held against its method before it
// leaves.
#pragma once

#include "Runtime/Network/StatePacker.h"

namespace Nuvak {

/// What errors call a type. Null for one that calls can't carry.
template <class T> inline constexpr const char* kArgumentType = nullptr;
template <> inline constexpr const char* kArgumentType<bool> = "bool";
template <> inline constexpr const char* kArgumentType<uint8_t> = "uint8_t";
template <> inline constexpr const char* kArgumentType<int> = "int";
template <> inline constexpr const char* kArgumentType<float> = "float";
template <> inline constexpr const char* kArgumentType<std::string> = "std::string";
template <> inline constexpr const char* kArgumentType<Vector3f> = "Vector3";
template <> inline constexpr const char* kArgumentType<Quaternionf> = "Quaternion";
template <> inline constexpr const char* kArgumentType<NetworkViewID> = "NetworkViewID";
template <> inline constexpr const char* kArgumentType<std::vector<uint8_t>> = "std::vector<uint8_t>";
template <> inline constexpr const char* kArgumentType<NetworkMessageInfo> = ""; // isn't sent

template <class T>
concept RemoteArgument = static_cast<bool>(kArgumentType<T>);

/// "(int, float)"
template <RemoteArgument... Types> std::string_view ListArgumentTypes() {
    static const std::string list = [] {
        std::string types;
        for (const std::string_view type : std::initializer_list<std::string_view>{kArgumentType<Types>...})
            if (!type.empty()) types.append(types.empty() ? "" : ", ").append(type);
        return "(" + types + ")";
    }();
    return list;
}

struct PackedArguments {
    std::string_view types;
    BitWriter bits;
};

// Literals go as the types that methods have for them.
inline std::string ToArgument(const char* text) { return text; }
inline float ToArgument(double number) { return static_cast<float>(number); }
auto ToArgument(auto value) { return value; }

PackedArguments PackArguments(RemoteArgument auto... arguments) {
    PackedArguments packed = {ListArgumentTypes<decltype(arguments)...>(), {}};
    [[maybe_unused]] StatePacker packer(packed.bits);
    (packer.Serialize(arguments), ...);
    return packed;
}

} // namespace Nuvak
