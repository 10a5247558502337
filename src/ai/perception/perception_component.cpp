#include "ai/perception/perception_component.h"

#include "ai/perception/character_brain.h"

namespace Kovra
{
PerceptionRecord *PerceptionComponent::FindSerial(u32 serial)
{
    for (PerceptionRecord &record : mRecords)
    {
        if (record.mSerial == serial)
        {
            return &record;
        }
    }
    return nullptr;
}

PerceptionRecord *PerceptionComponent::AddRecord(PerceptionRecord record)
{
    record.mSerial = TakePerceptionSerial();
    record.mOrigin = mOrigin;
    record.mIsPreferred = mBrain.PrefersEntity(record.mEntity);
    return mRecords.GrowAndAppend(record) ? &mRecords[mRecords.GetCount() - 1] : nullptr;
}

void PerceptionComponent::ForgetAllBut(u32 serial)
{
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        if (mRecords[i - 1].mSerial != serial)
        {
            mRecords.RemoveArrayElements(i - 1);
        }
    }
}

void PerceptionComponent::ForgetEntity(EntityId entity)
{
    for (u32 i = mRecords.GetCount(); i > 0; --i)
    {
        if (mRecords[i - 1].mEntity == entity)
        {
            mRecords.RemoveArrayElements(i - 1);
        }
    }
}

void PerceptionComponent::RefreshPreferred()
{
    for (PerceptionRecord &record : mRecords)
    {
        record.mIsPreferred = mBrain.PrefersEntity(record.mEntity);
    }
}
}
