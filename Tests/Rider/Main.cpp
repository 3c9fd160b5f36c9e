// The program that rides the levels that come with the game.

#include "Game/GameState.h"
#include "Game/Levels/LevelStore.h"
#include "NuvakEngine/Game.h"
#include "Platform/KeyCodes.h"
#include "Runtime/Utilities/File.h"
#include "Tests/ReportedMessages.h"
#include "Tests/Rider/Newcomer.h"
#include "Tests/Rider/PlanSearch.h"
#include "Tests/SourceFolder.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <map>
#include <ranges>
#include <set>

namespace {

constexpr const char* kUsage = R"(Usage: rider COMMAND [NAME=VALUE...] [LEVEL...]

Rides the levels with the given numbers, or all of them.

  prove      Wins each with both bikes in all landscapes. The first three must be won with the throttle alone,
             the last five must not.
  find       Improves the plans in Tests/Rider/Plans, with up to rides=300 for each bike.
  table      The winning time, and how many of rides=100 are won when each key is up to three frames off: by a
             rider who watches the bike, and by one who blindly repeats the keys of a winning ride.
  newcomers  How riders fare who don't know the way: of rides=12 each, how many are won by one who only holds the
             throttle, one who also balances, and one who also slows down for what looks dangerous; how many of
             learners=6 get through within 15 tries, and in how many; which danger comes into view latest, and how
             long before one must have stopped; and over what most have fallen, and where.
  watch      Prints one ride frame by frame, for bike=0 and attempt=0. With pictures=FOLDER it also writes what the
             camera sees in every=15 frames.
  pictures   Takes the small pictures in Content/Tracks/Pictures anew.

With track=FILE.level a command rides that track in place of the level's own, so that a change can be tried out.
Several levels at once: seq 20 | xargs -P 8 -n 1 rider newcomers | sort
)";

constexpr int kEasyLevels = 3, kHardLevels = 5;
constexpr int kMostTries = 15;
constexpr int kFirstBlindAttempt = 2000; ///< none of those that the ride to be repeated may have been
constexpr int kBikes = GameState::kBikeCount, kLandscapes = GameState::kLandscapeCount;

struct Job {
    ProvingGround& ground;
    const std::map<std::string, std::string>& options;
    std::string level;
    int number; ///< from 1

    int GetOption(const std::string& name, int otherwise) const {
        return options.contains(name) ? std::stoi(options.at(name)) : otherwise;
    }
};

bool Prove(const Job& job) {
    const LevelPlans plans = ReadPlans(job.level);
    const bool isEasy = job.number <= kEasyLevels;
    const bool isHard = job.number > std::ssize(job.ground.GetLevels()) - kHardLevels;
    bool isProved = true;
    for (int bike = 0; bike < kBikes; ++bike)
        for (int landscape = 0; landscape < kLandscapes; ++landscape) {
            const auto expect = [&](bool holds, const char* fault) {
                if (holds) return;
                std::printf("%s, %s, landscape %d: %s\n", job.level.c_str(), kBikeNames[bike].data(), landscape, fault);
                isProved = false;
            };
            job.ground.Open(job.level, bike, landscape);
            if (isEasy)
                expect(job.ground.Ride(FollowPlan({}), 0).isWon, "the throttle alone doesn't win");
            else
                expect(job.ground.RideUntilWon(plans[bike]).isWon, "never won; 'rider find' looks for a new plan");
            if (isHard) expect(!job.ground.Ride(FollowPlan({}), 0).isWon, "the throttle alone wins");
        }
    if (isProved) std::printf("%s: proved\n", job.level.c_str());
    return isProved;
}

bool Find(const Job& job) {
    LevelPlans plans = ReadPlans(job.level);
    bool isFound = true;
    for (int bike = 0; bike < kBikes; ++bike) {
        job.ground.Open(job.level, bike);
        const RidePlan& start = plans[bike].cues.empty() ? plans.front() : plans[bike];
        const FoundPlan found = ImprovePlan(job.ground, start, job.GetOption("rides", 300));
        std::printf("%s, %s: %d of %d\n", job.level.c_str(), kBikeNames[bike].data(), found.wins, found.attempts);
        plans[bike] = found.plan;
        WritePlans(job.level, plans);
        isFound &= found.wins > 0;
    }
    return isFound;
}

std::string DescribeFall(const RideResult& ride) {
    const int place = static_cast<int>(std::round(ride.reach / 100)) * 100;
    const char* const how = ride.pitch > 60 ? ", on his back" : ride.pitch < -60 ? ", on his nose" : "";
    return ride.culprit + " at " + std::to_string(place) + how;
}

/// The rides are shared among bikes and landscapes. The time is that of the middle one of those that are won.
bool PrintRow(const Job& job) {
    const LevelPlans plans = ReadPlans(job.level);
    const int rides = job.GetOption("rides", 100), choices = kBikes * kLandscapes;
    std::vector<float> times;
    int blindWins = 0, throttleWins = 0;
    for (int choice = 0; choice < choices; ++choice) {
        const RidePlan& plan = plans[choice % kBikes];
        job.ground.Open(job.level, choice % kBikes, choice / kBikes);
        throttleWins += job.ground.Ride(FollowPlan({}), 0).isWon;
        const Rider blind = RepeatBlindly(job.ground.RideUntilWon(plan).keys);
        for (int attempt = 1 + choice; attempt <= rides; attempt += choices) {
            if (const RideResult ride = job.ground.Ride(FollowPlan(plan), attempt); ride.isWon)
                times.push_back(ride.seconds);
            blindWins += job.ground.Ride(blind, kFirstBlindAttempt + attempt).isWon;
        }
    }
    std::ranges::sort(times);
    std::printf("%-20s %5.1f s   of %d: %3zu watching, %3d blind   throttle alone: %d of %d\n", job.level.c_str(),
                times.empty() ? 0 : times[times.size() / 2], rides, times.size(), blindWins, throttleWins, choices);
    return !times.empty();
}

bool PrintNewcomers(const Job& job) {
    const int rides = job.GetOption("rides", 12), learners = job.GetOption("learners", 6);
    std::map<std::string, int> falls;
    std::array<int, 3> wins = {};
    std::vector<int> tries;
    std::optional<Sight::Encounter> shortest;
    for (int bike = 0; bike < kBikes; ++bike) {
        job.ground.Open(job.level, bike);
        for (int ride = 1 + bike; ride <= rides; ride += kBikes)
            for (const Skill skill : {Skill::kThrottle, Skill::kBalance, Skill::kCaution}) {
                const RideResult result = job.ground.Ride(MakeNewcomer(skill, ride), ride);
                wins[static_cast<size_t>(skill)] += result.isWon;
                if (!result.isWon) ++falls[DescribeFall(result)];
                if (result.shortestWarning && (!shortest || result.shortestWarning->warning < shortest->warning))
                    shortest = result.shortestWarning;
            }
        for (int learner = 1 + bike; learner <= learners; learner += kBikes)
            if (const std::optional<int> needed = LearnLevel(job.ground, learner, kMostTries)) tries.push_back(*needed);
    }
    std::ranges::sort(tries);
    std::printf("%-20s throttle %2d  balance %2d  caution %2d of %d   learnt by %zu of %d in %2d   ", job.level.c_str(),
                wins[0], wins[1], wins[2], rides, tries.size(), learners, tries.empty() ? 0 : tries[tries.size() / 2]);
    if (shortest)
        std::printf("%s at %.0f in view for %.1f s", shortest->kind.c_str(), shortest->place, shortest->warning);
    std::multimap<int, std::string, std::greater<>> worst;
    for (const auto& [fall, count] : falls) worst.emplace(count, fall);
    for (const auto& [count, fall] : worst | std::views::take(job.GetOption("falls", 3)))
        std::printf("   %d x %s", count, fall.c_str());
    std::puts("");
    return true;
}

void PrintFrame(const BikeState& bike, const RideKeys& keys) {
    const auto mark = [&](int key, const char* name) { return std::ranges::count(keys, key) > 0 ? name : ""; };
    std::printf("%6.2f %6.0f %6.0f %6.0f %6.0f %s%s%s%s\n", bike.seconds, bike.position.x, bike.position.y,
                bike.velocity.Length(), bike.pitch, mark(kKeyUp, " throttle"), mark(kKeySpace, " brake"),
                mark(kKeyLeft, " back"), mark(kKeyRight, " forward"));
}

bool Watch(const Job& job) {
    const int bike = job.GetOption("bike", 0), every = job.GetOption("every", 15);
    const Rider rider = FollowPlan(ReadPlans(job.level).at(bike));
    const auto watchedRider = [&](const BikeState& state) {
        PrintFrame(state, rider(state));
        if (job.options.contains("pictures") && state.frame % every == 0)
            job.ground.TakePicture(job.options.at("pictures") + "/" + std::to_string(job.number) + "-" +
                                   std::to_string(state.frame) + ".png");
        return rider(state);
    };
    job.ground.Open(job.level, bike);
    std::printf("%s\n  time      x      y  speed  pitch  keys\n", job.level.c_str());
    const bool isWon = job.ground.Ride(watchedRider, job.GetOption("attempt", 0)).isWon;
    std::puts(isWon ? "won" : "lost");
    return isWon;
}

bool TakePicture(const Job& job) {
    job.ground.Open(job.level, 0);
    const std::string bytes = job.ground.TakeLevelPicture();
    return WriteBufferToNewFile(bytes.data(), bytes.size(),
                                GetSourceFolder() + "/Content/Tracks/Pictures/" + ToLevelFileName(job.level) + ".jpg");
}

bool Run(bool (*command)(const Job&), std::span<char*> arguments) {
    std::map<std::string, std::string> options;
    std::vector<int> numbers;
    for (const std::string argument : arguments)
        if (const size_t equals = argument.find('='); equals != argument.npos)
            options[argument.substr(0, equals)] = argument.substr(equals + 1);
        else
            numbers.push_back(std::stoi(argument));
    // The player moves into its data folder.
    for (const char* const name : {"pictures", "track"})
        if (options.contains(name)) options[name] = std::filesystem::absolute(options[name]);

    const ReportedMessages reported;
    ProvingGround ground;
    bool isDone = true;
    for (const std::string& level : ground.GetLevels())
        if (const int number = std::stoi(level); numbers.empty() || std::ranges::count(numbers, number) > 0) {
            if (options.contains("track")) ground.Replace(level, options["track"]);
            isDone &= command({ground, options, level, number});
        }
    for (const std::string& message : std::set(reported.messages.begin(), reported.messages.end()))
        std::printf("The game reported: %s\n", message.c_str());
    return isDone && reported.messages.empty();
}

} // namespace

int main(int argumentCount, char** arguments) try {
    const std::map<std::string_view, bool (*)(const Job&)> commands = {
        {"prove", Prove}, {"find", Find},           {"table", PrintRow}, {"newcomers", PrintNewcomers},
        {"watch", Watch}, {"pictures", TakePicture}};
    if (argumentCount < 2 || !commands.contains(arguments[1])) {
        std::fputs(kUsage, stderr);
        return 2;
    }
    std::setvbuf(stdout, nullptr, _IOLBF, 0);
    RegisterGameScripts();
    return Run(commands.at(arguments[1]), {arguments + 2, arguments + argumentCount}) ? 0 : 1;
} catch (const std::exception& error) {
    std::fprintf(stderr, "%s\n", error.what());
    return 1;
}
