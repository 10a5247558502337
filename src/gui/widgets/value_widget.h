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
    /// Takes the value from another object's event for a widget of this type.
    virtual void TakeReport(const GUIEvent &event) = 0;

    // The value in the form that events carry.
    virtual u32 GetAnnouncedValue() const = 0;
    virtual u32 GetRequestedValue() const { return GetAnnouncedValue(); }

    void Announce() const;
    /// Writes the value to the variable, rounded for integers. Ignores variables that aren't numbers.
    void StoreNumber(f32 value) const;
    /// Like NavigateFocus, but always plays a sound, even if there is no neighbour.
    u32 NavigateAloud(u32 inputFlags);
};

/// Rounds a value to the whole number that events carry.
u32 ToEventValue(f32 value);

/// Position of a value between two limits, from 0 to 1. Equal limits give 1 above them, else 0.
f32 GetPartOfRange(f32 value, f32 minimum, f32 maximum);

/// Maps the id of a child of `source` to that of the same child in `copy`, whose children have ids of their own.
/// Returns 0 if there is none.
u32 FindCopiedChildId(const GUIObject &copy, const GUIObject &source, u32 id);
}
