#include "Game/Editor/StaticTextHolder.h"

#include "Runtime/Scripting/ImplementScript.h"

IMPLEMENT_SCRIPT(StaticTextHolder)
