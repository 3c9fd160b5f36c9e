#pragma once

#include "Runtime/BaseClasses/ScriptException.h"

#include <cmath>
#include <concepts>
#include <limits>
#include <optional>
#include <string>
#include <string_view>

namespace Nuvak {

/// Numbers and texts, the same in every language of the system. A text that is no number throws FormatException, a
/// number that doesn't fit OverflowException.
namespace Convert {

/// White space may stand around it, and commas between the thousands.
float ToFloat(std::string_view text);
int ToInteger(std::string_view text);
/// For texts from outside: nothing in place of an error, and for a number that isn't finite.
std::optional<float> TryToFloat(std::string_view text);

/// Cuts off towards zero.
template <std::integral T = int> T ToInteger(float value) {
    const double whole = std::trunc(value);
    if (!(whole >= std::numeric_limits<T>::min() && whole < std::ldexp(1.0, std::numeric_limits<T>::digits)))
        throw OverflowException();
    return static_cast<T>(whole);
}

inline int CheckedSum(int a, int b) {
    int sum = 0;
    if (__builtin_add_overflow(a, b, &sum)) throw OverflowException();
    return sum;
}

/// The shortest text that reads back as the same number.
std::string ToText(float value);
inline std::string ToText(int value) { return std::to_string(value); }

} // namespace Convert

} // namespace Nuvak
