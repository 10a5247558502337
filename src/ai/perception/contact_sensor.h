#pragma once

// Records who has touched a character, and whom its squad has told it of.

#include "ai/perception/perception_component.h"

namespace Kovra
{
class Actor;

class ContactSensor final : public PerceptionComponent
{
public:
    explicit ContactSensor(CharacterPerceptionBrain &brain) : PerceptionComponent(brain, PerceptionOrigin::Touched) {}

    void Update(f32 step);
    /// Called each frame.
    void Track();

    PerceptionRecord *FindRecord(EntityId entity);
    /// Returns null if there is none.
    PerceptionRecord *NearestRecord();
    /// Records a reported contact; known ones stay unchanged. Returns null if out of memory.
    PerceptionRecord *RememberEntityAt(EntityId entity, const Vector3 &perceived, const Vector3 &source, u32 kind);

private:
    void RememberTouch(const Actor &other);
};
}
