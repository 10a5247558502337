#pragma once

// Flow graphs of the sound designers: conversations, whose nodes speak lines, and sequences of music, whose nodes queue
// cues.

#include "core/text/name_hash.h"
#include "entity/values/flow_graph.h"

namespace Kovra
{
/// Assigns entities to the parts of a dialogue, and says what happens if a line can't be played.
struct DialogueSettings
{
    struct Speaker
    {
        u32 mKey = 0; // identifies the speaker in a line's data
        EntityId mEntity = kNoEntity;
    };

    /// Stored numbers.
    enum class Failure : u32
    {
        StopsGraph = 0,
        IsRetried = 1,
        IsIgnored = 2,
    };

    EntityId FindSpeaker(u32 key) const;

    DynamicArray<Speaker> mSpeakers;
    NameHash mType = HashName("default");  // dialogue type
    u8 mPriority = 100;                    // the line with the higher priority is heard
    Failure mRefused = Failure::IsRetried; // when the speaker is busy with a more important line
    Failure mInterrupted = Failure::IsIgnored;
};

void TransferFields(RecordFields &fields, const DialogueSettings::Speaker &speaker);

class DialogueFlowGraph : public FlowGraph
{
public:
    DialogueFlowGraph();

    const DialogueSettings *GetDialogueSettings() const override { return &mSettings; }

protected:
    void TransferExtension(RecordFields &fields) const override;
    void ResetExtension() override;

private:
    DialogueSettings mSettings;
};

/// For plain graphs that are sequences of music.
extern const FlowNodeFactory kMusicFlowNodes;
}
