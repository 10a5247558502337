#pragma once

// Tracks: links on a belt round wheels. Each stretch of it, straight or round a wheel, hangs on a bone of its own,
// which moves on by one link and then begins anew: nobody sees it. The rig does that
// (game/objects/vehicles/tank_rig.h).

#include "core/maths/vector.h"
#include "data/vehicles/panels.h"

namespace Kovra
{
/// From the side: ahead, and up.
struct TrackWheel
{
    Vector2 mHub;
    f32 mRadius; // to the middle of the links
};

struct TrackStretch
{
    Vector2 mStart, mWay; // of a straight one
    u32 mWheel = 0;       // which it goes round; then mStart is its hub
    f32 mFrom = 0;        // radians, from straight ahead upwards
    f32 mTurn = 0;        // of the whole stretch; 0: it is straight
    u32 mLinks = 1;

    /// Where a link lies, and which way it goes there.
    void Place(f32 link, f32 radius, Vector2 &outPlace, Vector2 &outWay) const;
};

/// The wheels as the belt meets them when the tank drives ahead, the front one of those on the ground first.
std::vector<TrackStretch> LayTrack(const std::vector<TrackWheel> &wheels, f32 link);

/// Links between two planes, each on the bone of its stretch, from firstBone on.
void AddTrack(PanelMesh &mesh, const std::vector<TrackStretch> &stretches, const std::vector<TrackWheel> &wheels,
              f32 inside, f32 outside, f32 link, u8 firstBone);
}
