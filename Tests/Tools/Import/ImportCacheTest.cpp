#include "Tools/Import/ImportCache.h"

#include "Runtime/BaseClasses/Object.h"
#include "Runtime/Shaders/Shader.h"
#include "Tests/TemporaryFolder.h"
#include "Tools/Import/Importers.h"

#include <gmock/gmock.h>

#include <fstream>

using namespace Nuvak;

namespace {

int g_ImportCount;

/// Makes a text of the file's own and that of the file beside it.
std::vector<Object*> ImportNote(const ImportedFile& file) {
    ++g_ImportCount;
    if (file.bytes.empty()) throw ImportError("This note is empty.");
    std::string postscript;
    file.ReadOtherFile(postscript, file.path + ".ps");
    auto* const note = CreateObject<TextAsset>();
    note->SetScript(file.bytes + postscript);
    return {note};
}

} // namespace

TEST(ImportCache, ImportsAgainExactlyWhenSomethingChanged) {
    GetImporters().push_back({"note", &ImportNote});
    const TemporaryFolder folder;
    const ImportCache cache(folder / "Cache");
    ContentSource source{.text = {}, .importedFile = folder / "A.note"};
    const auto expectOneImport = [&](const std::string& text) {
        g_ImportCount = 0;
        for (int time = 0; time < 2; ++time) {
            ContentErrors errors;
            const StoredImport imported = cache.Import("Models/A", source, errors);
            const std::span<const std::byte> bytes = imported.objects.at(0).bytes;
            EXPECT_THAT(std::string(reinterpret_cast<const char*>(bytes.data()), bytes.size()),
                        testing::HasSubstr(text));
        }
        EXPECT_EQ(g_ImportCount, 1) << text;
    };
    std::ofstream(source.importedFile) << "one";
    expectOneImport("one");
    std::ofstream(source.importedFile) << "second";
    expectOneImport("second");
    std::ofstream(folder / "A.note.ps") << " thoughts";
    expectOneImport("second thoughts");
    source.text = TextNode::Scalar("TextAsset");
    expectOneImport("second thoughts");
    std::filesystem::resize_file(folder / "Cache/Models+A", std::filesystem::file_size(folder / "Cache/Models+A") - 8);
    expectOneImport("second thoughts");

    std::ofstream(source.importedFile) << "";
    for (int time = 0; time < 2; ++time) {
        ContentErrors errors;
        cache.Import("Models/A", source, errors);
        EXPECT_FALSE(errors.IsEmpty()) << "A mistake is told every time";
    }
    GetImporters().pop_back();
}
