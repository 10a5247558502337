#pragma once

// Explosions described by level data, triggered by the level or by an event.

#include "core/maths/vector.h"

namespace Kovra
{
struct Blast
{
    Vector3 mPosition;
    NameHash mDefinition = 0; // see BlastDefinition
    EntityId mSource = kNoEntity;
    EntityId mSpared = kNoEntity;
    EntityId mOnly = kNoEntity; // if set, the only entity that is pushed
};

/// Payload of MessageId::Impact: a blast at an entity.
struct ImpactPayload
{
    EntityId mEntity = kNoEntity;
    NameHash mDefinition = 0;
};

/// On the host: damages and pushes everything nearby.
void ApplyBlast(const Blast &blast);

/// Start-up: handles the messages that trigger blasts.
void StartBlasts();
}
