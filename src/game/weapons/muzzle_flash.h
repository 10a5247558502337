#pragma once

#include "core/types.h"

namespace Kovra
{
struct Vector3;

/// Lights up what is around for a moment.
void ShowMuzzleFlash(const Vector3 &muzzle);
/// Each frame.
void UpdateMuzzleFlashes();
void ClearMuzzleFlashes();
}
