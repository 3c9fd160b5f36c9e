#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "Runtime/Shaders/TextAsset.h"

/// Copies the levels that come with the game into their folder, one a frame. A file that is there already stays as it
/// is.
class BundledFileInstaller : public Script {
public:
    ScriptArray<Ref<TextAsset>> Files; ///< level files, each named like its level
    SCRIPT_FIELDS(Files)

    /// The copying has ended. What couldn't be written stands in the log.
    static inline bool Installed = false;
    SCRIPT_STATICS(Installed)

    Coroutine Start();
};
