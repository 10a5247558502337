#pragma once

#include "core/maths/vector.h"

namespace Kovra
{
/// A light that fades.
struct Flash
{
    Vector3 mPosition;
    f32 mRange = 9; // metres
    Vector3 mColour;
    f32 mDuration = 0.07f; // seconds
};

/// Lights up the surroundings for a moment.
void ShowFlash(const Flash &flash);
void ShowMuzzleFlash(const Vector3 &muzzle);
/// Each frame.
void UpdateMuzzleFlashes();
void ClearMuzzleFlashes();
}
