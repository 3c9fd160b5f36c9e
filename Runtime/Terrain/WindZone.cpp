#include "Runtime/Terrain/WindZone.h"

#include "Runtime/BaseClasses/ImplementClass.h"

namespace Nuvak {

List<WindZone>& WindZone::GetWindZones() {
    static List<WindZone> zones;
    return zones;
}

template <class TransferFunction> void WindZone::Transfer(TransferFunction& transfer) {
    Super::Transfer(transfer);
    transfer.Transfer(m_Mode, "m_Mode");
    transfer.Transfer(m_Radius, "m_Radius");
    transfer.Transfer(m_WindMain, "m_WindMain");
    transfer.Transfer(m_WindTurbulence, "m_WindTurbulence");
    transfer.Transfer(m_WindPulseMagnitude, "m_WindPulseMagnitude");
    transfer.Transfer(m_WindPulseFrequency, "m_WindPulseFrequency");
}

IMPLEMENT_CLASS(WindZone)

} // namespace Nuvak
