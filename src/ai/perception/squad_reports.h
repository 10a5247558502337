#pragma once

// What characters tell their squads of, and what those tell them.

#include "ai/perception/perception_record.h"

namespace Kovra
{
class CharacterPerceptionBrain;

/// Where somebody was when a member of a squad last perceived him.
struct SquadReport
{
    EntityId mTarget = kNoEntity;
    f32 mTime = 0; // game time; 0: never
    Vector3 mPerceivedPosition, mSourcePosition;
    PerceptionOrigin mOrigin = PerceptionOrigin::None;
    EntityId mReporter = kNoEntity;
    u32 mDetail = 0; // the kind of what was touched, else the number of a shot

    f32 GetAge() const;
    /// Older news change nothing.
    void Take(const PerceptionRecord &record, EntityId reporter);
};

/// Whether a squad wants to know.
bool AcceptsSquadReport(const PerceptionRecord &record);
/// Somebody else's news, unless he knows better himself.
void HearSquadReport(CharacterPerceptionBrain &brain, const SquadReport &report);
}
