#include "core/time/frame_timer.h"
#include "gui/widgets/list_box.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Returns the direction that leads to the next or the previous entry, or 0 if the list runs diagonally.
u32 ListBox::GetStepFlag(bool isNext) const
{
    constexpr f32 kAlongAxis = 0.7f;
    if (std::fabs(mDirection.y) > kAlongAxis)
    {
        return isNext == (mDirection.y > 0) ? kInputDown : kInputUp;
    }
    if (std::fabs(mDirection.x) > kAlongAxis)
    {
        return isNext == (mDirection.x > 0) ? kInputRight : kInputLeft;
    }
    return 0;
}

/// Scrolls within the entry, for lists that scroll through their only entry.
void ListBox::StepThroughEntry(i32 steps)
{
    constexpr f32 kPartOfContent = 0.05f;
    mControls.FlashArrow(steps > 0);
    ScrollToEntry(mScroll.GetTarget() + f32(steps) * kPartOfContent * GetContentOfOneEntry());
}

/// Returns false if the step leaves the list.
bool ListBox::StepSelection(const GUIInput &input, bool isNext)
{
    if (ScrollsOneEntry())
    {
        StepThroughEntry(isNext ? 1 : -1);
        if (isNext)
        {
            AnnounceStep();
        }
        return isNext;
    }
    i32 index = mSelection + (isNext ? 1 : -1);
    if (index < 0 || index > GetLastIndex())
    {
        const bool stays = isNext && mListFlags & SelectsFirst;
        if (mFilledCount == 0 || !(mListFlags & WrapsAround || stays))
        {
            return RefuseStep(input, GetStepFlag(isNext));
        }
        index = isNext && mListFlags & WrapsAround ? 0 : GetLastIndex();
    }
    mControls.FlashArrow(isNext);
    SetListBoxSelection(index);
    AnnounceStep();
    return true;
}

void ListBox::DragTo(f32 position)
{
    if (IsCarousel())
    {
        return SetListBoxSelection(static_cast<i32>(f32(std::max(GetLastIndex(), 0)) * position));
    }
    // Scrolls to whole entries. At the end, the last entry is completely visible.
    const f32 exact = MaxScrollStart() * position;
    ScrollToEntry(mListFlags & SelectsFirst ? exact : position < 1 ? std::floor(exact) : std::ceil(exact));
}

u32 ListBox::UseControls(const GUIInput &input)
{
    using Control = ScrollControls::Control;
    const Control control = mControls.ClickControl(input);
    if (f32 position = 0; mControls.DragScrollbar(input, position))
    {
        DragTo(position);
        return input.mFlags;
    }
    const bool turnsPage =
        mEntryCapacity == 1 && mInputBindings.mEntries.IsEmpty() && CollectInput(input) & kInputClick;
    if (control == Control::None && !turnsPage)
    {
        return 0;
    }
    StepSelection(input, control != Control::UpArrow);
    return kInputClick;
}

void ListBox::Fling(const GUIInput &input)
{
    const Vector2 scale = mFilledCount > 0 ? GetEntry(0).GetPixelsPerUnit() : GetPixelsPerUnit();
    const f32 movement =
        input.mPointerMovement.x / scale.x * mDirection.x + input.mPointerMovement.y / scale.y * mDirection.y;
    mFlingSpeed = gFrameTimer.mFrameTime > 0 ? movement / gFrameTimer.mFrameTime : 0;
    if (mFlingSpeed == 0 && IsCarousel())
    {
        KeepSelectionVisible();
    }
}

void ListBox::TurnWheel(i32 notches)
{
    constexpr i32 kStepsANotch = 3;
    constexpr u32 kListThatOnlyScrolls = 0x224E6E3D; // id
    if (ScrollsOneEntry())
    {
        return StepThroughEntry(kStepsANotch * notches);
    }
    const f32 before = mScroll.GetTarget();
    ScrollToEntry(before + f32(kStepsANotch * notches));
    if (mScroll.GetTarget() == before)
    {
        return;
    }
    mControls.FlashArrow(notches > 0);
    if (GetId() != kListThatOnlyScrolls)
    {
        ChangeSelection(std::min(static_cast<i32>(mScroll.GetTarget()), GetLastIndex()));
    }
}

u32 ListBox::PointAtEntries(const GUIInput &input)
{
    const bool isClick = input.mFlags & kInputClick;
    const bool counts = isClick || (input.mPointerActive && !(mListFlags & NeedsClick));
    const i32 index = counts && (mInDropDown || !ShowsSingleEntry()) ? FindItemAt(input.mPointer) : kNoSelection;
    if (index == kNoSelection)
    {
        return 0;
    }
    if (!IsCarousel())
    {
        ChangeSelection(index);
        WriteSelection(); // for the commands below
    }
    if (index != mSelection || !(isClick || mInDropDown))
    {
        return 0;
    }
    if (mInDropDown || GetItem(index)->ProcessInput(input) == 0)
    {
        RunBindings(kInputAccept);
    }
    return kInputClick;
}

u32 ListBox::ProcessInput(const GUIInput &input)
{
    if (GetState() == kStateDisabled)
    {
        return NavigateFocus(input.mFlags);
    }
    const u32 step = ReadStep(input.mFlags);
    if (const u32 used = UseControls(input))
    {
        return used;
    }
    if (input.mPointerWasHeld)
    {
        Fling(input);
    }
    if (const i32 notches = ReadWheelStep(); notches != 0 && !mScroll.IsMoving())
    {
        TurnWheel(notches);
    }
    if (step & (GetStepFlag(false) | GetStepFlag(true)) && StepSelection(input, step == GetStepFlag(true)))
    {
        return input.mFlags;
    }
    const u32 used = PointAtEntries(input);
    return used != 0 ? used : GUIWidget::ProcessInput(input);
}
}
