#include "Runtime/GUI/GUIAutoLayout.h"

#include "Runtime/GUI/GUIState.h"

namespace GUIAutoLayout {
namespace {

LayoutTree& GetTree() { return GetGUIPass().owner->layout; }

/// Adds the entry in the layout event. Answers with its place in the others.
template <class Describe> Rectf TakePlace(Describe describe) {
    LayoutTree& tree = GetTree();
    if (Event::GetCurrent().type == kLayoutEvent) tree.Add(describe());
    return tree.TakeNextPlace();
}

void AddSpace(float pixels, float stretch) {
    TakePlace([&] {
        LayoutEntry space;
        space.kind = LayoutEntry::kSpace;
        space.spans[GetTree().GetOpenAxis()] = {.min = pixels, .max = pixels, .stretch = stretch};
        return space;
    });
}

void BeginGroup(LayoutEntry::Kind kind, const GUIStyle& style, LayoutOptions options, const Rectf& position = {}) {
    const Rectf place = TakePlace([&] {
        LayoutEntry group(kind, style);
        group.rect = position;
        group.ApplyOptions(options);
        return group;
    });
    if (!style.IsNone()) GUI::Box(place, {}, style);
}

} // namespace

Rectf GetRect(const GUIControlContent& content, const GUIStyle& style, LayoutOptions options) {
    return TakePlace([&] {
        LayoutEntry entry(LayoutEntry::kControl, style, style.CalcSize(content));
        entry.ApplyOptions(options);
        return entry;
    });
}

void Space(float pixels) { AddSpace(pixels, 0); }
void FlexibleSpace() { AddSpace(0, 10000); }

void BeginRow(const GUIStyle& style, LayoutOptions options) { BeginGroup(LayoutEntry::kRow, style, options); }
void BeginColumn(const GUIStyle& style, LayoutOptions options) { BeginGroup(LayoutEntry::kColumn, style, options); }

void BeginArea(const Rectf& position, const GUIStyle& style) {
    BeginGroup(LayoutEntry::kArea, style, {Width(position.width), Height(position.height)}, position);
}

void EndGroup() {
    if (Event::GetCurrent().type == kLayoutEvent) GetTree().CloseGroup();
}

} // namespace GUIAutoLayout
