// Places for controls that are worked out from their sizes, in rows and columns:
//
//     GUIAutoLayout::BeginRow();
//     GUI::Label(GUIAutoLayout::GetRect("Name:", skin.label, {GUIAutoLayout::Width(80)}), "Name:");
//     GUI::TextField(GUIAutoLayout::GetRect(Name, skin.textField), Name);
//     GUIAutoLayout::EndGroup();
//
// The layout event only collects what is asked for; the event that follows gets the places, and has to ask for the
// same. Outside of all groups, places are stacked from the top of the screen or the window.
#pragma once

#include "Runtime/GUI/GUIStyle.h"
#include "Runtime/GUI/LayoutTree.h"

namespace Nuvak {

namespace GUIAutoLayout {

constexpr LayoutOption Width(float pixels) { return {LayoutOptionKind::FixedWidth, pixels}; }
constexpr LayoutOption Height(float pixels) { return {LayoutOptionKind::FixedHeight, pixels}; }

Rectf GetRect(const GUIControlContent& content, const GUIStyle& style, LayoutOptions options = {});
/// A gap along the row or the column.
void Space(float pixels);
/// One that takes what the others leave.
void FlexibleSpace();

/// A group with a style is drawn as a box.
void BeginRow(const GUIStyle& style = GUIStyle::GetNone(), LayoutOptions options = {});
void BeginColumn(const GUIStyle& style = GUIStyle::GetNone(), LayoutOptions options = {});
/// A column that fills a rectangle, apart from the group around it.
void BeginArea(const Rectf& position, const GUIStyle& style = GUIStyle::GetNone());
void EndGroup();

} // namespace GUIAutoLayout

} // namespace Nuvak
