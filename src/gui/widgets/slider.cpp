#include "gui/widgets/slider.h"

#include "core/streams/primitives.h"
#include "core/time/frame_timer.h"
#include "gui/core/gui_sounds.h"
#include "gui/core/object_records.h"
#include "gui/elements/path_element.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
Slider::Slider() : ValueWidget(GUIType::Slider)
{
    mRepeat.mFirstDelay = 0.3f;
    mRepeat.mInterval = 0.1f;
}

Slider::~Slider()
{
    StopSliderSound();
}

PathElement *Slider::FindTrack() const
{
    return AsPath(FindChildById(mTrackId));
}

void Slider::TakeFromVariable()
{
    f32 value = 0;
    f32 minimum = 0;
    f32 maximum = 1;
    if (mVariable.GetBoundNumber(value, minimum, maximum))
    {
        mPosition = GetPartOfRange(value, minimum, maximum);
    }
}

void Slider::StoreInVariable()
{
    f32 value = 0;
    f32 minimum = 0;
    f32 maximum = 1;
    if (mVariable.GetBoundNumber(value, minimum, maximum))
    {
        StoreNumber(minimum + (maximum - minimum) * mPosition);
    }
}

void Slider::TakeReport(const GUIEvent &event)
{
    SetPosition(static_cast<f32>(event.mValue) * 0.01f);
}

void Slider::SetPosition(f32 position)
{
    mPosition = std::clamp(position, 0.0f, 1.0f);
    StoreInVariable();
}

/// Returns the step that changes an integer variable by 1, because smaller ones would be rounded away. Returns 0 for
/// other variables.
f32 Slider::GetWholeStep() const
{
    const Var *variable = mVariable.ResolveVariable();
    const bool isWhole = variable && variable->mType == Var::Type::Int;
    const f32 range = isWhole ? f32(variable->mMaximum.mInt) - f32(variable->mMinimum.mInt) : 0;
    return range > 0 ? 1 / range : 0;
}

bool Slider::StepPosition(bool isUp)
{
    // Sliders without steps move as fast as they would at 60 frames a second.
    const f32 step = std::max(mStepCount >= 2 ? 1 / static_cast<f32>(mStepCount) : 1.0f / 60, GetWholeStep());
    const f32 wanted = mPosition + (isUp ? step : -step);
    SetPosition(wanted);
    constexpr f32 kInexact = 1e-4f;
    return wanted >= -kInexact && wanted <= 1 + kInexact;
}

void Slider::PlaySliderSound()
{
    if (mSound == 0 || mHeldSound != -1 || !gGUISoundHooks.mPlay)
    {
        return;
    }
    const i32 sound = gGUISoundHooks.mPlay(mSound);
    if (sound != -1 && mSliderFlags & SoundFollows && gGUISoundHooks.mSetVolume)
    {
        gGUISoundHooks.mSetVolume(sound, mPosition);
    }
    if (mSliderFlags & HoldsSound)
    {
        mHeldSound = sound;
        return;
    }
    ForgetGUISound(sound);
}

void Slider::StopSliderSound()
{
    if (mHeldSound != -1 && gGUISoundHooks.mRelease)
    {
        gGUISoundHooks.mRelease(mHeldSound);
    }
    mHeldSound = -1;
}

void Slider::UpdateHeldSound()
{
    if (GetState() != kStateEditing)
    {
        return StopSliderSound();
    }
    if (mHeldSound == -1 || !(mSliderFlags & SoundFollows))
    {
        return;
    }
    if (gGUISoundHooks.mIsPlaying && !gGUISoundHooks.mIsPlaying(mHeldSound))
    {
        StopSliderSound();
        PlaySliderSound();
    }
    else if (gGUISoundHooks.mSetVolume)
    {
        gGUISoundHooks.mSetVolume(mHeldSound, mPosition);
    }
}

void Slider::BeginEditing()
{
    ChangeWidgetState(kStateEditing);
    PlayGUISound(GUISound::Accept);
    if (mSliderFlags & HoldsSound)
    {
        PlaySliderSound();
    }
}

void Slider::EndEditing()
{
    ChangeWidgetState(kStateHighlighted);
    StoreInVariable();
    StopSliderSound();
}

/// Handles the input while the slider isn't being edited.
u32 Slider::Approach(const GUIInput &input)
{
    const u32 direction = NavigateFocus(input.mFlags);
    if (GetState() != kStateDisabled && input.mFlags & kInputAccept)
    {
        BeginEditing();
        return kInputAccept;
    }
    return direction;
}

u32 Slider::Drag(const GUIInput &input)
{
    const PathElement *track = FindTrack();
    if (track && input.mFlags & (kInputClick | kInputPointerHeld))
    {
        const f32 before = mPosition;
        SetPosition(track->ProjectOnTrack(input.mPointer, true));
        if (mPosition != before && !(mSliderFlags & HoldsSound))
        {
            PlaySliderSound();
        }
        return input.mFlags;
    }
    mIsDragging = false;
    if (!(mSliderFlags & Direct))
    {
        EndEditing();
    }
    return 0;
}

u32 Slider::Edit(const GUIInput &input)
{
    const u32 down = input.mFlags & (kInputLeft | kInputLeftHeld);
    const u32 up = input.mFlags & (kInputRight | kInputRightHeld);
    if (input.mFlags & (kInputLeft | kInputRight))
    {
        mRepeat.StepRepeat(false, 0); // another press steps at once
    }
    if (mRepeat.StepRepeat(down | up, gFrameTimer.mFrameTime))
    {
        if (StepPosition(up) && !(mSliderFlags & HoldsSound))
        {
            PlaySliderSound();
        }
        return down | up;
    }
    if (mSliderFlags & Direct)
    {
        return input.mFlags & (kInputUp | kInputDown) ? NavigateAloud(input.mFlags) : down | up;
    }
    const u32 ending = input.mFlags & (kInputAccept | kInputBack);
    if (ending)
    {
        EndEditing();
        PlayGUISound(ending & kInputAccept ? GUISound::Accept : GUISound::Back);
    }
    return ending | down | up;
}

u32 Slider::ProcessInput(const GUIInput &input)
{
    const PathElement *track = input.mFlags & kInputClick ? FindTrack() : nullptr;
    if (track && GetState() != kStateDisabled && track->ContainsPoint(input.mPointer))
    {
        mIsDragging = true;
        if (GetState() != kStateEditing)
        {
            BeginEditing();
        }
    }
    return GetState() != kStateEditing ? Approach(input) : mIsDragging ? Drag(input) : Edit(input);
}

void Slider::Update(f32 seconds)
{
    TakeFromVariable();
    if (mSliderFlags & Direct && HasFocusState())
    {
        ChangeWidgetState(kStateEditing);
        if (mSliderFlags & HoldsSound)
        {
            PlaySliderSound();
        }
    }
    mIsDragging &= GetState() == kStateEditing;
    ValueWidget::Update(seconds);
    UpdateHeldSound();
    if (PathElement *track = FindTrack())
    {
        track->SetPathPosition(mPosition);
    }
    if (mPosition != mLastPosition && mFlags & kReportOnChange)
    {
        Announce();
    }
    mLastPosition = mPosition;
}

bool Slider::OnHide(const GUIEvent &event)
{
    StopSliderSound();
    return ValueWidget::OnHide(event);
}

void Slider::CopyFrom(const GUIObject &source)
{
    ValueWidget::CopyFrom(source);
    if (source.GetGUIObjectType() == GUIType::Slider)
    {
        const Slider &slider = static_cast<const Slider &>(source);
        mTrackId = FindCopiedChildId(*this, slider, slider.mTrackId);
        mStepCount = slider.mStepCount;
        mSound = slider.mSound;
        mSliderFlags = slider.mSliderFlags;
        mVariable.CopyVariableRef(slider.mVariable);
    }
}

static u32 ReadOldStepCount(Stream &stream)
{
    const f32 size = ReadStreamF32(stream);
    return size > 1e-6f ? static_cast<u32>(std::lround(1 / size)) : 0;
}

void Slider::TransferFields(RecordFields &fields, u32 version) const
{
    ValueWidget::TransferFields(fields, version);
    TransferChildren(fields, *this);
    fields(mTrackId);
    if (version == 0)
    {
        return;
    }
    version >= 3 ? fields(mStepCount) : fields.Set(mStepCount, ReadOldStepCount(fields.GetStream()));
    fields(mSound, mSliderFlags);
    fields.If(version >= 2, mVariable);
}
}
