#pragma once

// A way through space and time, which people and cameras of a scene follow: keys with places, turns and times, and
// curves between them.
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
        ComesToRest = 2, // the way slows down to it
        HasTangents = 4, // which are the data's own
    };

    Vector3 mPosition;
    Vector3 mTangentIn, mTangentOut;
    Quaternion mRotation;
    f32 mTime = 0; // seconds on the clock of whoever follows the track
    f32 mHold = 0; // seconds that he stays here
    u32 mFlags = 0;
    f32 mSpeed = 0;                 // metres a second, for tracks that ease
    f32 mLength = 0;                // metres to the next key
    f32 mDistance = 0;              // metres from the first one
    DynamicArray<f32> mEvenParts{}; // of the length, at even steps of the curve
    Vector3 mAngles;                // of the rotation
};

struct CutsceneTrack
{
    enum Flag : u32
    {
        BlendsIntoNext = 0x1,
        TurnsByKeys = 0x2, // else it looks along the way
        RollsByKeys = 0x4,
        KeepsPitch = 0x8, // of the way; else it looks level
        Loops = 0x10,
        IsClosed = 0x20,
        HasEvenSpeed = 0x40, // within each piece
        Eases = 0x80,
        TurnsSmoothly = 0x100,
        HasSpeedCurve = 0x200,
        FitsDuration = 0x400, // with a speed curve: mSeconds counts, else the curve's speed
    };

    f32 GetStart() const { return mKeys.IsEmpty() ? 0 : mKeys[0].mTime; }
    f32 GetEnd() const;

    // At a time, which is held to the track's.
    Vector3 GetPosition(f32 time) const;
    Matrix3 GetOrientation(f32 time) const;
    /// Metres a second.
    f32 GetSpeed(f32 time) const;

    DynamicArray<CutsceneTrackKey> mKeys;
    u32 mFlags = 0;
    DynamicString mName;
    f32 mLength = 0;    // metres
    FloatCurve mSpeeds; // over 0 to 1 of its time
    f32 mSeconds = 0;   // with a speed curve
    f32 mSpeedScale = 1;

private:
    /// A part of the way from one key to the next.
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

/// Tangents, lengths and speeds, from places and times.
void PrepareTrack(CutsceneTrack &track);

/// Between a key and the next, which must be there.
Matrix3 InterpolateTrackOrientation(const CutsceneTrack &track, f32 part, u32 key);

/// Those of one thing, in the order of their times: he follows the last one that has begun.
struct CutsceneTrackList
{
    ~CutsceneTrackList() { Clear(); }
    void Clear();

    /// The new one stays where it is.
    CutsceneTrack *Add();
    void Restart() { mCurrent = 0; }
    void SelectAt(f32 time);

    bool IsEmpty() const { return mTracks.IsEmpty(); }
    const CutsceneTrack *GetCurrent() const { return mCurrent < mTracks.GetCount() ? mTracks[mCurrent] : nullptr; }

    // Of the current one, on the way to the next if it blends into that.
    Vector3 GetPosition(f32 time) const;
    Matrix3 GetOrientation(f32 time) const;

    DynamicArray<CutsceneTrack *> mTracks{};

private:
    const CutsceneTrack *FindNext(f32 time, f32 &outPart) const;

    u32 mCurrent = 0;
};

class Stream;
struct ChunkHeader;
/// extraFlags: of whoever follows it, for old records.
void ReadCutsceneTrack(CutsceneTrack &track, const ChunkHeader &header, Stream &stream, u32 extraFlags);
void WriteCutsceneTrackChunk(Stream &file, const CutsceneTrack &track);
}
