#pragma once

#include "Runtime/BaseClasses/Behaviour.h"
#include "Runtime/Utilities/IntrusiveList.h"

namespace Nuvak {

/// Describes wind, for whoever bends trees and grass in it.
class WindZone : public Behaviour {
    DECLARE_CLASS(WindZone, Behaviour)
public:
    /// The enabled zones of active game objects, in the order in which they became so.
    static List<WindZone>& GetWindZones();

private:
    void RegisterWithManagers() override { GetWindZones().push_back(m_ZoneNode); }
    void UnregisterFromManagers() override { m_ZoneNode.RemoveFromList(); }

    int m_Mode = 0;
    float m_Radius = 20;
    float m_WindMain = 1;
    float m_WindTurbulence = 1;
    float m_WindPulseMagnitude = 0.5f;
    float m_WindPulseFrequency = 0.01f;

    ListNode<WindZone> m_ZoneNode{*this};
};

} // namespace Nuvak
