#include "Runtime/BaseClasses/GameManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

static std::array<GameManager*, kManagerSlots.size()> managers = {};

GameManager* GetGameManager(int slot) { return managers[static_cast<size_t>(slot)]; }
void SetGameManager(int slot, GameManager* manager) { managers[static_cast<size_t>(slot)] = manager; }

GameManager::~GameManager() {
    for (GameManager*& manager : managers)
        if (manager == this) manager = nullptr;
}

template <class TransferFunction> void GameManager::Transfer(TransferFunction& transfer) { Super::Transfer(transfer); }
template <class TransferFunction> void GlobalGameManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}
template <class TransferFunction> void LevelGameManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
}

IMPLEMENT_CLASS(GameManager)
IMPLEMENT_CLASS(GlobalGameManager)
IMPLEMENT_CLASS(LevelGameManager)

} // namespace Nuvak
