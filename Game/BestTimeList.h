#pragma once

#include <map>
#include <optional>
#include <string>

/// The player's best time on each level, in seconds, by the level's shown name.
class BestTimeList {
public:
    /// From "01 Green Hills;14.36|Big Jump;9.5". Entries of another form count as no time.
    static BestTimeList FromText(std::string_view text);
    std::string ToText() const;
    /// `theirs` with what `ours` has changed since both were like `before`. All are texts of lists, as two games that
    /// run at once keep them. Of two new times on a level the better one stays.
    static std::string Merge(const std::string& before, const std::string& ours, const std::string& theirs);

    std::optional<float> Find(const std::string& level) const;
    /// Keeps the time, and answers true, when the level has no time as good.
    bool Offer(const std::string& level, float seconds);
    void Remove(const std::string& level) { m_Seconds.erase(level); }

private:
    std::map<std::string, float> m_Seconds;
};

/// "01:14.36"
std::string FormatTime(float seconds);
