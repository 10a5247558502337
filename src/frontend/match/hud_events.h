#pragma once

// Tells a player what the shot that hit him was worth, and the player who had tagged him, too. Only in matches, not in
// co-op games.
//
//     marksman: SendHudEvent  ->  host: passes it on  ->  the victim reads it with his killer's name
//
// Main thread.

#include "core/types.h"

namespace Kovra
{
class BitReader;
class BitWriter;
struct ShotScoreRecord;

/// Entities are players. The layout of the bits is fixed.
struct HudEventPacket
{
    EntityId mSource = kNoEntity;
    EntityId mOtherTarget = kNoEntity; // who is told, too: the helper, if any; to him, the victim
    f32 mAmount = 0;                   // travels in hundredths, below 655.36
    f32 mDistance = 0;
    u32 mKind = 0;      // below 16, as the next
    u32 mKillCount = 0; // with this shot
    bool mIsFar = false;
    bool mSigns[6] = {}; // headshot, explosion; the others aren't used
    bool mIsTagAssist = false;
};
void WriteHudEventPacket(BitWriter &writer, const HudEventPacket &packet);
HudEventPacket ReadHudEventPacket(BitReader &reader);

/// Sends that this machine's player has shot the victim. helper: the player who had tagged him, or kNoEntity.
void SendHudEvent(const ShotScoreRecord &shot, EntityId victim, EntityId helper);
/// Start-up. show: called if this machine's player is the victim or the helper.
void StartHudEvents(void (*show)(const HudEventPacket &event, bool hasHelped));
}
