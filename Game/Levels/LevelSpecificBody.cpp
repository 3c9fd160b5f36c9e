#include "Game/Levels/LevelSpecificBody.h"

#include "Game/GameTexts.h"
#include "Runtime/Scripting/ImplementScript.h"

void LevelSpecificBody::Start() {
    Body = GetComponent<Rigidbody>();
    BodyTransform = &GetTransform();
    InGameScene = Application::GetLoadedLevelName() == GameTexts::kRideScene.text;
}

IMPLEMENT_SCRIPT(LevelSpecificBody)
