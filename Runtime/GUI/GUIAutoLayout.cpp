#include "Runtime/GUI/GUIAutoLayout.h"

#include "Runtime/GUI/GUIState.h"

namespace Nuvak {

namespace GUIAutoLayout {
namespace {

LayoutTree& GetTree() { return GetGUIPass().owner->layout; }

/// Adds an entry in the layout event. Answers with its place in the others.
template <class Add> Rectf TakePlace(Add add) {
    LayoutTree& tree = GetTree();
    if (Event::GetCurrent().type == kLayoutEvent) add(tree);
    return tree.TakeNextPlace();
}

void AddSpace(float pixels, float stretch) {
    TakePlace([&](LayoutTree& tree) {
        LayoutEntry space;
        space.kind = LayoutEntry::kSpace;
        space.spans[tree.GetOpenAxis()] = {.min = pixels, .max = pixels, .stretch = stretch};
        tree.Add(space);
    });
}

void BeginGroup(LayoutEntry::Kind kind, const GUIStyle& style, LayoutOptions options, const Rectf& position = {}) {
    const Rectf place = TakePlace([&](LayoutTree& tree) {
        LayoutEntry group(kind, style);
        group.rect = position;
        group.ApplyOptions(options);
        tree.Add(group);
    });
    if (!style.IsNone()) GUI::Box(place, {}, style);
}

} // namespace

Rectf GetRect(const GUIControlContent& content, const GUIStyle& style, LayoutOptions options) {
    return TakePlace([&](LayoutTree& tree) {
        LayoutEntry entry(LayoutEntry::kControl, style, style.CalcSize(content));
        const bool wraps = style.wordWrap && !content.text.empty() && style.fixedHeight == 0;
        if (wraps && style.fixedWidth == 0) entry.spans[0].min = 0;
        if (wraps) entry.spans[1] = {0, kInfinity, entry.spans[1].stretch};
        entry.ApplyOptions(options);
        if (wraps)
            tree.AddWrapped(entry, content, style);
        else
            tree.Add(entry);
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

} // namespace Nuvak
