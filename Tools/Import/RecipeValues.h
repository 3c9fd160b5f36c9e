// The values of the texts that models, sounds and the like are made from: numbers, points and colours, each written out
// or called by a name.
#pragma once

#include "Runtime/Math/Color.h"
#include "Runtime/Math/Vector3f.h"
#include "Tools/Import/Importers.h"

#include <span>

namespace Nuvak {

/// One value with the names that hold where it stands. What doesn't have the form that is asked for throws a
/// RecipeMistake.
class RecipeValue {
public:
    /// Of two with the same key the first counts.
    using Names = std::vector<TextNode>;

    RecipeValue(const TextNode& text, const Names& names);

    const TextNode& GetText() const { return *m_Text; }
    bool IsList() const { return m_Text->kind == TextNode::Kind::List; }
    [[noreturn]] void Fail(const std::string& message) const { throw RecipeMistake{*m_Text, message}; }

    /// The entry of a map.
    std::optional<RecipeValue> Find(std::string_view key) const;
    /// That it is a map with no other keys.
    void CheckKeys(const std::vector<std::string>& possible) const;
    /// `form` says what is expected, for the message: "[x, y]".
    std::vector<RecipeValue> GetItems(size_t least, size_t most, const std::string& form) const;

    float GetNumber() const;
    int GetCount(int least, int most) const;
    bool GetTruth() const;
    /// 0 for x, 1 for y, 2 for z.
    int GetAxis() const;
    Vector2f GetPair() const;
    /// [x, y, z], or [x, y] with z = 0.
    Vector3f GetPoint() const;
    std::vector<Vector3f> GetPoints(size_t least, size_t most) const;
    /// [x, y, z], or one number for all three.
    Vector3f GetSize() const;
    ColorRGBAf GetColor() const;

    // Of entries that may be left out.
    float GetNumber(std::string_view key, float otherwise) const;
    int GetCount(std::string_view key, int least, int most, int otherwise) const;
    bool IsSet(std::string_view key) const;

private:
    [[noreturn]] void FailToBe(const std::string& form) const;

    const TextNode* m_Text;
    const Names* m_Names;
};

/// The text of the file that `like: Models/Pine` means, looked for from the folder of the file that says so upwards.
TextNode ReadLikedFile(const RecipeValue& like, const std::string& extension, const ImportedFile& file);

} // namespace Nuvak
