#include "Tools/Import/Importers.h"

#include "NuvakEngine/Game.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/Text.h"

#include <algorithm>

namespace Nuvak {

std::vector<Object*> ImportClip(const ImportedFile& file);
std::vector<Object*> ImportFont(const ImportedFile& file);
std::vector<Object*> ImportJPEG(const ImportedFile& file);
std::vector<Object*> ImportModel(const ImportedFile& file);
std::vector<Object*> ImportNamedFont(const ImportedFile& file);
std::vector<Object*> ImportOBJ(const ImportedFile& file);
std::vector<Object*> ImportPNG(const ImportedFile& file);
std::vector<Object*> ImportSVG(const ImportedFile& file);
std::vector<Object*> ImportShader(const ImportedFile& file);
std::vector<Object*> ImportSoundFile(const ImportedFile& file);
std::vector<Object*> ImportSoundRecipe(const ImportedFile& file);

static constexpr std::string_view kFontText = R"(
Font: {m_DefaultMaterial: ., m_Texture: .}
Texture2D: {m_IsReadable: false, m_TextureSettings: {m_WrapMode: Clamp}}
Material:
  m_Shader: Builtin/Shaders/Font
  m_SavedProperties: {m_TexEnvs: {_MainTex: {m_Texture: .}}, m_Colors: {_Color: [1, 1, 1, 1]}}
)";

static std::vector<Importer> WithThoseOfTheGame(std::vector<Importer> importers) {
    std::vector<Importer> ofGame;
    AddGameImporters(ofGame);
    for (Importer& importer : ofGame) importer.knowsGame = true;
    std::ranges::copy(ofGame, std::back_inserter(importers));
    return importers;
}

std::vector<Importer>& GetImporters() {
    // clang-format off
    static std::vector<Importer> importers = WithThoseOfTheGame({
        {"aiff", &ImportSoundFile},
        {"clip", &ImportClip, {}, false, true},
        {"font", &ImportNamedFont, kFontText, true},
        {"it", &ImportSoundFile},
        {"jpg", &ImportJPEG},
        {"model", &ImportModel},
        {"mod", &ImportSoundFile},
        {"mp2", &ImportSoundFile},
        {"mp3", &ImportSoundFile},
        {"obj", &ImportOBJ},
        {"ogg", &ImportSoundFile},
        {"otf", &ImportFont, kFontText, true},
        {"png", &ImportPNG},
        {"s3m", &ImportSoundFile},
        {"shader", &ImportShader},
        {"sound", &ImportSoundRecipe},
        {"svg", &ImportSVG, {}, true},
        {"ttf", &ImportFont, kFontText, true},
        {"wav", &ImportSoundFile},
        {"xm", &ImportSoundFile},
    });
    // clang-format on
    return importers;
}

const Importer* FindImporter(const std::string& path) {
    const auto importer = std::ranges::find(GetImporters(), ToLowerCopy(GetExtension(path)), &Importer::extension);
    return importer == GetImporters().end() ? nullptr : &*importer;
}

bool ImportedFile::ReadOtherFile(std::string& otherBytes, const std::string& otherPath) const {
    otherFiles.push_back(otherPath);
    return ReadWholeFileToString(otherBytes, otherPath);
}

const TextNode* FindAssetField(const TextNode& text, std::string_view className, std::string_view field) {
    const TextNode* fields = text.Find(className);
    for (const TextNode& item : text.children) // the classes may stand in a list
        if (!fields && text.kind == TextNode::Kind::List) fields = item.Find(className);
    return fields ? fields->Find(field) : nullptr;
}

static std::string ListReadableKinds() {
    std::string kinds;
    for (const Importer& importer : GetImporters()) kinds.append(kinds.empty() ? "" : ", ").append(importer.extension);
    return kinds;
}

ImportedAsset ImportFile(const std::string& path, const TextNode& text, ContentErrors& errors,
                         const std::string& assetPath, int scale) try {
    const Importer* const importer = FindImporter(path);
    if (!importer) throw ImportError("Nothing reads files of this kind. These are read: " + ListReadableKinds());
    ImportedFile file{
        .path = path, .bytes = {}, .assetPath = assetPath, .text = text, .errors = errors, .scale = scale};
    if (!ReadWholeFileToString(file.bytes, path)) throw ImportError("This file can't be read.");
    return {importer->import(file), importer->text, file.otherFiles};
} catch (const ImportError& error) {
    errors.Add(path, error.line, error.what());
    return {};
} catch (const RecipeMistake& mistake) {
    errors.Add(mistake.place, mistake.message);
    return {};
}

} // namespace Nuvak
