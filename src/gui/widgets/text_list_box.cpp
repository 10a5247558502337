#include "gui/widgets/text_list_box.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "gui/core/object_records.h"
#include "gui/core/object_types.h"
#include "gui/draw2d/text_layout.h"
#include "gui/elements/text_element.h"
#include "gui/widgets/value_widget.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
void TextListBox::MakeItems()
{
    const Rect place{{}, {GetRectWidth(mDesignRect), GetRectHeight(mDesignRect) / f32(mVisibleRows)}};
    for (u32 i = 0; i < mRowCapacity && AddItem(CreateGUIObject(GUIType::Text, place)); ++i)
    {
        TextElement &row = *AsText(mItems[i]);
        row.mFontName = HashName(mFontName.GetText());
        row.mTextFlags = mRowTextFlags & ~u32(kTextBottom | kTextMiddle);
        row.mColour = mColour;
        row.mTickerSpeed = mRowTickerSpeed;
        row.mSize = mTextScale;
        row.mClipToParent = true;
    }
}

/// Returns how far down a list begins if it doesn't fill its place, in rows.
f32 TextListBox::GetBlockOffset() const
{
    const f32 spare = std::max(f32(mVisibleRows) - f32(mFilledCount), 0.0f);
    return mRowTextFlags & kTextMiddle ? spare / 2 : mRowTextFlags & kTextBottom ? spare : 0;
}

void TextListBox::PlaceItems()
{
    const f32 visible = f32(mVisibleRows);
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        const f32 top = f32(i) - mScroll.GetPosition() + GetBlockOffset();
        const bool isInSight = top > -1 && top < visible;
        mItems[i]->SetFlag(kFullyHidden, !isInSight);
        if (isInSight)
        {
            PlaceItemInView(*mItems[i], {{0, top / visible}, {1, (top + 1) / visible}});
        }
    }
}

bool TextListBox::AddRow(const char16_t *text)
{
    TextListBox &list = static_cast<TextListBox &>(*GetPopulateTarget());
    if (list.mFilledCount < list.mItems.GetCount())
    {
        AsText(list.mItems[list.mFilledCount++])->SetTextElementText(text);
    }
    return true;
}

void TextListBox::Refill()
{
    EnsureItems();
    mFilledCount = 0;
    const PopulateTargetScope scope(this);
    for (u32 i = 0; i < mItems.GetCount() && mFilledCount < mItems.GetCount(); ++i)
    {
        char argument[16];
        FormatString(argument, sizeof(argument), "%u", i);
        RunGUICommand(mPopulateCommand, argument, AddRow);
    }
    mSelection = std::min(std::max(mSelection, 0), static_cast<i32>(mFilledCount) - 1);
}

f32 TextListBox::GetLastScroll() const
{
    return std::max(f32(mFilledCount) - f32(mVisibleRows), 0.0f);
}

void TextListBox::ScrollBy(f32 rows)
{
    mScroll.ScrollTo(std::clamp(mScroll.GetTarget() + rows, 0.0f, GetLastScroll()));
}

void TextListBox::SelectItem(i32 index)
{
    SetSelection(index);
    ScrollToSelection();
}

void TextListBox::ScrollToSelection()
{
    mScroll.JumpTo(f32(mSelection) < f32(mVisibleRows) ? 0 : std::min(f32(mSelection), GetLastScroll()));
}

void TextListBox::SetSelection(i32 index)
{
    mSelection = index;
    if (index != kNoSelection && index != mVariable.GetBoundInt())
    {
        mVariable.WriteBoundInt(index);
    }
}

void TextListBox::Update(f32 seconds)
{
    GUIWidget::Update(seconds);
    if (IsHidden())
    {
        return;
    }
    Refill();
    if (std::exchange(mScrollsToSelection, false))
    {
        ScrollToSelection();
    }
    if (mScroll.GetTarget() > GetLastScroll())
    {
        mScroll.JumpTo(GetLastScroll());
    }
    mScroll.StepScroll(GetState() == kStateDisabled ? 0 : seconds);
    PlaceItems();
    mPulseTime = GetState() == kStateHighlighted ? mPulseTime + seconds : 0;

    const bool hasScrollbar = mControls.mScrollbarId != 0;
    const f32 place = hasScrollbar ? mScroll.GetPosition() : f32(mSelection);
    const f32 last = hasScrollbar ? GetLastScroll() : f32(mFilledCount) - 1;
    mControls.UpdateScrollControls(seconds, place > 0, last > place, last > 0, GetPartOfRange(place, 0, last));
}

/// Returns an opacity that falls from 1 to 0.5 and rises again within two seconds.
static f32 GetPulseAlpha(f32 seconds)
{
    return 0.5f + 0.5f * std::fabs(std::fmod(seconds, 2.0f) - 1);
}

void TextListBox::Draw(u32 stateMask)
{
    if (IsFullyHidden())
    {
        return;
    }
    mControls.DrawListChildren(stateMask, true);
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        GUIObject &row = *mItems[i];
        row.mColour = mColour;
        if (static_cast<i32>(i) == mSelection && GetState() == kStateHighlighted)
        {
            row.mColour = mControls.mHighlightColour;
            row.mColour.w = GetPulseAlpha(mPulseTime);
        }
        row.Draw(stateMask);
    }
}

/// Returns false if the step leaves the list.
bool TextListBox::StepSelection(const GUIInput &input, u32 step)
{
    const bool isDown = step == kInputDown;
    const i32 index = mSelection + (isDown ? 1 : -1);
    if (index < 0 || index >= static_cast<i32>(mFilledCount))
    {
        return RefuseStep(input, step);
    }
    SetSelection(index);
    mControls.FlashArrow(isDown);
    AnnounceStep();
    const f32 first = mScroll.GetTarget();
    ScrollBy(std::clamp(first, f32(index + 1) - f32(mVisibleRows), f32(index)) - first);
    return true;
}

u32 TextListBox::UsePointer(const GUIInput &input)
{
    using Control = ScrollControls::Control;
    const Control control = mControls.ClickControl(input);
    if (f32 position = 0; mControls.DragScrollbar(input, position))
    {
        mScroll.ScrollTo(std::round(GetLastScroll() * position));
        return input.mFlags;
    }
    const i32 rows = control == Control::UpArrow ? -1 : control == Control::DownArrow ? 1 : ReadWheelStep();
    if (rows != 0)
    {
        mControls.FlashArrow(rows > 0);
        ScrollBy(f32(rows));
        return input.mFlags & kInputClick;
    }
    // All of a row's width counts, however short its text is.
    const f32 place = ToRectCoordinates(mRect, input.mPointer).y * f32(mVisibleRows) + GetScroll() - GetBlockOffset();
    if (!input.mPointerActive || !RectContains(mRect, input.mPointer) || !(place >= 0 && place < f32(mFilledCount)))
    {
        return 0;
    }
    SetSelection(static_cast<i32>(place));
    if (input.mFlags & kInputClick)
    {
        RunBindings(kInputAccept);
    }
    return input.mFlags & kInputClick;
}

u32 TextListBox::ProcessInput(const GUIInput &input)
{
    if (GetState() == kStateDisabled)
    {
        return NavigateFocus(input.mFlags);
    }
    const u32 step = ReadStep(input.mFlags) & (kInputUp | kInputDown);
    if (step != 0 && StepSelection(input, step))
    {
        return input.mFlags;
    }
    const u32 used = UsePointer(input);
    return used != 0 ? used : GUIWidget::ProcessInput(input);
}

bool TextListBox::OnShow(const GUIEvent &event)
{
    mControls.ReleaseScrollbar();
    if (mVariable.IsBound())
    {
        mSelection = mVariable.GetBoundInt();
        mScrollsToSelection = true;
    }
    return ListWidget::OnShow(event);
}

bool TextListBox::OnValueReport(const GUIEvent &event)
{
    ListWidget::OnValueReport(event);
    mSelection = mFilledCount == 0 && !mScrollsToSelection ? kNoSelection : mSelection;
    return true;
}

void TextListBox::CopyFrom(const GUIObject &source)
{
    ListWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::TextListBox)
    {
        const TextListBox &list = static_cast<const TextListBox &>(source);
        mRowCapacity = list.mRowCapacity;
        mVisibleRows = list.mVisibleRows;
        mFontName.AssignText(list.mFontName.GetText());
        mTextScale = list.mTextScale;
        mRowTickerSpeed = list.mRowTickerSpeed;
        mRowTextFlags = list.mRowTextFlags;
        CopyBinding(mPopulateCommand, list.mPopulateCommand);
        mVariable.CopyVariableRef(list.mVariable);
        mControls.CopyControls(list.mControls);
    }
}

void TextListBox::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    if (version < 10)
    {
        const Vector2 size = fields.Value(Vector2());
        fields.Edit(*this).SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + size});
    }
    TransferItemCount(fields, mRowCapacity);
    TransferItemCount(fields, mVisibleRows, 1);
    fields(mFontName);
    fields.If(version >= 7, mTextScale);
    fields.If(version >= 1, mRowTextFlags);
    fields.If(version >= 2, mInputBindings);
    fields.If(version >= 3, mPopulateCommand);
    fields.If(version >= 4, mControls.mUpArrowId, mControls.mDownArrowId);
    fields.If(version >= 4, mControls.mHighlightColour, mControls.mFlashDuration);
    fields.If(version >= 5, mRepeat.mFirstDelay, mRepeat.mInterval);
    fields.If(version >= 6, mRowTickerSpeed);
    fields.If(version >= 8, mVariable);
    fields.If(version >= 9, mControls.mScrollbarId);
}
}
