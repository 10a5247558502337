#include "gui/widgets/list_view.h"

#include "gui/core/events.h"
#include "gui/core/object_records.h"

#include <algorithm>

namespace Kovra
{
ListView::ListView() : ListWidget(GUIType::ListView)
{
    mRepeat.mInterval = 0.5f;
}

void ListView::MakeItems()
{
    if (!mChildren.IsEmpty())
    {
        AddNumberedCopies(*mChildren[0], mItemCount);
        mSelection = mItems.IsEmpty() ? kNoSelection : 0;
    }
}

/// Returns the item's column and row.
Vector2 ListView::GetCellOf(u32 index) const
{
    return {f32(index % mLayout.GetColumns()), f32(index / mLayout.GetColumns())};
}

void ListView::PlaceItems()
{
    const Vector2 size = mLayout.GetWindowSize();
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        GUIObject &item = *mItems[i];
        if (!mLayout.IsArranged())
        {
            PlaceChild(item);
            continue;
        }
        const Vector2 cell = GetCellOf(i) - mWindow;
        const bool isInSight = cell.x > -1 && cell.x < size.x && cell.y > -1 && cell.y < size.y;
        item.AnimateVisibility(!isInSight || item.IsHidden(), true);
        if (isInSight)
        {
            PlaceItemInView(item, ToRectCoordinates({{}, size}, Rect{cell, cell + Vector2{1, 1}}));
        }
    }
}

void ListView::SelectItem(i32 index)
{
    mSelection = index;
    const Vector2 cell = GetCellOf(static_cast<u32>(std::max(index, 0)));
    const Vector2 least = cell + Vector2{1, 1} - mLayout.GetWindowSize();
    const Vector2 end{std::clamp(mMoveEnd.x, least.x, cell.x), std::clamp(mMoveEnd.y, least.y, cell.y)};
    if (!(end == mMoveEnd))
    {
        mMoveStart = mWindow;
        mMoveEnd = end;
        mMovePart = 0;
    }
}

void ListView::Update(f32 seconds)
{
    constexpr f32 kMoveSeconds = 0.5f;
    EnsureItems();
    GUIWidget::Update(seconds);
    if (IsHidden())
    {
        return;
    }
    UpdateItems(seconds);
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        if (GUIWidget *widget = AsWidget(mItems[i]))
        {
            const bool isLit = static_cast<i32>(i) == mSelection && HasFocusState();
            widget->ChangeWidgetState(isLit ? kStateHighlighted : kStateDefault);
        }
    }
    mMovePart = std::min(mMovePart + seconds / kMoveSeconds, 1.0f);
    mWindow = mMovePart < 1 ? LerpVector2(mMoveStart, mMoveEnd, mMovePart) : mMoveEnd;
    PlaceItems();
}

void ListView::Draw(u32 stateMask)
{
    // The first child is the template.
    for (u32 i = 1; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        if (mChildren[i]->mFlags & GetState())
        {
            mChildren[i]->Draw(stateMask | GetState());
        }
    }
    for (u32 i = 0; !IsFullyHidden() && i < mItems.GetCount(); ++i)
    {
        const bool isLit = static_cast<i32>(i) == mSelection && HasFocusState();
        mItems[i]->Draw(stateMask | (isLit ? kStateHighlighted : kStateDefault));
    }
}

/// Returns kNoSelection if the selection is at the edge.
i32 ListView::FindNextItem(u32 step) const
{
    const i32 columns = static_cast<i32>(mLayout.GetColumns());
    const i32 column = mSelection % columns + (step == kInputRight) - (step == kInputLeft);
    const i32 row = mSelection / columns + (step == kInputDown) - (step == kInputUp);
    const i32 index = row * columns + column;
    return column >= 0 && column < columns && GetItem(index) ? index : kNoSelection;
}

/// Returns false if the step leaves the list.
bool ListView::StepSelection(const GUIInput &input, u32 step)
{
    const i32 index = FindNextItem(step);
    if (index == kNoSelection)
    {
        return RefuseStep(input, step);
    }
    SelectItem(index);
    return true;
}

void ListView::TurnWheel(i32 notches)
{
    constexpr f32 kRowsANotch = 0.1f;
    const f32 last = std::max(f32(mItems.GetCount()) - f32(mLayout.mVisibleRows), 0.0f);
    mMoveEnd.y = std::clamp(mMoveEnd.y + kRowsANotch * f32(notches), 0.0f, last);
}

u32 ListView::ProcessInput(const GUIInput &input)
{
    if (!mLayout.IsArranged() || GetState() == kStateDisabled)
    {
        return GUIWidget::ProcessInput(input);
    }
    if (const u32 step = ReadStep(input.mFlags); step != 0 && StepSelection(input, step))
    {
        return input.mFlags;
    }
    if (const i32 notches = ReadWheelStep(); notches != 0 && mLayout.mType == ListViewLayout::Type::Rows)
    {
        TurnWheel(notches);
    }
    const i32 item = input.mPointerActive ? FindItemAt(input.mPointer) : kNoSelection;
    mSelection = item != kNoSelection ? item : mSelection;
    if (item != kNoSelection && input.mFlags & kInputClick)
    {
        SendGUIEventTo(this, GetId(), GUIEventKind::Input, kInputAccept, GUIType::ListView);
        return kInputClick;
    }
    return GUIWidget::ProcessInput(input);
}

void ListView::CopyFrom(const GUIObject &source)
{
    ListWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::ListView)
    {
        mItemCount = static_cast<const ListView &>(source).mItemCount;
        mLayout = static_cast<const ListView &>(source).mLayout;
    }
}

void ListView::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    if (version < 2)
    {
        return;
    }
    TransferChildren(fields, *this);
    TransferItemCount(fields, mItemCount);
    fields.UpTo(ListViewLayout::Type::Table, mLayout.mType);
    if (mLayout.IsArranged())
    {
        TransferItemCount(fields, mLayout.mVisibleRows, 1);
    }
    if (mLayout.mType == ListViewLayout::Type::Table)
    {
        TransferItemCount(fields, mLayout.mVisibleColumns, 1);
        TransferItemCount(fields, mLayout.mColumns, 1);
    }
}
}
