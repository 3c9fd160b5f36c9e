// Keeps files that the game can install or fetch again out of the user's backups.
#pragma once

#include "NuvakEngine/Debug.h"
#include "Platform/BackupAttribute.h"

#include <string>

using namespace Nuvak;

namespace FileModifier {

/// False where the file system has no such marks.
inline bool MarkNoBackup(const std::string& path) { return AddAppleAttribute(path.c_str()) == 0; }

/// Says in the log whether a file has the mark.
inline void CheckNoBackup(const std::string& path) {
    Debug::Log("The file " + path + (HasModifiedAttribute(path.c_str()) == 1 ? " isn't backed up." : " is backed up."));
}

} // namespace FileModifier
