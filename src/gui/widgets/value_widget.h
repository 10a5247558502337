#pragma once

#include "gui/widgets/gui_widget.h"

namespace Kovra
{
/// Base of widgets that hold a value. A console variable mirrors it, and other objects may ask for it and set it by
/// events.
class ValueWidget : public GUIWidget
{
public:
    using GUIWidget::GUIWidget;

    bool OnShow(const GUIEvent &event) override;
    bool OnHide(const GUIEvent &event) override;
    bool OnValueReport(const GUIEvent &event) final;
    bool OnValueRequest(const GUIEvent &event) final;
    bool OnRollOn(const GUIEvent &) final { return EnterRollOnState(); }
    bool OnRollOff(const GUIEvent &) final { return EnterRollOffState(); }
    bool OnEnableChanged(const GUIEvent &event) final { return ApplyEnableChange(event); }

    GUIVariableRef mVariable;

protected:
    virtual void TakeFromVariable() = 0;
    virtual void StoreInVariable() = 0;
    /// From an event of another object, for a widget of this type.
    virtual void TakeReport(const GUIEvent &event) = 0;

    // As events carry the value.
    virtual u32 GetAnnouncedValue() const = 0;
    virtual u32 GetRequestedValue() const { return GetAnnouncedValue(); }

    void Announce() const;
    /// A whole number for a variable that is one. Nothing for other variables than numbers.
    void StoreNumber(f32 value) const;
    /// NavigateFocus that is always heard, also when there is no neighbour.
    u32 NavigateAloud(u32 inputFlags);
};

/// The nearest whole number as events carry it.
u32 ToEventValue(f32 value);

/// Where a value stands between two limits, from 0 to 1. Equal limits give 1 above them, else 0.
f32 GetPartOfRange(f32 value, f32 minimum, f32 maximum);

/// A copy of an object has copies of its children, with ids of their own. Gives that of the child with this id in the
/// source, or 0.
u32 FindCopiedChildId(const GUIObject &copy, const GUIObject &source, u32 id);
}
