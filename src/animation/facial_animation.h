#pragma once

// Faces. A facial clip has curves; a rig says what they drive: clips of the face in the model's tree, held at a weight
// and a place, and the eyes.

#include "animation/animation_tree.h"
#include "audio/sounds/play_sound.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class Stream;

template <u32 N>
struct FacialKey
{
    f32 mTime; // seconds
    f32 mValues[N];
};

struct FacialClip
{
    static constexpr u32 kEyeCurves = 7;

    f32 mLength = 0;                                      // seconds
    DynamicArray<DynamicArray<FacialKey<2>>> mChannels{}; // how much, and where in the clip
    bool mHasEyeCurves = false;
    DynamicArray<FacialKey<1>>
        mEyeCurves[kEyeCurves]; // in the order of EyePose, last how much of its own the face keeps
};

struct FacialRig
{
    /// What a value from -1 to 1 does to a channel's clips. Stored numbers.
    enum class Kind : u32
    {
        Weight,
        EitherClip, // below 0 the first, above the second
        Place,
        EitherPlace,
    };
    struct Channel
    {
        Kind mKind;
        u32 mClipCount; // at most 2
        NameHash mClips[2];
    };
    struct EyeBone
    {
        enum Flag : u32
        {
            IsEye = 1, // else a lid
            IsFirstSide = 2,
        };
        i32 mBone;
        f32 mLidFull, mLidZero; // radians that it closes by
        f32 mLidMin, mLidMax;
        u32 mFlags;
    };

    DynamicArray<Channel> mChannels{};
    DynamicArray<EyeBone> mEyeBones{};
    // How far the eyes turn, radians.
    f32 mYawOuter = 0.6981317f, mPitchUpCentre = 0.41887903f, mYawInner = 0.54105207f, mPitchDownCentre = 0.48869219f;
    f32 mPitchUpSide = 0.20943951f, mPitchDownSide = 0.20943951f;
    f32 mYawScale = 0.6981317f, mPitchScale = 0.48869219f;
};

/// The "FAAN" and "FACE" chunks.
void WriteFacialClip(Stream &stream, u32 id, const FacialClip &clip);
void WriteFacialRig(Stream &stream, u32 id, const FacialRig &rig);

/// Plays while somebody is heard.
inline constexpr u32 kSpeechFaceClip = HashName("Speech");

/// A start-up step.
void RegisterFaces();
/// A step of shut-down.
void ClearFaces();
// Any thread. Null when there is none.
const FacialClip *FindFacialClip(u32 id);
const FacialRig *FindFacialRig(u32 id);

/// Where the eyes look, in parts of what they can, and how far their lids are closed, 0 to 1.
struct EyePose
{
    f32 mYaw = 0, mPitch = 0;
    f32 mConvergence = 0;
    f32 mLidClose = 0, mLidBlend = 1;
    f32 mWink = 0;
};
/// Turns eyes and lids of a pose that was just sampled.
void ApplyEyes(const FacialRig &rig, const EyePose &eyes, const Skeleton &skeleton, Pose &pose);

class FacialAnimation
{
public:
    /// speaker: by whom his lines find the face, FindFace. kNoEntity: it takes part in none.
    FacialAnimation(AnimationTree &tree, u32 rig, EntityId speaker = kNoEntity);
    ~FacialAnimation();
    FacialAnimation(const FacialAnimation &) = delete;
    FacialAnimation &operator=(const FacialAnimation &) = delete;

    /// voice: the clip only goes on while that sounds. False when it plays already, and without such a clip.
    bool AddEntry(u32 clip, bool loops, SoundHandle voice = kNoSound);
    void RemoveEntry(u32 clip);
    /// distance: from the view, scaled by its angle. From afar nobody sees a face.
    void UpdateFacial(f32 dt, f32 distance);
    /// Turns its own eyes that way, in the model's frame, wherever the clips have turned the head.
    void LookTo(const Vector3 &direction, f32 dt);
    /// After each sampling of the pose.
    void ApplyToPose(Pose &pose) const;

    EntityId GetSpeaker() const { return mSpeaker; }

    EyePose mBaseEyes; // what the clips leave alone
    f32 mMaxDistance = 9.25f;

private:
    struct Entry
    {
        u32 mClip;
        bool mLoops;
        SoundHandle mVoice;
        f32 mTime;
    };

    bool BuildNodes(const FacialRig &rig);
    bool AdvanceEntry(Entry &entry, f32 dt);
    void ApplyChannel(const FacialRig::Channel &channel, u32 firstNode, f32 value, f32 phase);

    static constexpr u32 kMostChannels = 64;

    AnimationTree &mTree;
    u32 mRigId;
    EntityId mSpeaker;
    u32 mNode = 0;
    DynamicArray<u32> mPlayers; // of all clips of all channels, in their order; 0: missing
    DynamicArray<Entry> mEntries;
    f32 mValues[kMostChannels] = {}, mPhases[kMostChannels] = {};
    f32 mEyeValues[FacialClip::kEyeCurves] = {};
    EyePose mEyes;
};

/// The face of somebody who speaks: the latest one, for a scene may play him. Null when there is none. Main thread.
FacialAnimation *FindFace(EntityId speaker);

/// Eyes close for a moment every now and then.
class Blink
{
public:
    /// Returns how far they are closed, 0 to 1.
    f32 Update(f32 dt);

private:
    enum class Phase
    {
        Open,
        Closing,
        Opening,
    };
    Phase mPhase = Phase::Open;
    f32 mTimer = 20; // seconds left in the phase
};
}
