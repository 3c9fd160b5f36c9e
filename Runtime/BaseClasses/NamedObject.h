#pragma once

#include "Runtime/BaseClasses/Object.h"

namespace Nuvak {

/// Everything that a scene or asset file stores beside the managers: game objects, components and assets.
class EditorExtension : public Object {
    DECLARE_CLASS(EditorExtension, Object)
};

/// An asset with a name of its own.
class NamedObject : public EditorExtension {
    DECLARE_CLASS(NamedObject, EditorExtension)
public:
    std::string_view GetName() const override { return m_Name; }
    void SetName(std::string_view name) override { m_Name = name; }

private:
    std::string m_Name;
};

} // namespace Nuvak
