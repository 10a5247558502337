/*
 * Turns a made clip into an AnimationClip and writes it to a stream. For each bone, the moves of
 * all poses are gathered, thinned to the keys that interpolation can't replace, and added as a
 * track in bone order. Added clips hold differences from the poses below instead of the poses
 * themselves. The root's track, marks and sounds follow, and the stream is written to only if
 * every track was accepted.
 */
#include "data/clips/clip_files.h"

#include "animation/animation_clip.h"
#include "core/text/name_hash.h"
#include "render/models/model_sounds.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr f32 kLeastTurn = 0.0006f; // radians; smaller turns get no key

struct Track
{
    std::vector<RotationKey> mKeys;
    std::vector<Vector3> mPlaces; // a single one, or one for each key
};
}

// Takes unit quaternions. The result is 2 sin(angle / 2), close to radians for the tiny turns
// compared here, and q and -q count as the same turn.
static f32 GetAngleBetween(const Quaternion &a, const Quaternion &b)
{
    const Quaternion turn = ConjugateQuaternion(a) * b;
    return 2 * std::sqrt(turn.x * turn.x + turn.y * turn.y + turn.z * turn.z);
}

/// Returns true if interpolating between two keys reproduces all keys between them.
static bool IsEven(const std::vector<JointPlace> &moves, size_t from, size_t to)
{
    constexpr f32 kLeastWay = 0.0003f;
    for (size_t i = from + 1; i < to; ++i)
    {
        const f32 share = static_cast<f32>(i - from) / static_cast<f32>(to - from);
        const Quaternion turn = SlerpQuaternion(moves[from].mTurn, moves[to].mTurn, share);
        const Vector3 place = LerpVector3(moves[from].mPlace, moves[to].mPlace, share);
        if (GetAngleBetween(turn, moves[i].mTurn) > kLeastTurn || Length3(place - moves[i].mPlace) > kLeastWay)
        {
            return false;
        }
    }
    return true;
}

// Greedy: from each key it reaches as far ahead as IsEven allows and puts the next key there. A
// moving bone always keeps its first and last pose.
static Track MakeTrack(const std::vector<JointPlace> &moves, bool hasPlaces)
{
    Track track;
    const auto add = [&](size_t i)
    {
        // Key times are fractions of the clip: with 31 poses, index 15 is at 0.5. The lower limit
        // of 1 keeps a single pose from dividing by zero.
        track.mKeys.push_back({NormalisedQuaternion(moves[i].mTurn),
                               static_cast<f32>(i) / static_cast<f32>(std::max<size_t>(moves.size() - 1, 1))});
        if (hasPlaces || i == 0)
        {
            track.mPlaces.push_back(moves[i].mPlace);
        }
    };
    add(0);
    bool isStill = true;
    for (const JointPlace &move : moves)
    {
        // Compares with the first pose, not the one before, so a slow drift still counts as
        // movement.
        isStill = isStill && GetAngleBetween(move.mTurn, moves[0].mTurn) < kLeastTurn &&
                  Length3(move.mPlace - moves[0].mPlace) < 1e-5f;
    }
    size_t last = 0;
    while (!isStill && last + 1 < moves.size())
    {
        size_t next = last + 1;
        // A gap spans at most 12 steps. This also bounds the work, as IsEven checks all poses in
        // between again for each step ahead.
        while (next + 1 < moves.size() && next - last < 12 && IsEven(moves, last, next + 1))
        {
            ++next;
        }
        add(next);
        last = next;
    }
    if (track.mPlaces.size() != track.mKeys.size())
    {
        track.mPlaces.resize(1);
    }
    return track;
}

static bool IsLeftToOthers(const MadeClip &clip, u32 bone)
{
    const bool isLower =
        bone <= kHips || (bone >= kThigh && bone <= 20) || (bone >= 32 && bone <= 39) || bone == kToe || bone == 63;
    return clip.mKind == ClipKind::Upper && isLower;
}

/// Returns the place of the right hand's Hold bone relative to the left palm. The game needs it to keep the left hand
/// on the rifle when other clips have moved both arms.
static JointPlace FindGrip(const BodyPlan &plan, const BodyPose &pose)
{
    const PosedBody body = PlaceJoints(plan, pose);
    const JointPlace &palm = body.mJoints[kPalm];
    const JointPlace &hold = body.mJoints[GetMirroredBone(kHold)];
    const Quaternion back = ConjugateQuaternion(palm.mTurn);
    return {RotateVector3ByQuaternion(back, hold.mPlace - palm.mPlace), back * hold.mTurn};
}

// For added clips, returns the move that leads from the grip below to the wanted one, in the space
// of the grip below.
static JointPlace GetGripMove(const BodyPlan &plan, const MadeClip &clip, size_t pose)
{
    const JointPlace wanted = FindGrip(plan, clip.mPoses[pose]);
    if (clip.mKind != ClipKind::Added)
    {
        return wanted;
    }
    // A shorter list below repeats its last pose, so one can serve all. It must hold at least one,
    // as size() - 1 wraps around when it is empty.
    const JointPlace below = FindGrip(plan, clip.mBelow[std::min(pose, clip.mBelow.size() - 1)]);
    const Quaternion back = ConjugateQuaternion(below.mTurn);
    return {RotateVector3ByQuaternion(back, wanted.mPlace - below.mPlace), back * wanted.mTurn};
}

static JointPlace GetMove(const BodyPlan &plan, const MadeClip &clip, size_t pose, u32 bone)
{
    if (bone == kGrip)
    {
        return GetGripMove(plan, clip, pose);
    }
    const BodyPose &wanted = clip.mPoses[pose];
    const Vector3 place = bone == kHips ? wanted.mHips : plan.GetOffset(bone);
    if (clip.mKind != ClipKind::Added)
    {
        return {place, wanted.mTurns[bone]};
    }
    const BodyPose &below = clip.mBelow[std::min(pose, clip.mBelow.size() - 1)];
    const Quaternion back = ConjugateQuaternion(below.mTurns[bone]);
    // Only the hips change place in a pose. Other bones keep their offset, so their added movement
    // is zero.
    const Vector3 moved = bone == kHips ? RotateVector3ByQuaternion(back, wanted.mHips - below.mHips) : Vector3();
    return {moved, back * wanted.mTurns[bone]};
}

static void AddMarks(const MadeClip &made, AnimationClip &clip)
{
    for (const std::vector<ClipMarkRow> *marks : {&made.mMarks, &made.mHeld})
    {
        for (const ClipMarkRow &mark : *marks)
        {
            clip.mTagRanges.GrowAndAppend({mark.mTags, mark.mStart, mark.mEnd});
        }
    }
    for (const ClipSound &sound : made.mSounds)
    {
        const bool isStep = std::strstr(sound.mLocator, "Foot") != nullptr;
        clip.mEvents.GrowAndAppend({.mStart = sound.mTime,
                                    .mEnd = sound.mTime,
                                    .mId = HashName(sound.mName),
                                    .mFlags = ClipMark::BothWays | (isStep ? u32(kSoundGoesByGround) : 0),
                                    .mLocator = sound.mLocator[0] ? HashName(sound.mLocator) : 0});
    }
}

void WriteClip(Stream &file, const BodyPlan &plan, const MadeClip &made)
{
    AnimationClip clip;
    clip.mName.AssignText(made.mName.c_str());
    clip.mDuration = made.mSeconds;
    clip.mFlags = made.mKind == ClipKind::Added ? u32(AnimationClip::Additive) : 0;
    std::vector<JointPlace> moves;
    const auto add = [&](bool isRoot, bool hasPlaces)
    {
        const Track track = MakeTrack(moves, hasPlaces);
        const Span<const RotationKey> keys = track.mKeys;
        const Span<const Vector3> places = track.mPlaces;
        return isRoot ? SetClipRootTrack(clip, keys, places) : AddClipTrack(clip, keys, places);
    };
    bool isSound = true;
    for (u32 bone = 0; bone < kPeopleBones; ++bone)
    {
        if (made.mPoses.empty() || IsLeftToOthers(made, bone))
        {
            // An empty track fills the bone's slot, so later tracks still match their bone
            // numbers. The call comes before && so that an earlier refusal doesn't skip it.
            isSound = AddClipTrack(clip, {}, {}) && isSound;
            continue;
        }
        moves.clear();
        for (size_t pose = 0; pose < made.mPoses.size(); ++pose)
        {
            moves.push_back(GetMove(plan, made, pose, bone));
        }
        isSound = add(false, bone == kHips || bone == kGrip) && isSound;
        clip.mReferenceLengths.GrowAndAppend(Length3(plan.GetOffset(bone)));
    }
    // Bones left out above add no length, which would shift later lengths to the wrong bones, so
    // an incomplete list is dropped whole.
    if (clip.mReferenceLengths.GetCount() != kPeopleBones)
    {
        clip.mReferenceLengths.ClearBuffer();
    }
    if (!made.mRoot.empty())
    {
        moves = made.mRoot;
        isSound = add(true, true) && isSound;
        const Vector3 way = made.mRoot.back().mPlace - made.mRoot.front().mPlace;
        // Uses the straight distance from first to last place: 3 metres in 1.5 seconds give 2.
        // Clips that don't loop get 0.
        clip.mRootSpeed = made.mIsLoop ? Length3(way) / made.mSeconds : 0;
    }
    AddMarks(made, clip);
    if (isSound)
    {
        WriteAnimationClip(file, clip);
    }
}
}
