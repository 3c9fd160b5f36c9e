// Content as trees of named places. At a place stand objects: a game object with its components, the assets of one
// file, or the managers of a level. References are paths from place to place:
//
//   .                      the place itself        Wheel#2             the second child of that name
//   ..                     its father              Wheel:Rigidbody     which object, when the field takes several kinds
//   Fork/Wheel             a descendant            Wheel:FixedJoint#2  the second of a kind
//   /Finish/Flag           from the top            Textures/Mud        an asset: the first name is a folder of Content
//   ./Textures/Mud         a descendant after all  Prefabs/Bike/Fork   a place within an asset
//
// A '\' before '/', ':', '#' or '\' makes them a part of the name.
#pragma once

#include "Tools/ClassLayouts.h"

#include <array>
#include <stdexcept>

namespace Nuvak {

struct TextNode;

/// The folders of Content, which hold one asset in each file.
inline constexpr std::array<std::string_view, 12> kAssetFolders = {"Animations", "Builtin", "Fonts",    "Levels",
                                                                   "Materials",  "Models",  "Prefabs",  "Shaders",
                                                                   "Skins",      "Sounds",  "Textures", "Tracks"};

struct ContentObject {
    const std::string& GetClassName() const { return layout->name; }

    const ClassLayout* layout;
    int pathID = 0;
    std::span<const std::byte> bytes = {};   ///< as stored; in building, the defaults that texts are laid over
    std::vector<const TextNode*> texts = {}; ///< with fields of the object, each over the ones before
    int importedID = 0;                      ///< by which the objects of one importer point to each other
};

struct ContentNode {
    std::string name;
    ContentNode* father = nullptr;
    std::vector<std::unique_ptr<ContentNode>> children;
    std::vector<ContentObject> objects; ///< of a game object: itself first

    bool IsGameObject() const { return !objects.empty() && objects[0].layout->name == "GameObject"; }
    ContentNode& AddChild(std::string childName);
    /// With the defaults of its class.
    ContentObject& AddObject(const ClassLayout& layout, const TextNode* text = nullptr);
    /// The one of that class with that number, counted from 1; null for none.
    ContentObject* FindObject(std::string_view className, size_t number = 1);
    ContentNode* FindChild(std::string_view childName, size_t number = 1);
};

/// What is stored under a path of Content: an asset, or a whole level.
struct ContentAsset {
    std::string path;
    ContentNode root;
};

/// A path that leads nowhere, with the reason.
struct WrongPath : std::runtime_error {
    using std::runtime_error::runtime_error;
};

struct ContentPath {
    struct Step {
        std::string name;
        size_t number = 1;  ///< among those of the same name
        bool isName = true; ///< not "." or ".."
    };

    bool isAbsolute = false;
    std::vector<Step> steps;
    std::string className; ///< empty when the path names no class
    size_t classNumber = 1;

    bool LeadsToAsset() const;
};

ContentPath ParsePath(std::string_view text);

/// Follows the steps from `firstStep` on.
ContentNode& FollowPath(ContentNode& start, const ContentPath& path, size_t firstStep = 0);
/// The object at a place that a path means where one of `kind` is wanted.
ContentObject& ChooseObject(ContentNode& node, const ContentPath& path, std::string_view kind);

/// The path that leads to an asset.
std::string PrintAssetPath(std::string_view assetPath);
/// The shortest path that leads from one place to an object of another in the same tree.
std::string PrintPath(const ContentNode& from, const ContentNode& to, const ContentObject& object,
                      std::string_view kind);
/// The same for an object of an asset, from anywhere else.
std::string PrintPath(const ContentAsset& asset, const ContentNode& to, const ContentObject& object,
                      std::string_view kind);

} // namespace Nuvak
