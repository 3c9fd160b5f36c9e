// How the objects of each class are stored, asked of a fresh object. Texts are laid over these layouts, so the tool
// knows every class that the engine knows.
#pragma once

#include "Runtime/Serialize/TypeTree.h"

#include <array>
#include <functional>
#include <map>
#include <memory>
#include <span>

namespace Nuvak {

class Object;

struct ClassLayout {
    std::string name; ///< as texts say it: an engine class or a script class
    int classID;
    std::vector<std::string> kinds;         ///< the class and all that it derives from: what pointers to it may ask for
    std::vector<std::string> required = {}; ///< kinds of components that must stand beside it
    TypeTree fields = {};
    std::vector<std::byte> defaults = {}; ///< the bytes of a fresh object

    bool IsA(std::string_view kind) const;
    bool HasName() const { return FindTypeTreeByPath(fields, "m_Name"); }
};

class ClassLayouts {
public:
    /// Starts with the built-in tags and layers.
    ClassLayouts();

    /// Null when no class that can be made has the name.
    const ClassLayout* Find(std::string_view name);
    /// The layout of a stored object, null for a class that the tool doesn't have.
    const ClassLayout* FindStored(int classID, std::span<const std::byte> bytes);

private:
    std::map<std::string, std::unique_ptr<ClassLayout>, std::less<>> m_Layouts; // null for unknown names
};

/// Fields that follow from where an object stands.
inline constexpr std::array<std::string_view, 3> kStructureFields = {"m_GameObject", "m_Father", "m_Children"};

/// The fields that texts set: neither those nor the name of a script's class, which stands in front of them.
std::vector<std::string> ListTextFields(const TypeTree& fields);

/// The classes that texts can ask for and that derive from the given one. Script classes derive from MonoBehaviour.
std::vector<std::string> ListClassNames(std::string_view baseClass);

/// "a Font", "an AudioClip"
std::string WithArticle(std::string_view className);

/// Gives the process the tags and layers of a stored TagManager, so that texts can name them.
void ReadTagsAndLayers(std::span<const std::byte> tagManagerBytes);

} // namespace Nuvak
