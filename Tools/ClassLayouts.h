// How the objects of each class are stored, asked of a fresh object. Texts are laid over these layouts, so the tool
// knows every class that the engine knows.
#pragma once

#include "Runtime/Serialize/TypeTree.h"

#include <functional>
#include <map>
#include <memory>
#include <span>

class Object;

struct ClassLayout {
    std::string name; ///< as texts say it: an engine class or a script class
    int classID;
    std::vector<std::string> kinds; ///< the class and all that it derives from: what pointers to it may ask for
    TypeTree fields;
    std::vector<std::byte> defaults; ///< the bytes of a fresh object

    bool IsA(std::string_view kind) const;
};

/// Script classes, which the script host knows. A name that is no engine class is looked up here.
class ScriptClassSource {
public:
    virtual ~ScriptClassSource() = default;
    /// A fresh component with a script of the class; null when there is no such class.
    virtual std::unique_ptr<Object> CreateComponent(std::string_view scriptClass) = 0;
    /// The script class of a stored component.
    virtual std::string ReadClassName(std::span<const std::byte> componentBytes) = 0;
    /// The class and those that it derives from, up to Script.
    virtual std::vector<std::string> GetKinds(std::string_view scriptClass) = 0;
    virtual std::vector<std::string> GetClassNames() = 0;
};
void SetScriptClassSource(ScriptClassSource* source);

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

/// The classes that can be made and derive from the given one, script classes included.
std::vector<std::string> ListClassNames(std::string_view baseClass);

/// Gives the process the tags and layers of a stored TagManager, so that texts can name them.
void ReadTagsAndLayers(std::span<const std::byte> tagManagerBytes);
