#pragma once

#include "gui/elements/row_content.h"
#include "gui/widgets/gui_widget.h"

namespace Kovra
{
class ListBox;

/// Shows the current choice, and opens the first list box among its children to change it. The list's variables hold
/// the choice. Objects that the open list should cover must come before the drop-down on its page.
class DropDown final : public GUIWidget
{
public:
    DropDown() : GUIWidget(GUIType::DropDown) {}

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool KeepsBack() const override { return mIsOpen; }
    // These include the list while it is open.
    bool ContainsPoint(const Vector2 &point) const override;
    GUIObject *FindChildAt(const Vector2 &point) override;
    bool GetClipRect(Rect &outRect) const override;

    void OnChildIdChanged(u32 oldId, u32 newId) override { mDisplayCommands.ChangeChildId(oldId, newId); }
    bool OnShow(const GUIEvent &event) override;
    bool OnInput(const GUIEvent &) override { return IsSelectable(); }
    bool OnRollOn(const GUIEvent &event) override { return GUIWidget::OnRollOn(event) && EnterRollOnState(); }
    bool OnRollOff(const GUIEvent &event) override;
    bool OnEnableChanged(const GUIEvent &event) override { return ApplyEnableChange(event); }
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// Closing keeps the choice as it was.
    void OpenDropDown(bool open);
    bool IsOpen() const { return mIsOpen; }

    RowCommands mDisplayCommands; // fill the other children; they get the choice
    bool mLiveUpdate = false;     // the open list writes its variable at every step

private:
    ListBox *FindList() const;
    void FollowList(ListBox &list);
    void FillDisplay();
    u32 GiveInputToList(ListBox &list, const GUIInput &input);

    i32 mCurrentIndex = 0;
    bool mIsOpen = false;
    bool mIsIndexTaken = false; // from the list, since the page opened
};
}
