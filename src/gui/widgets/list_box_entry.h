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
    /// Around what its children show, with the list's margin.
    Rect GetScreenRect() override { return GetBounds(); }
    bool ContainsPoint(const Vector2 &point) const override { return RectContains(GetBounds(), point); }
    GUIObject *FindChildAt(const Vector2 &) override { return nullptr; }
    /// That of the list: an entry may reach over its neighbours.
    bool GetClipRect(Rect &outRect) const override { return GUIObject::GetClipRect(outRect); }
    void OnChildIdChanged(u32 oldId, u32 newId) override;
    void Read(Stream &stream, u32 version) override;
    void Write(Stream &stream) const override;

    /// What its children show from its own corner on, in designed units.
    Vector2 GetContentSize() const;

    u32 mTemplateIndex = 0; // that a row is a copy of

    // Kept by the list.
    bool mIsInSight = true;
    bool mIsOutOfDate = false; // filled as soon as it comes into sight

private:
    ListBox *GetOwnerList() const;
    Rect GetBounds() const;
};
}
