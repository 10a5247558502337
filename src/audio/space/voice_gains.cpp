/*
 * Turns the positions of a voice and the listeners into speaker gains, a low-pass filter and a
 * doppler factor, all kept in or derived from VoiceSpace. The setters store position and shape.
 * ComputeVoiceOutputMatrix then combines the zone level with the distance gain and pans the result
 * over the current speaker layout, which all voices share. On the way it stores the listener
 * distance and the behind factor, which ComputeVoiceFilter reads, so the filter has to come after
 * it. The doppler shift is separate and works on moves per frame.
 */
#include "audio/space/voice_gains.h"

#include "audio/music/fade_curve.h"
#include "audio/space/listeners.h"
#include "core/maths/finite.h"
#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/time/frame_timer.h"
#include "physics/collision/volume_shapes.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
enum SpeakerSlot : u32
{
    FrontLeft,
    FrontRight,
    Centre,
    LowFrequency, // has no direction
    BackLeft,
    BackRight,
};

/// Directions are level, of length 1, and as the listener sees them: x to the right, y ahead.
struct SpeakerLayout
{
    u32 mCount;
    f32 mSpread; // radians from a speaker at which it falls silent
    Vector2 mDirections[kSpeakerSlotCount];
};

// The speakers stand 70 degrees to either side and fall silent at 162. A sound straight ahead gets
// 1 - 70 / 162 = 0.57 on both; one at the far right gets 0.88 on the right and 0.01 on the left.
constexpr SpeakerLayout kStereo = {2, 0.9f * kPi, {{-0.939f, 0.342f}, {0.939f, 0.342f}}};
constexpr SpeakerLayout kSurround = {
    6, 0.6f * kPi, {{-0.5f, 0.866f}, {0.5f, 0.866f}, {0, 1}, {0, 1}, {-0.5f, -0.866f}, {0.5f, -0.866f}}};

/// The nearest listener. Without any: at the origin, with all sounds ahead.
struct Ears
{
    explicit Ears(const Vector3 &voicePosition)
    {
        GetListenerTransform(&mPosition, &mOrientation, FindNearestListener(voicePosition));
    }

    Vector3 mPosition;
    // All zero, so that without a listener both dot products in GetDirection are 0 and
    // MakeDirection falls back to straight ahead.
    Matrix3 mOrientation = {{}};
};
}

static const SpeakerLayout *sLayout = &kStereo;

// Any count above 2 selects the six-speaker layout. Gains stored by ApplyFixedPan aren't
// recomputed, so they keep the layout that was set when it ran.
void SetSpeakerCount(u32 count)
{
    sLayout = count > 2 ? &kSurround : &kStereo;
}

/// Sounds without a direction count as ahead.
static Vector2 MakeDirection(f32 side, f32 ahead)
{
    const f32 length = std::sqrt(side * side + ahead * ahead);
    return length > 0 ? Vector2{side / length, ahead / length} : Vector2{0, 1};
}

static Vector2 GetDirection(const Ears &ears, const Vector3 &offset)
{
    return MakeDirection(Dot3(offset, ears.mOrientation.GetRight()), Dot3(offset, ears.mOrientation.GetForward()));
}

/// No speaker gets less than `floor` of the scale.
static void PanToListener(VoiceSpace &voice, f32 scale, const Vector2 &direction, f32 floor)
{
    // Slots beyond the layout's count, and the low-frequency one, keep the values they had.
    for (u32 slot = 0; slot < sLayout->mCount; ++slot)
    {
        if (slot != LowFrequency)
        {
            const Vector2 &speaker = sLayout->mDirections[slot];
            const f32 angle = std::acos(ClampValue(speaker.x * direction.x + speaker.y * direction.y, -1, 1));
            voice.mOutputGains[slot] = scale * ClampToUnit(std::max(1 - angle / sLayout->mSpread, floor));
        }
    }
}

void VoiceSpace::SetVoicePosition(const Vector3 &position)
{
    if (!IsFinite(position))
    {
        return;
    }
    const Vector3 move = position - mPosition;
    // The origin stands for "not placed yet". The first placement and jumps beyond
    // kLongestHeardMove give no velocity, otherwise they would be heard as a doppler sweep.
    const bool wasPlaced = mPosition != Vector3{};
    mVelocity = wasPlaced && Length3(move) <= kLongestHeardMove ? move : Vector3{};
    mPosition = position;
    mMovedThisFrame = true;
}

void VoiceSpace::SetVoiceRange(f32 minDistance, f32 maxDistance)
{
    mShapeKind = VoiceShape::Sphere;
    mMinDistance = minDistance;
    mMaxDistance = maxDistance;
}

void VoiceSpace::SetVoiceBox(const Vector3 &innerHalfExtents, const Vector3 &outerHalfExtents,
                             const Quaternion &rotation)
{
    mShapeKind = VoiceShape::Box;
    mInnerHalfExtents = innerHalfExtents;
    mOuterHalfExtents = outerHalfExtents;
    mBoxRotation = rotation;
}

void VoiceSpace::SetPanMode(VoicePanMode mode)
{
    // An offset set earlier is kept, so set it before the mode if the direction matters.
    if (mode == VoicePanMode::ListenerRelative && mListenerOffset == Vector3{})
    {
        mListenerOffset = RandomUnitVector();
    }
    mPanMode = mode;
}

void VoiceSpace::ApplyFixedPan(f32 panX, f32 panY)
{
    // Maps 0..1 to -1..1: (1, 0.5) becomes (1, 0), the far right, and the middle (0.5, 0.5) has no
    // direction and counts as ahead. The gains also land in mOutputGains, where a panned voice
    // without a position keeps them, because ComputeVoiceOutputMatrix returns early for it.
    PanToListener(*this, 1, MakeDirection(2 * panX - 1, 2 * panY - 1), 0);
    std::copy_n(mOutputGains, kSpeakerSlotCount, mFixedGains);
    mPanMode = VoicePanMode::Fixed;
}

f32 GetFalloff(f32 distance, f32 inner, f32 outer)
{
    // The order of the tests prevents a division by zero: the last branch needs inner < distance
    // <= outer. With inner 10 and outer 30, a distance of 15 gives (30 - 15) / 20 = 0.75.
    return distance > outer ? 0 : distance <= inner ? 1 : ClampToUnit((outer - distance) / (outer - inner));
}

static Vector3 ToBoxSpace(const VoiceSpace &voice, const Vector3 &point)
{
    return RotateVector3ByQuaternion(ConjugateQuaternion(voice.mBoxRotation), point - voice.mPosition);
}

static Vector3 FindNearestInInnerBox(const VoiceSpace &voice, const Vector3 &point)
{
    Vector3 local = ToBoxSpace(voice, point);
    const Vector3 unclamped = local;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        local[axis] = ClampValue(local[axis], -voice.mInnerHalfExtents[axis], voice.mInnerHalfExtents[axis]);
    }
    // From the point, so that one inside stays exactly where it is.
    return point + RotateVector3ByQuaternion(voice.mBoxRotation, local - unclamped);
}

/// Stores the gain of the shape. Returns it, or that of the distance table.
static f32 UpdateDistanceGain(VoiceSpace &voice, const Ears &ears)
{
    voice.mListenerDistance = Length3(ears.mPosition - voice.mPosition);
    // Stays 1 for a voice without a shape. The shape's gain is stored even if a distance table
    // replaces the returned value, because PanVoice derives the directness from it.
    voice.mShapeGain = 1;
    f32 tableDistance = 0;
    if (voice.mShapeKind == VoiceShape::Sphere)
    {
        voice.mShapeGain = GetFalloff(voice.mListenerDistance, voice.mMinDistance, voice.mMaxDistance);
        tableDistance = voice.mListenerDistance;
    }
    else if (voice.mShapeKind == VoiceShape::Box)
    {
        const Vector3 local = ToBoxSpace(voice, ears.mPosition);
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const f32 gain =
                GetFalloff(std::fabs(local[axis]), voice.mInnerHalfExtents[axis], voice.mOuterHalfExtents[axis]);
            // The weakest axis decides. With gains of 1, 0.5 and 0.8 on the three axes the box
            // gives 0.5, and being outside on a single axis is enough for silence.
            voice.mShapeGain = std::min(voice.mShapeGain, gain);
        }
        tableDistance = Length3(local - voice.mOuterHalfExtents);
    }
    return voice.mDistanceTable ? EvaluateFadeCurve(*voice.mDistanceTable, tableDistance) : voice.mShapeGain;
}

static f32 GetZoneLevel(const VoiceSpace &voice, const Ears &ears)
{
    if (!voice.mZoneShapeSet)
    {
        return 1;
    }
    f32 level = 0;
    // The first shape in the list that contains the listener decides, even if another one reaches
    // deeper. With a fade distance of 4, a depth of 1 gives 0.25, or 0.75 if inverted.
    for (const VolumeShape *shape : voice.mZoneShapeSet->GetShapes())
    {
        if (shape && shape->Contains(ears.mPosition))
        {
            const f32 fade = voice.mZoneFadeDistance;
            level = fade > 0 ? ClampToUnit(shape->DistanceTo(ears.mPosition) / fade) : 1;
            break;
        }
    }
    return voice.mZoneInvert ? 1 - level : level;
}

/// Returns 0 up to 72 degrees from straight ahead, and 0.4 straight behind.
static f32 GetBehindFactor(const Vector2 &direction)
{
    constexpr f32 kFrontPart = 0.4f, kMost = 0.4f;
    // From 0 straight ahead to 1 straight behind, the same on both sides. Exactly to the side it
    // is 0.5, which gives 0.1 / 0.6 * 0.4 = 0.07.
    const f32 turn = std::fabs(std::atan2(direction.x, direction.y)) / kPi;
    return std::max(turn - kFrontPart, 0.0f) / (1 - kFrontPart) * kMost;
}

// A wave with more than two channels gets the same gain in every slot. For mono and stereo the
// centre stays silent and the rear follows mRearLevel.
static void SpreadOverSpeakers(VoiceSpace &voice, f32 gain, u32 channels)
{
    if (channels > 2)
    {
        std::fill_n(voice.mOutputGains, kSpeakerSlotCount, gain);
        return;
    }
    voice.mOutputGains[FrontLeft] = voice.mOutputGains[FrontRight] = gain;
    voice.mOutputGains[Centre] = 0;
    voice.mOutputGains[BackLeft] = voice.mOutputGains[BackRight] = gain * voice.mRearLevel;
}

static void PanVoice(VoiceSpace &voice, const Ears &ears, f32 gain)
{
    // In the first tenth of its falloff a sound gets its direction bit by bit, so that it doesn't leap from ear to ear
    // when the listener walks through it.
    const f32 directness = std::min(10 * (1 - voice.mShapeGain), 1.0f);
    // Taken from the true position in every pan mode, so that a voice with a fixed pan is also
    // dulled when it is behind the listener.
    const Vector2 direction = GetDirection(ears, voice.mPosition - ears.mPosition);
    voice.mBehindFactor = std::min(directness, GetBehindFactor(direction));

    if (voice.mPanMode == VoicePanMode::Fixed)
    {
        for (u32 slot = 0; slot < kSpeakerSlotCount; ++slot)
        {
            voice.mOutputGains[slot] = voice.mFixedGains[slot] * gain;
        }
    }
    else if (voice.mPanMode == VoicePanMode::ListenerRelative)
    {
        PanToListener(voice, gain, GetDirection(ears, voice.mListenerOffset), 0);
    }
    else if (!voice.mNearFloorEnabled)
    {
        PanToListener(voice, gain, direction, 0);
    }
    else
    {
        const bool isBox = voice.mShapeKind == VoiceShape::Box;
        const Vector3 source = isBox ? FindNearestInInnerBox(voice, ears.mPosition) : voice.mPosition;
        PanToListener(voice, gain, GetDirection(ears, source - ears.mPosition), (1 - directness) * gain);
    }
}

void ComputeVoiceOutputMatrix(VoiceSpace &voice, u32 channels)
{
    const bool isPanned = voice.mOutputMode == VoiceOutputMode::Panned;
    if (!voice.mPositioned)
    {
        if (!isPanned)
        {
            SpreadOverSpeakers(voice, 1, channels);
        }
        return;
    }
    const Ears ears(voice.mPosition);
    voice.mZoneLevel = GetZoneLevel(voice, ears);
    // Has to run before PanVoice, which reads the mShapeGain stored here.
    const f32 gain = UpdateDistanceGain(voice, ears) * voice.mZoneLevel;
    if (isPanned)
    {
        PanVoice(voice, ears, gain);
    }
    else
    {
        SpreadOverSpeakers(voice, gain, channels);
    }
}

static void UpdateDopplerFactor(VoiceSpace &voice)
{
    constexpr f32 kSpeedOfSound = 500; // units per second
    constexpr f32 kLeast = 0.01f, kMost = 4;
    constexpr f32 kUnheard = 0.01f;
    constexpr f32 kFollowRate = 4; // per second

    // Velocities are moves per frame, so the speed of sound is turned into a distance per frame
    // too. While game time stands still that is 0, and the factor stays as it was.
    const f32 soundMove = kSpeedOfSound * gFrameTimer.mScaledFrameTime;
    if (soundMove <= 0)
    {
        return;
    }
    Vector3 listener;
    GetListenerTransform(&listener, nullptr, 0);
    const Vector3 toVoice = Normalised(voice.mPosition - listener);
    // toVoice points from the listener to the voice, so an approaching voice makes the divisor
    // smaller. If sound moves 10 in a frame and the voice comes 2 closer, the ratio is 10 / 8 =
    // 1.25. A voice as fast as sound or faster would bring the divisor to 0 or below, and gets
    // kMost instead.
    const f32 divisor = soundMove + Dot3(voice.mVelocity, toVoice);
    const f32 ratio = divisor > 0 ? (soundMove + Dot3(GetListenerMove(), toVoice)) / divisor : kMost;
    // Snaps tiny shifts to 1, so that slow movement leaves the pitch alone.
    const f32 target = std::fabs(ratio - 1) <= kUnheard ? 1 : ratio;
    voice.mDopplerFactor =
        ClampValue(BlendValue(voice.mDopplerFactor, target, kFollowRate * gFrameTimer.mFrameTime), kLeast, kMost);
}

void UpdateVoiceDoppler(VoiceSpace &voice)
{
    if (voice.mDopplerEnabled && voice.mPositioned)
    {
        UpdateDopplerFactor(voice);
    }
    // The flag tells a voice that was moved from one that stands still. A second call in the same
    // frame would find it cleared and drop the velocity.
    if (!voice.mMovedThisFrame)
    {
        voice.mVelocity = {};
    }
    voice.mMovedThisFrame = false;
}

VoiceFilter ComputeVoiceFilter(const VoiceSpace &voice)
{
    constexpr f32 kClearUpTo = 50, kDullFrom = 150;
    const f32 distance =
        voice.mDistanceFilterEnabled ? 1 - GetFalloff(voice.mListenerDistance, kClearUpTo, kDullFrom) : 0;
    const f32 occlusion = voice.mOcclusionEnabled ? voice.mOcclusionCurrent : 0;
    // The causes add up, but not beyond 1. At a distance of 100 with an occlusion of 0.25 the sum
    // is 0.5 + 0.25 = 0.75, so the factor is 0.29 and the damping 1.31. Even full dullness leaves
    // a factor of 0.05.
    const f32 dullness = ClampToUnit(distance + occlusion + voice.mBehindFactor);
    return {1 - 0.95f * dullness, 1 + 0.414213f * dullness};
}
}
