#pragma once

#include "Tests/DataFolder.h"

#include <string>

/// One level of these objects, in the game's time and with its effects.
inline DataFolder MakeEffectsFolder(const std::string& objects, int width) {
    std::string resources;
    for (const std::string name : {"InnerFire", "OuterFire", "Billows", "Puffs", "Flash", "Sparks", "Glow", "Haze"})
        resources += "Explosion/" + name + ": Materials/Effects/Explosion/" + name + ", ";
    const std::string size =
        "defaultScreenWidth: " + std::to_string(width) + ", defaultScreenHeight: " + std::to_string(width * 3 / 4);
    return DataFolder("BuildSettings: {levels: [Levels/First]}\n"
                      "TimeManager: {m_TimeScale: 6, Fixed Timestep: 0.02}\n"
                      "PlayerSettings: {" +
                          size +
                          "}\n"
                          "ResourceManager: {m_Container: {" +
                          resources +
                          "}}\n"
                          "--- # Levels/First\nobjects:\n" +
                          objects,
                      {"/Effects/"});
}
