#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Rendering.h"

/// Follows the pointer while there is no outline, and shows what a press would do: a pencil between the level's ends,
/// arrows at the markers.
class PointerVisibility : public Script {
public:
    Ref<Transform> StartMarker, EndMarker;
    Ref<Renderer> CentreChild, EdgeChild;
    Ref<Renderer> Companion; ///< stays where it is, and goes when the outline is finished
    float FollowSpeed = 5;
    SCRIPT_FIELDS(StartMarker, EndMarker, CentreChild, EdgeChild, Companion, FollowSpeed)

    void Update();
};
