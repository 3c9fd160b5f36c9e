#pragma once

#include "Game/GameTexts.h"
#include "Game/Levels/ThingKinds.h"
#include "Game/Levels/ThingName.h"
#include "Game/Objects/Things.h"
#include "Game/Ride/LevelSession.h"
#include "Tests/Game/RideFixture.h"

/// Rides levels with things, through a level file as the player does.
class ThingsFixture : public RideFixture {
protected:
    struct Thing {
        std::string_view kind;
        Vector3 position;
        bool isFixed = false, isLarge = false;
        float degrees = 0;
        std::optional<Vector3> farEnd = {};
    };

    /// Returns when the level is built, before the ride is live.
    void LoadLevel(const std::vector<Thing>& things, const Outline& outline = Flat, int landscape = 0, int bike = 0) {
        if (!std::exchange(m_IsStarted, true)) StartGame();
        Hold({});
        LevelStore level("Things");
        for (float x = kStart; x <= kEnd; x += 40) level.Points.Push({x, outline(x), 0});
        for (const Thing& thing : things) level.Records.Push(MakeRecord(thing, level.Records.GetLength()));
        ASSERT_TRUE(level.Write(LevelStore::kOwn));

        GameState::ChosenLevel = level.LevelName;
        GameState::ChosenLevelKind = LevelStore::kOwn;
        GameState::ChosenLandscape = landscape;
        GameState::SelectedBike = bike;
        const Ref<LevelSession> old = LevelSession::Get();
        Application::LoadLevel(GameTexts::kRideScene);
        ASSERT_TRUE(RideUntil([&] { return !old && Script::Find(GameTexts::kBike); }));
        GetCamera().SetEnabled(false);
    }

    /// Without the camera's flight.
    void WaitUntilLive() {
        Script::GetTransform(GetCamera()).SetPosition(GetBike().GetPosition());
        ASSERT_TRUE(RideUntil(GameState::IsRideLive));
        RunFrames();
    }

    static LevelObjectRecord MakeRecord(const Thing& thing, int serial) {
        const auto kind = std::ranges::find(kThingKinds, thing.kind, &ThingKind::name);
        ThingName name = {.kind = static_cast<int>(kind - kThingKinds.begin()), .serial = serial};
        if (thing.farEnd) name.farEnd = {*thing.farEnd, true};
        return {.Name = name.ToText(),
                .Position = thing.position,
                .Euler = {0, 0, thing.degrees},
                .Flag = !thing.isFixed,
                .Scale = thing.isLarge ? kLargeThingScale : kSmallThingScale};
    }

private:
    bool m_IsStarted = false;
};
