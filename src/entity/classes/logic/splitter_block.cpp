#include "entity/classes/logic/splitter_block.h"

#include "core/maths/random.h"
#include "core/streams/stored_arrays.h"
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

void SplitterBlock::Read(Stream &stream)
{
    LogicBlock::Read(stream);
    const u32 version = ReadStreamU32(stream);
    mFlags = ReadStreamU32(stream);
    mFlags &= version < 3 ? ~u32(PicksByWeight | DisablesOutputs) : ~0u;
    const auto readOutput = [&]
    {
        Output output = {ReadStreamU16(stream), ReadStreamU16(stream), ReadStreamI32(stream)};
        output.mLinkSet = version >= 7 ? output.mLinkSet : kNoLinkSet;
        output.mFlags &= version < 2 ? Output::Enabled : 0xFFFF;
        output.mPending = CanOutputsWait() ? ReadStreamF32(stream) : 0;
        return output;
    };
    ReadStoredArray(stream, mOutputs, 8, readOutput);
    mLeastDelay = version >= 3 ? ReadStreamF32(stream) : 0;
    mMostDelay = version >= 3 ? ReadStreamF32(stream) : 0;
    mNext = version >= 4 ? ReadStreamU32(stream) : 0;
    SkipStreamBytes(stream, version >= 5 ? ReadStreamU32(stream) : 0); // more of later versions
    SetUpdateListExcluded(!CanOutputsWait());
}

void SplitterBlock::Write(Stream &stream) const
{
    LogicBlock::Write(stream);
    WriteStreamU32(stream, 7);
    WriteStreamU32(stream, mFlags);
    WriteStreamU32(stream, mOutputs.GetCount());
    for (const Output &output : mOutputs)
    {
        WriteStreamU16(stream, output.mLinkSet);
        WriteStreamU16(stream, output.mFlags);
        WriteStreamI32(stream, output.mWeight);
        if (CanOutputsWait())
        {
            WriteStreamF32(stream, output.mPending);
        }
    }
    WriteStreamF32(stream, mLeastDelay);
    WriteStreamF32(stream, mMostDelay);
    WriteStreamU32(stream, mNext);
    WriteStreamU32(stream, 0);
}

extern const EntityClass KovraEntityClass_SplitterBlock = {
    SplitterBlock::kClass, "KovraEntityClass_SplitterBlock", CreateEntity<SplitterBlock>};
}
