#pragma once

#include "Runtime/BaseClasses/GameManager.h"

namespace Nuvak {

/// The names of tags and layers. Some are built in; a project adds its own, which the stored manager carries. The names
/// are known to the whole process, also before a manager is read.
class TagManager : public GlobalGameManager {
    DECLARE_CLASS(TagManager, GlobalGameManager)
public:
    static void SetupBuiltinTagsAndLayers();

    static void RegisterTag(int tag, const std::string& name);
    static void RegisterLayer(int layer, const std::string& name);

    /// Empty for a tag without a name.
    static std::string_view GetTagName(int tag);
    /// -1 when no tag has the name.
    static int FindTagByName(std::string_view name);
    static std::vector<std::string> ListTagNames();
    static std::string_view GetLayerName(int layer);
    /// -1 when no layer has the name.
    static int FindLayerByName(std::string_view name);
};

inline constexpr int kMainCameraTag = 5;
inline constexpr int kFirstUserTag = 20000;
inline constexpr int kFirstUserLayer = 8;

} // namespace Nuvak
