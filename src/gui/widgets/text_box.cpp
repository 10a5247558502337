#include "gui/widgets/text_box.h"

#include "core/containers/resize_array.h"
#include "core/input/text_entry.h"
#include "core/text/wide_text.h"
#include "core/time/frame_timer.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/draw2d/fonts.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/text_element.h"
#include "gui/gui.h"
#include "gui/widgets/list_widget.h"
#include "gui/widgets/value_widget.h"

#include <algorithm>

namespace Kovra
{
/// Whose buffer the text entry writes to. An id won't do: a page that is read again has the same ones.
static TextBox *sEditedBox;

TextBox::~TextBox()
{
    AbandonEdit();
}

bool TextBox::IsEdited() const
{
    return sEditedBox == this;
}

/// Ends the text entry. Call it before the buffer is freed.
void TextBox::AbandonEdit()
{
    if (IsEdited())
    {
        sEditedBox = nullptr;
        SetEditedWidget(0);
        EndTextEntry();
    }
}

void TextBox::LeaveEdit(Direction direction)
{
    if (sEditedBox && sEditedBox->FindNeighbour(direction) != 0)
    {
        LeaveEdit();
    }
}

void TextBox::LeaveEdit()
{
    if (TextBox *box = sEditedBox)
    {
        box->AbandonEdit();
        box->mVariable.WriteBoundText(box->GetText());
        box->ChangeWidgetState(box->IsRolledOn() ? kStateHighlighted : kStateDefault);
        if (const MenuPage *page = box->GetRootPage(); page && box->mOptions.mClosePageOnEnd)
        {
            CloseMenuPage(page->GetId());
        }
    }
}

bool TextBox::ResizeTextBuffer(u32 length)
{
    AbandonEdit();
    mText.TruncateArray(0);
    const u32 size = length > 0 ? std::min(length, kMostLength) + 1 : 0;
    return ResizeArray(mText, size);
}

TextElement *TextBox::FindDisplay() const
{
    return AsText(FindChildById(mDisplayId));
}

void TextBox::SetDisplay(u32 id)
{
    mDisplayId = id;
    if (TextElement *display = FindDisplay())
    {
        display->SetFlag(kAllWidgetStates, true);
    }
}

void TextBox::LoadTextFromVariable()
{
    if (mVariable.IsBound() && !mText.IsEmpty())
    {
        const char16_t *text = mVariable.GetBoundText();
        CopyWideStringBounded(mText.GetData(), text ? text : u"", mText.GetCount());
    }
}

void TextBox::BeginTextBoxEdit()
{
    if (mText.IsEmpty() || IsEdited())
    {
        return;
    }
    EndTextEdit(true);
    if (GetEditedWidget() != 0)
    {
        return; // a command of that box has begun another edit
    }
    AssignUniqueId();
    sEditedBox = this;
    SetEditedWidget(GetId());
    BeginTextEntry(mText.GetData(), GetMaxLength(), &mCaret, mOptions.mReplaceOnFirstKey);
    ChangeWidgetState(kStateEditing);
}

void TextBox::EndEdit(bool accepted)
{
    sEditedBox = nullptr;
    mVariable.WriteBoundText(GetText());
    RunGUICommand(accepted ? mAcceptCommand : mCancelCommand, nullptr);
    LoadTextFromVariable(); // what it has made of the text
    if ((accepted ? mOptions.mClearOnAccept : mOptions.mClearOnCancel) && !mText.IsEmpty())
    {
        mText[0] = 0;
    }
    const MenuPage *page = GetRootPage();
    if (page && mOptions.mClosePageOnEnd)
    {
        CloseMenuPage(page->GetId());
    }
    if (!accepted && mOptions.mReeditOnCancel && page && page->GetState() != kPageClosed &&
        !page->IsTransitionClosing())
    {
        return BeginTextBoxEdit();
    }
    ChangeWidgetState(IsRolledOn() ? kStateHighlighted : kStateDefault);
}

void TextBox::ShowPassword(TextElement &display) const
{
    constexpr u32 kMostStars = 63;
    constexpr u32 kStarsAtRest = 8; // they don't tell the length
    const u32 length = GetWideTextLength(GetText());
    char16_t stars[kMostStars + 1] = {};
    std::fill_n(stars, IsEdited() ? std::min(length, kMostStars) : length > 0 ? kStarsAtRest : 0, u'*');
    display.SetTextElementText(stars);
}

/// Returns how many characters must be hidden at the front to keep the caret visible. Text that doesn't fit behind it
/// is cut off.
static u32 CountHiddenByCaret(const TextElement &display, const char16_t *text, u32 caret)
{
    if (display.mTextFlags & kTextWrap)
    {
        return 0;
    }
    SelectFont(FindFontByHash(display.mFontName));
    const f32 room = GetRectWidth(display.mDesignRect) - MeasureLineWidth(u"_...", display.mSize);
    u32 hidden = 0;
    while (hidden < caret && MeasureLineWidth(text + hidden, display.mSize, caret - hidden, display.mTextFlags) > room)
    {
        ++hidden;
    }
    return hidden;
}

void TextBox::ShowText(TextElement &display) const
{
    const u32 length = GetWideTextLength(GetText());
    const u32 caret = std::min(mCaret, length);
    const u32 hidden = IsEdited() ? CountHiddenByCaret(display, GetText(), caret) : 0;
    display.mCaret = mOptions.mShowCaret && IsEdited() ? static_cast<i32>(caret - hidden) : -1;
    if (length > 0 || mOptions.mShowEmpty)
    {
        display.SetTextElementText(GetText() + hidden);
    }
    else
    {
        display.ClearTextElementText();
    }
}

void TextBox::Draw(u32 stateMask)
{
    if (TextElement *display = mText.IsEmpty() ? nullptr : FindDisplay())
    {
        mOptions.mIsPassword ? ShowPassword(*display) : ShowText(*display);
    }
    GUIWidget::Draw(stateMask);
}

/// Returns the height of the text that doesn't fit, in design units.
static f32 MeasureOverflow(const TextElement &display)
{
    SelectFont(FindFontByHash(display.mFontName));
    const Rect &place = display.mDesignRect;
    const f32 height =
        MeasureTextHeight(display.GetShownText(), place, display.mLineSpacing, display.mSize, kTextInRect | kTextWrap);
    return std::max(height - GetRectHeight(place), 0.0f);
}

u32 TextBox::ScrollText(TextElement &display, u32 inputFlags) const
{
    constexpr f32 kSpeed = 60; // designed units a second
    const u32 held = inputFlags & (kInputUpHeld | kInputDownHeld);
    const f32 step = held == 0 ? 0 : kSpeed * gFrameTimer.mFrameTime * (held & kInputUpHeld ? 1 : -1);
    if (const i32 notches = ReadWheelStep(); held != 0 || notches != 0)
    {
        const f32 overflow = MeasureOverflow(display);
        const f32 line = GetLineHeight() * display.mSize;
        display.mOffset.y = std::min(std::max(display.mOffset.y + step - f32(notches) * line, -overflow), 0.0f);
    }
    return held;
}

u32 TextBox::ProcessInput(const GUIInput &input)
{
    TextElement *display = FindDisplay();
    const bool isEnabled = display && GetState() != kStateDisabled;
    if (const u32 pressed = isEnabled ? CollectInput(input) & (kInputAccept | kInputClick) : 0)
    {
        PlayGUISound(GUISound::Accept);
        BeginTextBoxEdit();
        return pressed;
    }
    const u32 scrolled = isEnabled && mText.IsEmpty() ? ScrollText(*display, input.mFlags) : 0;
    return scrolled | NavigateFocus(input.mFlags);
}

bool TextBox::ContainsPoint(const Vector2 &point) const
{
    const TextElement *display = FindDisplay();
    return !IsHidden() && display && RectContains(display->GetRect(), point);
}

GUIObject *TextBox::FindChildAt(const Vector2 &point)
{
    return IsSelectable() && ContainsPoint(point) ? this : GUIObject::FindChildAt(point);
}

bool TextBox::OnShow(const GUIEvent &event)
{
    AbandonEdit();
    const Var *variable = mVariable.ResolveVariable();
    const i32 size = variable && variable->mType == Var::Type::String ? variable->mMaximum.mInt : 0;
    if (size > 1 && static_cast<u32>(size) <= GetMaxLength())
    {
        ResizeTextBuffer(static_cast<u32>(size) - 1);
    }
    LoadTextFromVariable();
    GUIWidget::OnShow(event);
    return true;
}

bool TextBox::OnHide(const GUIEvent &event)
{
    const TextElement *display = FindDisplay();
    if (display && !mText.IsEmpty() && !mOptions.mShowEmpty && mText[0] == 0)
    {
        const char16_t *placeholder = display->GetTextElementText() ? nullptr : display->GetShownText();
        mVariable.WriteBoundText(placeholder ? placeholder : u"");
    }
    if (IsEdited())
    {
        EndTextEdit(true);
    }
    return GUIWidget::OnHide(event);
}

bool TextBox::OnRollOn(const GUIEvent &)
{
    if (!mOptions.mNoEditOnFocus)
    {
        BeginTextBoxEdit();
    }
    return IsEdited() || EnterRollOnState();
}

bool TextBox::OnRollOff(const GUIEvent &)
{
    return IsEdited() || EnterRollOffState();
}

void TextBox::CopyFrom(const GUIObject &source)
{
    GUIWidget::CopyFrom(source);
    TextBox::CopyPart(source, Part::Settings);
    if (source.GetGUIObjectType() == GUIType::TextBox)
    {
        SetDisplay(FindCopiedChildId(*this, source, static_cast<const TextBox &>(source).mDisplayId));
    }
}

void TextBox::CopyPart(const GUIObject &source, Part part)
{
    GUIWidget::CopyPart(source, part);
    if (part == Part::Settings && source.GetGUIObjectType() == GUIType::TextBox)
    {
        const TextBox &box = static_cast<const TextBox &>(source);
        ResizeTextBuffer(box.GetMaxLength());
        mOptions = box.mOptions;
        mVariable.CopyVariableRef(box.mVariable);
        CopyBinding(mCancelCommand, box.mCancelCommand);
        CopyBinding(mAcceptCommand, box.mAcceptCommand);
    }
}

/// Since version 5, in their stored order.
static constexpr bool TextBox::Options::*kEditOptions[] = {
    &TextBox::Options::mClosePageOnEnd,
    &TextBox::Options::mNoEditOnFocus,
    &TextBox::Options::mShowCaret,
    &TextBox::Options::mReplaceOnFirstKey,
    &TextBox::Options::mClearOnCancel,
    &TextBox::Options::mClearOnAccept,
};

void TextBox::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    const u32 display = fields.Value(mDisplayId);
    const u32 length = version >= 1 ? fields.Value(GetMaxLength()) : 0;
    if (fields.IsReading())
    {
        fields.Edit(*this).SetDisplay(display);
        if (length > kMostLength || !fields.Edit(*this).ResizeTextBuffer(length))
        {
            fields.Fail("a text box is too long");
        }
    }
    fields.If(version >= 3, mOptions.mIsPassword);
    fields.If(version >= 4, mOptions.mShowEmpty);
    fields.If(version >= 2, mVariable);
    if (version >= 5)
    {
        fields(mCancelCommand, mAcceptCommand);
        for (const auto option : kEditOptions)
        {
            fields(mOptions.*option);
        }
    }
    fields.If(version >= 6, mOptions.mReeditOnCancel);
}
}
