#pragma once

#include "Runtime/BaseClasses/GameObject.h"

namespace Nuvak {

/// A component that stores nothing and does nothing.
class Pipeline : public Component {
    DECLARE_CLASS(Pipeline, Component)
};

} // namespace Nuvak
