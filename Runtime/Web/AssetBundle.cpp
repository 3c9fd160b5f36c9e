#include "Runtime/Web/AssetBundle.h"

#include "Runtime/BaseClasses/ImplementClass.h"
#include "Runtime/Loading/PersistentManager.h"
#include "Runtime/Loading/SerializedFile.h"
#include "Runtime/Serialize/BlockReader.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

AssetBundle::~AssetBundle() {
    if (PersistentManager* files = GetPersistentManager())
        for (const std::string& name : m_OpenFiles) files->CloseFile(name);
}

std::vector<Object*> AssetBundle::LoadAll(const std::string& name) const {
    std::vector<Object*> assets;
    for (auto [entry, end] = m_Container.equal_range(name); entry != end; ++entry)
        if (Object* asset = entry->second.asset) assets.push_back(asset);
    return assets;
}

template <class TransferFunction> void AssetBundle::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.SetVersion(2);
    transfer.Transfer(m_PreloadTable, "m_PreloadTable");
    transfer.Transfer(m_Container, "m_Container");
    transfer.Transfer(m_MainAsset, "m_MainAsset");
    transfer.Transfer(m_ScriptCompatibility, "m_ScriptCompatibility");
}

IMPLEMENT_CLASS(AssetBundle)

static bool ContainsInAnyCase(const std::set<std::string>& paths, const std::string& name) {
    return std::ranges::any_of(paths, [&](const std::string& path) { return CompareNoCase(path, name) == 0; });
}

/// The files that a download points into are opened when it asks. None may lie outside the game's data, nor be one of
/// the game's in another case: the first spelling of a path stays, and the disk wouldn't know it.
static bool PointsOnlyWhereItMay(const UnpackedFile& file, const std::set<std::string>& gameFiles) {
    const auto contents = SerializedFile::Open(std::make_unique<MemoryCacher>(file.content.bytes));
    return contents && std::ranges::all_of(contents->GetExternalPaths(), [&](const std::string& path) {
               return gameFiles.contains(path) || (IsUnpackedFileName(path) && !ContainsInAnyCase(gameFiles, path));
           });
}

static bool OpenFile(const UnpackedFile& file, std::optional<KeptBytes> streamedData) {
    std::set<std::string> gameFiles = {std::string(kBuiltinResourcesPath)};
    ListFolder("", gameFiles);
    if (!ContainsInAnyCase(gameFiles, file.name) && PointsOnlyWhereItMay(file, gameFiles) &&
        GetPersistentManager()->LoadMemoryStream(file.name, file.content, std::move(streamedData)))
        return true;
    ReportMessage("The file '" + file.name + "' of an asset bundle is damaged, or its name is taken.");
    return false;
}

static AssetBundle* FindOrCreateBundle(const std::vector<std::string>& files) {
    for (const std::string& name : files) {
        PPtr<AssetBundle> stored;
        stored.SetInstanceID(GetPersistentManager()->FindObjectOfClass(name, AssetBundle::kClassID));
        if (AssetBundle* bundle = stored) return bundle;
    }
    return CreateObject<AssetBundle>();
}

void AssetBundleCreateRequest::Open(std::span<const UnpackedFile> files) {
    AssetBundle* bundle = GetAssetBundle();
    if (m_BundleID != 0 && !bundle) return;
    std::vector<std::string> opened;
    for (; m_SeenFiles < files.size(); ++m_SeenFiles) {
        const std::string& name = files[m_SeenFiles].name;
        if (name.ends_with(SerializedFile::GetStreamedDataPath(""))) continue;
        const auto streamed = std::ranges::find(files, SerializedFile::GetStreamedDataPath(name), &UnpackedFile::name);
        if (OpenFile(files[m_SeenFiles], streamed == files.end() ? std::nullopt : std::optional(streamed->content)))
            opened.push_back(name);
    }
    if (opened.empty()) return;
    if (!bundle) bundle = FindOrCreateBundle(opened);
    m_BundleID = bundle->GetInstanceID();
    bundle->m_OpenFiles.insert(bundle->m_OpenFiles.end(), opened.begin(), opened.end());
}

Checked<AssetBundle> AssetBundleCreateRequest::GetAssetBundle() const {
    return DynamicCast<AssetBundle>(Object::LookUpInstanceID(m_BundleID));
}

} // namespace Nuvak
