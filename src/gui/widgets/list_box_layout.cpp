#include "gui/widgets/list_box.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// Entries that extend no further than this beyond the list count as inside, in design units.
static constexpr f32 kTolerance = 0.5f;

f32 ListBox::GetLengthOf(const Rect &rect) const
{
    return std::fabs(mDirection.x) > std::fabs(mDirection.y) ? GetRectWidth(rect) : GetRectHeight(rect);
}

f32 ListBox::EntryLength(i32 index) const
{
    const auto getTemplateLength = [this](i32 entry)
    { return GetLengthOf(GetTemplate(GetItem(entry) ? GetEntry(u32(entry)).mTemplateIndex : 0).mDesignRect); };
    const f32 length = getTemplateLength(index);
    if (mSelectionGrowth >= 1 || (index != mSelection && index != mPreviousSelection))
    {
        return length;
    }
    const f32 start = index == mSelection ? GetLengthOf(GetTemplate(mSelectedBaseTemplate).mDesignRect)
                                          : getTemplateLength(mSelection);
    return std::lerp(start, length, mSelectionGrowth * (2 - mSelectionGrowth));
}

/// Returns the length of all entries before a scroll position. Beyond the ends it is extrapolated from the nearest
/// entry.
f32 ListBox::GetEntryStart(f32 position) const
{
    f32 start = 0;
    i32 index = 0;
    for (; index < GetLastIndex() && f32(index + 1) <= position; ++index)
    {
        start += EntryLength(index) + mEntrySpacing;
    }
    return start + (position - f32(index)) * (EntryLength(index) + mEntrySpacing);
}

/// Returns the length of what is scrolled out of view.
f32 ListBox::GetScrollOffset(f32 position) const
{
    if (!IsCarousel() || mListFlags & NotCentred)
    {
        return GetEntryStart(position);
    }
    return (GetEntryStart(position) + GetEntryStart(position + 1) - mEntrySpacing - GetLengthOf(mDesignRect)) / 2;
}

/// Returns the last scroll position: there the last entries just fill the list.
f32 ListBox::MaxScrollStart() const
{
    if (IsCarousel())
    {
        return std::max(f32(mFilledCount) - (IsRing() ? 0 : 1), 0.0f);
    }
    if (ScrollsOneEntry())
    {
        const f32 view = GetLengthOf(mDesignRect) / std::fmax(EntryLength(0) + mEntrySpacing, 1.0f);
        return std::fmax(GetContentOfOneEntry() - view, 0.0f);
    }
    f32 excess = -mEntrySpacing - GetLengthOf(mDesignRect);
    for (i32 index = GetLastIndex(); index >= 0; --index)
    {
        const f32 step = EntryLength(index) + mEntrySpacing;
        excess += step;
        if (excess > kTolerance)
        {
            return f32(index) + std::fmax(std::fmin(excess / step, 1.0f), 0.0f);
        }
    }
    return 0;
}

/// Returns true if all of the rectangle is visible. rect: in the list's own design units.
bool ListBox::IsInView(const Rect &rect) const
{
    const Rect view{{-kTolerance, -kTolerance}, GetRectSize(mDesignRect) + Vector2{kTolerance, kTolerance}};
    return RectContains(view, rect.mMin) && RectContains(view, rect.mMax);
}

bool ListBox::ShowsSingleEntry() const
{
    const Rect &first = GetTemplate(0).mDesignRect;
    return !IsInView(GetMovedRect(first, mDirection * (GetLengthOf(first) + mEntrySpacing)));
}

bool ListBox::ScrollsOneEntry() const
{
    return mEntryCapacity == 1 && mFilledCount == 1 && (mListFlags & (SelectsFirst | WrapsAround)) == SelectsFirst;
}

/// Returns the length of the only entry, in scroll positions: more than 1 if its children reach beyond it.
f32 ListBox::GetContentOfOneEntry() const
{
    const f32 length = std::fmax(EntryLength(0), GetLengthOf({{}, GetEntry(0).GetContentSize()}));
    return length / std::fmax(EntryLength(0) + mEntrySpacing, 1.0f);
}

void ListBox::ScrollToEntry(f32 position)
{
    const f32 last = ScrollsOneEntry() ? MaxScrollStart() : std::min(std::ceil(MaxScrollStart()), f32(GetLastIndex()));
    mScroll.ScrollTo(std::fmax(std::fmin(position, last), 0.0f));
}

void ListBox::KeepSelectionVisible()
{
    if (mSelection < 0 || mSelection > GetLastIndex())
    {
        return;
    }
    const f32 selection = f32(mSelection);
    if (IsCarousel() || ShowsSingleEntry() || selection < mScroll.GetTarget())
    {
        return mScroll.ScrollTo(selection);
    }
    // The first whole entry from which on the selected one ends in sight.
    f32 room = GetLengthOf(mDesignRect) + kTolerance - EntryLength(mSelection);
    i32 first = mSelection;
    while (first > 0 && (room -= EntryLength(first - 1) + mEntrySpacing) >= 0)
    {
        --first;
    }
    if (f32(first) > mScroll.GetTarget())
    {
        mScroll.ScrollTo(f32(first));
    }
}

void ListBox::StepFling(f32 seconds)
{
    constexpr f32 kFriction = 5; // parts of the speed a second
    constexpr f32 kSlowest = 20; // designed units a second
    const f32 last = MaxScrollStart();
    f32 wanted = mScroll.GetTarget() - mFlingSpeed * seconds / std::fmax(EntryLength(mSelection) + mEntrySpacing, 1.0f);
    wanted -= IsRing() && last > 0 ? std::floor(wanted / last) * last : 0;
    const f32 position = std::fmax(std::fmin(wanted, last), 0.0f);
    mScroll.JumpTo(position);
    mFlingSpeed -= mFlingSpeed * std::min(kFriction * seconds, 1.0f);
    mFlingSpeed = position == wanted && std::fabs(mFlingSpeed) >= kSlowest ? mFlingSpeed : 0;
    if (IsCarousel())
    {
        ChangeSelection(std::max(std::min(static_cast<i32>(position + 0.5f), GetLastIndex()), 0));
        if (mFlingSpeed == 0)
        {
            KeepSelectionVisible();
        }
    }
}

void ListBox::UpdateScroll(f32 seconds)
{
    const f32 before = GetScroll();
    if (GetState() != kStateDisabled)
    {
        const f32 wanted = f32(mSelection) - mScrollSource.GetBoundFloat();
        if (mScrollSource.IsBound() && wanted != mScroll.GetTarget())
        {
            mScroll.ScrollTo(wanted);
        }
        mScroll.StepScroll(seconds);
    }
    if (mFlingSpeed != 0)
    {
        StepFling(seconds);
    }
    if (mFilledCount == 1)
    {
        ChangeSelection(0);
    }
    if (ShowsSingleEntry())
    {
        mScroll.JumpTo(mScroll.GetTarget());
    }
    mIsLayoutDirty |= GetScroll() != before;
}

/// Calls visit(entry, place, isInSight), with the place in the list's own designed units.
template <class Visit>
void ListBox::VisitPlaces(Visit &&visit) const
{
    const Vector2 view = GetRectSize(mDesignRect);
    const bool isOnlyEntry = ScrollsOneEntry();
    const f32 ring = IsRing() ? GetEntryStart(f32(mFilledCount)) : 0;
    f32 start = -GetScrollOffset(GetScroll());
    for (u32 i = 0; i < mFilledCount; ++i)
    {
        ListBoxEntry &entry = GetEntry(i);
        const f32 length = EntryLength(static_cast<i32>(i));
        // Entries that leave a ring at one end return at the other.
        const f32 offset = start - (ring > 0 ? std::floor((start + length - kTolerance) / ring) * ring : 0);
        const Rect place = GetMovedRect(GetTemplate(entry.mTemplateIndex).mDesignRect, mDirection * offset);
        visit(entry,
              place,
              isOnlyEntry || (place.mMax.x > kTolerance && place.mMin.x < view.x - kTolerance &&
                              place.mMax.y > kTolerance && place.mMin.y < view.y - kTolerance));
        start += length + mEntrySpacing;
    }
}

void ListBox::FindEntriesInSight()
{
    VisitPlaces([](ListBoxEntry &entry, const Rect &, bool isInSight) { entry.mIsInSight = isInSight; });
}

void ListBox::PlaceItems()
{
    const bool isSingle = ShowsSingleEntry();
    const GUIObject *selected = GetItem(mSelection);
    const auto place = [&](ListBoxEntry &entry, const Rect &rect, bool isInSight)
    {
        entry.mIsInSight = isInSight;
        entry.SetDesignRect(rect);
        entry.AnimateVisibility(!isInSight || entry.IsHidden() || (isSingle && &entry != selected));
        if (!entry.IsFullyHidden())
        {
            PlaceChild(entry); // with all that it shows: too much for hundreds that nobody sees
        }
    };
    VisitPlaces(place);
    mIsLayoutDirty = false;
}
}
