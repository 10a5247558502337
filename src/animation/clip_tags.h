#pragma once

#include "core/types.h"

namespace Kovra
{
/// Tags that apply during ranges of a clip. A model has the tags of all clips that play on it, so no clip can clear a
/// tag that another one sets.
struct ClipTag
{
    enum Bit : u32
    {
        // Dust and splashes at the feet, by gait.
        FootEffectWalk = 0x1,
        FootEffectRun = 0x2,
        FootEffectFirst = 0x4,
        FootEffectSecond = 0x8,
        // The foot is planted on the ground.
        LeftFootStands = 0x10,
        RightFootStands = 0x20,

        WeaponReady = 0x40,     // drawing or stowing has finished
        TemplateMessage = 0x80, // reported to the code that plays the template
        WeaponToHand = 0x100,
        ActionCounts = 0x200, // the action takes effect: rounds loaded, body searched
        Strikes = 0x800,      // a melee blow can hit; a landing shakes the camera
        NoFlinch = 0x1000,
        TemplateReport = 0x2000,
        TemplateMayEnd = 0x4000,
        MoveMayEnd = 0x8000, // the player's movement input may end the move
        CaseFlies = 0x10000, // the empty case, out of an open bolt
        MagazineFalls = 0x20000,
        StillBusy = 0x80000,
        ThingToHand = 0x1000000,
        ChargeLit = 0x2000000,
        ThingFromHand = 0x8000000,
        LeftHandHeld = 0x20000000, // the left hand holds the weapon
        FeetFree = 0x40000000,     // the feet don't follow the ground
        Decided = 0x80000000,      // the kill is certain; in death clips, the ragdoll takes over here
    };
};
}
