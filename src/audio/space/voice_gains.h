#pragma once

// Works out how a voice's position affects it: its gain on each speaker, its low-pass filter and its doppler shift.

#include "core/maths/quaternion.h"

namespace Kovra
{
struct FadeCurve;
class VolumeShapeSet;

/// Front left, front right, centre, low frequency, back left, back right. Buses with fewer channels have the first
/// ones.
inline constexpr u32 kSpeakerSlotCount = 6;

enum class VoiceShape : u8
{
    None, // equally loud everywhere
    Sphere,
    Box,
};

/// Values are stored in data files.
enum class VoiceOutputMode : u8
{
    Panned,       // heard only with a position or a fixed pan
    DistanceOnly, // on the front speakers, and on the rear ones if there is a rear level
};

/// Values are stored in data files.
enum class VoicePanMode : u8
{
    FromPosition,
    Fixed,            // see ApplyFixedPan
    ListenerRelative, // from the direction of the listener offset, in world axes
};

/// The spatial part of a SoundVoice. Lengths are in world units.
struct VoiceSpace
{
    // Set by the code that starts the voice.
    bool mPositioned = false;
    EntityId mEmitter = kNoEntity; // its own body never muffles the sound
    VoiceOutputMode mOutputMode = VoiceOutputMode::DistanceOnly;
    bool mNearFloorEnabled = false;            // close by, the sound comes from all sides
    const FadeCurve *mDistanceTable = nullptr; // gain by distance, replaces the shape's. Must outlive the voice.

    /// Ignores positions that aren't finite.
    void SetVoicePosition(const Vector3 &position);
    /// Full gain up to `minDistance`, none from `maxDistance` on.
    void SetVoiceRange(f32 minDistance, f32 maxDistance);
    /// Full gain in the inner box, none outside the outer one.
    void SetVoiceBox(const Vector3 &innerHalfExtents, const Vector3 &outerHalfExtents, const Quaternion &rotation);

    /// ListenerRelative without an offset takes a random one.
    void SetPanMode(VoicePanMode mode);
    void SetListenerOffset(const Vector3 &offset) { mListenerOffset = offset; }
    /// Both are 0 to 1, as in sound events: from left to right, and from behind to ahead.
    void ApplyFixedPan(f32 panX, f32 panY);

    /// Only listeners inside these shapes hear the voice, or if inverted, those outside. The shapes must outlive the
    /// voice.
    void SetZoneShapeSet(const VolumeShapeSet *shapes) { mZoneShapeSet = shapes; }
    void SetZoneInvert(bool invert) { mZoneInvert = invert; }
    /// The depth inside the shapes at which the fade is complete.
    void SetZoneFadeDistance(f32 distance) { mZoneFadeDistance = distance; }

    // Written by the setters.
    Vector3 mPosition;
    Vector3 mVelocity; // movement in the last frame, not divided by time
    bool mMovedThisFrame = false;
    VoiceShape mShapeKind = VoiceShape::None;
    f32 mMinDistance = 0;
    f32 mMaxDistance = 0;
    Vector3 mInnerHalfExtents;
    Vector3 mOuterHalfExtents;
    Quaternion mBoxRotation;
    VoicePanMode mPanMode = VoicePanMode::FromPosition;
    Vector3 mListenerOffset;
    f32 mFixedGains[kSpeakerSlotCount] = {};
    f32 mRearLevel = 0;
    const VolumeShapeSet *mZoneShapeSet = nullptr;
    f32 mZoneFadeDistance = 0;
    bool mZoneInvert = false;
    bool mDistanceFilterEnabled = false;
    bool mDopplerEnabled = false;
    bool mOcclusionEnabled = false;

    // Computed in each frame.
    f32 mOutputGains[kSpeakerSlotCount] = {};
    f32 mListenerDistance = 0; // to the nearest listener
    f32 mShapeGain = 1;        // 0 outside of the shape
    f32 mZoneLevel = 1;
    f32 mBehindFactor = 0; // 0 to 0.4
    f32 mDopplerFactor = 1;
    f32 mOcclusionCurrent = 0; // 0 free to 1 walled in
    f32 mOcclusionTarget = 0;
    u16 mOcclusionStamp = 0; // the cycle in which it was last tested
    bool mOcclusionInitialised = false;
};

/// The values of the mixer's low-pass.
struct VoiceFilter
{
    f32 mFactor; // 1 lets everything through
    f32 mDamping;
};

/// Returns 1 up to `inner`, falling to 0 at `outer`.
f32 GetFalloff(f32 distance, f32 inner, f32 outer);

/// 2 or 6.
void SetSpeakerCount(u32 count);

/// Computes the gains and everything else that depends on the listeners' positions. `channels`: of the voice's wave.
void ComputeVoiceOutputMatrix(VoiceSpace &voice, u32 channels);

/// Computes the doppler shift from the moves of voice and listener. Call it exactly once a frame.
void UpdateVoiceDoppler(VoiceSpace &voice);

/// Uses the results of ComputeVoiceOutputMatrix and of the occlusion tests.
VoiceFilter ComputeVoiceFilter(const VoiceSpace &voice);
}
