#include "Tests/Rider/RidePlan.h"

#include "Game/Levels/LevelStore.h"
#include "Tests/SourceFolder.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>

namespace {

constexpr std::array<std::string_view, 3> kCueNames = {"speed", "pitch", "wait"};

std::string GetPath(const std::string& level) {
    return GetSourceFolder() + "/Tests/Rider/Plans/" + ToLevelFileName(level) + ".txt";
}

} // namespace

std::optional<float> RidePlan::Find(Cue::Kind kind, float x) const {
    std::optional<float> value;
    for (const Cue& cue : cues)
        if (cue.kind == kind && cue.from <= x && x < cue.to) value = cue.value;
    return value;
}

LevelPlans ReadPlans(const std::string& level) {
    LevelPlans plans;
    std::ifstream file(GetPath(level));
    for (std::string line; std::getline(file, line);) {
        std::istringstream words(line);
        std::string bikeName, kindName;
        Cue cue;
        words >> bikeName >> kindName >> cue.from >> cue.to >> cue.value;
        const auto bike = std::ranges::find(kBikeNames, bikeName), kind = std::ranges::find(kCueNames, kindName);
        if (!words || bike == kBikeNames.end() || kind == kCueNames.end())
            throw std::runtime_error(GetPath(level) + ": '" + line + "' is no cue.");
        cue.kind = static_cast<Cue::Kind>(kind - kCueNames.begin());
        plans[bike - kBikeNames.begin()].cues.push_back(cue);
    }
    return plans;
}

void WritePlans(const std::string& level, const LevelPlans& plans) {
    std::ostringstream text;
    for (size_t bike = 0; bike < plans.size(); ++bike)
        for (const Cue& cue : plans[bike].cues)
            text << kBikeNames[bike] << ' ' << kCueNames[cue.kind] << ' ' << cue.from << ' ' << cue.to << ' '
                 << cue.value << '\n';
    if (text.view().empty())
        std::filesystem::remove(GetPath(level));
    else if (!(std::ofstream(GetPath(level)) << text.view() << std::flush))
        throw std::runtime_error("Couldn't write " + GetPath(level));
}
