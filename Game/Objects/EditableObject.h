// The root of every thing on the track. Its origin is where it meets the ground, and its scale is its size:
//
//     Crate-0-17       EditableObject, and a trigger by which the pointer picks it
//         Marker       shown while it is selected
//         Parts        the bolt of a fixed thing; its children are the props that reach down to the ground
//         Body         what is seen and hit. The moving part of a mechanism is its child
//         Far end      of a bridge: a thing of the same shape, which leaves its father at the first commit
//
// Name, pose, scale and Dynamic are all that a level file keeps of it. Things.h makes things from these.
#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

class ChainBuilder;

/// Holds its thing where it was put, and lets go of a loose one while the ride is live. In the editor it is selected,
/// dragged, turned, resized and fixed.
class EditableObject : public Script {
public:
    static constexpr float kToolbarHeight = 90; ///< in pixels, within the drawn one. What is dropped there is removed
    static constexpr float LinkLength = 52.5f;

    Ref<Transform> Marker, PartsHolder, Body;
    bool Rotatable = true;
    bool KeepsBodyApart = false; ///< its body may vanish, so it is never merged with those of other fixed things
    int CounterWeight = 1;       ///< its kind's; counts in GameState::PlacedWeight for as long as it lives

    bool Stretchable = false; ///< it is one of the two ends of a chain
    float MinLength = 0, MaxLength = 0;
    Ref<ChainBuilder> Chain;
    Ref<GameObject> Anchor;                ///< of the near end: the far one
    Ref<GameObject> HostObject;            ///< of the far end: the near one
    ScriptArray<Ref<Transform>> ProbeEnds; ///< a low and a high one, whose right axes point along the chain

    SCRIPT_FIELDS(Marker, PartsHolder, Body, Rotatable, KeepsBodyApart, CounterWeight, Stretchable, MinLength,
                  MaxLength, Chain, Anchor, HostObject, ProbeEnds)

    bool Dynamic = true;        ///< it is loose
    bool StartsFixed = false;   ///< and stays so, as its whole kind
    bool FollowsPointer = true; ///< it is new, and the button that made it is still down
    bool Selected = true;       ///< for as long as it is in GameState::Selection
    Vector3 EditPosition;       ///< as last committed
    Quaternion EditRotation;

    void Awake();
    void Start();
    void Update();
    void OnDestroy();

    /// Adds it to the selection.
    void Select();
    /// The press on it. It becomes all that is selected, or joins the selection, or leaves it.
    void HandleMouse(const Vector3& levelPoint, bool addsToSelection);
    /// One step of following the pointer.
    void Drag();
    /// As one of a group, which commits it at once.
    void MoveBy(const Vector3& way);
    /// Commits the pose of a selected thing, or removes it when the pointer is over the toolbar.
    void BuildPartData();
    void CommitDrag() { BuildPartData(); }
    /// Turns it clockwise.
    void SetRotation(float degrees);
    /// From small to large, and back.
    void SetScale();
    /// From loose to fixed, and back.
    void SetVariant();
    /// Right after it was made.
    void FixForGood();
    /// Destroys a selected thing.
    void Remove();

    /// Puts the other end of a near end as close to a point as the chain's length allows.
    void StretchTo(const Vector3& farEnd);
    /// After the thing was turned: its props point straight down again.
    void StraightenProps() const;
    /// A hidden one is too short to be seen.
    void ShowProp(int index, bool isShown) const;
    /// Null for what isn't a chain.
    Ref<EditableObject> GetOtherEnd() const;
    bool IsFullyStretched() const;
    bool IsRotationFree() const { return m_RotationFree; }

private:
    bool IsNearEnd() const { return Stretchable && Anchor; }
    void ApplyMass() const;
    void FitMarker() const;
    void ShowMarker(bool isShown) const;
    void HoldBody(bool isHeld);
    void KeepEditPose();
    void DropEditingAids();
    void UpdateSelection();
    void ReleaseFarEnd();
    void WriteChainIntoName();
    void Hover();
    void FitChain(const Vector3& lastValidPosition);

    Ref<Rigidbody> m_Rigidbody;
    float m_BaseMass = 0;
    Vector3 m_BodyLocalPosition;
    Quaternion m_BodyLocalRotation;
    bool m_IsHeld = true;
    bool m_IsCounted = false;
    bool m_PlayOnlyScene = false;
    bool m_ChainUncommitted = true; ///< the far end is still a child of the near one

    // A drag, from the press to the commit.
    bool m_Dragging = false;    ///< it has moved
    bool m_RotationFree = true; ///< it isn't tilted to the ground
    Vector3 m_GrabOffset;       ///< from the thing to the pointer
};
