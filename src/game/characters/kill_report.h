#pragma once

#include "core/types.h"

namespace Kovra
{
struct DamageEvent;

/// Tells a player whom he has killed: payload of MessageId::KillReport. The layout can't change.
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
        Lies = 0x200, // is down, and can get up again unless LiesForGood is set
        LiesForGood = 0x400,
        HadRisen = 0x800, // had got up before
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

    /// An enemy may go down twice, but is one kill: one who is only down may get up again, and one in his last stand
    /// was counted when he began it.
    bool IsKill() const { return mFlags & LiesForGood ? !(mFlags & InLastStand) : !(mFlags & Lies); }
    /// An enemy scores only once, when he goes down.
    f32 GetScore() const { return mFlags & LiesForGood ? 0 : mValue; }
};
static_assert(sizeof(KillReport) == 40);

/// Owner: frontend/hud. Shows that this machine's player has killed somebody.
extern void (*gShowKill)(const KillReport &report);

/// Registers the messages that change the score for enemies: MessageId::LowerKillFactor lowers it, until
/// ResetKillFactor comes or the level begins.
void StartKillFactor();
void ResetKillFactor();
f32 GetKillFactor();

/// Returns the factor for all scores.
f32 GetRulesScoreFactor();

/// Host: scores a character or object that a hit has killed. Only kills by players of another team count, in a match
/// also for its score.
void ScoreObjectKill(const DamageEvent &event);
}
