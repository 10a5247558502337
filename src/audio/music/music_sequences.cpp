#include "audio/music/music_sequences.h"

#include "core/containers/hash_table.h"
#include "core/streams/record_fields.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/flow_graph_dialogue.h"

#include <new>

namespace Kovra
{
namespace
{
struct MusicSequence
{
    FlowGraph mSteps{kMusicFlowNodes};
    f32 mLastRestart = 0; // real time
};
}

static HashTable<MusicSequence *> sSequences(32);
static u32 sCurrentKey; // 0: none

static MusicSequence *FindCurrent()
{
    MusicSequence **sequence = sCurrentKey != 0 ? sSequences.FindHashEntry(sCurrentKey) : nullptr;
    return sequence ? *sequence : nullptr;
}

void StopMusicSequence()
{
    if (MusicSequence *sequence = FindCurrent())
    {
        sequence->mSteps.StopFlowGraph();
    }
    sCurrentKey = 0;
}

void SelectMusicSequence(u32 key)
{
    if (key == sCurrentKey)
    {
        return;
    }
    StopMusicSequence();
    sCurrentKey = key;
    if (MusicSequence *sequence = FindCurrent())
    {
        sequence->mLastRestart = 0;
    }
}

void UpdateMusicSequence()
{
    constexpr f32 kLeastTime = 0.25f; // seconds between two starts: an empty one would start in every frame
    MusicSequence *sequence = FindCurrent();
    if (!sequence)
    {
        return;
    }
    if (sequence->mSteps.IsFlowGraphRunning())
    {
        sequence->mSteps.UpdateFlowGraph();
    }
    else if (gFrameTimer.mUnscaledTime - sequence->mLastRestart > kLeastTime)
    {
        sequence->mLastRestart = gFrameTimer.mUnscaledTime;
        sequence->mSteps.StartFlowGraph();
        sequence->mSteps.UpdateFlowGraph();
    }
}

void ReleaseMusicSequences()
{
    StopMusicSequence();
    sSequences.DeleteHashTableValues();
}

static void TransferFields(RecordFields &fields, const MusicSequence &sequence)
{
    fields.Expect(0);
    fields(sequence.mSteps);
    fields.UnusedTexts(1, nullptr); // for the editor
}

bool ReadMusicSequences(Stream &stream)
{
    ReleaseMusicSequences();
    const u32 count = ReadStreamCount(stream, 8);
    for (u32 i = 0; i < count; ++i)
    {
        const u32 key = ReadStreamU32(stream);
        MusicSequence *sequence = new (std::nothrow) MusicSequence;
        if (sequence)
        {
            ReadRecord(stream, *sequence);
        }
        if (!sequence || stream.HasFailed() || !sSequences.InsertHashEntry(key, sequence))
        {
            delete sequence;
            return false;
        }
    }
    return !stream.HasFailed();
}

void SaveMusicSequence(Stream &stream)
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, sCurrentKey);
    if (const MusicSequence *sequence = FindCurrent())
    {
        WriteRecord(stream, *sequence);
    }
}

void RestoreMusicSequence(Stream &stream)
{
    if (ReadStreamU32(stream) != 0)
    {
        return;
    }
    sCurrentKey = ReadStreamU32(stream);
    if (MusicSequence *sequence = FindCurrent())
    {
        ReadRecord(stream, *sequence);
        if (stream.HasFailed())
        {
            StopMusicSequence();
        }
    }
}
}
