#pragma once

#include "core/types.h"

namespace Kovra
{
struct DamageEvent;

/// What a player is told of somebody that he has killed: payload of MessageId::KillReport. The layout can't change.
struct KillReport
{
    enum Flag : u32
    {
        Scoped = 0x2,
        HitHead = 0x4,
        WasVehicle = 0x8, // or a shot at one
        WasExplosion = 0x10,
        WasHeldByKiller = 0x40,
        WasDown = 0x80,
        InLastStand = 0x100,
        Lies = 0x200, // and can get up again, unless this has finished him:
        LiesForGood = 0x400,
        HadRisen = 0x800, // before
        WasFinishing = 0x1000,
    };

    EntityId mVictim = kNoEntity;
    EntityId mVictimPlayer = kNoEntity;
    i32 mShot = 0;
    f32 mValue = 0;
    f32 mDistance = 0; // metres
    u32 mIsCharacterOrVehicle = 0;
    u32 mIsCharacter = 0;
    i32 mItemType = 0; // of the weapon
    u32 mUnused = 0;
    u32 mFlags = 0;

    /// An enemy may have two ends, but is one kill: who only lies there may rise again, and who has made his last stand
    /// was counted when he began it.
    bool IsKill() const { return mFlags & LiesForGood ? !(mFlags & InLastStand) : !(mFlags & Lies); }
    /// He is worth something once, when he falls.
    f32 GetScore() const { return mFlags & LiesForGood ? 0 : mValue; }
};
static_assert(sizeof(KillReport) == 40);

/// Owner: frontend/hud. This machine's player has killed somebody.
extern void (*gShowKill)(const KillReport &report);

/// What enemies are worth sinks by MessageId::LowerKillFactor, until ResetKillFactor comes or the level begins.
void StartKillFactor();
void ResetKillFactor();

/// Of all that is scored.
f32 GetRulesScoreFactor();

/// Host: a hit has ended somebody or something. Only kills by players of another team count, in a match for its score
/// too.
void ScoreObjectKill(const DamageEvent &event);
}
