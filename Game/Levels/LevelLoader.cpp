#include "Game/Levels/LevelLoader.h"

#include "Game/GameTexts.h"
#include "Runtime/Scripting/ImplementScript.h"

Coroutine LevelLoader::Start() {
    co_yield nullptr;
    Application::LoadLevel(GameTexts::kRideScene);
}

IMPLEMENT_SCRIPT(LevelLoader)
