#pragma once

#include "Runtime/Shaders/TextAsset.h"

namespace Nuvak {

struct ScriptClass;

/// Names a script class, for other assets to point to.
class MonoScript : public TextAsset {
    DECLARE_CLASS(MonoScript, TextAsset)
public:
    /// Null when this program has no such class.
    const ScriptClass* GetScriptClass() const;
};

} // namespace Nuvak
