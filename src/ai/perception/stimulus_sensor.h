#pragma once

// Whom a character has heard: the sources of the noises around it.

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

    /// Null for nobody.
    PerceptionRecord *BestRecord();
    /// The youngest trace of nobody in particular.
    PerceptionRecord *FindTrace();
    /// kNoEntity, 0 and 0: any. Without a kind traces don't count.
    PerceptionRecord *FindRecord(EntityId entity, u32 kind = 0, u32 serial = 0);
    /// Of other people's shots.
    u32 CountShots(f32 youngerThan) const;

    // In checkpoints.
    void Load(Stream &stream);
    void Save(Stream &stream) const;

private:
    bool IgnoresStimulus(const StimulusRecord &stimulus) const;
    PerceptionRecord *FindSameSource(const StimulusRecord &stimulus);
    void Hear(const StimulusRecord &stimulus);
};
}
