#pragma once

#include "gui/widgets/list_widget.h"
#include "gui/widgets/scrolling.h"

namespace Kovra
{
/// Rows of plain text, filled again in every frame: a command runs once for each index, and each line that it prints is
/// the next row.
class TextListBox final : public ListWidget
{
public:
    TextListBox() : ListWidget(GUIType::TextListBox) {}

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool OnShow(const GUIEvent &event) override;
    bool OnValueReport(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;
    void SelectItem(i32 index) override;

    /// Index of the first row in sight.
    f32 GetScroll() const { return mScroll.GetPosition(); }

    // Settings of the rows, which are created when the page first opens.
    u32 mRowCapacity = 0;
    u32 mVisibleRows = 1; // at least 1
    DynamicString mFontName;
    f32 mTextScale = 1;
    f32 mRowTickerSpeed = 0;
    u32 mRowTextFlags = 0; // TextFlags; bottom and middle place a short list as a whole

    GUICommandBinding mPopulateCommand;
    GUIVariableRef mVariable; // the selection
    ScrollControls mControls{*this};

protected:
    void MakeItems() override;
    void PlaceItems() override;

private:
    static bool AddRow(const char16_t *text);
    void Refill();
    f32 GetLastScroll() const;
    f32 GetBlockOffset() const;
    void ScrollBy(f32 rows);
    void ScrollToSelection();
    void SetSelection(i32 index);
    bool StepSelection(const GUIInput &input, u32 step);
    u32 UsePointer(const GUIInput &input);

    SmoothScroll mScroll;
    f32 mPulseTime = 0;               // seconds with the focus
    bool mScrollsToSelection = false; // after the next refill
};
}
