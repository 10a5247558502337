#pragma once

// Blasts that level data describes: something in the level goes off, by itself or because an event says so.

#include "core/maths/vector.h"

namespace Kovra
{
struct Blast
{
    Vector3 mPosition;
    NameHash mDefinition = 0; // see BlastDefinition
    EntityId mSource = kNoEntity;
    EntityId mSpared = kNoEntity;
    EntityId mOnly = kNoEntity; // whom it hits alone
};

/// Of MessageId::Impact: a blast at an entity.
struct ImpactPayload
{
    EntityId mEntity = kNoEntity;
    NameHash mDefinition = 0;
};

/// On the host: hurts and throws all that stands near.
void ApplyBlast(const Blast &blast);

/// Start-up: the messages that let something go off.
void StartBlasts();
}
