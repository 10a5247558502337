#include "entity/classes/logic/timeline_trigger.h"

#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static constexpr u32 kNewVersions = 1000; // from here on the version stands in front of what all logic blocks store

bool TimelineTrigger::IsPlaying() const
{
    return IsEntityLive(*this) && !(mFlags & Paused);
}

f32 TimelineTrigger::GetLength() const
{
    f32 length = 0;
    for (const Key &key : mKeys)
    {
        length = std::max(length, key.mTime);
    }
    return length;
}

/// Fires the keys from `from` up to, but not including, `to`.
void TimelineTrigger::FireKeys(f32 from, f32 to)
{
    for (u32 i = 0; i < mKeys.GetCount(); ++i)
    {
        const Key key = mKeys[i];
        if ((key.mFlags & Key::Enabled) && key.mTime >= from && key.mTime < to)
        {
            FireLinkSetByIndex(key.mLinkSet, GetId());
        }
    }
}

/// Fires the keys that it passes. Going back fires none.
void TimelineTrigger::SetTime(f32 time)
{
    const f32 before = mTime;
    mTime = time;
    if (!IsPlaying() || mKeys.IsEmpty() || !(time > before))
    {
        return;
    }
    if (!(mFlags & Loops) && GetLength() < time)
    {
        SetEntityEnabled(false);
    }
    FireKeys(before, time);
    if ((mFlags & Loops) && IsEntityLive(*this) && GetLength() < mTime)
    {
        mTime = GetLength() > 0 ? std::fmod(mTime, GetLength()) : 0;
        FireKeys(0, mTime);
    }
}

void TimelineTrigger::Update()
{
    if (IsPlaying() && !mKeys.IsEmpty())
    {
        SetTime(mTime + gFrameTimer.mScaledFrameTime);
    }
}

/// Also fires a key that is moved from the future into the past.
void TimelineTrigger::MoveKey(Key &key, f32 time)
{
    const f32 before = key.mTime;
    key.mTime = time;
    if (IsPlaying() && (key.mFlags & Key::Enabled) && before >= mTime && time < mTime)
    {
        FireLinkSetByIndex(key.mLinkSet, GetId());
    }
}

TimelineTrigger::Key *TimelineTrigger::FindKey(const EntityMessage &message)
{
    const auto *id = message.GetPayload<WordPayload>();
    for (Key &key : mKeys)
    {
        if (id && key.mId == id->mValue)
        {
            return &key;
        }
    }
    return nullptr;
}

bool TimelineTrigger::HandleMessage(const EntityMessage &message)
{
    const auto *number = message.GetPayload<FloatPayload>();
    const auto *keyTime = message.GetPayload<KeyTimePayload>();
    switch (message.mId)
    {
    case MessageId::Reset:
        mTime = 0;
        SetEntityEnabled(true);
        return true;
    case MessageId::EnableKey:
    case MessageId::DisableKey:
        if (Key *key = FindKey(message))
        {
            key->mFlags =
                message.mId == MessageId::EnableKey ? key->mFlags | Key::Enabled : key->mFlags & ~Key::Enabled;
        }
        return true;
    case MessageId::SetElapsedTime:
        SetTime(number ? number->mValue : mTime);
        return true;
    case MessageId::MoveTimeline:
        SetTime(number ? mTime + number->mValue : mTime);
        return true;
    case MessageId::MoveTimelineKey:
    case MessageId::MoveTimelineKeyBy:
        if (Key *key = keyTime ? FindKey(message) : nullptr)
        {
            MoveKey(*key, (message.mId == MessageId::MoveTimelineKey ? 0 : key->mTime) + keyTime->mTime);
        }
        return true;
    case MessageId::PauseTimer:
        mFlags |= Paused;
        return true;
    case MessageId::UnpauseTimer:
        mFlags &= ~u32(Paused);
        return true;
    default:
        return LogicBlock::HandleMessage(message);
    }
}

void TimelineTrigger::TransferFields(RecordFields &fields) const
{
    const bool isNew = !fields.IsReading() || fields.GetStream().PeekWord() >= kNewVersions;
    u32 version = isNew ? fields.Value(kNewVersions + 1) : 0;
    if (version > kNewVersions + 1)
    {
        return;
    }
    LogicBlock::TransferFields(fields);
    version = isNew ? version : fields.Value(0u);
    if (!isNew && version > 1)
    {
        return;
    }
    fields(mTime);
    fields.List(mKeys,
                [&](const Key &key)
                {
                    fields(key.mId, key.mTime, key.mLinkSet, key.mFlags);
                    fields.Set(key.mLinkSet, version > kNewVersions ? key.mLinkSet : kNoLinkSet);
                });
    fields.If(version != 0, mFlags);
    fields.Unused(fields.Value(0u)); // more of later versions
}

extern const EntityClass KovraEntityClass_TimelineTrigger = {
    TimelineTrigger::kClass, "KovraEntityClass_TimelineTrigger", CreateEntity<TimelineTrigger>};
}
