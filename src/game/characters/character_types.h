#pragma once

// Enums for what a character is and does, shared by everybody.

#include "core/types.h"

namespace Kovra
{
/// Stored numbers, from the character's blueprint.
enum class CharacterType : i32
{
    Plain = 0,
    Shooter = 1, // strikes with his weapon
    Suicide = 2,
    Special = 3,   // second appearance, revived by hits, never heals by itself
    Big = 4,       // a hit never crosses more than a fifth of its health
    Jumper = 5,    // uses jump links
    LastStand = 6, // finished by a hit to the heart
    Unnamed7 = 7,  // can't be killed from behind, like the next; our data has neither
    Unnamed8 = 8,  // any hit knocks his hat off, as with Big
    Ordinary = 9,  // players too
};

/// How alert an AI is. Stored numbers.
enum class Awareness : u32
{
    Calm = 0,
    Suspicious = 1,
    Fighting = 2,
    Searching = 3,
};

/// How the body is held. Stored and sent numbers.
enum class Posture : i32
{
    Crouch,
    Prone,
    Stand,
    Down, // can't act any more, but can be revived
    None, // of a request: none is asked for
};

/// How a character uses cover: it sits with its back to the wall, or has come out to shoot. Left and right are as seen
/// when facing the wall. Stored and sent numbers, which also choose clips and cameras.
enum class Stance : i32
{
    None = 0,
    AtRightEnd = 1, // of the wall, and looks past it
    AtLeftEnd = 2,
    Emerging = 3,
    EmergedOver = 4, // these three are out of cover to shoot
    EmergedLeft = 5,
    EmergedRight = 6,
    LeavingFirst = 7,
    LeavingSecond = 8,
    EnteringCover = 9,
    InCover = 11, // always crouched
    FacingLeft = 12,
    FacingRight = 13,
};

constexpr bool IsCoverStance(Stance stance)
{
    return stance == Stance::EmergedOver || stance == Stance::EmergedLeft || stance == Stance::EmergedRight;
}

/// Returns true if the character can be seen and hit.
constexpr bool IsOutOfCover(Stance stance)
{
    return stance == Stance::None || IsCoverStance(stance) || stance == Stance::LeavingSecond ||
           stance == Stance::EnteringCover;
}

enum class SpeedClass : i32
{
    Idle,
    Slow,
    Medium,
    Sprint,
};

/// Seats in vehicles, one bit each.
enum RidingBits : u32
{
    RidesAsTankCommander = 1,
    RidesInTruck = 0x1FE, // 8 seats
    RidesInCar = 0x1E00,  // 4 seats
    RidesAnywhere = 0x1FFF,
};

/// How others handle a character's body.
enum class BodyState : i32
{
    Grabbed,
    PickingUp,
    Carried,
    Dropping,
    None,
};

inline constexpr u16 kActorClass = 0x8001;
inline constexpr u16 kPlayerInfoClass = 0x800A;

/// Result of GetActorTeam for characters without a team.
inline constexpr i32 kNoTeam = 4;

/// The kind of the running move, for other code. Also the numbers of the actions that request these moves.
enum class MoveKind : i32
{
    Other = 0,
    Vault = 1,
    Mantle = 2,
    ClimbUp = 3,
    EnterCover = 4,
    ExitCover = 5,
    ClimbHigh = 7,
    ToProne = 8,
    ToStand = 9,
    ToCrouch = 10,
    CornerTurn = 12,
    CoverEmerge = 13,
    CoverToCover = 14,
    Fall = 17,
    Incapacitated = 18,
    Resuscitation = 19,
    Mount = 20,
    Dismount = 21,
    GrabBody = 22,
    PickupBody = 23,
    Grabbed = 24,
    Pickedup = 25,
    DropBody = 26,
    Dropped = 27,
    StealthKill = 28,
    StopAtEnd = 29,
    ProneEdgeTurn = 30,
    TurretTurn = 31,
    SearchCorpse = 32,
    UseCrate = 33,
};
}
