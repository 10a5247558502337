#pragma once

// The format of level plans: tables of what stands where.
//
//   plan.h        pieces, lamps, things       stuff.h     materials and their textures
//   level_kit.h   builds a level from a plan  pieces.h    stairs, roofs, furniture, lamps
//   blocks.h      walls, rooms and floors     shapes.h    the basic solids
//   breakables.h, props.h   loose things
//
// A plan reads like a map: x runs east, z north, and heights go up, in metres. At() converts this to world coordinates,
// whose y points down.

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"
#include "data/level/stuff.h"

namespace Kovra
{
constexpr Vector3 At(f32 x, f32 z, f32 height)
{
    return {x, -height, z};
}

enum class Heading : u8
{
    North,
    East,
    South,
    West,
};

constexpr Vector3 GetDirection(Heading heading)
{
    constexpr Vector3 kDirections[] = {{0, 0, 1}, {1, 0, 0}, {0, 0, -1}, {-1, 0, 0}};
    return kDirections[static_cast<u32>(heading)];
}

enum class Shape : u8
{
    // Where these overlap, the later one wins.
    Block,
    Hollow,
    Arch,   // a hollow with a round top, as deep as its wall; heading: the way through it
    Window, // a hollow with a frame, lit when seen from outside; heading: outwards

    Stairs,      // heading: upwards. Timber ones are open, with a rail on the left; others are solid
    Flight,      // like Stairs, with the rail on the right
    Battlements, // the merlons on a parapet; heading: outwards
    Corbels,     // a row of them; heading: outwards
    Quoins,      // corner stones at the four vertical edges
    Turret,      // round, with its roof above the box
    Roof,        // heading: along the ridge
    Gable,       // the wall under such a roof
    LeanTo,      // a roof with one slope; heading: upwards
    Spire,       // a roof with four slopes
    Framing,     // posts and braces; heading: outwards
    Railing,     // heading: along it
    Beam,        // along its longest side
    Portcullis,  // heading: outwards
    Ruin,        // heading: along it, towards its broken end
    Rubble,      // a slope; heading: upwards
    Bridge,      // heading: along it. The top is its deck, the bottom where its struts stand
    BridgeSpan,  // a separate object that can fall
    Well,        // the top is that of its roof
    Table,       // or a bench; heading: along it
    Barrel,
    Crate,
    Wheel,   // vertical, with spokes; heading: along its axle
    Hanging, // a banner or ivy; heading: outwards
};

/// If its west lies east of its east, and so on, the box is empty.
struct PlanBox
{
    f32 mWest, mEast, mSouth, mNorth, mBottom, mTop;
};

struct Piece
{
    Shape mShape;
    Stuff mStuff;
    PlanBox mBox;
    Heading mHeading = Heading::North;
    Stuff mRoof = Stuff::RoofTiles; // of a turret or a well
};

enum class LampKind : u8
{
    OnWall, // heading: away from the wall
    OnPost, // heading: away from the post
    Hanging,
    Brazier,
    Torch, // on a wall; heading: away from it
};
constexpr bool IsOpenFire(LampKind kind)
{
    return kind >= LampKind::Brazier;
}

struct PlanLamp
{
    LampKind mKind;
    Vector3 mPlace; // of its flame
    Heading mHeading = Heading::North;
    f32 mHold = 0;   // length of its post or chain in metres
    Vector3 mColour; // of its light; black: the usual colour of an oil lamp or fire
};

/// A crate or a barrel. It falls, and can be pushed and shot.
struct PlanThing
{
    Shape mShape;
    Vector3 mPlace;            // of its foot; may be on top of another one
    f32 mTurn = 0;             // radians
    bool mHoldsPowder = false; // a barrel that explodes when it breaks
};

/// A weapon, ammunition or an item to pick up.
struct PlanPickup
{
    const char *mName; // one of those in props.cpp
    Vector3 mPlace;
};

struct PlanTree
{
    f32 x, z;
    f32 mHeight;
};

/// Sky and sun, in linear colours. The default is the last light at the fort: lamps and fires are brighter than the
/// sky.
struct LevelLight
{
    f32 mSunHeading = -1.8f; // radians, 0 is north: a little south of west
    f32 mSunHeight = 0.24f;  // radians above the horizon

    // The sky, its haze towards the horizon, the glow around the sun, and the sun.
    Vector3 mSky = {0.009f, 0.021f, 0.07f}, mHaze = {0.035f, 0.066f, 0.15f}, mHorizon = {0.115f, 0.135f, 0.225f};
    Vector3 mSunGlow = {1.3f, 0.45f, 0.14f}, mSunDisc = {7, 3, 1};
    // Mist and clouds: away from the sun, and towards it.
    Vector3 mMist = {0.95f, 0.85f, 0.75f}, mSunlitMist = {2.8f, 1.1f, 0.38f};
    Vector3 mClouds = {0.8f, 0.56f, 0.47f}, mSunlitClouds = {4.6f, 1.35f, 0.42f};
    f32 mHazeStart = 8, mHazeEnd = 800, mHazeDensity = 0.72f; // metres; the maximum opacity
    // Weight of the horizon's light in the haze. At 1 the land fades into the sky without an edge, and the sunset also
    // glows in the haze; at 0.75 and below it doesn't.
    f32 mHazeLight = 1;

    // Light on objects: the sun, the sky around it, the whole sky, and light from below.
    Vector3 mSunlight = {1.35f, 0.52f, 0.2f}, mAfterglow = {0.22f, 0.13f, 0.11f};
    Vector3 mSkyLight = {0.092f, 0.14f, 0.27f}, mGroundLight = {0.027f, 0.038f, 0.066f};
};

struct LevelPlan
{
    Span<const Piece> mPieces;
    Span<const PlanLamp> mLamps;
    Span<const PlanThing> mThings;
    Span<const PlanPickup> mPickups;
    Span<const Vector3> mStores; // places where ammunition respawns
    Vector3 mStart;              // on the ground; places that can't be reached from here are not walkable
    Vector3 mAhead;              // what players look at when they start
    Bounds mGround;              // walkable area
    bool (*mIsWalked)(const Vector3 &place) = nullptr; // further limits the walkable area; null: no limit
    f32 mStride = 0.75f;                               // metres between navigation nodes
    bool mHasTwinHalves = false;                       // one half is the other, rotated about the middle
    LevelLight mLight;
};
}
