#pragma once

// Responses that run some time after their rule. They wait in game time and hold only the id of their object. Main
// thread.

#include "world/rules/part_rules.h"

namespace Kovra
{
class GroupResponse;

/// Returns false and drops the response if 512 are already waiting.
bool QueueDelayedResponse(f32 delay, const GroupResponse &response, const RuleContext &context);

/// Once a frame. Responses queued meanwhile wait at least until the next one, those of a sleeping object until it
/// wakes.
void RunDueResponses();

/// Cancels the pending responses of an object. Returns true if there were any.
bool CancelDelayedResponses(RuleSide side, EntityId entity);

/// Call it when a world ends.
void ClearDelayedResponses();

/// Returns true if responses are pending. Checkpoints don't store them, and wait. Ignores objects that are frozen or
/// switched off, which may stay so for ever.
bool AreResponsesPending();
}
