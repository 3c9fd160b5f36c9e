// The data tool: makes the Data folder that the player reads from Content, and shows its files as text again.

#include "Game/Scripts.h"
#include "Runtime/Engine/Engine.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Tools/ContentBuilder.h"
#include "Tools/ContentPrinter.h"
#include "Tools/DataFolderWriter.h"

#include <cstdio>
#include <stdexcept>

static int Build(const std::string& contentPath, const std::string& dataFolder) {
    ContentErrors errors;
    const ContentFiles content = ReadContentFiles(contentPath, errors);
    const std::vector<DataFile> files = BuildContent(content, errors, GameTexts::GetContentNames());
    for (const std::string& message : errors.GetMessages()) std::fprintf(stderr, "%s\n", message.c_str());
    if (!errors.IsEmpty()) return 1;

    const bool isWritten = WriteDataFolder(files, dataFolder);
    if (!isWritten) std::fprintf(stderr, "%s: This folder can't be written.\n", dataFolder.c_str());
    return isWritten ? 0 : 1;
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

int main(int argumentCount, char** arguments) {
    SetConsoleOutputStream(stderr);
    InitializeEngine();
    RegisterGameScripts();

    const std::string command = argumentCount > 1 ? arguments[1] : "";
    if (command == "build" && argumentCount == 4) return Build(arguments[2], arguments[3]);
    if (command == "show" && argumentCount == 3) return Show(arguments[2]);
    std::fputs("data build Content OUT    writes the Data folder that the player reads\n"
               "data show FILE            prints a file of it as the text that it was built from\n",
               stderr);
    return 2;
}
