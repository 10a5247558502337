#pragma once

#include "gui/widgets/gui_widget.h"

namespace Kovra
{
class TextElement;

/// A line of text that the player types into a string variable. Without a length it only shows the text of its display,
/// which up and down scroll.
class TextBox final : public GUIWidget
{
public:
    static constexpr u32 kMostLength = 65535; // records that want more are refused

    TextBox() : GUIWidget(GUIType::TextBox) {}
    ~TextBox() override;

    void Draw(u32 stateMask) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool ContainsPoint(const Vector2 &point) const override;
    GUIObject *FindChildAt(const Vector2 &point) override;
    void EndEdit(bool accepted) override;
    bool OnShow(const GUIEvent &event) override;
    bool OnHide(const GUIEvent &event) override;
    bool OnRollOn(const GUIEvent &event) override;
    bool OnRollOff(const GUIEvent &event) override;
    bool OnEnableChanged(const GUIEvent &event) override { return ApplyEnableChange(event); }
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void CopyPart(const GUIObject &source, Part part) override;

    /// Starts editing. First accepts the text that is being typed into another box.
    void BeginTextBoxEdit();
    bool IsEdited() const;
    /// Ends editing, neither accepting nor cancelling the text.
    static void LeaveEdit();
    /// Does so only if the focus can move on in this direction.
    static void LeaveEdit(Direction direction);

    /// Makes room for `length` characters, 0 for a box that can't be edited, and empties the text. Returns false if out
    /// of memory.
    bool ResizeTextBuffer(u32 length);
    u32 GetMaxLength() const { return mText.IsEmpty() ? 0 : mText.GetCount() - 1; }
    const char16_t *GetText() const { return mText.IsEmpty() ? u"" : mText.GetData(); }

    /// Sets the child that displays the text. It is drawn in every state; the text of its key is the placeholder.
    void SetDisplay(u32 id);

    struct Options
    {
        bool mIsPassword = false;
        bool mShowEmpty = false; // instead of the placeholder
        bool mClosePageOnEnd = false;
        bool mNoEditOnFocus = true;
        bool mShowCaret = false;
        bool mReplaceOnFirstKey = true;
        bool mClearOnCancel = false;
        bool mClearOnAccept = false;
        bool mReeditOnCancel = false;
    };

    Options mOptions;
    GUIVariableRef mVariable;
    GUICommandBinding mCancelCommand;
    GUICommandBinding mAcceptCommand;

private:
    TextElement *FindDisplay() const;
    void LoadTextFromVariable();
    void ShowText(TextElement &display) const;
    void ShowPassword(TextElement &display) const;
    u32 ScrollText(TextElement &display, u32 inputFlags) const;
    void AbandonEdit();

    DynamicArray<char16_t> mText; // all of it is the buffer
    u32 mCaret = 0;
    u32 mDisplayId = 0;
};
}
