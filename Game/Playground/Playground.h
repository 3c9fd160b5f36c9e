#pragma once

#include "Game/Playground/Grip.h"

/// A place to try out bodies and joints: each finger picks up what it touches. All happens in the plane z = 0.
class Playground : public Script {
public:
    Ref<GameObject> Toys; ///< a prefab with all that can be moved
    Ref<Grip> GripPrefab;
    Ref<Collider> ResetSign; ///< sets the toys up anew when it is touched
    float Reach = 16;        ///< a finger that misses by less still picks a thing up
    float TidyUpTime = 90;   ///< the toys are also set up anew when they were left alone for so long
    template <class TransferFunction> void Transfer(TransferFunction& transfer);

    void Start() { SetUpToys(); }
    void Update();

private:
    void SetUpToys();
    void Press(const Touch& touch);

    Ref<GameObject> m_Toys;
    float m_TidyUpAt = kInfinity;
};
