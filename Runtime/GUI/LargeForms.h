// In a large window the GUI grows by a whole factor (see ScreenManager). So that it stays sharp, its pictures and fonts
// lie in the data once more, drawn at twice and at three times their size. Their places and their measures remain those
// of the ordinary ones.
#pragma once

#include <unordered_map>

namespace Nuvak {

class Font;
class Object;
class Texture;

class LargeForms {
public:
    // What is drawn in place of it: itself in an ordinary window, and when there is no larger one. It is loaded on
    // first use, and unloaded like any asset.

    /// The next smaller one, for a picture that would get too large. Itself, when scripts may have painted it.
    const Texture& Choose(const Texture& texture);
    const Font& Choose(const Font& font);

private:
    const Object& Find(const Object& object, int leastScale);

    int m_Scale = 1;                             // of those that are kept
    std::unordered_map<int, int> m_LargeFormIDs; // by the instance ID of the ordinary one; 0 for none
};

} // namespace Nuvak
