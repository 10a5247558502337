#include "scenes/cutscene_track.h"

#include "core/maths/scalar.h"
#include "core/streams/maths_io.h"
#include "core/streams/record_fields.h"
#include "resources/chunks/chunk_file.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
using Key = CutsceneTrackKey;

static Vector3 EvaluateHermite(const Key &from, const Key &to, f32 u)
{
    const f32 u2 = u * u, u3 = u2 * u;
    return (2 * u3 - 3 * u2 + 1) * from.mPosition + (u3 - 2 * u2 + u) * from.mTangentOut +
           (3 * u2 - 2 * u3) * to.mPosition + (u3 - u2) * to.mTangentIn;
}

f32 CutsceneTrack::GetEnd() const
{
    if (mKeys.IsEmpty())
    {
        return 0;
    }
    const Key &last = mKeys[mKeys.GetCount() - 1];
    return mFlags & HasSpeedCurve ? mKeys[0].mTime + mSeconds : last.mTime + last.mHold;
}

f32 CutsceneTrack::HoldTime(f32 time) const
{
    const f32 start = GetStart(), end = GetEnd();
    time = std::max(time, start);
    if ((mFlags & Loops) && time > end && end > start)
    {
        time = start + std::fmod(time - start, end - start);
    }
    return std::min(time, end);
}

/// Returns how much of the segment has been travelled, 0 to 1, for the speeds at its two keys. u: part of its time.
static f32 Ease(const Key &from, const Key &to, f32 seconds, f32 u)
{
    const f32 way = from.mLength;
    if (way <= 0)
    {
        return u;
    }
    const f32 a = from.mSpeed * seconds, b = to.mSpeed * seconds;
    return ClampToUnit((2 * a * u + (6 * way - 4 * a - 2 * b) * u * u + (2 * (a + b) - 4 * way) * u * u * u) /
                       (2 * way));
}

CutsceneTrack::Place CutsceneTrack::FindByTime(f32 time, bool eases) const
{
    Place place;
    while (place.mKey + 2 < mKeys.GetCount() && time > mKeys[place.mKey + 1].mTime)
    {
        ++place.mKey;
    }
    const Key &from = mKeys[place.mKey], &to = mKeys[place.mKey + 1];
    const f32 leaves = from.mTime + from.mHold, seconds = to.mTime - leaves;
    place.mPart = seconds > 0 ? ClampToUnit((time - leaves) / seconds) : 0;
    place.mPart = eases && (mFlags & Eases) ? Ease(from, to, seconds, place.mPart) : place.mPart;
    return place;
}

CutsceneTrack::Place CutsceneTrack::FindByDistance(f32 distance) const
{
    Place place;
    while (place.mKey + 2 < mKeys.GetCount() && distance > mKeys[place.mKey + 1].mDistance)
    {
        ++place.mKey;
    }
    const Key &from = mKeys[place.mKey];
    place.mPart = from.mLength > 0 ? ClampToUnit((distance - from.mDistance) / from.mLength) : 0;
    return place;
}

f32 CutsceneTrack::FindDistance(f32 time) const
{
    if (!(mFlags & HasSpeedCurve))
    {
        const Place place = FindByTime(time, true);
        return mKeys[place.mKey].mDistance + mKeys[place.mKey].mLength * place.mPart;
    }
    return mSeconds > 0 ? IntegrateCurve(mSpeeds, ClampToUnit((time - GetStart()) / mSeconds)) * mSeconds * mSpeedScale
                        : 0;
}

CutsceneTrack::Place CutsceneTrack::FindPlace(f32 time) const
{
    return mFlags & HasSpeedCurve ? FindByDistance(FindDistance(time)) : FindByTime(time, true);
}

/// Returns the curve's parameter for a part of its length, so that the speed is even.
f32 CutsceneTrack::MakeEven(const Place &place) const
{
    const Key &key = mKeys[place.mKey];
    const u32 count = key.mEvenParts.GetCount();
    const f32 u = place.mPart;
    if (!(mFlags & HasEvenSpeed) || (key.mFlags & Key::IsStraight) || count == 0 || u <= 0 || u >= 1)
    {
        return u;
    }
    const u32 step =
        static_cast<u32>(std::lower_bound(key.mEvenParts.begin(), key.mEvenParts.end(), u) - key.mEvenParts.begin());
    const f32 a = step > 0 ? key.mEvenParts[step - 1] : 0, b = step < count ? key.mEvenParts[step] : 1;
    const f32 part = b > a && u > a ? (u - a) / (b - a) : 0;
    return ClampToUnit((static_cast<f32>(step) + part) / static_cast<f32>(count + 1));
}

Vector3 CutsceneTrack::GetPoint(const Place &place) const
{
    const Key &from = mKeys[place.mKey], &to = mKeys[place.mKey + 1];
    return from.mFlags & Key::IsStraight ? LerpVector3(from.mPosition, to.mPosition, place.mPart)
                                         : EvaluateHermite(from, to, MakeEven(place));
}

Vector3 CutsceneTrack::GetPosition(f32 time) const
{
    if (mKeys.GetCount() < 2)
    {
        return mKeys.IsEmpty() ? Vector3() : mKeys[0].mPosition;
    }
    return GetPoint(FindPlace(HoldTime(time)));
}

Vector3 CutsceneTrack::GetDirection(f32 distance) const
{
    constexpr f32 kNear = 0.1f; // metres
    const Vector3 before = GetPoint(FindByDistance(std::max(distance - kNear, 0.0f)));
    const Vector3 behind = GetPoint(FindByDistance(std::min(distance + kNear, mLength)));
    return Normalised(behind - before);
}

static Vector3 GetEulerAngles(const Matrix3 &orientation)
{
    return QuaternionToEulerAngles(QuaternionFromMatrix3(orientation));
}

/// Returns the equivalent angle that is nearest to `from`.
static f32 Unwind(f32 angle, f32 from)
{
    return angle - from > kPi ? angle - 2 * kPi : from - angle > kPi ? angle + 2 * kPi : angle;
}

Matrix3 InterpolateTrackOrientation(const CutsceneTrack &track, f32 part, u32 key)
{
    const Key *keys = track.mKeys.GetData();
    if (!(track.mFlags & CutsceneTrack::TurnsSmoothly))
    {
        return MatrixFromQuaternion(SlerpQuaternion(keys[key].mRotation, keys[key + 1].mRotation, part));
    }
    const f32 t = part, t2 = t * t, t3 = t2 * t;
    Vector3 angles;
    for (u32 axis = 0; axis < 3; ++axis)
    {
        const f32 from = keys[key].mAngles[axis];
        const f32 to = Unwind(keys[key + 1].mAngles[axis], from);
        const f32 before = key > 0 ? Unwind(keys[key - 1].mAngles[axis], from) : 2 * from - to;
        const f32 behind = key + 2 < track.mKeys.GetCount() ? Unwind(keys[key + 2].mAngles[axis], to) : 2 * to - from;
        angles[axis] = before * (t2 - 0.5f * t3 - 0.5f * t) + from * (1.5f * t3 - 2.5f * t2 + 1) +
                       to * (2 * t2 - 1.5f * t3 + 0.5f * t) + behind * 0.5f * (t3 - t2);
    }
    return MatrixFromEulerAngles(angles);
}

Matrix3 CutsceneTrack::GetOrientation(f32 time) const
{
    if (mKeys.IsEmpty())
    {
        return {};
    }
    time = HoldTime(time);
    const bool isPlace = mKeys.GetCount() < 2;
    Matrix3 turn = MatrixFromQuaternion(mKeys[0].mRotation);
    if (!isPlace && (mFlags & (TurnsByKeys | RollsByKeys)))
    {
        const Place place = FindByTime(time, true);
        turn = InterpolateTrackOrientation(*this, MakeEven(place), place.mKey);
    }
    if (mFlags & TurnsByKeys)
    {
        return turn;
    }
    Vector3 direction = isPlace ? turn.GetForward() : GetDirection(FindDistance(time));
    if (!(mFlags & KeepsPitch))
    {
        direction.y = 0;
        direction = NormaliseVector3(direction) > 0 ? direction : Vector3{1, 0, 0};
    }
    const Matrix3 along = MatrixFromDirection(direction);
    if (!(mFlags & RollsByKeys))
    {
        return along;
    }
    Vector3 angles = GetEulerAngles(along);
    angles.z = std::fabs(turn.m[1][2]) < 1 ? std::atan2(turn.m[1][0], turn.m[1][1]) : 0;
    return MatrixFromEulerAngles(angles);
}

f32 CutsceneTrack::GetSpeed(f32 time) const
{
    if (mKeys.GetCount() < 2)
    {
        return 0;
    }
    time = HoldTime(time);
    if (mFlags & HasSpeedCurve)
    {
        return mSeconds > 0 ? EvaluateSampledCurve(mSpeeds, (time - GetStart()) / mSeconds) * mSpeedScale : 0;
    }
    const Place place = FindByTime(time, false);
    const Key &from = mKeys[place.mKey], &to = mKeys[place.mKey + 1];
    const f32 leaves = from.mTime + from.mHold, seconds = to.mTime - leaves, way = from.mLength, u = place.mPart;
    if (time < leaves || seconds <= 0 || (time >= to.mTime && place.mKey + 2 == mKeys.GetCount()))
    {
        return 0;
    }
    if (!(mFlags & Eases) || way <= 0)
    {
        return way / seconds;
    }
    const f32 a = from.mSpeed * seconds, b = to.mSpeed * seconds;
    return (2 * a + 2 * (6 * way - 4 * a - 2 * b) * u + 3 * (2 * (a + b) - 4 * way) * u * u) / (2 * seconds);
}

// Where data is made

static void ComputeTangents(CutsceneTrack &track)
{
    Key *keys = track.mKeys.GetData();
    const u32 count = track.mKeys.GetCount();
    const bool isRing = (track.mFlags & CutsceneTrack::IsClosed) && count > 2;
    const auto isStraight = [keys](u32 key) { return (keys[key].mFlags & Key::IsStraight) != 0; };
    for (u32 i = 0; i + 1 < count; ++i)
    {
        if ((keys[i].mFlags | keys[i + 1].mFlags) & Key::HasTangents)
        {
            continue;
        }
        const Vector3 from = keys[i].mPosition, to = keys[i + 1].mPosition;
        if (isStraight(i))
        {
            keys[i].mTangentOut = keys[i + 1].mTangentIn = to - from;
            continue;
        }
        // A straight piece beside it goes on as if it had the same length as this one.
        const Vector3 before = i > 0    ? isStraight(i - 1) ? to + keys[i - 1].mPosition - from : keys[i - 1].mPosition
                               : isRing ? keys[count - 2].mPosition
                                        : 2 * from - to;
        const Vector3 behind = i + 2 < count
                                   ? isStraight(i + 1) ? keys[i + 2].mPosition + from - to : keys[i + 2].mPosition
                               : isRing ? keys[1].mPosition
                                        : 2 * to - from;
        keys[i].mTangentOut = (to - before) / 2;
        keys[i + 1].mTangentIn = (behind - from) / 2;
    }
}

static void ComputeLengths(CutsceneTrack &track)
{
    constexpr u32 kSteps = 20;
    track.mLength = 0;
    for (u32 i = 0; i < track.mKeys.GetCount(); ++i)
    {
        Key &from = track.mKeys[i];
        from.mDistance = track.mLength;
        from.mLength = 0;
        from.mEvenParts.ClearBuffer();
        if (i + 1 == track.mKeys.GetCount())
        {
            break;
        }
        const Key &to = track.mKeys[i + 1];
        if (from.mFlags & Key::IsStraight)
        {
            from.mLength = Length3(to.mPosition - from.mPosition);
            track.mLength += from.mLength;
            continue;
        }
        f32 lengths[kSteps];
        Vector3 last = from.mPosition;
        for (u32 step = 0; step < kSteps; ++step)
        {
            const Vector3 point = EvaluateHermite(from, to, static_cast<f32>(step + 1) / kSteps);
            from.mLength += Length3(point - last);
            lengths[step] = from.mLength;
            last = point;
        }
        for (u32 step = 0; step + 1 < kSteps && from.mLength > 0 && (track.mFlags & CutsceneTrack::HasEvenSpeed);
             ++step)
        {
            from.mEvenParts.GrowAndAppend(lengths[step] / from.mLength);
        }
        track.mLength += from.mLength;
    }
}

static void ComputeSpeeds(CutsceneTrack &track)
{
    Key *keys = track.mKeys.GetData();
    const u32 count = track.mKeys.GetCount();
    const auto getSeconds = [keys](u32 from, u32 to) { return keys[to].mTime - keys[from].mTime - keys[from].mHold; };
    for (u32 i = 0; i < count; ++i)
    {
        const u32 before = i > 0 ? i - 1 : 0, next = i + 1 < count ? i + 1 : i;
        const f32 seconds = getSeconds(before, next);
        const bool rests = (keys[i].mFlags & Key::ComesToRest) || seconds == 0;
        keys[i].mSpeed = rests ? 0 : (keys[next].mDistance - keys[before].mDistance) / seconds;
    }
    // Each piece prefers a speed at its ends, given the speed at the other end.
    for (u32 i = 0; i < count; ++i)
    {
        if (keys[i].mFlags & Key::ComesToRest)
        {
            continue;
        }
        const auto wish = [&](u32 from, u32 to, u32 other)
        {
            const f32 seconds = getSeconds(from, to);
            return seconds == 0 ? keys[i].mSpeed
                                : std::max(2 * keys[from].mLength / seconds - keys[other].mSpeed, 0.0f);
        };
        const f32 before = i > 0 ? wish(i - 1, i, i - 1) : keys[i].mSpeed;
        const f32 behind = i + 1 < count ? wish(i, i + 1, i + 1) : keys[i].mSpeed;
        keys[i].mSpeed = (before + behind) / 2;
    }
    constexpr u32 kRing = CutsceneTrack::Loops | CutsceneTrack::IsClosed;
    if ((track.mFlags & kRing) == kRing)
    {
        f32 &first = keys[0].mSpeed, &last = keys[count - 1].mSpeed;
        first = last = first != 0 && last != 0 ? (first + last) / 2 : 0;
    }
}

static void FitSpeedCurve(CutsceneTrack &track)
{
    track.mSpeedScale = 1;
    const f32 area = IntegrateCurve(track.mSpeeds, 1);
    const f32 seconds = area != 0 ? track.mLength / area : 0;
    if (!(track.mFlags & CutsceneTrack::FitsDuration))
    {
        track.mSeconds = seconds;
    }
    else if (track.mSeconds > 0)
    {
        track.mSpeedScale = seconds / track.mSeconds;
    }
}

void PrepareTrack(CutsceneTrack &track)
{
    if (track.mKeys.IsEmpty())
    {
        return;
    }
    ComputeTangents(track);
    ComputeLengths(track);
    if (track.mFlags & CutsceneTrack::HasSpeedCurve)
    {
        FitSpeedCurve(track);
    }
    else if (track.mFlags & CutsceneTrack::Eases)
    {
        ComputeSpeeds(track);
    }
}

// Lists

void CutsceneTrackList::Clear()
{
    for (CutsceneTrack *track : mTracks)
    {
        delete track;
    }
    mTracks.ClearBuffer();
}

CutsceneTrack *CutsceneTrackList::Add()
{
    auto *track = new CutsceneTrack;
    if (!mTracks.GrowAndAppend(track))
    {
        delete track;
        return nullptr;
    }
    return track;
}

void CutsceneTrackList::SelectAt(f32 time)
{
    while (mCurrent + 1 < mTracks.GetCount() && mTracks[mCurrent + 1]->GetStart() <= time)
    {
        ++mCurrent;
    }
}

const CutsceneTrack *CutsceneTrackList::FindNext(f32 time, f32 &outPart) const
{
    const CutsceneTrack *track = GetCurrent();
    if (!track || !(track->mFlags & CutsceneTrack::BlendsIntoNext) || mCurrent + 1 == mTracks.GetCount())
    {
        return nullptr;
    }
    const CutsceneTrack *next = mTracks[mCurrent + 1];
    const f32 end = track->GetEnd(), begin = next->GetStart();
    outPart = end < begin ? std::min((time - end) / (begin - end), 1.0f) : 0;
    return outPart > 0 ? next : nullptr;
}

Vector3 CutsceneTrackList::GetPosition(f32 time) const
{
    f32 part = 0;
    const CutsceneTrack *next = FindNext(time, part);
    const Vector3 position = GetCurrent() ? GetCurrent()->GetPosition(time) : Vector3();
    return next ? LerpVector3(position, next->GetPosition(next->GetStart()), part) : position;
}

Matrix3 CutsceneTrackList::GetOrientation(f32 time) const
{
    f32 part = 0;
    const CutsceneTrack *next = FindNext(time, part);
    const Matrix3 turn = GetCurrent() ? GetCurrent()->GetOrientation(time) : Matrix3();
    return next ? MatrixFromQuaternion(SlerpQuaternion(
                      QuaternionFromMatrix3(turn), QuaternionFromMatrix3(next->GetOrientation(next->GetStart())), part))
                : turn;
}

// Files

static constexpr u32 kTrackVersion = 8;

/// Old tracks store each value of the keys in a list of its own, and leave out values that can be computed.
static void ReadOldTrack(CutsceneTrack &track, const ChunkHeader &header, Stream &stream, u32 extraFlags)
{
    constexpr u32 kLeastKey = 36;
    const u32 count = ReadStreamCount(stream, kLeastKey);
    SkipStreamBytes(stream, header.mVersion >= 7 ? 8 : 0);
    ReadStreamString(stream, track.mName);
    for (u32 i = 0; i < count; ++i)
    {
        track.mKeys.GrowAndAppend({.mPosition = ReadVector3(stream)});
    }
    const auto readEach = [&](auto &&read)
    {
        for (Key &key : track.mKeys)
        {
            read(key);
        }
    };
    readEach([&](Key &key) { key.mTime = ReadStreamFiniteF32(stream); });
    readEach([&](Key &key) { key.mFlags = ReadStreamU32(stream); });
    if (header.mVersion >= 7 ? ReadStreamU32(stream) != 0 : (header.mFourth & 1) != 0)
    {
        readEach([&](Key &key) { key.mHold = ReadStreamFiniteF32(stream); });
    }
    track.mFlags = ReadStreamU32(stream) | (header.mVersion <= 5 ? extraFlags : 0);
    readEach([&](Key &key) { key.mRotation = ReadQuaternion(stream); });
    PrepareTrack(track);
}

static void TransferFields(RecordFields &fields, const CutsceneTrackKey &key)
{
    fields(key.mPosition, key.mTangentIn, key.mTangentOut, key.mRotation, key.mTime, key.mHold, key.mFlags);
    fields(key.mSpeed, key.mLength, key.mDistance, key.mEvenParts);
}

static void TransferFields(RecordFields &fields, const CutsceneTrack &track)
{
    const u32 extension = fields.Value(1u);
    fields(track.mName, track.mFlags, track.mLength, track.mKeys);
    fields.If(extension > 0, track.mSeconds, track.mSpeedScale);
    if (track.mFlags & CutsceneTrack::HasSpeedCurve)
    {
        if (fields.IsReading())
        {
            InitCurveFromPoints(fields.Edit(track.mSpeeds), 16, 1.0f, 1.0f, 0, 1);
        }
        fields.If(extension > 0, track.mSpeeds);
    }
}

void ReadCutsceneTrack(CutsceneTrack &track, const ChunkHeader &header, Stream &stream, u32 extraFlags)
{
    header.mVersion < kTrackVersion ? ReadOldTrack(track, header, stream, extraFlags) : ReadRecord(stream, track);
    for (Key &key : track.mKeys)
    {
        key.mAngles = QuaternionToEulerAngles(key.mRotation);
    }
}

void WriteCutsceneTrackChunk(Stream &file, const CutsceneTrack &track)
{
    BeginChunk(file, ChunkCode("CTTR"), kTrackVersion, 0);
    WriteRecord(file, track);
    EndChunk(file);
}
}
