#pragma once

// The plan of a lock between two dams, for team matches. Its eastern half is the western one rotated about the middle,
// so that neither team has an advantage: each row of the tables stands for both.

#include "data/level/plan.h"

#include <iterator>
#include <vector>

namespace Kovra
{
inline constexpr char kSluiceName[] = "Sluice_LVL01";
inline constexpr char kSluiceFile[] = "Envs/Sluice/Sluice_LVL01.pc";

Span<const Piece> GetSluicePieces();
Span<const PlanLamp> GetSluiceLamps();
Span<const PlanThing> GetSluiceThings();
Span<const PlanPickup> GetSluicePickups();
Span<const PlanTree> GetSluiceTrees();

/// Returns the matching place in the other half.
constexpr Vector3 Turned(const Vector3 &place)
{
    return {-place.x, place.y, -place.z};
}
constexpr PlanBox Turned(const PlanBox &box)
{
    return {-box.mEast, -box.mWest, -box.mNorth, -box.mSouth, box.mBottom, box.mTop};
}
/// Returns the places of the western half, followed by those of the eastern one.
std::vector<Vector3> WithTwins(Span<const Vector3> places);

// For the western team. The eastern one has the matching places.
inline constexpr Vector3 kSluiceStarts[] = {At(-23, -4.8f, 0),
                                            At(-23, -1.6f, 0),
                                            At(-23, 1.6f, 0),
                                            At(-23, 4.8f, 0),
                                            At(-20.4f, -4.8f, 0),
                                            At(-20.4f, -1.6f, 0),
                                            At(-20.4f, 1.6f, 0),
                                            At(-20.4f, 4.8f, 0)};
/// Start points for matches without teams: the rooms of the gatehouse, the tower and its top, the shed, the canal, the
/// wall walk.
inline constexpr Vector3 kSluiceLoners[] = {At(-20, 0.6f, 0),
                                            At(-15.3f, 2.6f, 0),
                                            At(-25, 14.6f, 0),
                                            At(-27, 14.6f, 8),
                                            At(-10.5f, 14.4f, 0),
                                            At(-3.4f, 2, -3),
                                            At(-18, -16.6f, 4)};
/// Points that players face at each of them: a door, or the way out.
inline constexpr Vector3 kSluiceLonerAheads[] = {At(-20, -10, 0),
                                                 At(-5, 2.2f, 0),
                                                 At(-25.1f, 5, 0),
                                                 At(0, 0, 8),
                                                 At(-12, 0, 0),
                                                 At(-3.4f, -6, -3),
                                                 At(0, -16.6f, 4)};
static_assert(std::size(kSluiceLonerAheads) == std::size(kSluiceLoners));
inline constexpr Vector3 kSluiceFlag = At(-16, -2, 0.1f);

/// Where people may walk.
inline constexpr Bounds kSluiceGround = {{-31, 31}, {-12, 5}, {-21, 21}};

/// Returns the middle of the canal beyond the dams, by its distance north.
f32 FindSluiceCanal(f32 z);
}
