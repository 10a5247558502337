#include "entity/classes/logic/counted_trigger.h"

#include "core/streams/record_fields.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"
#include "entity/values/typed_value.h"

#include <algorithm>
#include <limits>

namespace Kovra
{
static constexpr NameHash kCountProperty = 0x8B66641A;

CountedTrigger::CountedTrigger(EntityId id) : TriggerBase(kClass, id)
{
    SetUpdateListExcluded(true);
}

void CountedTrigger::FireThreshold(Threshold &threshold)
{
    if (!(threshold.mFlags & Threshold::Repeats))
    {
        threshold.mFlags &= ~Threshold::Armed;
    }
    FireLinkSetByIndex(threshold.mLinkSet, GetId());
}

/// check: fires what the last step crosses, or with fromOld the whole way from the old count.
void CountedTrigger::ChangeCount(i64 count, bool check, bool fromOld)
{
    const i64 to = std::clamp<i64>(count, 0, std::numeric_limits<i32>::max());
    const i64 from = fromOld ? mCount : to - 1;
    mCount = static_cast<i32>(to);
    if (!check || !IsEntityLive(*this))
    {
        return;
    }
    for (u32 i = 0; i < mThresholds.GetCount(); ++i)
    {
        Threshold &threshold = mThresholds[i];
        const i64 place = threshold.mCount;
        const bool isCrossed = to >= from ? from < place && place <= to : to <= place && place < from;
        if ((threshold.mFlags & Threshold::Armed) && isCrossed)
        {
            FireThreshold(threshold);
        }
    }
}

void CountedTrigger::OnTrigger()
{
    ChangeCount(i64(mCount) + 1, true, true);
}

void CountedTrigger::OnUntrigger()
{
    ChangeCount(i64(mCount) - 1, false, false);
}

/// Also fires a threshold that is lowered to a count that was reached already.
void CountedTrigger::MoveThreshold(Threshold &threshold, i32 count)
{
    const i32 before = threshold.mCount;
    threshold.mCount = count;
    if (IsEntityLive(*this) && (threshold.mFlags & Threshold::Armed) && count <= mCount && mCount < before)
    {
        FireThreshold(threshold);
    }
}

CountedTrigger::Threshold *CountedTrigger::FindThreshold(const EntityMessage &message)
{
    const auto *key = message.GetPayload<WordPayload>();
    for (Threshold &threshold : mThresholds)
    {
        if (key && threshold.mKey == key->mValue)
        {
            return &threshold;
        }
    }
    return nullptr;
}

bool CountedTrigger::HandleMessage(const EntityMessage &message)
{
    const auto *count = message.GetPayload<CountPayload>();
    switch (message.mId)
    {
    case MessageId::Reset:
        mCount = 0;
        return true;
    case MessageId::SetCount:
    case MessageId::AddToCount:
        if (count)
        {
            const i64 base = message.mId == MessageId::AddToCount ? mCount : 0;
            ChangeCount(base + count->mValue, count->mCheck != 0, count->mFromOld != 0);
        }
        return true;
    case MessageId::EnableThreshold:
    case MessageId::DisableThreshold:
        if (Threshold *threshold = FindThreshold(message))
        {
            const bool arms = message.mId == MessageId::EnableThreshold;
            threshold->mFlags = arms ? threshold->mFlags | Threshold::Armed : threshold->mFlags & ~Threshold::Armed;
        }
        return true;
    case MessageId::SetThreshold:
        if (const auto *change = message.GetPayload<KeyValuePayload>())
        {
            if (Threshold *threshold = FindThreshold(message))
            {
                MoveThreshold(*threshold, change->mValue);
            }
        }
        return true;
    default:
        return TriggerBase::HandleMessage(message);
    }
}

bool CountedTrigger::GetProperty(NameHash key, TypedValue &outValue, const TypedValue *query)
{
    if (key != kCountProperty)
    {
        return TriggerBase::GetProperty(key, outValue, query);
    }
    outValue.AssignIntValue(mCount);
    return true;
}

void CountedTrigger::TransferFields(RecordFields &fields) const
{
    TriggerBase::TransferFields(fields);
    const u32 version = fields.Value(3u);
    if (version < 2)
    {
        return;
    }
    fields(mCount);
    fields.List(mThresholds,
                [&](const Threshold &threshold)
                {
                    fields(threshold.mKey, threshold.mCount, threshold.mLinkSet, threshold.mFlags);
                    fields.Set(threshold.mLinkSet, version > 2 ? threshold.mLinkSet : kNoLinkSet);
                });
    fields.Unused(fields.Value(0u)); // more of later versions
}

extern const EntityClass KovraEntityClass_CountedTrigger = {
    CountedTrigger::kClass, "KovraEntityClass_CountedTrigger", CreateEntity<CountedTrigger>};
}
