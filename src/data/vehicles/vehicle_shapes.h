#pragma once

// What several vehicles are made of: wheels, armour with its rivets, and what the dead hang on theirs.

#include "data/vehicles/panels.h"

namespace Kovra
{
struct WheelShape
{
    Vector3 mHub;         // of the right one
    f32 mRadius = 0.46f;  // metres, with its tyre
    bool mIsTwin = false; // a second tyre inside
    bool mIsBurnt = false;
    u8 mLeftBone = 0, mRightBone = 0;
    Coat mCoat = Coat::Paint; // of its disc
};
/// One on each side.
void AddWheels(PanelMesh &mesh, const WheelShape &shape);

/// A row of them, seen from the side to which `out` points.
void AddRivets(PanelMesh &mesh, const Vector3 &from, const Vector3 &to, const Vector3 &out, f32 spacing = 0.13f);
/// Flat plates between closed cross-sections, as PanelMesh::AddSkin takes them, with rivets where they meet.
void AddArmour(PanelMesh &mesh, const std::vector<std::vector<Vector3>> &sections);
/// A flap with a slit, behind which something shines.
void AddVisor(PanelMesh &mesh, const Vector3 &place, const Vector3 &out, f32 width, f32 height);
/// A drum on its side. `along` is half of its length.
void AddDrum(PanelMesh &mesh, const Vector3 &middle, const Vector3 &along, f32 radius);

void AddSkull(PanelMesh &mesh, const Vector3 &place, const Vector3 &facing, f32 size = 1);
/// An iron spike, with a skull on its tip.
void AddStake(PanelMesh &mesh, const Vector3 &foot, const Vector3 &tip, bool hasSkull);

/// Heat has bent it, and it has sunk. All of it hangs on the first bone then. firmness: 1 for sheet metal, more for
/// armour.
void Crumple(PanelMesh &mesh, f32 sunk, f32 firmness);
}
