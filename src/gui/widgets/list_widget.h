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
    /// Limit for a whole page: in lists of lists the numbers multiply. Lists that come too late stay empty.
    static constexpr u32 kMostObjects = 32768;

    /// Requests in value reports.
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
    /// Includes arrows and tracks beside the list.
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
    /// Selects an item and scrolls to it.
    virtual void SelectItem(i32 index) = 0;
    /// Number of items with content. They come first.
    u32 GetFilledCount() const { return mFilledCount; }
    /// Returns null past the last item.
    GUIObject *GetItem(i32 index) const;

    GUIInputBindingTable mInputBindings; // their commands get the selection as argument
    HeldRepeat mRepeat;

protected:
    /// Creates the items. Only called while there are none.
    virtual void MakeItems() = 0;
    /// Places the items within the widget's current rectangle.
    virtual void PlaceItems() = 0;

    void EnsureItems();
    /// Takes ownership. Returns false, and deletes the item, if out of memory or if the list would have too many
    /// objects. Also returns false for null.
    bool AddItem(GUIObject *item);
    /// Adds `count` copies of a template among the children, whose commands get their index as argument. Hides the
    /// template.
    void AddNumberedCopies(GUIObject &model, u32 count);
    void UpdateItems(f32 seconds);
    /// Returns the first item in sight under a point of the widget's rectangle, or kNoSelection.
    i32 FindItemAt(const Vector2 &point) const;
    /// Sets an item's rectangle in pixels. part: in fractions of the widget's rectangle.
    void PlaceItemInView(GUIObject &item, const Rect &part) const;

    /// Call it once a frame. Returns the direction flag that steps now: when it is pressed, and again while it is held.
    u32 ReadStep(u32 inputFlags);
    /// Handles a step past an end of the list. Returns false if the press is for a neighbouring widget.
    bool RefuseStep(const GUIInput &input, u32 step);
    /// Plays the sound of a step, and reports the selection to the game if the widget reports changes.
    void AnnounceStep() const;
    void AnnounceSelection() const;
    /// Runs the input bindings for the selection.
    void RunBindings(u32 inputFlags) const;

    /// Fails the stream for more than kMostItems.
    static void TransferItemCount(RecordFields &fields, const u32 &count, u32 least = 0);

    DynamicArray<GUIObject *> mItems; // owned
    u32 mFilledCount = 0;
    i32 mSelection = kNoSelection;

private:
    void TellItems(GUIEventKind kind);

    u32 mHeldDirection = 0; // pressed while the widget had the focus
};

/// Returns the notch that the mouse wheel has turned in this frame: -1 up, 1 down, or 0.
i32 ReadWheelStep();
}
