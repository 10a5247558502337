#pragma once

// Whom a character has seen. It looks at everybody of another team, and at its own dead. Each look is scored: by the
// cones that he is in, and by how he holds himself. While the score is above the threshold a countdown falls, and when
// that has come to its end the character is sure. He is remembered where he was seen last.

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
    /// Each frame: whom it sees, it follows with its eyes.
    void Track();
    bool HandleMessage(const EntityMessage &message);

    /// Null for nobody.
    PerceptionRecord *BestRecord();
    PerceptionRecord *FindRecord(EntityId entity);

    struct Sight
    {
        f32 mScore;         // it notices him from SensesSettings::mThreshold on
        Vector3 mDirection; // in the space of its view
        f32 mDistance;
        bool mIsBlocked; // by the world or by a thing
    };
    /// How well it would see somebody now. For whoever asks why he isn't noticed.
    Sight Examine(const Actor &other) const;

    /// What another one, or a checkpoint, knows.
    void MergeReportedRecord(const PerceptionRecord &source);

private:
    struct Frame;

    PerceptionRecord *FindKnown(EntityId entity);
    Frame LookAt(const Actor &other) const;
    f32 Score(const Frame &frame) const;
    bool IsLineOfSightBlocked(const Frame &frame) const;

    void Notice(const Frame &frame);
    // False: the record goes.
    bool Judge(PerceptionRecord &record, const Frame &frame) const;
    bool JudgeBody(PerceptionRecord &record, const Frame &frame, f32 score) const;
    bool Confirm(PerceptionRecord &record, const Frame &frame, f32 score, bool isSeen) const;
    bool Keep(PerceptionRecord &record, const Frame &frame, f32 score) const;
    bool Reacquire(PerceptionRecord &record, const Frame &frame, f32 score, bool isSeen) const;
};
}
