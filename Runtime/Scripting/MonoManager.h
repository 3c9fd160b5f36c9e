#pragma once

#include "Runtime/BaseClasses/GameManager.h"

/// Stands for the scripts among the global managers of a project's files. It stores nothing: the table of script
/// classes belongs to the program.
class MonoManager : public GlobalGameManager {
    DECLARE_CLASS(MonoManager, GlobalGameManager)
};
