#include "render/lights/light_animation.h"

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/messages/message_ids.h"
#include "render/lights/light_definition.h"

#include <cmath>
#include <cstring>
#include <utility>

namespace Kovra
{
static constexpr u8 kRampUp = 1;
static constexpr u8 kRampDown = 255;

void ResetLightAnimation(LightAnimation &animation, const LightDefinition &light)
{
    const LightValues values = {light.mColour, light.mIntensity, light.mShape.mRadius};
    animation = {.mFrom = values, .mTo = values, .mCurrent = values, .mColour = light.mColour * light.mIntensity};
}

void SwitchLightOn(LightAnimation &animation)
{
    animation.mFlags |= LightAnimation::Ramping;
    animation.mRampDirection = 1;
    animation.mRamp = animation.mRamp > 0 && animation.mRamp < 1 ? animation.mRamp : 0;
}

void SwitchLightOff(LightAnimation &animation)
{
    animation.mFlags |= LightAnimation::Ramping;
    animation.mRampDirection = -1;
}

void StartLightBlend(LightAnimation &animation, const BlendLightPayload &blend)
{
    const LightValues &now = animation.mCurrent;
    animation.mFrom = now;
    animation.mTo = {blend.mFlags & BlendLightPayload::Colour ? blend.mColour : now.mColour,
                     blend.mFlags & BlendLightPayload::Intensity ? blend.mIntensity : now.mIntensity,
                     blend.mFlags & BlendLightPayload::Radius ? blend.mRadius : now.mRadius};
    animation.mBlendFlags = blend.mFlags;
    animation.mBlendStart = gFrameTimer.mScaledTime;
    animation.mIsHeld = false;
    animation.mBlendDuration = blend.mDuration;
    animation.mFlags |= LightAnimation::Blending;
}

/// Returns 0 to 1.
static f32 GetPhase(const LightAnimation &animation, const LightDefinition &light)
{
    if (!(light.mFlags & LightDefinition::Cyclic))
    {
        return animation.mRamp;
    }
    const f32 cycles = (light.mPhaseOffset + gFrameTimer.mScaledTime) / light.mPeriod;
    return ClampToUnit(cycles - std::floor(cycles));
}

static void AdvanceRamp(LightAnimation &animation, const LightDefinition &light)
{
    const f32 step = light.mPeriod > 0 ? gFrameTimer.mScaledFrameTime / light.mPeriod : 1;
    animation.mRamp = ClampToUnit(animation.mRamp + step * animation.mRampDirection);
    if (animation.mRamp == (animation.mRampDirection > 0 ? 1 : 0))
    {
        animation.mFlags &= ~u32(LightAnimation::Ramping);
    }
}

/// Returns true if the blend has ended.
static bool AdvanceBlend(LightAnimation &animation)
{
    const f32 passed = gFrameTimer.mScaledTime - animation.mBlendStart;
    const f32 t = animation.mBlendDuration > 0 ? ClampToUnit(passed / animation.mBlendDuration) : 1;
    const LightValues &from = animation.mFrom;
    const LightValues &to = animation.mTo;
    animation.mCurrent = {from.mColour * (1 - t) + to.mColour * t,
                          BlendValue(from.mIntensity, to.mIntensity, t),
                          BlendValue(from.mRadius, to.mRadius, t)};
    return t >= 1;
}

bool AdvanceLightFade(LightAnimation &animation, const LightDefinition &light)
{
    if (std::exchange(animation.mIsHeld, false))
    {
        animation.mBlendStart += gFrameTimer.mScaledTime - gFrameTimer.mScaledFrameTime;
    }
    if (animation.mFlags & LightAnimation::Ramping)
    {
        AdvanceRamp(animation, light);
    }
    if (!(animation.mFlags & LightAnimation::Blending) || !AdvanceBlend(animation))
    {
        return true;
    }
    animation.mFlags &= ~u32(LightAnimation::Blending);
    return !(animation.mBlendFlags & BlendLightPayload::DisablesAtEnd);
}

/// Returns true if the light is on.
static bool AdvanceBlink(LightAnimation &animation, const LightDefinition::Blink &blink)
{
    if (gFrameTimer.mScaledTime > animation.mNextBlink)
    {
        animation.mFlags ^= LightAnimation::BlinkedOn;
        const Vector2 &time = animation.mFlags & LightAnimation::BlinkedOn ? blink.mOnTime : blink.mOffTime;
        animation.mNextBlink = gFrameTimer.mScaledTime + RandomFloatInRange(time.x, time.y);
    }
    return (animation.mFlags & LightAnimation::BlinkedOn) != 0;
}

void AnimateLightColour(LightAnimation &animation, const LightDefinition &light)
{
    const f32 phase = GetPhase(animation, light);
    Vector3 colour = animation.mCurrent.mColour * animation.mCurrent.mIntensity;
    const Vector4 curve = EvaluateSampledCurve(light.mColourTrack, phase);
    if (light.mFlags & LightDefinition::ColourCurve)
    {
        colour = {colour.x * curve.x, colour.y * curve.y, colour.z * curve.z};
    }
    if (light.mFlags & LightDefinition::ScaleCurve)
    {
        animation.mScale = std::fmax(curve.w, 0.0f);
    }
    if (light.mFlags & LightDefinition::Flickers)
    {
        const f32 depth = EvaluateSampledCurve(light.mFlickerCurve, phase) * GetGameTimeScale();
        colour *= RandomFloatInRange(ClampToUnit(1 - depth), 1);
    }
    const bool isOff = (light.mFlags & LightDefinition::Blinks) && !AdvanceBlink(animation, light.mBlink);
    animation.mColour = isOff ? Vector3() : colour;
}

void TransferLightAnimation(RecordFields &fields, const LightAnimation &animation, u32 version)
{
    fields(animation.mFlags);
    fields.Unused(version < 16 ? 64 : 0);
    fields(animation.mRampDirection, animation.mRamp);
    const f32 start = animation.mBlendStart - (animation.mIsHeld ? 0 : gFrameTimer.mScaledTime);
    fields.Set(animation.mBlendStart, fields.Value(start));
    fields.Set(animation.mIsHeld, true);
    fields(animation.mBlendDuration, animation.mBlendFlags);
    for (const LightValues *values : {&animation.mFrom, &animation.mTo, &animation.mCurrent})
    {
        fields(values->mColour, values->mIntensity, values->mRadius);
    }
}

void ReadLightAnimationBlock(LightAnimation &animation, Stream &stream, u32 version)
{
    RecordFields fields(stream, true);
    TransferLightAnimation(fields, animation, version);
}

void WriteLightAnimationBlock(const LightAnimation &animation, Stream &stream)
{
    RecordFields fields(stream, false);
    TransferLightAnimation(fields, animation, kLightRecordVersion);
}

LightStatePayload GetLightState(const LightAnimation &animation)
{
    const LightValues &to = animation.mTo;
    LightStatePayload state = {
        .mIntensity = to.mIntensity, .mRadius = to.mRadius, .mDuration = animation.mBlendDuration};
    if (animation.mFlags & LightAnimation::Ramping)
    {
        state.mRamp = animation.mRampDirection > 0 ? kRampUp : kRampDown;
    }
    for (u32 channel = 0; channel < 3; ++channel)
    {
        state.mColour[channel] = static_cast<u8>(std::lrint(ClampToUnit(to.mColour[channel]) * 255));
    }
    return state;
}

void ApplyLightState(LightAnimation &animation, const LightStatePayload &state)
{
    const bool isUp = state.mRamp == kRampUp;
    if (state.mRamp != 0 && animation.mRampDirection != (isUp ? 1 : -1))
    {
        isUp ? SwitchLightOn(animation) : SwitchLightOff(animation);
    }
    const LightStatePayload own = GetLightState(animation);
    if (std::memcmp(own.mColour, state.mColour, sizeof(own.mColour)) == 0 && own.mIntensity == state.mIntensity &&
        own.mRadius == state.mRadius && own.mDuration == state.mDuration)
    {
        return;
    }
    StartLightBlend(animation,
                    {.mColour = Vector3{f32(state.mColour[0]), f32(state.mColour[1]), f32(state.mColour[2])} / 255,
                     .mRadius = state.mRadius,
                     .mIntensity = state.mIntensity,
                     .mDuration = state.mDuration,
                     .mFlags = BlendLightPayload::Colour | BlendLightPayload::Radius | BlendLightPayload::Intensity});
}
}
