#include "Game/Scripts.h"

#include "Runtime/Scripting/ScriptClass.h"

void RegisterGameScripts() {
    // Every script class of the game has a line here: RegisterScript<class Door>();
}
