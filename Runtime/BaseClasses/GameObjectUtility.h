// Adding components with what they require, and destroying objects with what depends on them.
#pragma once

#include "Runtime/BaseClasses/GameObject.h"

#include <functional>
#include <initializer_list>
#include <set>

namespace Nuvak {

/// The classes that must stand beside a component of the class.
const std::set<int>& GetRequiredComponentClasses(int classID);
/// Whether a game object may hold several components of the class.
bool ComponentAllowsMultiple(int classID);

/// Adds a component, and before it those that it requires. Null, and the reason in `error`, when it may not be here.
Component* CheckComponentAddition(GameObject& gameObject, int classID, std::string* error = nullptr);
/// The same by the name of a class or a script; the prefix "NuvakEngine." is allowed.
Component* AddComponentByClassName(GameObject& gameObject, std::string_view className, std::string* error = nullptr);
template <class T> Checked<T> AddComponent(GameObject& gameObject) {
    return static_cast<T*>(CheckComponentAddition(gameObject, T::kClassID));
}

/// Makes and attaches a component without any check. `prepare` runs when it is attached, before its last awake step.
Component* ProduceAndAttachComponent(GameObject& gameObject, int classID, std::string* error = nullptr,
                                     const std::function<void(Component&)>& prepare = {});
/// Gives a component its first values, fitted to those beside it.
void ResetAndAwakeComponent(Component& component, AwakeMode mode = kAwakeCreated);
/// Adds a component of the class unless there is one; false when it can't be added, which is logged.
bool AddRequiredComponent(GameObject& gameObject, int classID);
/// Adds what a class requires and the game object lacks; false when something can't be added, which is logged.
bool AddRequiredComponents(GameObject& gameObject, int classID);

/// A new active game object. Components that can't be added are logged and left out.
GameObject& CreateGameObjectWithComponents(std::string_view name,
                                           std::initializer_list<std::string_view> classNames = {"Transform"});

/// Whether the component may leave its game object: not a transform, nor what another component requires.
bool CanRemoveComponent(const Component& component, std::string& error);

/// Destroys a component, a game object with all its descendants, or an asset. `force` skips CanRemoveComponent.
void DestroyObjectImmediate(Object* object, bool force = false);
/// Destroys the game objects whose IDs `list` gives, and asks it again for those that scripts made when they were told
/// of the end. Some scripts would do that for ever, so there is a last time.
void DestroyGameObjects(const std::function<std::vector<int>()>& list);

/// Sends a message to all active game objects in ascending order of their IDs.
void BroadcastToActiveGameObjects(MessageIdentifier message, const MessageData& data = {});

GameObject* FindGameObjectWithTag(int tag);
std::vector<GameObject*> FindGameObjectsWithTag(int tag);

} // namespace Nuvak
