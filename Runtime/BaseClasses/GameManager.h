// Managers: engine objects of which there is one for the whole run (global) or one for each level. Each has its slot in
// one table, where loading puts it and everybody finds it.
#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <array>

namespace Nuvak {

class GameManager : public Object {
    DECLARE_CLASS(GameManager, Object)
public:
    ~GameManager() override;
    std::string_view GetName() const override { return GetClassName(); }
};

class GlobalGameManager : public GameManager {
    DECLARE_CLASS(GlobalGameManager, GameManager)
};

class LevelGameManager : public GameManager {
    DECLARE_CLASS(LevelGameManager, GameManager)
};

/// The class of each slot: global managers first, then those of the level.
inline constexpr std::array<std::string_view, 21> kManagerSlots = {
    "PlayerSettings",      "InputManager",          "TagManager",
    "AudioManager",        "ScriptMapper",          "MonoManager",
    "RenderManager",       "TimeManager",           "AnimationManager",
    "DelayedCallManager",  "PhysicsManager",        "BuildSettings",
    "NotificationManager", "QualitySettings",       "ResourceManager",
    "NetworkManager",      "MasterServerInterface", "Scene",
    "RenderSettings",      "HaloManager",           "LightmapSettings"};
inline constexpr int kFirstLevelManagerSlot = 17;

/// The class ID that a slot expects.
constexpr int GetManagerSlotClassID(int slot) {
    return GetClassTableEntry(kManagerSlots[static_cast<size_t>(slot)]).id;
}
/// The slot of a manager's class, or -1.
constexpr int FindManagerSlot(int classID) {
    for (int slot = 0; slot < static_cast<int>(kManagerSlots.size()); ++slot)
        if (GetManagerSlotClassID(slot) == classID) return slot;
    return -1;
}

/// Null while the slot is empty, as it is for classes that this program doesn't have.
GameManager* GetGameManager(int slot);
void SetGameManager(int slot, GameManager* manager);

template <class T> T* GetManager() {
    constexpr int slot = FindManagerSlot(T::kClassID);
    static_assert(slot >= 0, "The class has no slot");
    return static_cast<T*>(GetGameManager(slot));
}

} // namespace Nuvak
