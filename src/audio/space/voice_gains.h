#pragma once

// What a voice's place does to it: how loud it is on each speaker, how dull, and how far its pitch is shifted.

#include "core/maths/quaternion.h"

namespace Kovra
{
struct FadeCurve;
class VolumeShapeSet;

/// Front left, front right, centre, low frequency, back left, back right: the channels of a bus, as far as it has them.
inline constexpr u32 kSpeakerSlotCount = 6;

enum class VoiceShape : u8
{
    None, // as loud everywhere
    Sphere,
    Box,
};

/// As in data files.
enum class VoiceOutputMode : u8
{
    Panned,       // heard only with a position or a fixed pan
    DistanceOnly, // on the front speakers, and with a rear level on the back ones
};

/// As in data files.
enum class VoicePanMode : u8
{
    FromPosition,
    Fixed,            // see ApplyFixedPan
    ListenerRelative, // from where the listener's offset points, in the world's axes
};

/// The part of a SoundVoice that has to do with space. Lengths in world units.
struct VoiceSpace
{
    // Written by who starts the voice.
    bool mPositioned = false;
    EntityId mEmitter = kNoEntity; // whose own body doesn't dull it
    VoiceOutputMode mOutputMode = VoiceOutputMode::DistanceOnly;
    bool mNearFloorEnabled = false;            // close by, the sound comes from all sides
    const FadeCurve *mDistanceTable = nullptr; // gain by distance, instead of the shape's. Outlives the voice.

    /// A position that is no number is ignored.
    void SetVoicePosition(const Vector3 &position);
    /// Full gain up to `minDistance`, none from `maxDistance` on.
    void SetVoiceRange(f32 minDistance, f32 maxDistance);
    /// Full gain in the inner box, none outside of the outer one.
    void SetVoiceBox(const Vector3 &innerHalfExtents, const Vector3 &outerHalfExtents, const Quaternion &rotation);

    /// ListenerRelative without an offset takes a random one.
    void SetPanMode(VoicePanMode mode);
    void SetListenerOffset(const Vector3 &offset) { mListenerOffset = offset; }
    /// Both 0 to 1, as sound events have them: from left to right, and from behind to ahead.
    void ApplyFixedPan(f32 panX, f32 panY);

    /// Heard only by listeners inside these shapes, or inverted outside. They outlive the voice.
    void SetZoneShapeSet(const VolumeShapeSet *shapes) { mZoneShapeSet = shapes; }
    void SetZoneInvert(bool invert) { mZoneInvert = invert; }
    /// How deep inside the shapes the change is complete.
    void SetZoneFadeDistance(f32 distance) { mZoneFadeDistance = distance; }

    // What the setters keep.
    Vector3 mPosition;
    Vector3 mVelocity; // the last move, not divided by its time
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

    // Worked out in each frame.
    f32 mOutputGains[kSpeakerSlotCount] = {};
    f32 mListenerDistance = 0; // to the nearest one
    f32 mShapeGain = 1;        // 0 outside of the shape
    f32 mZoneLevel = 1;
    f32 mBehindFactor = 0; // 0 to 0.4
    f32 mDopplerFactor = 1;
    f32 mOcclusionCurrent = 0; // 0 free to 1 walled in
    f32 mOcclusionTarget = 0;
    u16 mOcclusionStamp = 0; // the cycle of its last test
    bool mOcclusionInitialised = false;
};

/// The values of the mixer's low-pass.
struct VoiceFilter
{
    f32 mFactor; // 1 lets everything through
    f32 mDamping;
};

/// 1 up to `inner`, 0 beyond `outer`.
f32 GetFalloff(f32 distance, f32 inner, f32 outer);

/// 2 or 6.
void SetSpeakerCount(u32 count);

/// Fills the gains and what else depends on where the listeners are. `channels`: of the voice's wave.
void ComputeVoiceOutputMatrix(VoiceSpace &voice, u32 channels);

/// Once a frame, and only once: takes the voice's move and that of the listener for the pitch.
void UpdateVoiceDoppler(VoiceSpace &voice);

/// From what ComputeVoiceOutputMatrix and the occlusion have left.
VoiceFilter ComputeVoiceFilter(const VoiceSpace &voice);
}
