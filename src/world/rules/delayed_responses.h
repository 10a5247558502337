#pragma once

// Responses that come a while after their rule. They wait in game time, for their object as it was named then. Main
// thread.

#include "world/rules/part_rules.h"

namespace Kovra
{
class GroupResponse;

/// False, and it never happens, when 512 wait already.
bool QueueDelayedResponse(f32 delay, const GroupResponse &response, const RuleContext &context);

/// Once a frame. What is queued meanwhile waits for the next one at least, what its object sleeps through until that
/// wakes.
void RunDueResponses();

/// What an object still has before it. True when there was something.
bool CancelDelayedResponses(RuleSide side, EntityId entity);

/// When a world ends.
void ClearDelayedResponses();

/// Checkpoints don't hold them, and wait. Not for objects that are frozen or switched off: those may be so for ever.
bool AreResponsesPending();
}
