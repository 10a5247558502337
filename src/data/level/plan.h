#pragma once

// The language in which levels are planned: tables of what stands where.
//
//   plan.h        pieces, lamps, things       stuff.h     materials and their textures
//   level_kit.h   makes a level of a plan     pieces.h    stairs, roofs, furniture, lamps
//   blocks.h      walls, rooms and floors     shapes.h    the solids that all these are made of
//   breakables.h, props.h   loose things
//
// A plan reads like a map: x runs east, z north, and heights count up, in metres. At() turns that into a place of the
// world, whose y points down.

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
    // Where these overlap, the later one counts.
    Block,
    Hollow,
    Arch,   // a hollow with a round top, as deep as its wall; one walks through it along its heading
    Window, // a hollow with a frame, lit to who looks at it from outside; heading: outwards

    Stairs,      // heading: upwards. Of timber they are open, with a rail on the left; else solid
    Flight,      // the same with the rail on the right
    Battlements, // the merlons on a parapet; heading: outwards
    Corbels,     // a row of them; heading: outwards
    Quoins,      // corner stones at the four upright edges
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
    BridgeSpan,  // a thing by itself: it can fall
    Well,        // the top is that of its roof
    Table,       // or a bench; heading: along it
    Barrel,
    Crate,
    Wheel,   // upright, with spokes; heading: along its axle
    Hanging, // a banner or ivy; heading: outwards
};

/// A box whose west lies east of its east, and so on, is simply not there.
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
    f32 mHold = 0;   // metres of its post or chain
    Vector3 mColour; // of its light. Black: that of oil, or of the fire
};

/// A crate or a barrel that falls, and can be pushed and shot about.
struct PlanThing
{
    Shape mShape;
    Vector3 mPlace;            // of its foot; it may stand on another one
    f32 mTurn = 0;             // radians
    bool mHoldsPowder = false; // a barrel that goes off when it breaks
};

/// A weapon, rounds or something else that lies there to be taken.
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

/// Of sky and sun, in linear colours. What stands here is the dusk of the fort.
struct LevelLight
{
    f32 mSunHeading = -1.8f; // radians, 0 is north: a little south of west
    f32 mSunHeight = 0.36f;  // radians above the horizon

    // What one sees: the sky, how it pales towards the horizon, the glow around the sun, and the sun.
    Vector3 mSky = {0.018f, 0.04f, 0.12f}, mHaze = {0.06f, 0.12f, 0.26f}, mHorizon = {0.16f, 0.2f, 0.32f};
    Vector3 mSunGlow = {1.5f, 0.56f, 0.17f}, mSunDisc = {9, 4.5f, 1.6f};
    // Mist and clouds: on the other side, and towards the sun.
    Vector3 mMist = {1.45f, 1.3f, 1.1f}, mSunlitMist = {4.2f, 1.7f, 0.55f};
    Vector3 mClouds = {1.2f, 0.85f, 0.7f}, mSunlitClouds = {6.5f, 2, 0.62f};
    f32 mHazeStart = 10, mHazeEnd = 1500, mHazeDensity = 0.72f; // metres; the most that it hides
    // Its part of the horizon's light. At 1 the land ends in the sky without an edge, and the sunset glows in the haze,
    // too; from 0.75 on down it doesn't.
    f32 mHazeLight = 1;

    // What shines on things: the sun, the sky around it, all the sky, and what comes from below.
    Vector3 mSunlight = {2.2f, 1.0f, 0.4f}, mAfterglow = {0.22f, 0.15f, 0.13f};
    Vector3 mSkyLight = {0.13f, 0.195f, 0.35f}, mGroundLight = {0.04f, 0.055f, 0.09f};
};

struct LevelPlan
{
    Span<const Piece> mPieces;
    Span<const PlanLamp> mLamps;
    Span<const PlanThing> mThings;
    Span<const PlanPickup> mPickups;
    Span<const Vector3> mStores; // where there are rounds again after a while
    Vector3 mStart;              // on the ground; nobody can walk to what can't be reached from there
    Vector3 mAhead;              // what players look at when they begin
    Bounds mGround;              // where people may walk
    bool (*mIsWalked)(const Vector3 &place) = nullptr; // nobody does elsewhere. Null: everywhere
    f32 mStride = 0.75f;                               // metres from one place of their ways to the next
    bool mHasTwinHalves = false;                       // one is the other turned around the middle
    LevelLight mLight;
};
}
