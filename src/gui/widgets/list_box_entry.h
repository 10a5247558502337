#pragma once

#include "gui/widgets/gui_widget.h"

namespace Kovra
{
class ListBox;

/// A row of a list box, or a template for its rows. Never gets the focus itself.
class ListBoxEntry final : public GUIWidget
{
public:
    ListBoxEntry() : GUIWidget(GUIType::ListBoxEntry) {}

    void Draw(u32 stateMask) override;
    /// A click presses the button under the pointer.
    u32 ProcessInput(const GUIInput &input) override;
    /// Returns the rectangle around its children's content, with the list's margin.
    Rect GetScreenRect() override { return GetBounds(); }
    bool ContainsPoint(const Vector2 &point) const override { return RectContains(GetBounds(), point); }
    GUIObject *FindChildAt(const Vector2 &) override { return nullptr; }
    /// Returns the list's rectangle, because an entry may overlap its neighbours.
    bool GetClipRect(Rect &outRect) const override { return GUIObject::GetClipRect(outRect); }
    void OnChildIdChanged(u32 oldId, u32 newId) override;
    void TransferFields(RecordFields &fields, u32 version) const override;

    /// Size of its children's content, from its own corner on, in designed units.
    Vector2 GetContentSize() const;

    u32 mTemplateIndex = 0; // template that a row was copied from

    // Kept by the list.
    bool mIsInSight = true;
    bool mIsOutOfDate = false; // filled as soon as it comes into sight

private:
    ListBox *GetOwnerList() const;
    Rect GetBounds() const;
};
}
