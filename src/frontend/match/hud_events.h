#pragma once

// What somebody's good shot was worth, told to whom it has hit, and to who had marked him. Matches only: friends hear
// nothing of it.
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

/// Players. The bits can't change.
struct HudEventPacket
{
    EntityId mSource = kNoEntity;
    EntityId mOtherTarget = kNoEntity; // who hears of it, too: the helper, if any; to him, the victim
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

/// This machine's player has shot that one. helper: had marked him, or nobody.
void SendHudEvent(const ShotScoreRecord &shot, EntityId victim, EntityId helper);
/// Start-up. show: when this machine's player is the victim, or the helper.
void StartHudEvents(void (*show)(const HudEventPacket &event, bool hasHelped));
}
