#pragma once

#include "gui/widgets/gui_widget.h"

namespace Kovra
{
/// Holds other objects. Never gets the focus itself; its elements always look as in the default state. Also the cell of
/// a grid.
class Group final : public GUIWidget
{
public:
    Group() : GUIWidget(GUIType::Group) { mFocusable = false; }

    void Draw(u32 stateMask) override;
    GUIObject *FindChildAt(const Vector2 &point) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    u32 mGroupIndex = 0;
    bool mIsTemplate = false; // a grid copies it for its cells
};
}
