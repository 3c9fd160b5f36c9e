#include "NuvakEngine/Convert.h"

#include <algorithm>
#include <charconv>

namespace Nuvak {

/// Leaves what std::from_chars takes: no white space, no plus sign.
static std::string_view TrimNumber(std::string_view text) {
    constexpr std::string_view kWhiteSpace = " \t\n\v\f\r";
    text.remove_prefix(std::min(text.find_first_not_of(kWhiteSpace), text.size()));
    text = text.substr(0, text.find_last_not_of(kWhiteSpace) + 1);
    if (text.starts_with('+') && !text.starts_with("+-")) text.remove_prefix(1);
    return text;
}

template <class T> static T ParseWhole(std::string_view text) {
    T value = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), value);
    if (error == std::errc::invalid_argument || end != text.data() + text.size()) throw FormatException();
    if (error == std::errc::result_out_of_range) throw OverflowException();
    return value;
}

float Convert::ToFloat(std::string_view text) {
    std::string number(TrimNumber(text));
    if (number.find_first_not_of("0123456789+-.,eE") != number.npos || number.starts_with(',')) throw FormatException();
    const auto endOfWhole = number.begin() + std::min(number.find_first_of(".eE"), number.size());
    number.erase(std::remove(number.begin(), endOfWhole, ','), endOfWhole);
    // What is too small for a float is 0, which is no error.
    return std::abs(ParseWhole<double>(number)) < std::numeric_limits<float>::denorm_min() / 2.0
               ? 0
               : ParseWhole<float>(number);
}

int Convert::ToInteger(std::string_view text) { return ParseWhole<int>(TrimNumber(text)); }

std::string Convert::ToText(float value) {
    char text[32];
    return {text, std::to_chars(std::begin(text), std::end(text), value).ptr};
}

std::optional<float> Convert::TryToFloat(std::string_view text) try {
    const float value = ToFloat(text);
    return std::isfinite(value) ? std::optional(value) : std::nullopt;
} catch (const ScriptException&) {
    return std::nullopt;
}

} // namespace Nuvak
