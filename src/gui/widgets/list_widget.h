#pragma once

#include "gui/widgets/gui_widget.h"
#include "gui/widgets/held_repeat.h"
#include "gui/widgets/input_bindings.h"

namespace Kovra
{
/// Base of the widgets that show many items of one kind and have one of them selected: both list boxes, the grid and
/// the list view.
///
/// The widget makes its items itself, when its page first opens. They count as children for GetChild and for searches,
/// but they are neither stored nor copied.
class ListWidget : public GUIWidget
{
public:
    static constexpr i32 kNoSelection = -1;
    static constexpr u32 kMostItems = 4096; // records that want more are refused
    /// Of a page. In a list of lists each multiplies what is in it; those that come too late stay empty.
    static constexpr u32 kMostObjects = 32768;

    /// What a value report asks for.
    enum Request : u16
    {
        Clear = 1,
        Announce,
        Select // the item in its value
    };

    using GUIWidget::GUIWidget;
    ~ListWidget() override;

    u32 GetChildCount() const final { return mChildren.GetCount() + mItems.GetCount(); }
    GUIObject *GetChild(u32 index) const final;
    GUIObject *FindChildById(u32 id) const final;
    /// Also arrows and tracks that stand beside it.
    bool ContainsPoint(const Vector2 &point) const final;
    GUIObject *FindChildAt(const Vector2 &point) final;
    void Layout(const Rect &rect) final;
    void FireEvent(u32 event, bool recurse) override;
    f32 GetEventDuration(u32 event) const final;
    void CopyFrom(const GUIObject &source) override;

    bool OnShow(const GUIEvent &event) override;
    bool OnHide(const GUIEvent &event) override;
    bool OnValueReport(const GUIEvent &event) override;
    bool OnValueRequest(const GUIEvent &event) override;
    bool OnInput(const GUIEvent &event) override;
    bool OnRollOn(const GUIEvent &) override { return EnterRollOnState(); }
    bool OnRollOff(const GUIEvent &event) override;
    bool OnEnableChanged(const GUIEvent &event) final { return ApplyEnableChange(event); }

    i32 GetSelection() const { return mSelection; }
    /// And brings it into sight.
    virtual void SelectItem(i32 index) = 0;
    /// The first so many items have content.
    u32 GetFilledCount() const { return mFilledCount; }
    /// Null beyond the last.
    GUIObject *GetItem(i32 index) const;

    GUIInputBindingTable mInputBindings; // their commands get the selection as argument
    HeldRepeat mRepeat;

protected:
    /// Only called while there are none.
    virtual void MakeItems() = 0;
    /// Within the widget's rectangle as it is now.
    virtual void PlaceItems() = 0;

    void EnsureItems();
    /// Takes the item over. False, and it is gone, when there is no memory or it is null.
    bool AddItem(GUIObject *item);
    /// For a template among the children: so many copies, whose commands get their index as argument. It is hidden
    /// from then on.
    void AddNumberedCopies(GUIObject &model, u32 count);
    void UpdateItems(f32 seconds);
    /// The first item in sight under a point of the widget's rectangle, or kNoSelection.
    i32 FindItemAt(const Vector2 &point) const;
    /// An item's rectangle in pixels, from one in fractions of the widget's.
    void PlaceItemInView(GUIObject &item, const Rect &part) const;

    /// Once a frame. The direction flag that steps now: when it is pressed, and again while it is held.
    u32 ReadStep(u32 inputFlags);
    /// At an end of the list. False: there is a neighbour, which the press is for.
    bool RefuseStep(const GUIInput &input, u32 step);
    /// With its sound, and for the game when the widget reports changes.
    void AnnounceStep() const;
    void AnnounceSelection() const;
    /// Runs the input bindings for the selection.
    void RunBindings(u32 inputFlags) const;

    /// Fails the stream for more than kMostItems.
    static u32 ReadItemCount(Stream &stream);

    DynamicArray<GUIObject *> mItems; // owned
    u32 mFilledCount = 0;
    i32 mSelection = kNoSelection;

private:
    void TellItems(GUIEventKind kind);

    u32 mHeldDirection = 0; // was pressed while the widget had the focus
};

/// The notch that the mouse wheel has turned in this frame: -1 up, 1 down, or 0.
i32 ReadWheelStep();
}
