#pragma once

// Chooses the decal for a hit, and puts it on the level, on a model or on a part of a container.

namespace Kovra
{
struct DecalRequest;

/// Main thread.
void SpawnDecal(const DecalRequest &request);

/// Start-up: lets ShowImpact leave marks.
void StartMarks();
}
