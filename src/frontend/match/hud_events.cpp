#include "frontend/match/hud_events.h"

#include "core/streams/bit_stream.h"
#include "core/streams/packed_values.h"
#include "entity/messages/message_router.h"
#include "frontend/hud/shot_scores.h"
#include "game/moves/player/player_object.h"
#include "play/game_rules.h"
#include "play/game_settings.h"

#include <algorithm>
#include <cstring>

namespace Kovra
{
static void (*sShow)(const HudEventPacket &event, bool hasHelped);

void WriteHudEventPacket(BitWriter &writer, const HudEventPacket &packet)
{
    WriteEntityIdBits(writer, packet.mSource);
    WriteEntityIdBits(writer, packet.mOtherTarget);
    writer.PackBits(static_cast<u32>(static_cast<i64>(packet.mAmount * 100)) & 0xFFFF, 16);
    WritePackedFloat(writer, packet.mDistance);
    writer.PackBits(packet.mKind & 15, 4);
    writer.PackBits(packet.mKillCount & 15, 4);
    writer.WriteBool(packet.mIsFar);
    for (const bool sign : packet.mSigns)
    {
        writer.WriteBool(sign);
    }
    writer.WriteBool(packet.mIsTagAssist);
}

HudEventPacket ReadHudEventPacket(BitReader &reader)
{
    HudEventPacket packet;
    packet.mSource = ReadEntityIdBits(reader);
    packet.mOtherTarget = ReadEntityIdBits(reader);
    packet.mAmount = static_cast<f32>(reader.ReadBits(16)) * 0.01f;
    packet.mDistance = ReadPackedFloat(reader);
    packet.mKind = reader.ReadBits(4);
    packet.mKillCount = reader.ReadBits(4);
    packet.mIsFar = reader.ReadBool();
    for (bool &sign : packet.mSigns)
    {
        sign = reader.ReadBool();
    }
    packet.mIsTagAssist = reader.ReadBool();
    return packet;
}

/// Sends the event to the player's machine if this is the host, otherwise to the host.
static void Post(MessageId id, u32 address, EntityId player, const void *bytes, u32 size)
{
    if (EntityMessage *message = CreateEntityMessage(id, size))
    {
        std::memcpy(message->mPayload, bytes, size);
        message->mAddress = address;
        message->mSecondId = player;
        message->mReliable = true;
        PostEntityMessage(message);
    }
}

static void Send(MessageId id, const ShotScoreRecord &shot, EntityId player, EntityId other)
{
    constexpr f32 kMost = 655;
    u8 buffer[32] = {};
    BitWriter writer({buffer, sizeof buffer});
    WriteHudEventPacket(writer,
                        {.mSource = GetLocalPlayerEntityId(),
                         .mOtherTarget = other,
                         .mAmount = std::min(shot.mScore, kMost),
                         .mDistance = shot.mDistance,
                         .mKillCount = shot.mKillCount,
                         .mSigns = {shot.mHitsHead, shot.mIsExplosion},
                         .mIsTagAssist = id == MessageId::HudEventSecond});
    const Span<const u8> bytes = writer.GetBitStreamBytes();
    Post(id, ToGameSystem, player, bytes.mData, static_cast<u32>(bytes.mCount));
}

void SendHudEvent(const ShotScoreRecord &shot, EntityId victim, EntityId helper)
{
    const EntityId own = GetLocalPlayerEntityId();
    if (!IsAdversarialGame() || victim == kNoEntity || victim == own || !(shot.mScore > 0))
    {
        return;
    }
    Send(MessageId::HudEventFirst, shot, victim, helper);
    if (helper != kNoEntity && helper != own)
    {
        Send(MessageId::HudEventSecond, shot, helper, victim);
    }
}

static HudEventPacket ReadPacket(const EntityMessage &message)
{
    BitReader reader(message.mPayload, message.mPayloadSize);
    const HudEventPacket packet = ReadHudEventPacket(reader);
    return reader.HasFailed() ? HudEventPacket() : packet;
}

/// Host only. Players can send events only for their own shots.
static bool PassOn(const EntityMessage &message)
{
    const HudEventPacket packet = ReadPacket(message);
    if (!IsAdversarialGame() || packet.mSource == kNoEntity || !MayActForPlayer(message, packet.mSource))
    {
        return false;
    }
    Post(message.mId, ToMachineOfPlayer, message.mSecondId, message.mPayload, message.mPayloadSize);
    return true;
}

static bool TakeEvent(const EntityMessage &message)
{
    const HudEventPacket packet = ReadPacket(message);
    if (packet.mSource != kNoEntity && sShow)
    {
        sShow(packet, message.mId == MessageId::HudEventSecond);
    }
    return true;
}

void StartHudEvents(void (*show)(const HudEventPacket &event, bool hasHelped))
{
    sShow = show;
    for (const MessageId id : {MessageId::HudEventFirst, MessageId::HudEventSecond})
    {
        SetGameRule(id, PassOn);
        SetGameNotice(id, TakeEvent);
    }
}
}
