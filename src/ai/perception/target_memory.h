#pragma once

// Remembers whom a character has seen. He looks at everybody of another team, and at his own dead. Each look gets a
// score, by the vision cones that the target is in and by the target's posture. While the score is above the threshold
// a countdown runs, and at its end he is sure. Targets are remembered where they were last seen.

#include "ai/perception/perception_component.h"

namespace Kovra
{
class Actor;

class CharacterTargetMemory final : public PerceptionComponent
{
public:
    explicit CharacterTargetMemory(CharacterPerceptionBrain &brain) : PerceptionComponent(brain, PerceptionOrigin::Seen)
    {
    }

    void Update(f32 step);
    /// Called each frame: follows the targets that it sees.
    void Track();
    bool HandleMessage(const EntityMessage &message);

    /// Returns null if there is none.
    PerceptionRecord *BestRecord();
    PerceptionRecord *FindRecord(EntityId entity);

    struct Sight
    {
        f32 mScore;         // it notices him from SensesSettings::mThreshold on
        Vector3 mDirection; // in the space of its view
        f32 mDistance;
        bool mIsBlocked; // by the world or an object
    };
    /// Returns how well it would see somebody now: shows why it doesn't notice him.
    Sight Examine(const Actor &other) const;

    /// Takes over the record of another character, or of a checkpoint.
    void MergeReportedRecord(const PerceptionRecord &source);

private:
    struct Frame;

    PerceptionRecord *FindKnown(EntityId entity);
    Frame LookAt(const Actor &other) const;
    f32 Score(const Frame &frame) const;
    bool IsLineOfSightBlocked(const Frame &frame) const;

    void Notice(const Frame &frame);
    // These return false if the record has to be removed.
    bool Judge(PerceptionRecord &record, const Frame &frame) const;
    bool JudgeBody(PerceptionRecord &record, const Frame &frame, f32 score) const;
    bool Confirm(PerceptionRecord &record, const Frame &frame, f32 score, bool isSeen) const;
    bool Keep(PerceptionRecord &record, const Frame &frame, f32 score) const;
    bool Reacquire(PerceptionRecord &record, const Frame &frame, f32 score, bool isSeen) const;
};
}
