// The names of an enum's values, so that texts can say `m_YMotion: Limited`. The compiler spells them: an enum needs no
// list. They lose the words that all of them begin with: kWrapRepeat and kWrapClamp are "Repeat" and "Clamp".
#pragma once

#include <cstdint>
#include <span>
#include <string_view>
#include <utility>
#include <vector>

namespace Nuvak {

struct EnumName {
    std::string_view name;
    int64_t value;
};

namespace EnumSpelling {

/// Names are looked for among the small numbers and the single bits above them.
inline constexpr int kLowest = -2, kSmallCount = 66, kFirstHighBit = 6, kCount = kSmallCount + 25;
constexpr int GetCandidate(int index) {
    return index < kSmallCount ? kLowest + index : 1 << (index - kSmallCount + kFirstHighBit);
}

/// "... {kWrapRepeat, kWrapClamp, (TextureWrap)2}]"
template <auto... kValues> const char* Spell() { return __PRETTY_FUNCTION__; }

std::vector<EnumName> Parse(std::string_view spelling, std::span<const int64_t> values);

template <class Enum, int... kIndices> std::vector<EnumName> List(std::integer_sequence<int, kIndices...>) {
    static constexpr int64_t kValues[] = {static_cast<int64_t>(static_cast<Enum>(GetCandidate(kIndices)))...};
    return Parse(Spell<static_cast<Enum>(GetCandidate(kIndices))...>(), kValues);
}

} // namespace EnumSpelling

template <class Enum> std::vector<EnumName> ListEnumNames() {
    return EnumSpelling::List<Enum>(std::make_integer_sequence<int, EnumSpelling::kCount>());
}

/// What the number in a field means, or which texts a field may hold.
struct FieldNames {
    std::vector<EnumName> (*list)() = nullptr; ///< null for a plain number
    bool areBits = false;                      ///< flags, of which it holds any; else one mode
};

/// For a plain number that holds a value of an enum. A field of the enum's own type has its names without this.
template <class Enum> void TransferMode(auto& transfer, auto& value, const char* name) {
    transfer.Transfer(value, name);
    if constexpr (requires { transfer.SetNames({}); }) transfer.SetNames({&ListEnumNames<Enum>, false});
}

/// For a field that holds any of an enum's flags: `m_Constraints: [PositionZ, RotationX]`.
template <class Enum> void TransferBits(auto& transfer, auto& value, const char* name) {
    transfer.Transfer(value, name);
    if constexpr (requires { transfer.SetNames({}); }) transfer.SetNames({&ListEnumNames<Enum>, true});
}

} // namespace Nuvak
