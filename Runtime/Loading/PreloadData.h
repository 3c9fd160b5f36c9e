#pragma once

#include "Runtime/BaseClasses/NamedObject.h"
#include "Runtime/BaseClasses/PPtr.h"

namespace Nuvak {

/// The first object of a level's shared assets: it names those that are read before all others.
class PreloadData : public NamedObject {
    DECLARE_CLASS(PreloadData, NamedObject)
public:
    static constexpr int kPathID = 1;

    const std::vector<PPtr<Object>>& GetAssets() const { return m_Assets; }

private:
    std::vector<PPtr<Object>> m_Assets;
};

} // namespace Nuvak
