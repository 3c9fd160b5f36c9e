#include "Game/BestTimeList.h"

#include "NuvakEngine/Convert.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

using namespace Nuvak;

static constexpr char kEntrySeparator = '|', kFieldSeparator = ';';
static constexpr float kLongestTime = 6000; // more minutes than the clock has digits for

BestTimeList BestTimeList::FromText(std::string_view text) {
    BestTimeList list;
    for (const std::string& entry : SplitString(text, kEntrySeparator)) {
        const std::vector<std::string> fields = SplitString(entry, kFieldSeparator);
        if (fields.size() != 2) continue;
        if (const std::optional<float> seconds = Convert::TryToFloat(fields[1])) list.Offer(fields[0], *seconds);
    }
    return list;
}

std::string BestTimeList::ToText() const {
    std::string text;
    for (const auto& [level, seconds] : m_Seconds) {
        if (!text.empty()) text += kEntrySeparator;
        text += level + kFieldSeparator + Convert::ToText(seconds);
    }
    return text;
}

std::string BestTimeList::Merge(const std::string& before, const std::string& ours, const std::string& theirs) {
    const BestTimeList old = FromText(before), changed = FromText(ours);
    BestTimeList merged = FromText(theirs);
    // A time that has gone or grown was that of another track.
    for (const auto& [level, seconds] : old.m_Seconds)
        if (changed.Find(level).value_or(kLongestTime) > seconds) merged.Remove(level);
    for (const auto& [level, seconds] : changed.m_Seconds)
        if (old.Find(level) != seconds) merged.Offer(level, seconds);
    return merged.ToText();
}

std::optional<float> BestTimeList::Find(const std::string& level) const {
    const auto entry = m_Seconds.find(level);
    return entry == m_Seconds.end() ? std::nullopt : std::optional(entry->second);
}

bool BestTimeList::Offer(const std::string& level, float seconds) {
    if (!(seconds > 0 && seconds < Find(level).value_or(kLongestTime))) return false;
    m_Seconds[level] = seconds;
    return true;
}

std::string FormatTime(float seconds) {
    // Rounded, since 14.36 is a little less than that as a float.
    const int hundredths = static_cast<int>(std::lround(std::clamp(seconds, 0.0f, kLongestTime - 0.01f) * 100));
    return FormatString("%02d:%02d.%02d", hundredths / 6000, hundredths / 100 % 60, hundredths % 100);
}
