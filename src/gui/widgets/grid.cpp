#include "gui/widgets/grid.h"

#include "core/streams/maths_io.h"
#include "gui/core/object_records.h"
#include "gui/elements/path_element.h"
#include "gui/gui.h"
#include "gui/widgets/group.h"
#include "gui/widgets/value_widget.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static f32 GetAlong(const Vector2 &vector, u32 axis)
{
    return axis == 0 ? vector.x : vector.y;
}

/// Returns the last group that is marked as template. If none is, returns the last group.
Group *Grid::FindTemplate() const
{
    Group *found = nullptr;
    for (GUIObject *child : mChildren)
    {
        Group *group = child->GetGUIObjectType() == GUIType::Group ? static_cast<Group *>(child) : nullptr;
        found = group && (group->mIsTemplate || !found || !found->mIsTemplate) ? group : found;
    }
    return found;
}

PathElement *Grid::FindTrack(u32 axis) const
{
    return AsPath(GUIObject::FindChildById(mTrackIds[axis]));
}

void Grid::FitToCells()
{
    if (const Group *model = FindTemplate())
    {
        const Vector2 cell = model->mDesignRect.mMax;
        SetDesignRect({mDesignRect.mMin, mDesignRect.mMin + Vector2{cell.x * f32(mColumns), cell.y * f32(mRows)}});
    }
}

void Grid::BuildGridCells()
{
    Group *model = FindTemplate();
    if (!model)
    {
        return;
    }
    AddNumberedCopies(*model, mCellLimit > 0 ? std::min(mCellLimit, mColumns * mRows) : mColumns * mRows);
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        Group &cell = static_cast<Group &>(*mItems[i]);
        char name[32];
        FormatString(name, sizeof(name), "Group %d", i + 1);
        cell.SetName(name);
        cell.mGroupIndex = i;
        cell.mIsTemplate = false;
    }
}

/// Returns kNoSelection if there is no item at the position.
i32 Grid::FindCell(Position position) const
{
    i32 place = position.mRow * static_cast<i32>(mColumns) + position.mColumn;
    for (u32 i = 0; i < mItems.GetCount(); ++i)
    {
        if (!mItems[i]->IsFullyHidden() && place-- == 0)
        {
            return static_cast<i32>(i);
        }
    }
    return kNoSelection;
}

Grid::Position Grid::GetPositionOf(i32 cell) const
{
    if (!GetItem(cell))
    {
        return {};
    }
    const auto isThere = [](const GUIObject *item) { return !item->IsFullyHidden(); };
    const i32 place = static_cast<i32>(std::count_if(mItems.begin(), mItems.begin() + cell, isThere));
    return {place % static_cast<i32>(mColumns), place / static_cast<i32>(mColumns)};
}

/// Returns the cell's place without scrolling.
Rect Grid::GetCellPlace(const Rect &first, Position position) const
{
    const Vector2 columnStep{GetRectWidth(first), mShear.y};
    const Vector2 rowStep{mShear.x, GetRectHeight(first)};
    return GetMovedRect(first, columnStep * f32(position.mColumn) + rowStep * f32(position.mRow));
}

void Grid::PlaceItems()
{
    const Group *model = FindTemplate();
    const i32 columns = static_cast<i32>(mColumns);
    i32 place = 0;
    for (GUIObject *cell : mItems)
    {
        if (model && !cell->IsFullyHidden())
        {
            const Rect rect = GetCellPlace(model->mDesignRect, {place % columns, place / columns});
            cell->SetDesignRect(GetMovedRect(rect, {mOffset[0], mOffset[1]}));
            PlaceChild(*cell);
            ++place;
        }
    }
}

static bool IsPopulated(const GUIObject &object)
{
    return (object.mCommands && object.mCommands->mPopulateRan) ||
           std::ranges::any_of(object.GetOwnChildren(), [](const GUIObject *child) { return IsPopulated(*child); });
}

/// Returns true if a cell has appeared or disappeared.
bool Grid::ShowFilledCells()
{
    bool hasChanged = false;
    for (GUIObject *cell : mItems)
    {
        const bool isEmpty = cell->IsHidden() || !IsPopulated(*cell);
        hasChanged |= isEmpty != cell->IsFullyHidden();
        cell->AnimateVisibility(isEmpty);
    }
    return hasChanged;
}

void Grid::UpdateScroll(f32 seconds)
{
    constexpr f32 kLeftAfterAFrame = 0.95f; // of the way, at 60 frames a second
    constexpr f32 kArrived = 0.01f;
    const Vector2 offset{mOffset[0], mOffset[1]};
    Rect bounds{offset, offset};
    for (const GUIObject *cell : mItems)
    {
        bounds = cell->IsFullyHidden() ? bounds : GetRectAround(bounds, cell->mDesignRect);
    }
    const GUIObject *focused = std::exchange(mHasFocusMoved, false) ? GetItem(mSelection) : nullptr;
    for (const u32 axis : {0u, 1u})
    {
        PathElement *track = FindTrack(axis);
        const f32 view = GetAlong(GetRectSize(mDesignRect), axis);
        const f32 excess = mScrollable ? std::max(GetAlong(bounds.mMax - offset, axis) - view, 0.0f) : 0;
        f32 way = (track ? track->GetPathPosition() : mScroll[axis]) * excess;
        if (focused && excess > 0)
        {
            way = std::max(way, GetAlong(focused->mDesignRect.mMax - offset, axis) - view);
            way = std::min(way, GetAlong(focused->mDesignRect.mMin - offset, axis));
            mScroll[axis] = GetPartOfRange(way, 0, excess);
            if (track)
            {
                track->SetPathPosition(mScroll[axis]);
            }
        }
        const f32 left = (mOffset[axis] + way) * std::pow(kLeftAfterAFrame, seconds * 60);
        mOffset[axis] = (std::fabs(left) > kArrived ? left : 0) - way;
    }
    if (!(offset == Vector2{mOffset[0], mOffset[1]}))
    {
        PlaceItems();
    }
}

/// The grid's states don't apply to its cells: they only get events from kEventOpening on.
void Grid::FireEvent(u32 event, bool recurse)
{
    GUIWidget::FireEvent(event, false);
    const Group *model = recurse ? FindTemplate() : nullptr;
    for (u32 i = 0; recurse && i < mChildren.GetCount(); ++i)
    {
        if (mChildren[i] != model || event >= kEventOpening)
        {
            mChildren[i]->FireEvent(event, true);
        }
    }
    for (u32 i = 0; recurse && event >= kEventOpening && i < mItems.GetCount(); ++i)
    {
        mItems[i]->FireEvent(event, true);
    }
}

void Grid::Update(f32 seconds)
{
    EnsureItems();
    GUIWidget::Update(seconds);
    if (IsHidden())
    {
        return;
    }
    const auto countShown = [this] { return std::ranges::count(mItems, false, &GUIObject::IsFullyHidden); };
    const auto shownBefore = countShown(); // a cell that fades out goes in its own update
    UpdateItems(seconds);
    if (ShowFilledCells() || countShown() != shownBefore)
    {
        PlaceItems();
    }
    const GUIObject *focused = GetItem(mSelection);
    if (HasFocusState() && (!focused || focused->IsFullyHidden()))
    {
        FocusGridCell(FindCell({0, 0}));
    }
    UpdateScroll(seconds);
}

void Grid::Draw(u32 stateMask)
{
    const Group *model = IsFullyHidden() ? nullptr : FindTemplate();
    for (u32 i = 0; !IsFullyHidden() && i < mChildren.GetCount(); ++i)
    {
        const GUIWidget *widget = AsWidget(mChildren[i]);
        if (mChildren[i] != model)
        {
            mChildren[i]->Draw(stateMask | (widget ? widget->GetState() : GetState()));
            continue;
        }
        for (GUIObject *cell : mItems)
        {
            cell->Draw(stateMask | AsWidget(cell)->GetState());
        }
    }
}

void Grid::FocusGridCell(i32 index)
{
    if (index == mSelection)
    {
        return;
    }
    if (GUIWidget *before = AsWidget(GetItem(mSelection)))
    {
        before->EnterRollOffState();
    }
    mSelection = index;
    if (GUIWidget *cell = AsWidget(GetItem(index)))
    {
        cell->EnterRollOnState();
        mHasFocusMoved = true;
    }
}

/// Focuses the next cell in a direction, wrapping round the edge and skipping empty places. Returns false if the step
/// leads to a neighbour instead.
bool Grid::StepFrom(Position position, u32 direction, bool mayLeave)
{
    const bool isSideways = direction & (kInputLeft | kInputRight);
    const i32 count = static_cast<i32>(isSideways ? mColumns : mRows);
    i32 &place = isSideways ? position.mColumn : position.mRow;
    i32 cell = kNoSelection;
    for (i32 steps = 0; steps < count && cell == kNoSelection; ++steps)
    {
        place += direction & (kInputDown | kInputRight) ? 1 : -1;
        if ((place < 0 || place >= count) && mayLeave && FindNeighbour(ToDirection(direction)) != 0)
        {
            return false;
        }
        place = (place + count) % count;
        cell = FindCell(position);
    }
    FocusGridCell(cell);
    return true;
}

void Grid::ResumeGridFocus(u32 direction)
{
    Position start{std::max(mResumePosition.mColumn, 0), std::max(mResumePosition.mRow, 0)};
    if (direction == 0)
    {
        FocusGridCell(FindCell(start));
    }
    else
    {
        // From just outside of the side that the focus comes from.
        start.mRow = direction & kInputUp ? static_cast<i32>(mRows) : direction & kInputDown ? -1 : start.mRow;
        start.mColumn = direction & kInputLeft    ? static_cast<i32>(mColumns)
                        : direction & kInputRight ? -1
                                                  : start.mColumn;
        StepFrom(start, direction, false);
    }
    if (mSelection == kNoSelection)
    {
        FocusGridCell(FindCell({0, 0}));
    }
}

bool Grid::DragTracks(const GUIInput &input)
{
    for (const u32 axis : {1u, 0u})
    {
        PathElement *track = FindTrack(axis);
        if (input.mFlags & kInputClick)
        {
            mDrags[axis].GrabTrack(track, input.mPointer);
        }
        if (mDrags[axis].DragTrack(track, input, mScroll[axis]))
        {
            track->SetPathPosition(mScroll[axis]);
            return true;
        }
    }
    return false;
}

u32 Grid::ProcessInput(const GUIInput &input)
{
    if (IsHidden() || GetState() == kStateDisabled)
    {
        return IsHidden() ? 0 : NavigateFocus(input.mFlags);
    }
    if (DragTracks(input))
    {
        return input.mFlags;
    }
    const u32 direction = input.mFlags & kInputDirections;
    if (direction != 0 && (mSelection == kNoSelection || !StepFrom(GetPositionOf(mSelection), direction, true)))
    {
        return NavigateFocus(direction);
    }
    u32 used = input.mFlags & (kInputButtons | kInputBack);
    if (const i32 cell = input.mPointerActive ? FindItemAt(input.mPointer) : kNoSelection; cell != kNoSelection)
    {
        FocusGridCell(cell);
        used |= input.mFlags & kInputClick;
    }
    if (used != 0)
    {
        EndTextEdit(true);
        OnInput({.mKind = GUIEventKind::Input, .mValue = used});
    }
    return used;
}

bool Grid::OnInput(const GUIEvent &event)
{
    if (IsSelectable())
    {
        RunBindings(event.mValue & kInputClick ? u32(kInputAccept) : event.mValue);
    }
    return IsSelectable();
}

bool Grid::OnShow(const GUIEvent &event)
{
    mSelection = kNoSelection;
    mResumePosition = mRememberCell ? mResumePosition : Position{};
    return ListWidget::OnShow(event);
}

bool Grid::OnRollOn(const GUIEvent &event)
{
    GUIWidget::OnRollOn(event);
    EnterRollOnState();
    ResumeGridFocus(event.mValue & kInputDirections);
    return true;
}

bool Grid::OnRollOff(const GUIEvent &event)
{
    GUIWidget::OnRollOff(event);
    if (mRememberCell)
    {
        mResumePosition = GetPositionOf(mSelection);
    }
    if (!mRememberCell || !mKeepCellHighlighted)
    {
        FocusGridCell(kNoSelection);
    }
    return EnterRollOffState();
}

void Grid::CopyFrom(const GUIObject &source)
{
    ListWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::Grid)
    {
        const Grid &grid = static_cast<const Grid &>(source);
        mColumns = grid.mColumns;
        mRows = grid.mRows;
        mCellLimit = grid.mCellLimit;
        mShear = grid.mShear;
        mRememberCell = grid.mRememberCell;
        mKeepCellHighlighted = grid.mKeepCellHighlighted;
        mScrollable = grid.mScrollable;
        mTrackIds[0] = FindCopiedChildId(*this, grid, grid.mTrackIds[0]);
        mTrackIds[1] = FindCopiedChildId(*this, grid, grid.mTrackIds[1]);
    }
}

void Grid::TransferFields(RecordFields &fields, u32 version) const
{
    GUIWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    TransferItemCount(fields, mColumns, 1);
    TransferItemCount(fields, mRows, 1);
    if (mColumns * mRows > kMostItems)
    {
        fields.Fail("a grid is too large");
    }
    fields(mKeepCellHighlighted, mRememberCell, mShear, mTrackIds);
    fields.If(version >= 1, mCellLimit, mScrollable, mInputBindings);
    if (fields.IsReading())
    {
        fields.Edit(*this).FitToCells();
    }
}
}
