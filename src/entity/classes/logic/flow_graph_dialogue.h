#pragma once

// Flow graphs of the sound designers: conversations, whose nodes speak lines, and sequences of music, whose nodes queue
// cues.

#include "core/text/name_hash.h"
#include "entity/values/flow_graph.h"

namespace Kovra
{
/// Who speaks which part, and what happens to lines that can't be spoken.
struct DialogueSettings
{
    struct Speaker
    {
        u32 mKey = 0; // as lines name their speakers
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
    NameHash mType = HashName("default");  // of dialogue
    u8 mPriority = 100;                    // the higher one is heard
    Failure mRefused = Failure::IsRetried; // the speaker says something more important
    Failure mInterrupted = Failure::IsIgnored;
};

/// A list of speakers; also part of saved dialogue. Damaged data fails the stream.
void ReadSpeakers(Stream &stream, DynamicArray<DialogueSettings::Speaker> &speakers);
void WriteSpeakers(Stream &stream, Span<const DialogueSettings::Speaker> speakers);

class DialogueFlowGraph : public FlowGraph
{
public:
    DialogueFlowGraph();

    const DialogueSettings *GetDialogueSettings() const override { return &mSettings; }

protected:
    void ReadExtension(Stream &stream) override;
    void WriteExtension(Stream &stream) const override;
    void ResetExtension() override;

private:
    DialogueSettings mSettings;
};

/// For plain graphs that are sequences of music.
extern const FlowNodeFactory kMusicFlowNodes;
}
