#include "Runtime/GUI/GUISkin.h"

#include "Runtime/GUI/GUIState.h"
#include "Runtime/Scripting/ImplementScript.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Text.h"

#include <ranges>

namespace Nuvak {

namespace {

struct StyleField {
    GUIStyle GUISkin::*style;
    const char* name;
};

constexpr StyleField kStyleFields[] = {
    {&GUISkin::box, "box"},
    {&GUISkin::button, "button"},
    {&GUISkin::toggle, "toggle"},
    {&GUISkin::label, "label"},
    {&GUISkin::textField, "textField"},
    {&GUISkin::textArea, "textArea"},
    {&GUISkin::window, "window"},
    {&GUISkin::horizontalSlider, "horizontalSlider"},
    {&GUISkin::horizontalSliderThumb, "horizontalSliderThumb"},
    {&GUISkin::verticalSlider, "verticalSlider"},
    {&GUISkin::verticalSliderThumb, "verticalSliderThumb"},
    {&GUISkin::horizontalScrollbar, "horizontalScrollbar"},
    {&GUISkin::horizontalScrollbarThumb, "horizontalScrollbarThumb"},
    {&GUISkin::horizontalScrollbarLeftButton, "horizontalScrollbarLeftButton"},
    {&GUISkin::horizontalScrollbarRightButton, "horizontalScrollbarRightButton"},
    {&GUISkin::verticalScrollbar, "verticalScrollbar"},
    {&GUISkin::verticalScrollbarThumb, "verticalScrollbarThumb"},
    {&GUISkin::verticalScrollbarUpButton, "verticalScrollbarUpButton"},
    {&GUISkin::verticalScrollbarDownButton, "verticalScrollbarDownButton"},
    {&GUISkin::scrollView, "scrollView"},
};

bool HasName(const GUIStyle& style, std::string_view start, std::string_view end) {
    const std::string_view name = style.name;
    return name.size() == start.size() + end.size() && CompareNoCase(name.substr(0, start.size()), start) == 0 &&
           CompareNoCase(name.substr(start.size()), end) == 0;
}

} // namespace

GUISkin::GUISkin() { NameStyles(); }

void GUISkin::NameStyles() {
    for (const auto& [style, name] : kStyleFields) (this->*style).name = name;
}

const GUIStyle* GUISkin::FindStyle(std::string_view name, std::string_view suffix) const {
    for (const GUIStyle& style : customStyles | std::views::reverse)
        if (HasName(style, name, suffix)) return &style;
    for (const StyleField& field : kStyleFields)
        if (HasName(this->*field.style, name, suffix)) return &(this->*field.style);
    return nullptr;
}

const GUIStyle& GUISkin::GetStyle(std::string_view name, std::string_view suffix) const {
    if (const GUIStyle* const style = FindStyle(name, suffix)) return *style;
    const GUIPass* const pass = FindGUIPass();
    ReportWarning("Unable to find style '" + std::string(name) + std::string(suffix) + "' in skin '" +
                  std::string(GetName()) + "' " + std::string(pass ? GetEventTypeName(pass->event.GetType()) : ""));
    return GetErrorStyle();
}

const GUIStyle& GUISkin::GetErrorStyle() {
    static const GUIStyle error = [] {
        GUIStyle style;
        style.normal.textColor = ColorRGBAf::kRed;
        style.stretchHeight = true;
        return style;
    }();
    return error;
}

template <class TransferFunction> void GUISettings::Transfer(TransferFunction& transfer) {
    transfer.Transfer(doubleClickSelectsWord, "doubleClickSelectsWord");
    transfer.Transfer(tripleClickSelectsLine, "tripleClickSelectsLine");
    transfer.Align();
    transfer.Transfer(cursorColor, "cursorColor");
    transfer.Transfer(cursorFlashSpeed, "cursorFlashSpeed");
    transfer.Transfer(selectionColor, "selectionColor");
}

template <class TransferFunction> void GUISkin::Transfer(TransferFunction& transfer) {
    transfer.Transfer(font, "font");
    for (const auto& [style, name] : kStyleFields) transfer.Transfer(this->*style, name);
    transfer.Transfer(customStyles, "customStyles");
    transfer.Transfer(settings, "settings");
    if constexpr (TransferFunction::kIsReading) NameStyles();
}

} // namespace Nuvak

using Nuvak::GUISkin;
IMPLEMENT_SCRIPT(GUISkin)
