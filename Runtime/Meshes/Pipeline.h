#pragma once

#include "Runtime/BaseClasses/GameObject.h"

/// A component that stores nothing and does nothing.
class Pipeline : public Nuvak::Component {
    DECLARE_CLASS(Pipeline, Nuvak::Component)
};
