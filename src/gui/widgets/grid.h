#pragma once

#include "gui/widgets/list_widget.h"
#include "gui/widgets/scrolling.h"

namespace Kovra
{
class Group;

/// A table of cells, copies of a group among its children. A cell is shown while one of its populate commands succeeds
/// for its index; shown cells fill the table row by row. The selection is the cell with the focus.
class Grid final : public ListWidget
{
public:
    Grid() : ListWidget(GUIType::Grid) {}

    void Draw(u32 stateMask) override;
    void FireEvent(u32 event, bool recurse) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool OnShow(const GUIEvent &event) override;
    bool OnValueReport(const GUIEvent &) override { return true; }
    bool OnValueRequest(const GUIEvent &) override { return true; }
    bool OnInput(const GUIEvent &event) override;
    bool OnRollOn(const GUIEvent &event) override;
    bool OnRollOff(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void SelectItem(i32 index) override { FocusGridCell(index); }

    /// Resizes the grid to fit its table, as reading does.
    void FitToCells();

    u32 mColumns = 2; // both at least 1
    u32 mRows = 2;
    u32 mCellLimit = 0;                // 0: all
    Vector2 mShear;                    // x: added for each row, y: for each column
    bool mRememberCell = false;        // the focus returns to the cell that it left
    bool mKeepCellHighlighted = false; // the cell that the focus left
    bool mScrollable = true;
    u32 mTrackIds[2] = {}; // path elements among the children that scroll along x and y

protected:
    void MakeItems() override { BuildGridCells(); }
    void PlaceItems() override;

private:
    struct Position
    {
        i32 mColumn = -1;
        i32 mRow = -1;
    };

    void BuildGridCells();
    void FocusGridCell(i32 index);
    Group *FindTemplate() const;
    PathElement *FindTrack(u32 axis) const;
    i32 FindCell(Position position) const;
    Position GetPositionOf(i32 cell) const;
    Rect GetCellPlace(const Rect &first, Position position) const;
    bool StepFrom(Position position, u32 direction, bool mayLeave);
    void ResumeGridFocus(u32 direction);
    bool ShowFilledCells();
    void UpdateScroll(f32 seconds);
    bool DragTracks(const GUIInput &input);

    Position mResumePosition;
    f32 mScroll[2] = {}; // from 0 to 1
    f32 mOffset[2] = {}; // of the cells, in designed units
    TrackDrag mDrags[2];
    bool mHasFocusMoved = false;
};
}
