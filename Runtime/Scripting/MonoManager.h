#pragma once

#include "Platform/Clock.h"
#include "Runtime/BaseClasses/GameManager.h"
#include "Runtime/Math/Random.h"

namespace Nuvak {

/// What all scripts of a run share. It stores nothing: the table of script classes belongs to the program.
class MonoManager : public GlobalGameManager {
    DECLARE_CLASS(MonoManager, GlobalGameManager)
public:
    RandomGenerator& GetRandomGenerator() { return m_RandomGenerator; }

private:
    RandomGenerator m_RandomGenerator{static_cast<uint32_t>(CalendarSeconds())};
};

} // namespace Nuvak
