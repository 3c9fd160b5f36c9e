#include "Tools/ContentFiles.h"

#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Tools/ContentTree.h"
#include "Tools/TextForms.h"

#include <algorithm>
#include <filesystem>

namespace Nuvak {

namespace {

constexpr std::string_view kAssetHeader = "--- # ";

class ContentReader {
public:
    explicit ContentReader(ContentErrors& errors) : m_Errors(errors) {}

    ContentFiles TakeFiles() {
        for (auto& [path, source] : m_Files.assets)
            if (!path.starts_with("Prefabs/")) FollowLike(path); // game objects have their own way
        return std::move(m_Files);
    }

    void ReadFolder(const std::string& folder) {
        for (const std::string& path : ListEntries(folder)) {
            const std::string name = GetFileNamePart(path);
            if (!IsDirectory(path)) {
                if (GetExtension(path) == "yaml") ReadTopText(path);
            } else if (std::ranges::find(kAssetFolders, name) == kAssetFolders.end())
                m_Errors.Add(path, 0,
                             "This is no folder of Content." +
                                 SuggestName(name, {kAssetFolders.begin(), kAssetFolders.end()}));
            else
                ReadAssets(path, name);
        }
    }

    /// The managers, and the assets that follow behind their headers.
    void ReadTopText(const std::string& file) {
        const std::string content = ReadFile(file);
        std::string_view rest = content;
        std::string assetPath;
        int firstLine = 1;
        while (true) {
            const size_t end = FindHeader(rest);
            TextNode text = ParseText(rest.substr(0, end), file, m_Errors, firstLine);
            if (assetPath.empty())
                AddManagers(text);
            else
                AddSource(assetPath, text).text = text;
            if (end == rest.npos) return;

            firstLine += static_cast<int>(std::ranges::count(rest.substr(0, end), '\n'));
            rest.remove_prefix(end + kAssetHeader.size());
            assetPath = rest.substr(0, rest.find('\n'));
            rest.remove_prefix(assetPath.size()); // the line's end stays, so that lines count right
        }
    }

    void ReadAssets(const std::string& folder, const std::string& name) {
        for (const std::string& path : ListEntries(folder)) {
            const std::string assetPath = name + "/" + GetFileNamePart(path);
            if (IsDirectory(path))
                ReadAssets(path, assetPath);
            else
                ReadAsset(path, StripExtension(assetPath));
        }
    }

private:
    static std::set<std::string> ListEntries(const std::string& folder) {
        std::set<std::string> entries;
        ListFolder(folder, entries);
        return entries;
    }

    std::string ReadFile(const std::string& file) {
        std::string content;
        if (!ReadWholeFileToString(content, file)) m_Errors.Add(file, 0, "This file can't be read.");
        return content;
    }

    /// The start of a line that begins an asset, or npos.
    static size_t FindHeader(std::string_view text) {
        if (text.starts_with(kAssetHeader)) return 0;
        const size_t lineEnd = text.find("\n" + std::string(kAssetHeader));
        return lineEnd == text.npos ? lineEnd : lineEnd + 1;
    }

    void ReadAsset(const std::string& file, const std::string& assetPath) {
        if (GetExtension(file) == "yaml") {
            TextNode text = ParseText(ReadFile(file), file, m_Errors);
            AddSource(assetPath, text).text = text;
            return;
        }
        std::string& imported = m_Files.assets[assetPath].importedFile;
        if (!imported.empty()) m_Errors.Add(file, 0, "'" + imported + "' has the same name.");
        imported = file;
    }

    ContentSource& AddSource(const std::string& assetPath, const TextNode& text) {
        ContentSource& source = m_Files.assets[assetPath];
        if (source.text.kind != TextNode::Kind::Null)
            m_Errors.Add(text, "'" + assetPath + "' also stands in " + *source.text.file + ".");
        return source;
    }

    void AddManagers(const TextNode& text) {
        if (text.kind == TextNode::Kind::Scalar || text.kind == TextNode::Kind::List)
            m_Errors.Add(text, "Expected managers by the names of their classes.");
        for (const TextNode& manager : text.children) {
            const TextNode* const known = m_Files.managers.Find(manager.key);
            if (known && *known->file != *manager.file)
                m_Errors.Add(manager, "'" + manager.key + "' also stands in " + *known->file + ".");
            m_Files.managers.Add(manager);
        }
    }

    void FollowLike(const std::string& path) {
        ContentSource& source = m_Files.assets.at(path);
        if (!source.text.Find("like")) return;
        const TextNode like = *source.text.Find("like");
        std::erase(source.text.children, like);
        if (!m_Files.assets.contains(like.scalar) || like.scalar.starts_with("Prefabs/"))
            return m_Errors.Add(like, "There is no asset '" + like.scalar + "' to be like." +
                                          SuggestName(like.scalar, m_Files.ListAssets(GetParentPath(path))));
        m_OpenLikes.insert(path);
        if (m_OpenLikes.contains(like.scalar)) m_Errors.Add(like, "'" + path + "' ends up being like itself.");
        FollowLike(like.scalar);
        m_OpenLikes.erase(path);

        ContentSource changed = m_Files.assets.at(like.scalar);
        LayOver(changed.text, source.text, m_Errors);
        changed.text.file = source.text.file;
        if (!source.importedFile.empty()) changed.importedFile = source.importedFile;
        source = std::move(changed);
    }

    ContentErrors& m_Errors;
    ContentFiles m_Files;
    std::set<std::string> m_OpenLikes;
};

} // namespace

std::vector<std::string> ContentFiles::ListAssets(std::string_view folder) const {
    std::vector<std::string> paths;
    for (const auto& [path, source] : assets)
        if (path.starts_with(folder)) paths.push_back(path);
    return paths;
}

ContentFiles ReadContentFiles(const std::string& path, ContentErrors& errors) {
    ContentReader reader(errors);
    if (IsDirectory(path))
        reader.ReadFolder(path);
    else
        reader.ReadTopText(path);
    return reader.TakeFiles();
}

ContentFiles ReadBuiltinFiles(const std::string& contentFolder, ContentErrors& errors) {
    ContentReader reader(errors);
    reader.ReadAssets(JoinPath(contentFolder, "Builtin"), "Builtin");
    return reader.TakeFiles();
}

std::string PrintAssetHeader(const std::string& path) { return std::string(kAssetHeader) + path + "\n"; }

} // namespace Nuvak
