#pragma once

#include "core/types.h"

namespace Kovra
{
/// What ranges of clips say about their moment. The tags of all clips that play on a model count together, so nothing
/// can take back what another clip sets.
struct ClipTag
{
    enum Bit : u32
    {
        // Dust and splashes of feet, by gait.
        FootEffectWalk = 0x1,
        FootEffectRun = 0x2,
        FootEffectFirst = 0x4,
        FootEffectSecond = 0x8,
        // The foot is held in its place.
        LeftFootStands = 0x10,
        RightFootStands = 0x20,

        WeaponReady = 0x40,     // drawing or stowing is over
        TemplateMessage = 0x80, // a report to whoever plays the template
        WeaponToHand = 0x100,
        ActionCounts = 0x200, // the rounds are in, the body is searched
        Strikes = 0x800,      // a blow can hit; a landing shakes
        NoFlinch = 0x1000,
        TemplateReport = 0x2000,
        TemplateMayEnd = 0x4000,
        MoveMayEnd = 0x8000, // the stick may end it
        CaseFlies = 0x10000, // the empty one, out of an open bolt
        MagazineFalls = 0x20000,
        StillBusy = 0x80000,
        ThingToHand = 0x1000000,
        ChargeLit = 0x2000000,
        ThingFromHand = 0x8000000,
        LeftHandHeld = 0x20000000, // to the weapon
        FeetFree = 0x40000000,     // they don't follow the ground
        Decided = 0x80000000,      // the kill; from here on who dies falls by himself
    };
};
}
