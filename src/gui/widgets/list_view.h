#pragma once

#include "gui/widgets/list_widget.h"

namespace Kovra
{
/// How a list view arranges its items. Rows are a table of one column.
struct ListViewLayout
{
    enum class Type : u32
    {
        Rows,
        Unarranged, // all stand where their template does
        AlsoUnarranged,
        Table
    };

    bool IsArranged() const { return mType == Type::Rows || mType == Type::Table; }
    u32 GetColumns() const { return mType == Type::Table ? mColumns : 1; }
    /// Columns and rows in sight.
    Vector2 GetWindowSize() const { return {mType == Type::Table ? f32(mVisibleColumns) : 1, f32(mVisibleRows)}; }

    Type mType = Type::Rows;
    u32 mVisibleRows = 2; // all at least 1
    u32 mVisibleColumns = 2;
    u32 mColumns = 2;
};

/// A fixed number of copies of its first child, which their own populate and visibility commands fill. A window on them
/// follows the selection.
class ListView final : public ListWidget
{
public:
    ListView();

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool OnValueReport(const GUIEvent &) override { return false; }
    bool OnRollOn(const GUIEvent &event) override { return GUIWidget::OnRollOn(event) && EnterRollOnState(); }
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void SelectItem(i32 index) override;

    /// The first column and row in sight.
    const Vector2 &GetWindow() const { return mWindow; }

    u32 mItemCount = 1; // created when the page first opens
    ListViewLayout mLayout;

protected:
    void MakeItems() override;
    void PlaceItems() override;

private:
    Vector2 GetCellOf(u32 index) const;
    i32 FindNextItem(u32 step) const;
    bool StepSelection(const GUIInput &input, u32 step);
    void TurnWheel(i32 notches);

    Vector2 mWindow;
    Vector2 mMoveStart;
    Vector2 mMoveEnd;
    f32 mMovePart = 1; // of the way between them
};
}
