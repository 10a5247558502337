#pragma once

// Beams of light that stand over what two teams fight for, seen from everywhere, in the colour of the team that holds
// it, white while nobody does. An objective of a domination match owns them and calls
//
//     mBeams.Update(position, team);
//
// whenever it hears that it was moved or taken.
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

    /// Team: the slot of who holds it, or kNoTeam. Does nothing in other kinds of game.
    void Update(const Vector3 &position, i32 team);
    /// Null until the first update.
    const LightShaftRecord *GetRecord(u32 beam) const { return mRecords[beam]; }

    static constexpr u32 kBeams = 2; // one within the other
    TeamBeam mBeams[kBeams];

private:
    void SetTeamColours(i32 team);

    LightShaftRecord *mRecords[kBeams] = {};
};
}
