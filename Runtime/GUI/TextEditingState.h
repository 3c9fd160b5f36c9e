// The text of a field while it is edited: a cursor, the anchor of the selection, and what keys and the pointer do to
// them. The field fills in the text and its own look at each call. Indices count characters, not bytes.
#pragma once

#include "Runtime/GUI/GUI.h"

namespace Nuvak {

/// A word is made of letters and digits. A span is a run of those, or of symbols, with the blanks behind it. A line or
/// paragraph ends at a line feed, a visual line also where it is wrapped. "Extend" moves the cursor and leaves the
/// anchor; "Expand" moves the end of the selection that is nearer.
enum class TextEditCommand {
    CursorLeft,
    CursorRight,
    CursorUp,
    CursorDown,
    CursorLineStart,
    CursorLineEnd,
    CursorTextStart,
    CursorTextEnd,
    CursorVisualLineStart = 10,
    CursorVisualLineEnd,
    CursorWordBack,
    CursorWordAhead,
    CursorParagraphAhead,
    CursorParagraphBack,
    CursorSpanAhead,
    CursorSpanBack,
    ExtendLeft,
    ExtendRight,
    ExtendUp,
    ExtendDown,
    ExtendTextStart,
    ExtendTextEnd,
    ExpandVisualLineStart = 26,
    ExpandVisualLineEnd,
    ExtendVisualLineStart,
    ExtendVisualLineEnd,
    ExtendWordBack,
    ExtendWordAhead,
    ExtendSpanBack,
    ExtendSpanAhead,
    ExtendParagraphBack,
    ExtendParagraphAhead,
    DeleteAhead,
    DeleteBack,
    DeleteSpanBack,
    DeleteSpanAhead,
    CutToBuffer,
    CopyToBuffer,
    PasteFromBuffer,
    SelectWhole,
    DropSelection,
};

class TextEditingState : public GUIControlState {
public:
    /// What a drag selects.
    enum class DragUnit { Characters, Runs, Lines };
    static constexpr int kNoAltCursor = -1;

    std::u32string text;
    TextFieldOptions options;
    Rectf position;
    const GUIStyle* style = &GUIStyle::GetNone();
    int controlID = 0;

    int cursorIndex = 0;
    int selectIndex = 0;               ///< the anchor; at the cursor while nothing is selected
    int altCursorIndex = kNoAltCursor; ///< where a dragged selection would be dropped
    Vector2f scrollOffset;

    void OnFocus() override;
    void OnLostFocus() override { scrollOffset = {}; }

    void ClampIndices();
    /// Keeps the text and the selection, and goes back to them.
    void Snapshot();
    void Restore();
    bool DiffersFromSnapshot() const { return text != m_Saved.text; }

    /// False for a key without a command.
    bool ProcessKey(const Event& event);
    /// Answers whether the text has changed.
    bool Execute(TextEditCommand command);

    bool HasSelection() const { return cursorIndex != selectIndex; }
    std::u32string_view SelectedText() const;
    static bool CanPaste() { return !GUIUtility::GetSystemCopyBuffer().empty(); }
    bool DeleteSelection();
    /// By as much of a text as the options allow. One of refused characters alone changes nothing.
    void ReplaceSelection(std::u32string_view replacement);
    void InsertChar(char32_t character) { ReplaceSelection({&character, 1}); }

    // Points count like `position`.

    /// With Shift held, it selects from there to the cursor.
    void MoveCursorToPoint(Vector2f point);
    void SelectCurrentWord();
    void SelectCurrentParagraph();
    /// The drag starts at the cursor.
    void BeginDrag(DragUnit unit);
    void SelectToPoint(Vector2f point);
    bool IsOverSelection(Vector2f point) const;
    void MoveAltCursorToPoint(Vector2f point) { altCursorIndex = GetIndexAt(point + scrollOffset); }
    void MoveSelectionToAltCursor();

    /// As the user sees it. Valid until the next call.
    GUIControlContent GetShownContent() const;
    /// Draws the field in the repaint event, scrolled so that the cursor is in sight.
    void RenderWithCursor();

private:
    int GetLength() const { return static_cast<int>(text.size()); }
    int GetEarlierEnd() const { return std::min(cursorIndex, selectIndex); }
    int GetLaterEnd() const { return std::max(cursorIndex, selectIndex); }
    void MoveTo(int index) { cursorIndex = selectIndex = index; }
    bool MoveCursor(TextEditCommand command);
    bool ExtendSelection(TextEditCommand command);
    void ExtendUpToAnchor(int index);
    bool DeleteUpTo(int index);
    void CopySelection() const;
    bool Paste();

    // In the text.
    int GetClass(int index) const;
    int LetterWordEndAfter(int index) const;
    int LetterWordStartBefore(int index) const;
    int SpanEndAfter(int index) const;
    int SpanStartBefore(int index) const;
    int ClassRunStart(int index) const;
    int ClassRunEnd(int index) const;
    int LineStartOf(int index) const;
    int LineEndOf(int index) const;

    // On the screen, as if the field weren't scrolled.
    Vector2f GetPixelOf(int index) const;
    int GetIndexAt(Vector2f point) const;
    int VisualLineStartOf(int index) const;
    int VisualLineEndOf(int index) const;
    int GetIndexAbove(int index) const;
    int GetIndexBelow(int index) const;
    void ScrollToCursor();

    struct {
        std::u32string text;
        int cursorIndex = 0, selectIndex = 0;
    } m_Saved;
    DragUnit m_DragUnit = DragUnit::Characters;
    int m_DragOrigin = 0;
    bool m_IsWordJustSelected = false; // then it can be extended at either end

    // Only their memory is kept.
    mutable std::u32string m_Masks;
    mutable std::string m_ShownText;
    GUIStyle m_ScrolledStyle;
};

} // namespace Nuvak
