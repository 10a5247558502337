#pragma once

// Reports by characters to their squads, and by squads to their members.

#include "ai/perception/perception_record.h"

namespace Kovra
{
class CharacterPerceptionBrain;

/// The position of a target when a member of a squad last perceived him.
struct SquadReport
{
    EntityId mTarget = kNoEntity;
    f32 mTime = 0; // game time; 0: never
    Vector3 mPerceivedPosition, mSourcePosition;
    PerceptionOrigin mOrigin = PerceptionOrigin::None;
    EntityId mReporter = kNoEntity;
    u32 mDetail = 0; // kind of what was touched, else the number of a shot

    f32 GetAge() const;
    /// Takes over what the record says, unless that is older.
    void Take(const PerceptionRecord &record, EntityId reporter);
};

/// Returns true if squads want to know this.
bool AcceptsSquadReport(const PerceptionRecord &record);
/// Tells a character of a report by somebody else, unless he knows better himself.
void HearSquadReport(CharacterPerceptionBrain &brain, const SquadReport &report);
}
