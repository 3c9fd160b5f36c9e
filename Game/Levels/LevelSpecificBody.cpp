#include "Game/Levels/LevelSpecificBody.h"

#include "Game/Support/RideScene.h"
#include "Runtime/Scripting/ImplementScript.h"

void LevelSpecificBody::Start() {
    Body = GetComponent<Rigidbody>();
    BodyTransform = &GetTransform();
    InGameScene = IsRideSceneLoaded();
}

IMPLEMENT_SCRIPT(LevelSpecificBody)
