// What controls show. These records own nothing: they are made in the call of a control, of whatever stands there.
//
//     GUI::Button(place, "Save");
//     GUI::Button(place, SaveIcon);
//     GUI::Label(place, {SaveIcon, "Saves the level"});
#pragma once

#include "Runtime/Graphics/Texture.h"

#include <concepts>
#include <initializer_list>
#include <ranges>
#include <string_view>

namespace Nuvak {

struct GUIControlContent {
    std::string_view text;
    const Texture* image = nullptr;
    std::string_view tooltip; ///< a label publishes it while the pointer is over it

    GUIControlContent() = default;
    template <std::convertible_to<std::string_view> Text> GUIControlContent(const Text& text) : text(text) {}
    template <std::convertible_to<const Texture*> Image>
    GUIControlContent(const Image& image, std::string_view tooltip = {}) : image(image), tooltip(tooltip) {}
    GUIControlContent(std::string_view text, const Texture* image, std::string_view tooltip = {})
        : text(text), image(image), tooltip(tooltip) {}

    bool IsEmpty() const { return text.empty() && !image; }
    /// Of the text.
    int GetHashCode() const;
};

/// The cells of a button grid: a list in braces, or any array of texts, pictures or contents.
class GUIContentList {
public:
    template <std::ranges::contiguous_range Array>
    requires std::convertible_to<std::ranges::range_reference_t<Array>, GUIControlContent>
    GUIContentList(const Array& array)
        : m_Items(std::ranges::data(array)), m_Count(static_cast<int>(std::ranges::size(array))),
          m_Convert([](const void* items, int index) -> GUIControlContent {
              return static_cast<const std::ranges::range_value_t<Array>*>(items)[index];
          }) {}
    GUIContentList(std::initializer_list<GUIControlContent> list)
        : GUIContentList(std::ranges::subrange(list.begin(), list.end())) {}

    int GetCount() const { return m_Count; }
    GUIControlContent operator[](int index) const { return m_Convert(m_Items, index); }

private:
    const void* m_Items;
    int m_Count;
    GUIControlContent (*m_Convert)(const void* items, int index);
};

} // namespace Nuvak
