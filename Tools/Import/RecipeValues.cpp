#include "Tools/Import/RecipeValues.h"

#include "Runtime/Utilities/Path.h"
#include "Runtime/Utilities/SuggestName.h"
#include "Runtime/Utilities/Text.h"
#include "Tools/FieldText.h"

#include <algorithm>
#include <charconv>

namespace Nuvak {

RecipeValue::RecipeValue(const TextNode& text, const Names& names) : m_Text(&text), m_Names(&names) {
    for (size_t steps = 0; m_Text->kind == TextNode::Kind::Scalar; ++steps) {
        const auto named = std::ranges::find(names, m_Text->scalar, &TextNode::key);
        if (named == names.end()) break;
        if (steps == names.size()) Fail("'" + m_Text->scalar + "' stands for itself.");
        m_Text = &*named;
    }
}

void RecipeValue::FailToBe(const std::string& form) const {
    if (m_Text->kind != TextNode::Kind::Scalar) Fail("Expected " + form + ".");
    std::vector<std::string> names;
    for (const TextNode& name : *m_Names) names.push_back(name.key);
    Fail("Expected " + form + ", found '" + m_Text->scalar + "'." + SuggestName(m_Text->scalar, names));
}

std::optional<RecipeValue> RecipeValue::Find(std::string_view key) const {
    const TextNode* const entry = m_Text->Find(key);
    return entry ? std::optional(RecipeValue(*entry, *m_Names)) : std::nullopt;
}

void RecipeValue::CheckKeys(const std::vector<std::string>& possible) const {
    if (m_Text->kind != TextNode::Kind::Map) FailToBe("{" + possible.front() + ": ...}");
    for (const TextNode& entry : m_Text->children)
        if (std::ranges::find(possible, entry.key) == possible.end())
            throw RecipeMistake{entry, "There is no '" + entry.key + "' here." + SuggestName(entry.key, possible)};
}

std::vector<RecipeValue> RecipeValue::GetItems(size_t least, size_t most, const std::string& form) const {
    if (!IsList() || m_Text->children.size() < least || m_Text->children.size() > most) FailToBe(form);
    std::vector<RecipeValue> items;
    for (const TextNode& item : m_Text->children) items.emplace_back(item, *m_Names);
    return items;
}

float RecipeValue::GetNumber() const {
    constexpr float kLargest = 1e6f;
    const std::string_view text = m_Text->scalar;
    float number = 0;
    const auto [end, error] = std::from_chars(text.begin(), text.end(), number);
    if (error != std::errc() || end != text.end() || !(std::abs(number) <= kLargest)) FailToBe("a number");
    return number;
}

int RecipeValue::GetCount(int least, int most) const {
    const int count = static_cast<int>(GetNumber());
    if (static_cast<float>(count) != GetNumber() || count < least || count > most)
        Fail(FormatString("Expected a whole number from %d to %d.", least, most));
    return count;
}

bool RecipeValue::GetTruth() const {
    if (m_Text->scalar != "true" && m_Text->scalar != "false") FailToBe("true or false");
    return m_Text->scalar == "true";
}

int RecipeValue::GetAxis() const {
    if (m_Text->scalar != "x" && m_Text->scalar != "y" && m_Text->scalar != "z") FailToBe("x, y or z");
    return m_Text->scalar[0] - 'x';
}

Vector2f RecipeValue::GetPair() const {
    const std::vector<RecipeValue> items = GetItems(2, 2, "two numbers");
    return {items[0].GetNumber(), items[1].GetNumber()};
}

Vector3f RecipeValue::GetPoint() const {
    const std::vector<RecipeValue> items = GetItems(2, 3, "[x, y, z]");
    return {items[0].GetNumber(), items[1].GetNumber(), items.size() > 2 ? items[2].GetNumber() : 0};
}

std::vector<Vector3f> RecipeValue::GetPoints(size_t least, size_t most) const {
    std::vector<Vector3f> points;
    for (const RecipeValue& item : GetItems(least, most, FormatString("%zu to %zu points", least, most)))
        points.push_back(item.GetPoint());
    return points;
}

Vector3f RecipeValue::GetSize() const {
    if (!IsList()) return Vector3f::kOne * GetNumber();
    GetItems(3, 3, "a number or [x, y, z]");
    return GetPoint();
}

ColorRGBAf RecipeValue::GetColor() const {
    const std::optional<ColorRGBA32> color = ParseHexColor(m_Text->scalar);
    if (!color) FailToBe("a colour like e4572e");
    return ColorRGBAf::FromRGBA32(*color);
}

float RecipeValue::GetNumber(std::string_view key, float otherwise) const {
    const std::optional<RecipeValue> entry = Find(key);
    return entry ? entry->GetNumber() : otherwise;
}

int RecipeValue::GetCount(std::string_view key, int least, int most, int otherwise) const {
    const std::optional<RecipeValue> entry = Find(key);
    return entry ? entry->GetCount(least, most) : otherwise;
}

bool RecipeValue::IsSet(std::string_view key) const {
    const std::optional<RecipeValue> entry = Find(key);
    return entry && entry->GetTruth();
}

TextNode ReadLikedFile(const RecipeValue& like, const std::string& extension, const ImportedFile& file) {
    const TextNode& name = like.GetText();
    for (std::string folder = *name.file; !folder.empty();) {
        folder = GetParentPath(folder);
        const std::string path = JoinPath(folder, AddExtension(name.scalar, extension));
        if (std::string bytes; file.ReadOtherFile(bytes, path)) {
            TextNode text = ParseText(bytes, path, file.errors);
            if (text.kind == TextNode::Kind::Null) like.Fail("'" + name.scalar + "' can't be read.");
            return text;
        }
    }
    like.Fail("There is no " + extension + " '" + name.scalar + "'.");
}

} // namespace Nuvak
