#include "game/weapons/shot_trails.h"

#include "core/streams/packed_values.h"
#include "core/time/frame_timer.h"
#include "effects/effects.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/message_router.h"
#include "play/game_rules.h"
#include "play/game_settings.h"

#include <algorithm>
#include <iterator>

namespace Kovra
{
namespace
{
/// The trail of a shot, which flies from point to point.
struct ShotTrail
{
    Vector3 mPoints[ShotTrailRecord::kMostPoints];
    u32 mPointCount = 0;
    f32 mSpeed = 0;
    f32 mTime = 0; // since it began; negative: until it begins
    NameHash mEffect = 0;
    EffectHandle mHandle = kNoEffect;

    bool IsFree() const { return mPointCount == 0; }

    f32 GetLength() const
    {
        f32 length = 0;
        for (u32 i = 1; i < mPointCount; ++i)
        {
            length += Length3(mPoints[i] - mPoints[i - 1]);
        }
        return length;
    }

    Vector3 GetPlace(f32 distance) const
    {
        for (u32 i = 1; i < mPointCount; ++i)
        {
            const f32 step = Length3(mPoints[i] - mPoints[i - 1]);
            if (distance < step)
            {
                return LerpVector3(mPoints[i - 1], mPoints[i], distance / step);
            }
            distance -= step;
        }
        return mPoints[mPointCount - 1];
    }
};
}

static ShotTrail sTrails[100];

/// Returns a free trail, or else the oldest one.
static ShotTrail &TakeTrail()
{
    ShotTrail *trail =
        std::find_if(std::begin(sTrails), std::end(sTrails), [](const ShotTrail &t) { return t.IsFree(); });
    if (trail == std::end(sTrails))
    {
        trail = std::max_element(std::begin(sTrails),
                                 std::end(sTrails),
                                 [](const ShotTrail &a, const ShotTrail &b) { return a.mTime < b.mTime; });
        ReleaseEffect(trail->mHandle);
    }
    *trail = {};
    return *trail;
}

static ShotTrail &AddTrail(Span<const Vector3> points, NameHash effect, f32 speed, f32 delay)
{
    ShotTrail &trail = TakeTrail();
    trail.mPointCount = points.mCount;
    std::copy(points.mData, points.mData + points.mCount, trail.mPoints);
    trail.mSpeed = speed;
    trail.mEffect = effect;
    trail.mTime = -delay;
    return trail;
}

void StartShotTrail(const ShotTrailRecord &shot)
{
    const u32 count = std::min(shot.mPointCount, ShotTrailRecord::kMostPoints);
    if (!gGameSettings.mOptions.mBulletTrails || !shot.mEffects[0] || count < 2 || !(shot.mSpeed > 0))
    {
        return;
    }
    const u32 split = std::min(shot.mSplit, count);
    const u32 first = split < count ? split + 1 : count;
    f32 length = 0;
    if (first >= 2)
    {
        length = AddTrail({shot.mPoints, first}, shot.mEffects[0], shot.mSpeed, 0).GetLength();
    }
    if (count - split >= 2)
    {
        const NameHash effect = shot.mEffects[1] ? shot.mEffects[1] : shot.mEffects[0];
        AddTrail({shot.mPoints + split, count - split}, effect, shot.mSpeed, length / shot.mSpeed);
    }
}

u32 GetShotTrailCount()
{
    return u32(std::count_if(std::begin(sTrails), std::end(sTrails), [](const ShotTrail &t) { return !t.IsFree(); }));
}

static void UpdateTrail(ShotTrail &trail, f32 seconds)
{
    if (trail.mHandle == kNoEffect)
    {
        trail.mTime += trail.mTime < 0 ? seconds : 0;
        if (trail.mTime < 0)
        {
            return;
        }
        trail.mHandle = SpawnEffectAt(trail.mPoints[0], trail.mPoints[1] - trail.mPoints[0], trail.mEffect);
        if (trail.mHandle == kNoEffect)
        {
            trail = {};
        }
        return; // its first frame shows where it comes from
    }
    const f32 length = trail.GetLength(), before = trail.mSpeed * trail.mTime;
    trail.mTime += seconds;
    if (before < length)
    {
        SetEffectPosition(trail.mHandle, trail.GetPlace(trail.mSpeed * trail.mTime));
    }
    else
    {
        StopEffect(trail.mHandle, false); // glowing parts fade out
        trail = {};
    }
}

void UpdateShotTrails()
{
    for (ShotTrail &trail : sTrails)
    {
        if (!trail.IsFree())
        {
            UpdateTrail(trail, gFrameTimer.mScaledFrameTime);
        }
    }
}

void ClearShotTrails()
{
    for (ShotTrail &trail : sTrails)
    {
        ReleaseEffect(trail.mHandle);
        trail = {};
    }
}

// Packing for the network

/// Writes all points but the first relative to the one before.
static void WriteTrail(BitWriter &writer, const ShotTrailRecord &shot)
{
    writer.PackBits(shot.mPointCount, 5);
    writer.PackBits(shot.mSplit, 5);
    WritePackedVector3(writer, shot.mDirection);
    for (u32 i = 0; i < shot.mPointCount; ++i)
    {
        WritePackedPosition(writer, i == 0 ? shot.mPoints[0] : shot.mPoints[i] - shot.mPoints[i - 1]);
    }
    writer.WriteOptionalInt32(shot.mEffects[0]);
    writer.WriteOptionalInt32(shot.mEffects[1]);
    WritePackedFloat(writer, shot.mSpeed);
}

bool ReadShotTrail(const EntityMessage &message, ShotTrailRecord &shot)
{
    if (message.mId != MessageId::PackedShotTrail)
    {
        const auto *record = message.GetPayload<ShotTrailRecord>();
        shot = record ? *record : ShotTrailRecord();
        return record != nullptr;
    }
    BitReader reader(message.mPayload, message.mPayloadSize);
    shot.mPointCount = std::min(reader.ReadBits(5), ShotTrailRecord::kMostPoints);
    shot.mSplit = reader.ReadBits(5);
    shot.mDirection = ReadPackedVector3(reader);
    for (u32 i = 0; i < shot.mPointCount; ++i)
    {
        shot.mPoints[i] = ReadPackedPosition(reader) + (i == 0 ? Vector3() : shot.mPoints[i - 1]);
    }
    shot.mEffects[0] = reader.ReadOptionalInt32();
    shot.mEffects[1] = reader.ReadOptionalInt32();
    shot.mSpeed = ReadPackedFloat(reader);
    return !reader.HasFailed();
}

void TellShotTrail(const ShotTrailRecord &shot, EntityId shooter)
{
    StartShotTrail(shot);
    if (!shot.mEffects[0] || !IsMultiplayerGame())
    {
        return;
    }
    u8 buffer[2 * sizeof(ShotTrailRecord)];
    BitWriter writer(buffer);
    WriteTrail(writer, shot);
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    if (EntityMessage *message = CreateEntityMessage(MessageId::PackedShotTrail, bytes.mCount))
    {
        __builtin_memcpy(message->mPayload, bytes.mData, bytes.mCount);
        message->mAddress = ToGameSystem;
        message->mSecondId = shooter;
        PostEntityMessage(message);
    }
}

static bool HandleShotTrail(const EntityMessage &message)
{
    if (ShotTrailRecord shot; ReadShotTrail(message, shot))
    {
        StartShotTrail(shot);
    }
    return true;
}

void StartShotTrails()
{
    SetGameNotice(MessageId::ShotTrail, HandleShotTrail);
    SetGameNotice(MessageId::PackedShotTrail, HandleShotTrail);
}
}
