#include "Game/GameState.h"

#include "Runtime/Scripting/ImplementScript.h"

void GameState::ResetRide() { Running = Halted = Crashed = Finished = GameplayLocked = false; }

void GameState::ResetLevel() {
    ResetRide();
    EditMode = PlayMode = EditFlagA = EditFlagB = LevelModified = TestingFromEditor = false;
    CloseToolWindows();
    ButtonTouchActive = true;
    PlacedObjects.clear();
    ObjectCounter = 0;
}

IMPLEMENT_SCRIPT(GameState)
