#pragma once

// The plan of a hill fort at dusk, the level of "Last Light". To change what stands where, edit fort_plan.cpp;
// add_fort.cpp builds the level.

#include "data/level/plan.h"

namespace Kovra
{
inline constexpr char kFortFile[] = "Envs/Fort/Fort_LVL01.pc";
inline constexpr char kFortMissionFile[] = "Envs/Fort/Fort_LVL01.ent"; // not loaded for team matches

Span<const Piece> GetFortPieces();
Span<const PlanLamp> GetFortLamps();
Span<const PlanThing> GetFortThings();
Span<const PlanPickup> GetFortPickups();

Span<const PlanTree> GetFortTrees();

struct FortView
{
    const char *mName;
    Vector3 mEye;
    Vector3 mTarget;

    Matrix3 GetOrientation() const { return MatrixFromDirection(Normalised(mTarget - mEye)); }
};
/// Viewpoints for pictures. The first one is the view from the start point.
Span<const FortView> GetFortViews();
/// Returns null if there is none.
const FortView *FindFortView(const char *name);

/// On the ground. Players look along the first view.
inline constexpr Vector3 kFortStart = At(12.2f, -41, 0);

/// Team start points: in the house beside the road, and in the hall. Rivals across the ravine can't see players within
/// 6 m of them.
inline constexpr Vector3 kFortStartsOutside[] = {At(20, -48.1f, 0),
                                                 At(21.5f, -48.1f, 0),
                                                 At(22.8f, -48.6f, 0),
                                                 At(20.2f, -49.9f, 0),
                                                 At(21.8f, -50, 0),
                                                 At(22.8f, -51.4f, 0)};
inline constexpr Vector3 kFortStartsInside[] = {At(-3.9f, 12.3f, 0),
                                                At(-2.5f, 12.3f, 0),
                                                At(-3.9f, 14.5f, 0),
                                                At(-2.6f, 14.5f, 0),
                                                At(-9.5f, 13, 0),
                                                At(-9.5f, 14.5f, 0)};

/// The gunner's place at the gun over the gate, which points at the bridge.
inline constexpr Vector3 kFortGunner = At(0, -15.05f, 5);

/// The hoist at the east wall: the middle of its lowered platform, the platform's size, and its lift height.
inline constexpr Vector3 kFortHoist = At(14.7f, 10.35f, 0.14f);
inline constexpr Vector3 kFortHoistSize = {1.7f, 0, 1.7f};
inline constexpr f32 kFortHoistRise = 4.86f;

/// The space within the walls, and on them.
inline constexpr PlanBox kInsideFort[] = {{-15.8f, 15.8f, -14.4f, 20, -5, 25}, {-22, 22, -20, 24, 4.4f, 25}};

/// Where people may walk.
inline constexpr Bounds kFortGround = {{-25, 25}, {-40, 20}, {-104, 35}};

// Places with sounds, besides the lamps.
inline constexpr Vector3 kFortWell = At(3, -3, 0);
inline constexpr Vector3 kFortTowerTop = At(14.5f, 16.5f, 17);
inline constexpr Vector3 kFortLamp = At(12.9f, 17.7f, 18.1f); // its flame
inline constexpr Vector3 kFortRavine = At(0, -30, -8);

/// A path for characters: straight lines between places on the floor.
struct FortWay
{
    const char *mName;
    Span<const Vector3> mPlaces;
};
Span<const FortWay> GetFortWays();
}
