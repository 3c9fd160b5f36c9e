#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Graphics/Texture.h"

/// An index of GameHud::ButtonImages.
enum ToolIcon {
    kSaveIcon,
    kOpenIcon,
    kClearIcon,
    kSceneryIcon,
    kRideIcon,
    kPencilIcon,
    kRotateIcon,
    kRotateBackIcon,
    kScaleIcon,
    kFixIcon,
    kFixedIcon,
    kUploadIcon,
    kHelpIcon,
    kThingIcon,
    kZoomIcon,
    kSeveralIcon,
    kBikeIcon,
};

using ToolIcons = ScriptArray<Ref<Texture>>;
