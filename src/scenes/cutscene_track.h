#pragma once

// A path through space and time, which characters and cameras of a scene follow: keys with positions, rotations and
// times, and curves between them.
//
//     CutsceneTrack track;
//     track.mKeys.GrowAndAppend({.mPosition = here, .mTime = 0});
//     track.mKeys.GrowAndAppend({.mPosition = there, .mTime = 4});
//     PrepareTrack(track); // works out the curves; once, where data is made
//     track.GetPosition(2.5f);

#include "core/containers/dynamic_string.h"
#include "core/maths/curve.h"
#include "core/maths/quaternion.h"

namespace Kovra
{
struct CutsceneTrackKey
{
    enum Flag : u32
    {
        IsStraight = 1,  // to the next key
        ComesToRest = 2, // the path slows down towards it
        HasTangents = 4, // stored in the data
    };

    Vector3 mPosition;
    Vector3 mTangentIn, mTangentOut;
    Quaternion mRotation;
    f32 mTime = 0; // seconds on the clock of the object that follows the track
    f32 mHold = 0; // seconds that the object stays here
    u32 mFlags = 0;
    f32 mSpeed = 0;                 // metres a second, for tracks that ease
    f32 mLength = 0;                // metres to the next key
    f32 mDistance = 0;              // metres from the first one
    DynamicArray<f32> mEvenParts{}; // fractions of the length, at even steps of the curve
    Vector3 mAngles;                // of the rotation
};

struct CutsceneTrack
{
    enum Flag : u32
    {
        BlendsIntoNext = 0x1,
        TurnsByKeys = 0x2, // else it looks along the path
        RollsByKeys = 0x4,
        KeepsPitch = 0x8, // of the path; else it looks level
        Loops = 0x10,
        IsClosed = 0x20,
        HasEvenSpeed = 0x40, // between two keys
        Eases = 0x80,
        TurnsSmoothly = 0x100,
        HasSpeedCurve = 0x200,
        FitsDuration = 0x400, // with a speed curve: mSeconds counts, else the curve's speed
    };

    f32 GetStart() const { return mKeys.IsEmpty() ? 0 : mKeys[0].mTime; }
    f32 GetEnd() const;

    // time: clamped to that of the track.
    Vector3 GetPosition(f32 time) const;
    Matrix3 GetOrientation(f32 time) const;
    /// Returns metres a second.
    f32 GetSpeed(f32 time) const;

    DynamicArray<CutsceneTrackKey> mKeys;
    u32 mFlags = 0;
    DynamicString mName;
    f32 mLength = 0;    // metres
    FloatCurve mSpeeds; // over 0 to 1 of its time
    f32 mSeconds = 0;   // with a speed curve
    f32 mSpeedScale = 1;

private:
    /// A position between a key and the next.
    struct Place
    {
        u32 mKey = 0;
        f32 mPart = 0;
    };

    f32 HoldTime(f32 time) const;
    Place FindByTime(f32 time, bool eases) const;
    Place FindByDistance(f32 distance) const;
    f32 FindDistance(f32 time) const;
    Place FindPlace(f32 time) const;
    f32 MakeEven(const Place &place) const;
    Vector3 GetPoint(const Place &place) const;
    Vector3 GetDirection(f32 distance) const;
};

/// Computes tangents, lengths and speeds from positions and times.
void PrepareTrack(CutsceneTrack &track);

/// Interpolates between a key and the next, which must exist.
Matrix3 InterpolateTrackOrientation(const CutsceneTrack &track, f32 part, u32 key);

/// The tracks of one object, sorted by time. It follows the last one that has begun.
struct CutsceneTrackList
{
    ~CutsceneTrackList() { Clear(); }
    void Clear();

    /// Adds a track, whose address won't change. Returns null if out of memory.
    CutsceneTrack *Add();
    void Restart() { mCurrent = 0; }
    void SelectAt(f32 time);

    bool IsEmpty() const { return mTracks.IsEmpty(); }
    const CutsceneTrack *GetCurrent() const { return mCurrent < mTracks.GetCount() ? mTracks[mCurrent] : nullptr; }

    // On the current track, or on the way to the next if it blends into that.
    Vector3 GetPosition(f32 time) const;
    Matrix3 GetOrientation(f32 time) const;

    DynamicArray<CutsceneTrack *> mTracks{};

private:
    const CutsceneTrack *FindNext(f32 time, f32 &outPart) const;

    u32 mCurrent = 0;
};

class Stream;
struct ChunkHeader;
/// extraFlags: of the object that follows it, for old records.
void ReadCutsceneTrack(CutsceneTrack &track, const ChunkHeader &header, Stream &stream, u32 extraFlags);
void WriteCutsceneTrackChunk(Stream &file, const CutsceneTrack &track);
}
