#pragma once

#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Utilities/Text.h"

#include <functional>
#include <map>

namespace Nuvak {

/// The assets that the game loads by path while it runs. To be listed here doesn't keep one in memory.
class ResourceManager : public GlobalGameManager {
    DECLARE_CLASS(ResourceManager, GlobalGameManager)
public:
    /// Loads the assets of a path, whatever its case, in their stored order, until `choose` answers with an object for
    /// one. Null when it never does.
    Object* Load(std::string_view path, const std::function<Object*(Object& asset)>& choose) const;

    bool SkipReferencesWhenCollecting() const override { return true; }

private:
    struct PathOrder {
        bool operator()(const std::string& a, const std::string& b) const { return CompareNoCase(a, b) < 0; }
    };
    std::multimap<std::string, PPtr<Object>, PathOrder> m_Container;
};

} // namespace Nuvak
