#pragma once

// Beams of light above an objective that two teams fight over. They are visible from everywhere: blue if the local
// player's team holds it, red if the other one does, white if nobody does. An objective of a domination match owns them
// and calls
//
//     mBeams.Update(position, team);
//
// each frame, because the player may change teams.
//
// Main thread.

#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
struct LightShaftRecord;

struct TeamBeam
{
    f32 mRadius = 0.5f; // metres
    f32 mHeight = 100;
    NameHash mTextures[2] = {}; // HashNameNoExtension
    Vector2 mTextureScale{1, 1};
    Vector2 mTextureScrollRate; // a second
};

class TeamBeams
{
public:
    TeamBeams() = default;
    ~TeamBeams();
    TeamBeams(const TeamBeams &) = delete;
    TeamBeams &operator=(const TeamBeams &) = delete;

    /// team: the slot of the team that holds it, or kNoTeam. Does nothing in other game modes.
    void Update(const Vector3 &position, i32 team);
    /// Null until the first update.
    const LightShaftRecord *GetRecord(u32 beam) const { return mRecords[beam]; }

    static constexpr u32 kBeams = 2; // one inside the other
    TeamBeam mBeams[kBeams];

private:
    void SetTeamColours(i32 team);

    LightShaftRecord *mRecords[kBeams] = {};
};
}
