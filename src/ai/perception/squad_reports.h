#pragma once

// What characters tell their squads, and whether those forget.

#include "ai/perception/perception_record.h"

namespace Kovra
{
class Actor;

/// Owner: the squads. Without them nobody forgets and nobody tells.
struct SquadReportHooks
{
    bool (*mForgetsPercepts)(const Actor &member);
    /// False when he has no squad.
    bool (*mHasSquad)(const Actor &member);
    void (*mShareSighting)(const Actor &member, const PerceptionRecord &record);
};
extern SquadReportHooks gSquadReportHooks;

/// Whether a squad wants to know.
bool AcceptsSquadReport(const PerceptionRecord &record);
}
