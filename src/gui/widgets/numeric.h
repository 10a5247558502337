#pragma once

#include "gui/widgets/held_repeat.h"
#include "gui/widgets/value_widget.h"

namespace Kovra
{
class PathElement;

/// A number within limits, shown as text. It is changed in steps: by left and right, by two children that can be
/// clicked, or by a pointer on a track. Without a track it wraps around at its limits.
class Numeric final : public ValueWidget
{
public:
    enum Flags : u32
    {
        Direct = 0x2,         // edited as soon as it has the focus
        VariableLimits = 0x4, // minimum and maximum are those of the variable
        StopsAtEnds = 0x8     // instead of wrapping around
    };

    Numeric() : ValueWidget(GUIType::Numeric) {}

    void Draw(u32 stateMask) override;
    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool KeepsBack() const override { return GetState() == kStateEditing && !(mNumericFlags & Direct); }
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    f32 GetValue() const { return mValue; }
    /// Ignores a step that is larger than the whole range.
    void SetNumericStep(f32 step);

    f32 mMinimum = 0;
    f32 mMaximum = 1;
    Vector4 mHighlightColour{1, 1, 1, 1}; // of a child while it flashes
    f32 mFlashDuration = 0.1f;            // seconds
    bool mIsInteger = false;              // shown as a whole number
    u32 mDecimals = 3;                    // shown otherwise, up to 5
    u32 mDecreaseChildId = 0;             // if there is none, children with default names are used
    u32 mIncreaseChildId = 0;
    u32 mDisplayId = 0; // a child text
    HeldRepeat mRepeat;
    u32 mNumericFlags = VariableLimits;

protected:
    void TakeFromVariable() override;
    void StoreInVariable() override { StoreNumber(mValue); }
    void TakeReport(const GUIEvent &event) override;
    u32 GetAnnouncedValue() const override { return ToEventValue(mValue * 100); }
    u32 GetRequestedValue() const override { return ToEventValue(mValue * 1000); }

private:
    enum class Step : u8
    {
        None,
        Decrease,
        Increase
    };

    GUIObject *FindStepChild(Step step) const;
    const PathElement *FindTrack() const;
    void TakeLimits();
    // Return the flags that they have consumed.
    u32 ChooseStepByKey(u32 inputFlags, Step &outStep);
    u32 ChooseStepByPointer(const GUIInput &input, Step &outStep);
    Step FindStepAt(const Vector2 &point) const;
    bool IsBetweenStepChildren(const Vector2 &point) const;
    /// Returns false if the value hasn't changed.
    bool SetValue(f32 value);
    void StepValue(Step step);
    void UpdateDisplay();

    f32 mValue = 0;
    f32 mStep = 0;
    f32 mFlashTimes[3] = {}; // left, by Step
    Step mPressedChild = Step::None;
    bool mIsDragging = false;
    bool mIsUnheard = false; // a change without its sound; a drag sounds only as often as a held key
};
}
