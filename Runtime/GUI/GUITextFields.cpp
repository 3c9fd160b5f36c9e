// Text fields: which events reach the editor of their text.
#include "Platform/KeyCodes.h"
#include "Runtime/GUI/GUI.h"
#include "Runtime/GUI/GUIState.h"
#include "Runtime/GUI/TextEditingState.h"
#include "Runtime/Utilities/Unicode.h"

namespace Nuvak {

namespace GUI {
namespace {

bool Press(TextEditingState& editor, const Event& event) {
    if (!Contains(editor.position, event.mousePosition)) return false;
    GUIUtility::SetHotControl(editor.controlID);
    if (GUIUtility::GetKeyboardControl() != editor.controlID) GUIUtility::SetKeyboardControl(editor.controlID);
    editor.MoveCursorToPoint(event.mousePosition);

    using enum TextEditingState::DragUnit;
    const GUISettings& settings = GetSkin().settings;
    const bool selectsWord = event.clickCount == 2 && settings.doubleClickSelectsWord;
    const bool selectsLine = event.clickCount >= 3 && settings.tripleClickSelectsLine;
    editor.BeginDrag(selectsWord ? Runs : selectsLine ? Lines : Characters);
    if (selectsWord) editor.SelectCurrentWord();
    if (selectsLine) editor.SelectCurrentParagraph();
    return true;
}

/// Leaves only Tab to others.
bool Type(TextEditingState& editor, const Event& event) {
    if (event.character == '\t') return false;
    if (event.keyCode == kKeyEscape || (event.character == '\n' && !editor.options.multiline))
        GUIUtility::SetKeyboardControl(0);
    else if (!editor.ProcessKey(event) && (event.character >= ' ' || event.character == '\n'))
        editor.InsertChar(event.character);
    return true;
}

/// Answers whether the event is used.
bool HandleEvent(TextEditingState& editor, const Event& event) {
    const bool isHot = GUIUtility::GetHotControl() == editor.controlID;
    const bool hasKeys = GetGUIState().ShowsFocus(editor.controlID);
    switch (event.GetTypeForControl(editor.controlID)) {
    case kMouseDownEvent: return Press(editor, event);
    case kMouseDragEvent:
        if (isHot) editor.SelectToPoint(event.mousePosition);
        return isHot;
    case kMouseUpEvent:
        if (isHot) GUIUtility::SetHotControl(0);
        return isHot;
    case kKeyDownEvent: return hasKeys && Type(editor, event);
    case kRepaintEvent:
        if (hasKeys) {
            GUIUtility::SetTextFieldInput(true);
            editor.RenderWithCursor();
        } else
            editor.style->Draw(editor.position, editor.GetShownContent(), editor.controlID);
        return false;
    default: return false;
    }
}

} // namespace

bool TextFieldCore(const Rectf& position, int controlID, std::string& text, const TextFieldOptions& options,
                   const GUIStyle& style) {
    Event& event = Event::GetCurrent();
    // The layout pass may still know the field by the ID of one that has stood there before.
    if (controlID == GUIUtility::kNoControl || event.type == kLayoutEvent) return false;
    auto& editor = GUIUtility::GetStateObject<TextEditingState>(controlID);
    DecodeUTF8(text, editor.text);
    if (options.maxLength >= 0 && std::ssize(editor.text) > options.maxLength) {
        editor.text.resize(options.maxLength);
        EncodeUTF8(editor.text, text);
    }
    editor.options = options;
    editor.position = position;
    editor.style = &style;
    editor.controlID = controlID;
    editor.ClampIndices();
    editor.Snapshot();

    if (HandleEvent(editor, event)) event.Use();
    if (!editor.DiffersFromSnapshot()) return false;
    EncodeUTF8(editor.text, text);
    SetChanged(true);
    return true;
}

bool TextField(const Rectf& position, std::string& text, const TextFieldOptions& options, const GUIStyle& style) {
    constexpr int kHint = ControlHint("TextField");
    return TextFieldCore(position, GUIUtility::GetControlID(kHint, FocusType::Keyboard, position), text, options,
                         style);
}

bool TextField(const Rectf& position, std::string& text, int maxLength, const GUIStyle& style) {
    return TextField(position, text, {.maxLength = maxLength}, style);
}

bool MultilineField(const Rectf& position, std::string& text, int maxLength, const GUIStyle& style) {
    return TextField(position, text, {.multiline = true, .maxLength = maxLength}, style);
}

bool MaskedTextField(const Rectf& position, std::string& text, char32_t mask, int maxLength, const GUIStyle& style) {
    return TextField(position, text, {.maxLength = maxLength, .mask = mask}, style);
}

} // namespace GUI

} // namespace Nuvak
