#pragma once

// The words that everybody uses for what a character is and does.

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
    LastStand = 6, // finished by a hit of the head sphere
    Unnamed7 = 7,  // nobody creeps up to these two; our data have neither
    Unnamed8 = 8,  // any hit knocks his hat off, as that of a big one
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

/// What a character does about cover: it sits with its back to the wall, or has come out to shoot. Left and right are
/// those of who looks at the wall. Stored and sent numbers; players see them in clips and cameras.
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

/// Can be seen and hit.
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

/// Seats that a character can have in vehicles, a bit each.
enum RidingBits : u32
{
    RidesAsTankCommander = 1,
    RidesInTruck = 0x1FE, // 8 seats
    RidesInCar = 0x1E00,  // 4 seats
    RidesAnywhere = 0x1FFF,
};

/// What others do with a character's body.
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

/// Of GetActorTeam.
inline constexpr i32 kNoTeam = 4;
}
