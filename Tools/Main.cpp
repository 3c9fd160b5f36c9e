// The data tool: makes the Data folder that the player reads from Content, and packs that it downloads, shows the
// folder's files as text again, and tells what fields there are.

#include "NuvakEngine/Game.h"
#include "Runtime/Engine/Engine.h"
#include "Runtime/Utilities/File.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Tools/ContentBuilder.h"
#include "Tools/ContentPrinter.h"
#include "Tools/DataFolderWriter.h"
#include "Tools/FieldList.h"
#include "Tools/FileStamp.h"
#include "Tools/Import/Importers.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>
#include <stdexcept>

#include <fcntl.h>
#include <sys/file.h>

using namespace Nuvak;

/// A second build into the folder waits until this program has ended, and then finds nothing to do.
static bool LockUntilExit(const std::string& folder) {
    const int descriptor = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    return descriptor >= 0 && flock(descriptor, LOCK_EX) == 0;
}

static int ReportUnwritable(const std::string& folder) {
    std::fprintf(stderr, "%s: This folder can't be written.\n", folder.c_str());
    return 1;
}

/// Says whether there are any.
static bool PrintErrors(const ContentErrors& errors) {
    for (const std::string& message : errors.GetMessages()) std::fprintf(stderr, "%s\n", message.c_str());
    return !errors.IsEmpty();
}

static int Build(const std::string& contentPath, const std::string& dataFolder) {
    if (!MakeDirectoryTree(dataFolder) || !LockUntilExit(dataFolder)) return ReportUnwritable(dataFolder);
    // What only this tool reads lies beside the folder, which is given to players.
    const std::string ownFolder = std::filesystem::canonical(dataFolder).string() + ".imports";
    const std::string stampFile = JoinPath(ownFolder, ".stamp");
    std::string sourceStamp = StampThisProgram() + StampFiles(contentPath);
    for (const std::string& folder : ListFontFolders()) sourceStamp += StampFile(folder);
    if (std::string last; ReadWholeFileToString(last, stampFile) && last == sourceStamp + StampFiles(dataFolder))
        return 0;

    ContentErrors errors;
    const ContentFiles content = ReadContentFiles(contentPath, errors);
    if (IsDirectory(contentPath) && content.ListAssets("Builtin/").empty())
        errors.Add(contentPath, 0,
                   "There is no folder 'Builtin'. Every game needs the one that comes with the engine.");
    const ImportCache cache(ownFolder);
    cache.Fill(content);
    const std::vector<DataFile> files = BuildContent(content, errors, GetContentNames(), cache);
    if (PrintErrors(errors)) return 1;
    if (!WriteDataFolder(files, dataFolder)) return ReportUnwritable(dataFolder);
    for (const char* const name : {".imports", ".stamp"}) // earlier versions had theirs in it
        RemovePath(JoinPath(dataFolder, name));

    const std::string stamp = sourceStamp + StampFiles(dataFolder);
    if (MakeDirectoryTree(ownFolder)) WriteBufferToNewFile(stamp.data(), stamp.size(), stampFile);
    return 0;
}

static int PackLevel(const std::string& contentPath, const std::string& level, const std::string& packPath) {
    ContentErrors errors;
    const ContentFiles content = ReadContentFiles(contentPath, errors);
    const std::string pack = BuildPack(content, errors, level);
    if (PrintErrors(errors)) return 1;
    if (WriteBufferToNewFile(pack.data(), pack.size(), packPath)) return 0;
    std::fprintf(stderr, "%s: This file can't be written.\n", packPath.c_str());
    return 1;
}

static int Show(const std::string& path) {
    try {
        if (std::fputs(PrintDataFile(path).c_str(), stdout) == EOF || std::fflush(stdout) == EOF)
            throw std::runtime_error("The text can't be written.");
        return 0;
    } catch (const std::runtime_error& error) {
        std::fprintf(stderr, "%s\n", error.what());
        return 1;
    }
}

static int ListFieldsOf(const std::string& className) {
    if (className == "GameObject") {
        std::fputs("Texts write game objects in a form of their own, which Tools/GameObjectReader.h shows.\n", stderr);
        return 1;
    }
    const std::vector<std::string> names = ListClassNames("Object");
    if (std::ranges::find(names, className) != names.end()) {
        std::fputs(ListFields(*ClassLayouts().Find(className)).c_str(), stdout);
        return 0;
    }
    std::fprintf(stderr, "There is no class '%s', and no script in Game/Scripts.cpp.%s\n", className.c_str(),
                 SuggestName(className, names).c_str());
    return 1;
}

int main(int argumentCount, char** arguments) {
    SetConsoleOutputStream(stderr);
    InitializeEngine();
    RegisterGameScripts();

    const std::string command = argumentCount > 1 ? arguments[1] : "";
    if (command == "build" && argumentCount == 4) return Build(arguments[2], arguments[3]);
    if (command == "pack" && argumentCount == 5) return PackLevel(arguments[2], arguments[3], arguments[4]);
    if (command == "show" && argumentCount == 3) return Show(arguments[2]);
    if (command == "fields" && argumentCount == 3) return ListFieldsOf(arguments[2]);
    std::fputs("data build Content OUT          writes the Data folder that the player reads, unless it is up to date\n"
               "data pack Content LEVEL FILE    writes a level, such as Levels/Lake, as a pack that a game downloads\n"
               "data show FILE                  prints a file of the folder as the text that it was built from\n"
               "data fields CLASS               prints which fields texts can set, with their defaults\n",
               stderr);
    return 2;
}
