#pragma once

// Facial animation. A facial clip has curves. A rig maps them to clips of the face in the model's tree, held at a
// weight and a position, and to the eyes.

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
    DynamicArray<DynamicArray<FacialKey<2>>> mChannels{}; // weight, and position in the clip
    bool mHasEyeCurves = false;
    DynamicArray<FacialKey<1>>
        mEyeCurves[kEyeCurves]; // in the order of EyePose; the last curve is the weight of mBaseEyes
};

struct FacialRig
{
    /// How a value from -1 to 1 controls a channel's clips. Values are stored.
    enum class Kind : u32
    {
        Weight,
        EitherClip, // the first below 0, the second above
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
        f32 mLidFull, mLidZero; // radians by which the lid closes
        f32 mLidMin, mLidMax;
        u32 mFlags;
    };

    DynamicArray<Channel> mChannels{};
    DynamicArray<EyeBone> mEyeBones{};
    // Limits of the eyes' rotation, radians.
    f32 mYawOuter = 0.6981317f, mPitchUpCentre = 0.41887903f, mYawInner = 0.54105207f, mPitchDownCentre = 0.48869219f;
    f32 mPitchUpSide = 0.20943951f, mPitchDownSide = 0.20943951f;
    f32 mYawScale = 0.6981317f, mPitchScale = 0.48869219f;
};

/// Write the "FAAN" and "FACE" chunks.
void WriteFacialClip(Stream &stream, u32 id, const FacialClip &clip);
void WriteFacialRig(Stream &stream, u32 id, const FacialRig &rig);

/// Plays while the character's voice is audible.
inline constexpr u32 kSpeechFaceClip = HashName("Speech");

/// A step of start-up.
void RegisterFaces();
/// A step of shut-down.
void ClearFaces();
// Return null if there is none. Thread-safe.
const FacialClip *FindFacialClip(u32 id);
const FacialRig *FindFacialRig(u32 id);

/// The direction of the eyes, as fractions of their limits, and how far the lids are closed, 0 to 1.
struct EyePose
{
    f32 mYaw = 0, mPitch = 0;
    f32 mConvergence = 0;
    f32 mLidClose = 0, mLidBlend = 1;
    f32 mWink = 0;
};
/// Turns the eyes and lids of a pose that has just been sampled.
void ApplyEyes(const FacialRig &rig, const EyePose &eyes, const Skeleton &skeleton, Pose &pose);

class FacialAnimation
{
public:
    /// speaker: the entity by which FindFace finds this face. kNoEntity: not found, so it never speaks.
    FacialAnimation(AnimationTree &tree, u32 rig, EntityId speaker = kNoEntity);
    ~FacialAnimation();
    FacialAnimation(const FacialAnimation &) = delete;
    FacialAnimation &operator=(const FacialAnimation &) = delete;

    /// voice: the clip plays only while this sound does. Returns false if the clip is already playing, or there is
    /// none.
    bool AddEntry(u32 clip, bool loops, SoundHandle voice = kNoSound);
    void RemoveEntry(u32 clip);
    /// distance: from the view, scaled by its angle. Distant faces aren't animated.
    void UpdateFacial(f32 dt, f32 distance);
    /// Turns the eyes towards a direction in model space, however the clips have turned the head.
    void LookTo(const Vector3 &direction, f32 dt);
    /// Call it after each sampling of the pose.
    void ApplyToPose(Pose &pose) const;

    EntityId GetSpeaker() const { return mSpeaker; }
    bool IsOn(const AnimationTree &tree) const { return &mTree == &tree; }

    EyePose mBaseEyes; // used where the clips don't control the eyes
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

/// Returns the speaker's latest face, since a cutscene may add a second one. Returns null if there is none. Main
/// thread.
FacialAnimation *FindFace(EntityId speaker);
/// Moves a speaker's face along with a clip of its body, if there is a facial clip of the same name. Main thread.
void PlayFaceWithClip(const AnimationTree &tree, NameHash clip);

/// Makes the eyes blink now and then.
class Blink
{
public:
    /// Returns how far the eyes are closed, 0 to 1.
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
