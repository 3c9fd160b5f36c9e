#include "Game/Bike/Rigging.h"

#include "Game/GameState.h"
#include "Runtime/Scripting/ImplementScript.h"

void LocalOffsetFollower::Start() { m_RestPosition = GetTransform().GetLocalPosition(); }

void LocalOffsetFollower::Update() {
    const float rise = GameState::Crashed ? 0 : Source->GetLocalPosition().y - m_RestPosition.y;
    GetTransform().SetLocalPosition(m_RestPosition + Vector3{SlantFactor, 1, 0} * rise);
    Follower->SetPosition(GetTransform().GetPosition());
}

void LevelRotationSetter::Update() {
    GetTransform().LookAt(*LookTarget);
    const Vector3 angles = GetTransform().GetLocalEulerAngles();
    GetTransform().SetLocalEulerAngles({angles.x, angles.y, 0});
}

void LevelPoseSetter::Update() {
    const Transform& source = GetTransform(PoseSource);
    Vector3 position = GetTransform().GetLocalPosition();
    position.y = source.GetLocalPosition().y;
    GetTransform().SetLocalPosition(position);
    GetTransform().SetLocalRotation(source.GetLocalRotation());
}

void TextureAssigner::Start() {
    m_Material = GetComponent<Renderer>()->GetMaterial();
    m_Material->SetMainTex(BikeTextures[GameState::SelectedPaint]);
}

IMPLEMENT_SCRIPT(LocalOffsetFollower)
IMPLEMENT_SCRIPT(LevelRotationSetter)
IMPLEMENT_SCRIPT(LevelPoseSetter)
IMPLEMENT_SCRIPT(TextureAssigner)
