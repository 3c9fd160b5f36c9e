// What the header of a script includes: the base class, the value types, and the engine's services by the names that
// scripts know. GUI.h, Physics.h and Rendering.h have more; other components have their own headers.
//
// The source file of a script also includes "Runtime/Scripting/ImplementScript.h".
#pragma once

#include "NuvakEngine/Application.h"
#include "NuvakEngine/Convert.h"
#include "NuvakEngine/Debug.h"
#include "NuvakEngine/Input.h"
#include "NuvakEngine/Mathf.h"
#include "NuvakEngine/Random.h"
#include "NuvakEngine/Resources.h"
#include "NuvakEngine/Screen.h"
#include "NuvakEngine/SystemInfo.h"
#include "NuvakEngine/Time.h"
#include "NuvakEngine/ValueTypes.h"
#include "NuvakEngine/iPhoneKeyboard.h"
#include "Platform/PlayerPrefs.h"
#include "Runtime/Scripting/Script.h"

using namespace Nuvak;
