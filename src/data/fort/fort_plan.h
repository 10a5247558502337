#pragma once

// The plan of the sample level, a hill fort at dusk: tables of what stands where. Change them in fort_plan.cpp.
//
//   fort_plan.h   this plan                  stuff.h     materials and their textures
//   blocks.h      walls, rooms and floors    pieces.h    stairs, roofs, furniture, lamps
//   props.h       loose things
//   land.h        hill, ravine, woods, mist  shapes.h    the solids that all these are made of
//   add_fort.cpp  light and sky, and the level's file
//
// The plan reads like a map: x runs east, z north, and heights count up from the courtyard, in metres. At() turns that
// into a place of the world, whose y points down.

#include "core/maths/bounds.h"
#include "core/maths/matrix.h"
#include "data/level/stuff.h"

namespace Kovra
{
inline constexpr char kFortFile[] = "Envs/Fort/Fort.pc";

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
    Hanging, // a banner or ivy; heading: outwards
};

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
};
Span<const Piece> GetFortPieces();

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

struct FortLamp
{
    LampKind mKind;
    Vector3 mPlace; // of its flame
    Heading mHeading = Heading::North;
    f32 mHold = 0; // metres of its post or chain
};
Span<const FortLamp> GetFortLamps();

/// A crate or a barrel that falls, and can be pushed and shot about.
struct FortProp
{
    Shape mShape;
    Vector3 mPlace;            // of its foot; it may stand on another one
    f32 mTurn = 0;             // radians
    bool mHoldsPowder = false; // a barrel that goes off when it breaks
};
Span<const FortProp> GetFortProps();

/// A weapon or rounds that lie there to be taken.
struct FortPickup
{
    const char *mName; // of its blueprint
    Vector3 mPlace;
    i32 mQuantity;
    const char *mItem = nullptr;      // none: a weapon
    const char *mRoundsFor = nullptr; // a weapon; more of them are there after a while
};
Span<const FortPickup> GetFortPickups();

struct FortTree
{
    f32 x, z;
    f32 mHeight;
};
/// Those that one comes near to. The woods grow by themselves.
Span<const FortTree> GetFortTrees();

struct FortView
{
    const char *mName;
    Vector3 mEye;
    Vector3 mTarget;

    Matrix3 GetOrientation() const { return MatrixFromDirection(Normalised(mTarget - mEye)); }
};
/// Places for pictures. The first is what one sees from the start point.
Span<const FortView> GetFortViews();
/// Null when there is none.
const FortView *FindFortView(const char *name);

/// On the ground. Players look along the first view.
inline constexpr Vector3 kFortStart = At(12.2f, -41, 0);

/// Behind the gun over the gate, which points at the bridge.
inline constexpr Vector3 kFortGunner = At(0, -15.05f, 5);

/// The hoist at the east wall: the middle of its platform when it is down, that one's size, and how far it goes up.
inline constexpr Vector3 kFortHoist = At(14.7f, 10.35f, 0.14f);
inline constexpr Vector3 kFortHoistSize = {1.7f, 0, 1.7f};
inline constexpr f32 kFortHoistRise = 4.86f;

/// Where people may walk.
inline constexpr Bounds kFortGround = {{-25, 25}, {-40, 20}, {-104, 35}};

// Where there is something to hear, besides the lamps.
inline constexpr Vector3 kFortWell = At(3, -3, 0);
inline constexpr Vector3 kFortTowerTop = At(14.5f, 16.5f, 17);
inline constexpr Vector3 kFortLamp = At(12.9f, 17.7f, 18.1f); // its flame, when it burns
inline constexpr Vector3 kFortRavine = At(0, -30, -8);

/// A way that a character can walk, in straight lines between places on the floor.
struct FortWay
{
    const char *mName;
    Span<const Vector3> mPlaces;
};
Span<const FortWay> GetFortWays();
}
