#pragma once

// Records whom a character has heard: the sources of the noises around it.

#include "ai/perception/perception_component.h"

namespace Kovra
{
struct StimulusRecord;

class StimulusSensor final : public PerceptionComponent
{
public:
    explicit StimulusSensor(CharacterPerceptionBrain &brain) : PerceptionComponent(brain, PerceptionOrigin::Heard) {}

    void Update(f32 step);
    bool HandleMessage(const EntityMessage &message);

    /// Returns null if there is none.
    PerceptionRecord *BestRecord();
    /// Returns the newest trace, or null.
    PerceptionRecord *FindTrace();
    /// kNoEntity, 0 and 0 stand for any. Ignores traces if no kind is given.
    PerceptionRecord *FindRecord(EntityId entity, u32 kind = 0, u32 serial = 0);
    /// Counts other people's shots. youngerThan: seconds.
    u32 CountShots(f32 youngerThan) const;

    /// For checkpoints.
    void TransferFields(RecordFields &fields) const;

private:
    bool IgnoresStimulus(const StimulusRecord &stimulus) const;
    PerceptionRecord *FindSameSource(const StimulusRecord &stimulus);
    void Hear(const StimulusRecord &stimulus);
};
}
