// The stored fields that no text names: those that tie a game object, its components and its place in the hierarchy
// together, and those that its keys `layer`, `tag` and `active` mean.
#pragma once

#include "Tools/ContentTree.h"
#include "Tools/TextNode.h"

#include <deque>

namespace Nuvak {

/// Gives the objects of a game object texts with these fields, which live in `texts`. All objects of the tree must have
/// their path IDs.
void AddGameObjectFields(ContentNode& node, std::deque<TextNode>& texts, ContentErrors& errors);

} // namespace Nuvak
