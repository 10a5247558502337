#pragma once

// Chooses the mark that a hit leaves, and puts it on the level, on a model or on a part of a container.

namespace Kovra
{
struct DecalRequest;

/// Main thread.
void SpawnDecal(const DecalRequest &request);

/// Start-up: what ShowImpact shows leaves marks from now on.
void StartMarks();
}
