#include "entity/classes/logic/splitter_block.h"

#include "core/maths/random.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/core/entity_class.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/event_links.h"

namespace Kovra
{
bool SplitterBlock::CanOutputsWait() const
{
    return (mFlags & DelaysAtRandom) && !(mFlags & DelaysLinks);
}

void SplitterBlock::OnDeactivate()
{
    for (Output &output : mOutputs)
    {
        output.mPending = 0;
    }
}

void SplitterBlock::FireOutput(u32 index, f32 delay)
{
    Output &output = mOutputs[index];
    if (mFlags & DisablesOutputs)
    {
        output.mFlags &= ~Output::Enabled;
    }
    FireLinkSetByIndex(output.mLinkSet, GetId(), delay);
}

void SplitterBlock::SelectOutput(u32 index)
{
    Output &output = mOutputs[index];
    const f32 delay = mFlags & DelaysAtRandom ? RandomFloatInRange(mLeastDelay, mMostDelay) : 0;
    if (delay == 0 || (mFlags & DelaysLinks))
    {
        FireOutput(index, delay);
    }
    else if (!(output.mPending > 0 && output.mPending <= delay))
    {
        output.mPending = delay;
    }
}

void SplitterBlock::SelectInTurn()
{
    const u32 count = mOutputs.GetCount();
    const u32 first = mNext < count ? mNext : 0;
    for (u32 i = 0; i < count; ++i)
    {
        const u32 index = (first + i) % count;
        if (mOutputs[index].mFlags & Output::Enabled)
        {
            mNext = index + 1;
            SelectOutput(index);
            return;
        }
    }
}

void SplitterBlock::SelectByWeight()
{
    i64 sum = 0;
    for (const Output &output : mOutputs)
    {
        sum += output.mFlags & Output::Enabled ? output.mWeight : 0;
    }
    if (sum <= 0)
    {
        return;
    }
    i64 choice = (StepRandom(GetThreadRandom()) >> 1) % sum;
    for (u32 i = 0; i < mOutputs.GetCount(); ++i)
    {
        const Output &output = mOutputs[i];
        choice -= output.mFlags & Output::Enabled ? output.mWeight : 0;
        if (choice < 0)
        {
            SelectOutput(i);
            return;
        }
    }
}

void SplitterBlock::OnTrigger()
{
    if (mFlags & TakesTurns)
    {
        SelectInTurn();
    }
    else if (mFlags & PicksByWeight)
    {
        SelectByWeight();
    }
    else
    {
        for (u32 i = 0; i < mOutputs.GetCount(); ++i)
        {
            if (mOutputs[i].mFlags & Output::Enabled)
            {
                SelectOutput(i);
            }
        }
    }
}

void SplitterBlock::Update()
{
    for (u32 i = 0; CanOutputsWait() && i < mOutputs.GetCount(); ++i)
    {
        f32 &pending = mOutputs[i].mPending;
        if (pending > 0 && IsEntityLive(*this))
        {
            pending -= gFrameTimer.mScaledFrameTime;
            if (pending <= 0)
            {
                pending = 0;
                FireOutput(i, 0);
            }
        }
    }
}

bool SplitterBlock::HandleMessage(const EntityMessage &message)
{
    const bool isOurs = message.mId == MessageId::EnableOutput || message.mId == MessageId::DisableOutput ||
                        message.mId == MessageId::FireOutput;
    if (!isOurs)
    {
        return LogicBlock::HandleMessage(message);
    }
    const auto *index = message.GetPayload<WordPayload>();
    if (!index || index->mValue >= mOutputs.GetCount())
    {
        return true;
    }
    Output &output = mOutputs[index->mValue];
    if (message.mId == MessageId::EnableOutput)
    {
        output.mFlags |= Output::Enabled;
    }
    else if (message.mId == MessageId::DisableOutput)
    {
        output.mFlags &= ~Output::Enabled;
        output.mPending = 0;
    }
    else if (IsEntityLive(*this) && (output.mFlags & Output::Enabled))
    {
        SelectOutput(index->mValue);
    }
    return true;
}

void SplitterBlock::TransferFields(RecordFields &fields) const
{
    LogicBlock::TransferFields(fields);
    const u32 version = fields.Value(7u);
    fields(mFlags);
    fields.Set(mFlags, version < 3 ? mFlags & ~(PicksByWeight | DisablesOutputs) : mFlags);
    fields.List(mOutputs,
                [&](const Output &output)
                {
                    fields(output.mLinkSet, output.mFlags, output.mWeight);
                    fields.Set(output.mLinkSet, version >= 7 ? output.mLinkSet : kNoLinkSet);
                    fields.Set(output.mFlags, version < 2 ? output.mFlags & Output::Enabled : output.mFlags);
                    fields.If(CanOutputsWait(), output.mPending);
                });
    fields.If(version >= 3, mLeastDelay, mMostDelay);
    fields.If(version >= 4, mNext);
    fields.Unused(version >= 5 ? fields.Value(0u) : 0); // more of later versions
    if (fields.IsReading())
    {
        fields.Edit(*this).SetUpdateListExcluded(!CanOutputsWait());
    }
}

extern const EntityClass KovraEntityClass_SplitterBlock = {
    SplitterBlock::kClass, "KovraEntityClass_SplitterBlock", CreateEntity<SplitterBlock>};
}
