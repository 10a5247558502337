#pragma once

#include "gui/widgets/held_repeat.h"
#include "gui/widgets/value_widget.h"

namespace Kovra
{
class PathElement;

/// A position on a track. It stands for the variable's value between the variable's own limits.
class Slider final : public ValueWidget
{
public:
    enum Flags : u32
    {
        SoundFollows = 0x1, // its volume is the position
        HoldsSound = 0x2,   // it plays on while the slider is edited, else once for each step
        Direct = 0x4        // edited as soon as it has the focus
    };

    Slider();
    ~Slider() override;

    void Update(f32 seconds) override;
    u32 ProcessInput(const GUIInput &input) override;
    bool KeepsBack() const override { return GetState() == kStateEditing && !(mSliderFlags & Direct); }
    bool OnHide(const GUIEvent &event) override;
    void TransferFields(RecordFields &fields, u32 version) const override;
    void CopyFrom(const GUIObject &source) override;

    /// From 0 to 1.
    f32 GetPosition() const { return mPosition; }
    void SetPosition(f32 position);

    u32 mTrackId = 0;   // a child
    u32 mStepCount = 0; // from end to end; below 2 it moves smoothly
    NameHash mSound = 0;
    u32 mSliderFlags = 0;

protected:
    void TakeFromVariable() override;
    void StoreInVariable() override;
    void TakeReport(const GUIEvent &event) override;
    u32 GetAnnouncedValue() const override { return ToEventValue(mPosition * 100); }

private:
    PathElement *FindTrack() const;
    u32 Approach(const GUIInput &input);
    u32 Edit(const GUIInput &input);
    u32 Drag(const GUIInput &input);
    void BeginEditing();
    void EndEditing();
    /// The step that changes an integer variable by 1, as a part of the track. 0 for other variables.
    f32 GetWholeStep() const;
    /// Returns false at the ends.
    bool StepPosition(bool isUp);

    void PlaySliderSound();
    void StopSliderSound();
    void UpdateHeldSound();

    f32 mPosition = 0;
    f32 mLastPosition = 0; // announced last
    HeldRepeat mRepeat;
    bool mIsDragging = false;
    i32 mHeldSound = -1;
};
}
