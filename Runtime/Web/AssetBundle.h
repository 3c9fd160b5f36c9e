// A level can come from a web server, in one packed file with all assets that it names. It needn't stand in the list of
// Content/Project.yaml. The data tool packs it:
//
//     build/release/data pack Content Levels/Lake Lake.pack
//
// A script fetches it, and fetches it anew only when the number behind the address changes:
//
//     const WWW pack = WWW::LoadFromCacheOrDownload("https://example.org/Lake.pack", 1);
//     co_yield pack;
//     if (pack.GetAssetBundle()) Application::LoadLevel("Lake");
//
// A bundle stays until it is destroyed, also when nobody refers to it. Whoever fetches a newer pack of the same level
// destroys the old one's bundle first, or the names of its files are taken.
#pragma once

#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/BaseClasses/PPtr.h"
#include "Runtime/Web/UnpackedFile.h"

#include <map>

namespace Nuvak {

struct AssetInfo {
    // Its stretch of the preload table. Only stored.
    int32_t preloadIndex = 0;
    int32_t preloadSize = 0;
    PPtr<Object> asset;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(preloadIndex, "preloadIndex");
        transfer.Transfer(preloadSize, "preloadSize");
        transfer.Transfer(asset, "asset");
    }
};

/// A script class that the bundle's objects need. Only stored.
struct AssetBundleScriptInfo {
    std::string className, nameSpace, assemblyName;
    uint32_t hash = 0;

    template <class TransferFunction> void Transfer(TransferFunction& transfer) {
        transfer.Transfer(className, "className");
        transfer.Transfer(nameSpace, "nameSpace");
        transfer.Transfer(assemblyName, "assemblyName");
        transfer.Transfer(hash, "hash");
    }
};

/// Names the assets of a packed download, and keeps its files open: assets and levels can be loaded from them until the
/// bundle is destroyed. It outlasts level changes, but doesn't keep its assets in memory.
class AssetBundle : public NamedObject {
    DECLARE_CLASS(AssetBundle, NamedObject)
public:
    AssetBundle() { AssetBundle::ResetTransientState(); }
    ~AssetBundle() override;

    Checked<Object> GetMainAsset() const { return m_MainAsset.asset; }
    /// Those of a name, in their stored order.
    std::vector<Object*> LoadAll(const std::string& name) const;

    void ResetTransientState() override { SetHideFlags(kDontSave); }
    bool SkipReferencesWhenCollecting() const override { return true; }

private:
    friend class AssetBundleCreateRequest;

    std::vector<PPtr<Object>> m_PreloadTable;
    std::multimap<std::string, AssetInfo> m_Container;
    AssetInfo m_MainAsset;
    std::vector<AssetBundleScriptInfo> m_ScriptCompatibility;

    std::vector<std::string> m_OpenFiles;
};

/// Makes the bundle of a download: the one that its files hold, or an empty one for files of levels.
class AssetBundleCreateRequest {
public:
    /// All files that are complete by now; those that an earlier call had are passed over. One that can't be opened, or
    /// would take the place of another file, is reported. Streamed sounds come before the file that they belong to.
    void Open(std::span<const UnpackedFile> files);
    /// Null until a file is open, and once the bundle is destroyed.
    Checked<AssetBundle> GetAssetBundle() const;

private:
    int m_BundleID = 0;
    size_t m_SeenFiles = 0;
};

} // namespace Nuvak
