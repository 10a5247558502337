#pragma once

// Body parts shared by all undead.

#include "data/people/figure.h"

namespace Kovra
{
struct UndeadLook
{
    u32 mPaleBone = 0x9a8b6f, mOldBone = 0x54462f; // where it is worn, and in all corners
    u32 mFlesh = 0x6a5b49;
};
Painter Bone(const UndeadLook &look);
Painter Flesh(const UndeadLook &look); ///< Dried.

/// Trunk, skull, arms and shins.
void AddUndeadBody(Figure &figure, const UndeadLook &look);
void AddThighBones(Figure &figure, const UndeadLook &look); ///< For undead without trousers over them.
}
