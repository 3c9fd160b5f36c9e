// The engine's own assets: shaders, the font, the primitive meshes, default materials. They lie in one file, each under
// a path ID that never changes, and are asked for by class and name.
#pragma once

#include "Runtime/BaseClasses/Object.h"

#include <span>
#include <string_view>
#include <vector>

namespace Nuvak {

struct BuiltinResource {
    int pathID;
    std::string_view name; ///< several classes may share one
    std::string_view className;
};

/// What the file may hold.
std::span<const BuiltinResource> ListBuiltinResources();

class BuiltinResourceTable {
public:
    /// Gives every resource its instance ID. Loads none.
    void Initialize();

    /// Loads the resource when it isn't in memory. Null for a name that the class doesn't have and before Initialize;
    /// null with a report when the file lacks it.
    Object* GetResource(int classID, std::string_view name) const;

private:
    struct Entry {
        std::pair<std::string_view, int> nameAndClassID;
        int instanceID;
    };
    std::vector<Entry> m_Entries; // sorted
};

BuiltinResourceTable& GetBuiltinResourceTable();

/// `GetBuiltinResource<Mesh>("Cube.fbx")`. Main thread.
template <class T> T* GetBuiltinResource(std::string_view name) {
    return static_cast<T*>(GetBuiltinResourceTable().GetResource(T::kClassID, name));
}

} // namespace Nuvak
