// Finding and adding components by types as scripts mean them: engine classes and script classes alike.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"
#include "Runtime/Scripting/ScriptClass.h"

namespace Nuvak {

/// The engine class or script class of a name, which may begin with "NuvakEngine.". Its class ID is -1 when there is
/// none.
ComponentType FindComponentType(std::string_view name);

bool IsComponentOfType(const Component& component, const ComponentType& type);

/// The first component of the type, or null.
Component* GetComponentByScriptType(const GameObject& gameObject, const ComponentType& type);
/// All of them in their order; with those of all descendants, fathers before children, if asked for.
std::vector<Component*> GetComponentsByScriptType(const GameObject& gameObject, const ComponentType& type,
                                                  bool withDescendants = false);

/// Adds a component, and before it what it requires. Null, and the reason in the log, when it may not be here.
Component* AddComponentByScriptType(GameObject& gameObject, const ComponentType& type);
Component* AddComponentByScriptName(GameObject& gameObject, std::string_view className);
/// This room's ScriptAdder.
Component* AddScriptComponentByName(GameObject& gameObject, std::string_view className, std::string& error);

/// An object's name and class, as scripts show it.
std::string DescribeObject(const Object* object);

/// Calls a method by name on every script of a game object that lists it. False when none does.
bool SendMessageToGameObject(GameObject& gameObject, std::string_view method, const ScriptArgument& argument = {});

} // namespace Nuvak
