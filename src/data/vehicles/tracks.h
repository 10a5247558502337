#pragma once

// Tracks: links on a belt round wheels. Each stretch of the belt, straight or round a wheel, has its own bone. The rig
// moves the bone by one link and then resets it, which isn't visible (game/objects/vehicles/tank_rig.h).

#include "core/maths/vector.h"
#include "data/vehicles/panels.h"

namespace Kovra
{
/// Side view: forward and up.
struct TrackWheel
{
    Vector2 mHub;
    f32 mRadius; // to the middle of the links
};

struct TrackStretch
{
    Vector2 mStart, mWay; // for straight stretches
    u32 mWheel = 0;       // the wheel that it goes round; mStart is then its hub
    f32 mFrom = 0;        // radians, from forward to up
    f32 mTurn = 0;        // of the whole stretch; 0: straight
    u32 mLinks = 1;

    /// Returns the place of a link and its direction there.
    void Place(f32 link, f32 radius, Vector2 &outPlace, Vector2 &outWay) const;
};

/// Wheels are sorted in the order in which the belt meets them when driving forwards, starting with the front one on
/// the ground.
std::vector<TrackStretch> LayTrack(const std::vector<TrackWheel> &wheels, f32 link);

/// Adds links between two planes, each to the bone of its stretch, starting at firstBone.
void AddTrack(PanelMesh &mesh, const std::vector<TrackStretch> &stretches, const std::vector<TrackWheel> &wheels,
              f32 inside, f32 outside, f32 link, u8 firstBone);
}
