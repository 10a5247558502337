#pragma once

// Places that the fly camera can go back to, kept in a small text file. A line for each: its number, the position, then
// the orientation row by row.

#include "core/maths/matrix.h"

namespace Kovra
{
struct CameraSlot
{
    Vector3 mPosition;
    Matrix3 mOrientation;
};

struct CameraSlots
{
    static constexpr u32 kCount = 10;

    CameraSlot mSlots[kCount];
};

/// Keeps slots that the file doesn't have, and all of them if there is no file.
void LoadCameraSlots(CameraSlots &slots, const char *path);

/// Returns false if the file can't be written.
[[nodiscard]] bool WriteCameraSlotFile(const CameraSlots &slots, const char *path);
}
