#pragma once

#include "NuvakEngine/NuvakEngine.h"
#include "NuvakEngine/Physics.h"

/// Spans a row of hinged links between two points. Until the ride is live they are held in a shallow curve, which
/// follows the ends; then they hang by themselves.
class ChainBuilder : public Script {
public:
    Ref<Transform> EndA, EndB;       ///< the chain hangs on their fathers' bodies. They are kept looking at each other
    Ref<Transform> AttachA, AttachB; ///< what goes with each end, if there is anything: it moves to the end's father
    /// One unit long, from its origin along x, with a body and a hinge there.
    Ref<GameObject> LinkPrefab;
    bool Upward = true; ///< the curve opens upwards. Otherwise it is laid out as an arch, over what is in its way
    float Sag = 0.05f;  ///< the depth of the curve, as a share of its span
    SCRIPT_FIELDS(EndA, EndB, AttachA, AttachB, LinkPrefab, Upward, Sag)

    void Start();
    void Update();
    /// At once, whether or not it has changed.
    void Rebuild();

    const ScriptArray<Ref<Rigidbody>>& GetLinks() const { return m_Links; }

private:
    struct Shape {
        Vector3 from, to;
        bool opensUpwards = true;

        bool operator==(const Shape&) const = default;
    };

    void Span(const Shape& shape);
    void BuildLinks(int count);
    void DestroyLinks();
    void LayOutLinks(const Shape& shape) const;

    ScriptArray<Ref<Rigidbody>> m_Links; ///< from EndA on
    std::optional<Shape> m_HeldShape;    ///< none while the links hang
};
