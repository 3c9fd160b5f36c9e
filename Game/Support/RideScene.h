#pragma once

#include "Game/GameTexts.h"
#include "NuvakEngine/Application.h"

using namespace Nuvak;

/// Bikes, things and land also live in the editor, where a ride counts for nothing and all can still be changed.
inline bool IsRideSceneLoaded() { return Application::GetLoadedLevelName() == GameTexts::kRideScene.text; }
