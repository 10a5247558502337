#pragma once

// Who has touched a character, and whom its squad has told it of.

#include "ai/perception/perception_component.h"

namespace Kovra
{
class Actor;

class ContactSensor final : public PerceptionComponent
{
public:
    explicit ContactSensor(CharacterPerceptionBrain &brain) : PerceptionComponent(brain, PerceptionOrigin::Touched) {}

    void Update(f32 step);
    /// Each frame.
    void Track();

    PerceptionRecord *FindRecord(EntityId entity);
    /// Null for nobody.
    PerceptionRecord *NearestRecord();
    /// What it has been told. Who is known already stays as he is. Null without memory.
    PerceptionRecord *RememberEntityAt(EntityId entity, const Vector3 &perceived, const Vector3 &source, u32 kind);

private:
    void RememberTouch(const Actor &other);
};
}
