#include "Game/Objects/YieldingPiece.h"

#include "Game/GameState.h"
#include "Game/Layers.h"
#include "Game/Support/HasPassed.h"
#include "Runtime/Scripting/ImplementScript.h"

constexpr float kKnockTime = 0.4f; ///< until then it takes its share of the bike's speed

void YieldingPiece::Update() {
    if (!GameState::AreThingsLive()) m_HitTime.reset();
    const int layer = m_HitTime && HasPassed(kKnockTime, *m_HitTime) ? Layers::kDebris : Layers::kThings;
    if (GetGameObject().GetLayer() != layer) GetGameObject().SetLayer(layer);
}

void YieldingPiece::OnCollisionEnter(Collision& collision) {
    if (collision.GetGameObject().GetLayer() == Layers::kBike && !m_HitTime) m_HitTime = Time::GetTime();
}

IMPLEMENT_SCRIPT(YieldingPiece)
