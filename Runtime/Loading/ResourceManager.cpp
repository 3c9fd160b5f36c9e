#include "Runtime/Loading/ResourceManager.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

Object* ResourceManager::Load(std::string_view path, const std::function<Object*(Object&)>& choose) const {
    const auto [first, last] = m_Container.equal_range(std::string(path));
    for (auto entry = first; entry != last; ++entry)
        if (Object* asset = entry->second)
            if (Object* chosen = choose(*asset)) return chosen;
    return nullptr;
}

template <class TransferFunction> void ResourceManager::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Container, "m_Container");
}

IMPLEMENT_CLASS(ResourceManager)

} // namespace Nuvak
