// The groups and entries of automatic layout, in one array in the order of their calls: a group is followed by all that
// is inside it. Widths and heights are worked out alike, one after the other: first each group learns from its children
// how small and how large it can be, then it shares out the room that it gets.
#pragma once

#include "Runtime/GUI/GUIStyle.h"

#include <array>
#include <initializer_list>
#include <vector>

namespace Nuvak {

enum class LayoutOptionKind {
    FixedWidth,
    FixedHeight,
    MinWidth,
    MaxWidth,
    MinHeight,
    MaxHeight,
    StretchWidth, ///< a weight: its share of the room that is left over
    StretchHeight,
    Spacing = 13, ///< between the children of a group
};

struct LayoutOption {
    LayoutOptionKind kind;
    float value;
};
using LayoutOptions = std::initializer_list<LayoutOption>;

struct LayoutEntry {
    /// An area is a column that has a place of its own, and takes none in the group around it.
    enum Kind { kControl, kSpace, kRow, kColumn, kArea };

    struct Limits {
        float min = 0, max = 0; ///< a group's maximum is 0 until an option or its children give it one
        float stretch = 0;
    };

    Kind kind = kColumn;
    std::array<Limits, 2> spans;      ///< of its width and its height
    std::array<Limits, 2> childSpans; ///< of all children together
    std::array<bool, 2> hasSizeOption = {};
    float spacing = 0;
    Rectf rect;
    size_t end = 0; ///< the index behind all that is inside it

    // From its style.
    bool hasStyle = false;
    RectInsets margin, padding;
    Vector2f fixedSize;
    Vector2f styleStretch;

    LayoutEntry() = default;
    LayoutEntry(Kind kind, const GUIStyle& style, Vector2f size = {});
    void ApplyOptions(LayoutOptions options);

    bool IsGroup() const { return kind >= kRow; }
    /// The axis along which a group lines its children up: 0 for x, 1 for y.
    size_t GetAxis() const { return kind == kRow ? 0 : 1; }
};

/// The height of a text that wraps follows from its width, which is known only when the tree is being arranged.
struct WrappedText {
    size_t entry;
    size_t root; ///< the area around it, which is arranged on its own
    GUIStyle style;
    std::string text;
    Ref<Texture> image;
};

class LayoutTree {
public:
    /// Starts a pass: a new tree for the layout event, else the places of the last one from the start.
    void Begin(bool isLayoutEvent);
    /// Else the root takes as much of the screen as it wants.
    void FitRootToWindow(const GUIStyle& style, bool hasStyle, Vector2f size);

    /// To the innermost open group. A group stays open until it is closed.
    void Add(const LayoutEntry& entry);
    /// That is as high as its text becomes, within the bounds of its height.
    void AddWrapped(const LayoutEntry& entry, const GUIControlContent& content, const GUIStyle& style);
    void CloseGroup();
    size_t GetOpenAxis() const { return m_Entries[m_OpenGroups.back()].GetAxis(); }

    /// Works the places out, at the end of the layout event.
    void Arrange();
    /// An empty one when more are asked for than were laid out.
    Rectf TakeNextPlace() { return m_Next < m_Entries.size() ? m_Entries[m_Next++].rect : Rectf(); }

    /// For debugging: a line for each entry, with its place and its limits.
    std::string ToString() const;

private:
    template <class Visit> void ForEachChild(size_t group, Visit visit);
    void Measure(size_t group, size_t axis);
    void Place(size_t index, size_t axis, float start, float length);
    void PlaceInLine(size_t group, size_t axis, float start, float length);
    void PlaceAcross(size_t group, size_t axis, float start, float length);
    /// Once their widths are known.
    void FitWrappedTexts(size_t root);

    std::vector<LayoutEntry> m_Entries;
    std::vector<WrappedText> m_WrappedTexts; // those behind m_WrappedCount only lend their memory
    size_t m_WrappedCount = 0;
    std::vector<size_t> m_OpenGroups;
    size_t m_Next = 0;
};

} // namespace Nuvak
