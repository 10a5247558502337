#pragma once

// How a light changes with time. Both halves of the light entity run it, from the same messages:
//
//   blend   takes colour, intensity and radius to new values within a given time
//   phase   where the definition's curves are read: it goes round, or is ramped up by Trigger and down by Untrigger
//
// Times are game time, which stands still in a pause.

#include "core/maths/vector.h"

namespace Kovra
{
class RecordFields;
class Stream;
struct BlendLightPayload;
struct LightDefinition;

struct LightValues
{
    Vector3 mColour = {1, 1, 1};
    f32 mIntensity = 1;
    f32 mRadius = 0;
};

struct LightAnimation
{
    enum Flags : u32
    {
        BlinkedOn = 0x01,
        Blending = 0x02,
        Ramping = 0x10,
    };

    bool IsRunning() const { return (mFlags & (Blending | Ramping)) != 0; }

    u32 mFlags = 0;
    f32 mRampDirection = 1; // or -1
    f32 mRamp = 0;          // 0 to 1
    f32 mBlendStart = 0;
    f32 mBlendDuration = 0;
    u32 mBlendFlags = 0; // of the last BlendLightPayload
    LightValues mFrom;
    LightValues mTo;
    LightValues mCurrent;

    // Not stored.
    bool mIsHeld = false; // read and not yet advanced: mBlendStart counts from the first frame, however late that is
    f32 mNextBlink = 0;
    Vector3 mColour = {1, 1, 1}; // what is shown: with intensity, curves, flicker and blinking
    f32 mScale = 1;              // of the radius or the field of view
};

/// Resets it to the definition's values, at rest.
void ResetLightAnimation(LightAnimation &animation, const LightDefinition &light);

/// Restarts the ramp unless it is running.
void SwitchLightOn(LightAnimation &animation);
void SwitchLightOff(LightAnimation &animation);
void StartLightBlend(LightAnimation &animation, const BlendLightPayload &blend);

/// Advances ramp and blend by one frame. Returns false if a blend has ended that disables the light at its end.
bool AdvanceLightFade(LightAnimation &animation, const LightDefinition &light);
/// Works out mColour and mScale.
void AnimateLightColour(LightAnimation &animation, const LightDefinition &light);

/// `version` is that of the light's record.
void TransferLightAnimation(RecordFields &fields, const LightAnimation &animation, u32 version);
void ReadLightAnimationBlock(LightAnimation &animation, Stream &stream, u32 version);
void WriteLightAnimationBlock(const LightAnimation &animation, Stream &stream);

/// Target of the animation: MessageId::ClassState, for machines that may have missed a message.
struct LightStatePayload
{
    u8 mRamp = 0; // 0: none, 1: up, else down
    u8 mColour[3] = {};
    f32 mIntensity = 0;
    f32 mRadius = 0;
    f32 mDuration = 0;
};
static_assert(sizeof(LightStatePayload) == 16);

LightStatePayload GetLightState(const LightAnimation &animation);
/// Does nothing if the animation already has this target.
void ApplyLightState(LightAnimation &animation, const LightStatePayload &state);
}
