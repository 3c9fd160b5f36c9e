#include "Runtime/GUI/TextEditingState.h"

#include "Runtime/GUI/GUIGeometry.h"
#include "Runtime/Input/InputManager.h"
#include "Runtime/Utilities/LogReporter.h"
#include "Runtime/Utilities/Unicode.h"

#include <algorithm>
#include <cctype>

namespace Nuvak {

using enum TextEditCommand;

namespace {

constexpr float kFarAway = 1e6f;

constexpr std::pair<std::string_view, TextEditCommand> kKeyBindings[] = {
    {"left", CursorLeft},
    {"right", CursorRight},
    {"up", CursorUp},
    {"down", CursorDown},
    {"home", CursorVisualLineStart},
    {"end", CursorVisualLineEnd},
    {"^left", CursorWordBack},
    {"^right", CursorWordAhead},
    {"^up", CursorParagraphBack},
    {"^down", CursorParagraphAhead},
    {"^home", CursorTextStart},
    {"^end", CursorTextEnd},
    {"pgup", CursorTextStart},
    {"pgdown", CursorTextEnd},
    {"#left", ExtendLeft},
    {"#right", ExtendRight},
    {"#up", ExtendUp},
    {"#down", ExtendDown},
    {"#home", ExpandVisualLineStart},
    {"#end", ExpandVisualLineEnd},
    {"#^left", ExtendWordBack},
    {"#^right", ExtendWordAhead},
    {"#^up", ExtendParagraphBack},
    {"#^down", ExtendParagraphAhead},
    {"#^home", ExtendTextStart},
    {"#^end", ExtendTextEnd},
    {"#pgup", ExtendTextStart},
    {"#pgdown", ExtendTextEnd},
    {"delete", DeleteAhead},
    {"backspace", DeleteBack},
    {"#backspace", DeleteBack},
    {"^delete", DeleteSpanAhead},
    {"^backspace", DeleteSpanBack},
    {"^a", SelectWhole},
    {"#^a", DropSelection},
    {"^x", CutToBuffer},
    {"^c", CopyToBuffer},
    {"^v", PasteFromBuffer},
    {"#delete", CutToBuffer},
    {"^insert", CopyToBuffer},
    {"#insert", PasteFromBuffer},
    {"^d", DeleteAhead},
    {"^h", DeleteBack},
    {"^b", CursorLeft},
    {"^f", CursorRight},
    {"%left", CursorLineStart},
    {"%right", CursorLineEnd},
};

enum CharacterClass { kWordChar, kSymbolChar, kSpaceChar };

CharacterClass ClassifyChar(char32_t c) {
    if (c == ' ' || (c >= '\t' && c <= '\r') || c == U'\u00A0') return kSpaceChar;
    if (c < 0x80) return std::isalnum(static_cast<int>(c)) || c == '\'' ? kWordChar : kSymbolChar;
    const bool isSymbol = c < U'À' || c == U'×' || c == U'÷' || (c >= 0x2000 && c < 0x2C00);
    return isSymbol ? kSymbolChar : kWordChar;
}

bool IsControlCharacter(char32_t c) { return c < ' ' || (c >= 0x7F && c < 0xA0); }

} // namespace

void TextEditingState::OnFocus() { Execute(options.multiline ? CursorTextStart : SelectWhole); }

void TextEditingState::ClampIndices() {
    cursorIndex = std::clamp(cursorIndex, 0, GetLength());
    selectIndex = std::clamp(selectIndex, 0, GetLength());
    altCursorIndex = std::min(altCursorIndex, GetLength());
    m_DragOrigin = std::min(m_DragOrigin, GetLength());
}

void TextEditingState::Snapshot() {
    m_Saved.text = text;
    m_Saved.cursorIndex = cursorIndex;
    m_Saved.selectIndex = selectIndex;
}

void TextEditingState::Restore() {
    text = m_Saved.text;
    cursorIndex = m_Saved.cursorIndex;
    selectIndex = m_Saved.selectIndex;
}

// Commands

bool TextEditingState::ProcessKey(const Event& event) {
    static const auto keys = [] {
        std::array<Event, std::size(kKeyBindings)> parsed;
        std::ranges::transform(kKeyBindings, parsed.begin(),
                               [](auto& binding) { return Event::ParseKeyEvent(binding.first); });
        return parsed;
    }();
    const auto key = std::ranges::find(keys, event);
    if (key == keys.end()) return false;
    Execute(kKeyBindings[key - keys.begin()].second);
    return true;
}

bool TextEditingState::Execute(TextEditCommand command) {
    ClampIndices();
    if (MoveCursor(command) || ExtendSelection(command)) {
        altCursorIndex = kNoAltCursor;
        m_IsWordJustSelected = false;
        ClampIndices();
        return false;
    }
    switch (command) {
    case DeleteAhead: return DeleteUpTo(cursorIndex + 1);
    case DeleteBack: return DeleteUpTo(cursorIndex - 1);
    case DeleteSpanAhead: return DeleteUpTo(SpanEndAfter(cursorIndex));
    case DeleteSpanBack: return DeleteUpTo(SpanStartBefore(cursorIndex));
    case CutToBuffer:
        if (options.mask) return false; // it couldn't be pasted back
        CopySelection();
        return DeleteSelection();
    case CopyToBuffer: CopySelection(); return false;
    case PasteFromBuffer: return Paste();
    default: ReportWarning("Unimplemented: " + std::to_string(static_cast<int>(command))); return false;
    }
}

/// False for a command of another kind.
bool TextEditingState::MoveCursor(TextEditCommand command) {
    const int earlier = GetEarlierEnd(), later = GetLaterEnd();
    switch (command) {
    case CursorLeft: MoveTo(HasSelection() ? earlier : earlier - 1); break;
    case CursorRight: MoveTo(HasSelection() ? later : later + 1); break;
    case CursorUp: MoveTo(GetIndexAbove(later)); break;
    case CursorDown: MoveTo(GetIndexBelow(earlier)); break;
    case CursorLineStart: MoveTo(LineStartOf(earlier)); break;
    case CursorLineEnd: MoveTo(LineEndOf(later)); break;
    case CursorTextStart: MoveTo(0); break;
    case CursorTextEnd: MoveTo(GetLength()); break;
    case CursorVisualLineStart: MoveTo(VisualLineStartOf(earlier)); break;
    case CursorVisualLineEnd: MoveTo(VisualLineEndOf(later)); break;
    case CursorWordBack: MoveTo(LetterWordStartBefore(earlier)); break;
    case CursorWordAhead: MoveTo(LetterWordEndAfter(later)); break;
    case CursorParagraphBack: MoveTo(LineStartOf(earlier - 1)); break;
    case CursorParagraphAhead: MoveTo(LineEndOf(later + 1)); break;
    case CursorSpanBack: MoveTo(HasSelection() ? earlier : SpanStartBefore(earlier)); break;
    case CursorSpanAhead: MoveTo(HasSelection() ? later : SpanEndAfter(later)); break;
    case DropSelection: MoveTo(cursorIndex); break;
    default: return false;
    }
    return true;
}

/// False for a command of another kind.
bool TextEditingState::ExtendSelection(TextEditCommand command) {
    const int earlier = GetEarlierEnd(), later = GetLaterEnd();
    const auto select = [&](int anchor, int cursor) { selectIndex = anchor, cursorIndex = cursor; };
    switch (command) {
    case ExtendLeft: m_IsWordJustSelected ? select(later, earlier - 1) : select(selectIndex, cursorIndex - 1); break;
    case ExtendRight: m_IsWordJustSelected ? select(earlier, later + 1) : select(selectIndex, cursorIndex + 1); break;
    case ExtendUp: cursorIndex = GetIndexAbove(cursorIndex); break;
    case ExtendDown: cursorIndex = GetIndexBelow(cursorIndex); break;
    case ExtendTextStart: cursorIndex = 0; break;
    case ExtendTextEnd: cursorIndex = GetLength(); break;
    case ExpandVisualLineStart: select(later, VisualLineStartOf(earlier)); break;
    case ExpandVisualLineEnd: select(earlier, VisualLineEndOf(later)); break;
    case ExtendVisualLineStart: cursorIndex = VisualLineStartOf(cursorIndex); break;
    case ExtendVisualLineEnd: cursorIndex = VisualLineEndOf(cursorIndex); break;
    case ExtendWordBack: ExtendUpToAnchor(LetterWordStartBefore(cursorIndex)); break;
    case ExtendWordAhead: ExtendUpToAnchor(LetterWordEndAfter(cursorIndex)); break;
    case ExtendSpanBack: cursorIndex = SpanStartBefore(cursorIndex); break;
    case ExtendSpanAhead: cursorIndex = SpanEndAfter(cursorIndex); break;
    case ExtendParagraphBack: ExtendUpToAnchor(LineStartOf(cursorIndex - 1)); break;
    case ExtendParagraphAhead: ExtendUpToAnchor(LineEndOf(cursorIndex + 1)); break;
    case SelectWhole: select(GetLength(), 0); break;
    default: return false;
    }
    return true;
}

/// A cursor that would pass the anchor stops there.
void TextEditingState::ExtendUpToAnchor(int index) {
    const bool passesAnchor = selectIndex > std::min(cursorIndex, index) && selectIndex < std::max(cursorIndex, index);
    cursorIndex = passesAnchor ? selectIndex : index;
}

// Changing the text

std::u32string_view TextEditingState::SelectedText() const {
    return std::u32string_view(text).substr(std::min(GetEarlierEnd(), GetLength()), GetLaterEnd() - GetEarlierEnd());
}

bool TextEditingState::DeleteSelection() {
    ClampIndices();
    if (!HasSelection()) return false;
    text.erase(GetEarlierEnd(), GetLaterEnd() - GetEarlierEnd());
    MoveTo(GetEarlierEnd());
    altCursorIndex = kNoAltCursor;
    return true;
}

/// A selection goes instead, when there is one.
bool TextEditingState::DeleteUpTo(int index) {
    if (!HasSelection()) selectIndex = index;
    return DeleteSelection();
}

void TextEditingState::ReplaceSelection(std::u32string_view replacement) {
    std::u32string allowed(replacement);
    std::erase_if(allowed, [&](char32_t character) { return options.refused.find(character) != options.refused.npos; });
    if (allowed.empty() && !replacement.empty()) return;

    DeleteSelection();
    if (const int room = options.maxLength - GetLength(); options.maxLength >= 0 && std::ssize(allowed) > room)
        allowed.resize(std::max(room, 0));
    text.insert(cursorIndex, allowed);
    MoveTo(cursorIndex + static_cast<int>(allowed.size()));
    altCursorIndex = kNoAltCursor;
}

void TextEditingState::CopySelection() const {
    if (!HasSelection() || options.mask) return;
    std::string selected;
    EncodeUTF8(SelectedText(), selected);
    GUIUtility::SetSystemCopyBuffer(selected);
}

bool TextEditingState::Paste() {
    std::u32string pasted;
    DecodeUTF8(GUIUtility::GetSystemCopyBuffer(), pasted);
    const auto isBreak = [](char32_t c) { return c == '\n' || c == '\t'; };
    if (!options.multiline) std::ranges::replace_if(pasted, isBreak, U' ');
    std::erase_if(pasted, [&](char32_t c) { return IsControlCharacter(c) && !isBreak(c); });
    if (pasted.empty()) return false;
    ReplaceSelection(pasted);
    return true;
}

void TextEditingState::MoveSelectionToAltCursor() {
    ClampIndices();
    const int target = std::exchange(altCursorIndex, kNoAltCursor), earlier = GetEarlierEnd(), later = GetLaterEnd();
    if (target == kNoAltCursor || (target >= earlier && target <= later)) return;
    const auto first = text.begin();
    if (target < earlier)
        std::rotate(first + target, first + earlier, first + later);
    else
        std::rotate(first + earlier, first + later, first + target);
    MoveTo(target);
}

// The pointer

void TextEditingState::MoveCursorToPoint(Vector2f point) {
    const int index = GetIndexAt(point + scrollOffset);
    if (Event::GetCurrent().HasShift())
        cursorIndex = index;
    else
        MoveTo(index);
    m_IsWordJustSelected = false;
}

void TextEditingState::SelectCurrentWord() {
    ClampIndices();
    selectIndex = ClassRunStart(cursorIndex);
    cursorIndex = ClassRunEnd(cursorIndex);
    m_IsWordJustSelected = true;
}

void TextEditingState::SelectCurrentParagraph() {
    ClampIndices();
    selectIndex = LineStartOf(selectIndex);
    cursorIndex = std::min(LineEndOf(cursorIndex) + 1, GetLength());
}

void TextEditingState::BeginDrag(DragUnit unit) {
    m_DragUnit = unit;
    m_DragOrigin = cursorIndex;
}

void TextEditingState::SelectToPoint(Vector2f point) {
    cursorIndex = GetIndexAt(point + scrollOffset);
    if (m_DragUnit == DragUnit::Characters) return;

    const bool goesBack = cursorIndex < m_DragOrigin, byRuns = m_DragUnit == DragUnit::Runs;
    const auto [first, last] = std::minmax(cursorIndex, m_DragOrigin);
    const int start = byRuns ? ClassRunStart(first) : LineStartOf(first);
    const int end = byRuns ? ClassRunEnd(last) : std::min(LineEndOf(last) + 1, GetLength());
    cursorIndex = goesBack ? start : end;
    selectIndex = goesBack ? end : start;
}

bool TextEditingState::IsOverSelection(Vector2f point) const {
    const int index = GetIndexAt(point + scrollOffset);
    return index > GetEarlierEnd() && index < GetLaterEnd();
}

// Places in the text

/// A secret is one word: where it has blanks is a part of it.
int TextEditingState::GetClass(int index) const { return options.mask ? kWordChar : ClassifyChar(text[index]); }

int TextEditingState::LetterWordEndAfter(int index) const {
    while (index < GetLength() && GetClass(index) != kWordChar) ++index;
    return index < GetLength() ? ClassRunEnd(index) : index;
}

int TextEditingState::LetterWordStartBefore(int index) const {
    while (index > 0 && GetClass(index - 1) != kWordChar) --index;
    return index > 0 ? ClassRunStart(index - 1) : 0;
}

int TextEditingState::SpanEndAfter(int index) const {
    if (index == GetLength() || options.mask) return GetLength();
    if (text[index] == '\t' || text[index] == '\n') return index + 1;
    if (GetClass(index) != kSpaceChar) index = ClassRunEnd(index);
    return index < GetLength() && text[index] == ' ' ? ClassRunEnd(index) : index;
}

int TextEditingState::SpanStartBefore(int index) const {
    if (index == 0 || options.mask) return 0;
    for (--index; index > 0 && text[index] == ' ';) --index;
    return GetClass(index) == kSpaceChar ? index : ClassRunStart(index);
}

/// Of the characters of one class around an index. Behind the text, its last character counts.
int TextEditingState::ClassRunStart(int index) const {
    index = std::max(std::min(index, GetLength() - 1), 0);
    while (index > 0 && GetClass(index - 1) == GetClass(index)) --index;
    return index;
}

int TextEditingState::ClassRunEnd(int index) const {
    while (index + 1 < GetLength() && GetClass(index + 1) == GetClass(index)) ++index;
    return std::min(index + 1, GetLength());
}

int TextEditingState::LineStartOf(int index) const {
    return index > 0 ? static_cast<int>(text.rfind('\n', index - 1) + 1) : 0;
}

int TextEditingState::LineEndOf(int index) const {
    return static_cast<int>(std::min(text.find('\n', index), text.size()));
}

// Places on the screen

GUIControlContent TextEditingState::GetShownContent() const {
    EncodeUTF8(options.mask ? m_Masks.assign(text.size(), options.mask) : text, m_ShownText);
    return {m_ShownText, options.image};
}

Vector2f TextEditingState::GetPixelOf(int index) const {
    return style->GetCursorPixelPosition(position, GetShownContent(), index);
}

int TextEditingState::GetIndexAt(Vector2f point) const {
    if (!options.multiline) point.y = GetPixelOf(0).y; // the field is higher than its line
    return style->GetCursorStringIndex(position, GetShownContent(), point);
}

int TextEditingState::VisualLineStartOf(int index) const { return GetIndexAt({-kFarAway, GetPixelOf(index).y}); }
int TextEditingState::VisualLineEndOf(int index) const { return GetIndexAt({kFarAway, GetPixelOf(index).y}); }

int TextEditingState::GetIndexAbove(int index) const {
    return options.multiline ? GetIndexAt(GetPixelOf(index) - Vector2f{0, 1}) : 0;
}

int TextEditingState::GetIndexBelow(int index) const {
    return options.multiline ? GetIndexAt(GetPixelOf(index) + Vector2f{0, style->GetLineHeight()}) : GetLength();
}

void TextEditingState::ScrollToCursor() {
    const Rectf room = style->padding.Remove(position);
    const Vector2f cursorSize = {1, style->GetLineHeight()};
    const Vector2f cursor = GetPixelOf(cursorIndex) - GetCorner(room);
    const Vector2f textSize = {style->wordWrap ? 0
                                               : style->CalcSize(GetShownContent()).x - style->padding.GetHorizontal(),
                               options.multiline ? GetPixelOf(GetLength()).y - GetPixelOf(0).y + cursorSize.y : 0};
    for (const GUIAxis& axis : {kHorizontalAxis, kVerticalAxis}) {
        const auto along = axis.component;
        const float surplus = textSize.*along - room.*axis.length;
        const float least = cursor.*along + cursorSize.*along - room.*axis.length;
        const float scroll = std::max(std::min({scrollOffset.*along, cursor.*along, surplus}), least);
        scrollOffset.*along = surplus > 0 ? scroll : 0;
    }
}

void TextEditingState::RenderWithCursor() {
    // What an input method is still putting together shows in place of the selection, for this picture only.
    InputManager& input = GetInputManager();
    Snapshot();
    const bool isComposing = !input.GetCompositionString().empty();
    if (isComposing) {
        std::u32string composition;
        DecodeUTF8(input.GetCompositionString(), composition);
        const int start = GetEarlierEnd();
        ReplaceSelection(composition);
        selectIndex = start;
    }
    ScrollToCursor();
    input.SetCompositionCursorPos(
        GUIUtility::GUIToScreenPoint(GetPixelOf(selectIndex) - scrollOffset + Vector2f{0, style->GetLineHeight()}));

    m_ScrolledStyle = *style;
    m_ScrolledStyle.contentOffset -= scrollOffset;
    m_ScrolledStyle.clipOffset += scrollOffset;
    m_ScrolledStyle.DrawWithTextSelection(position, GetShownContent(), controlID, selectIndex, cursorIndex,
                                          isComposing);
    if (altCursorIndex != kNoAltCursor) m_ScrolledStyle.DrawCursor(position, GetShownContent(), altCursorIndex);
    Restore();
}

} // namespace Nuvak
