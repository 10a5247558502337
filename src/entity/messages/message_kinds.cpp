#include "entity/messages/message_kinds.h"

#include "core/memory/aligned.h"
#include "core/streams/primitives.h"

#include <cstring>

namespace Kovra
{
namespace
{
enum class LinkAge : u8
{
    Any,
    Old, // before version 8
    New,
};

/// How some versions of a payload are stored. Each letter is a field; in memory they follow one another as in a
/// structure:
///
///     w  word                     -  word that isn't stored
///     c  byte                     l  word of which only the lowest bit counts
///     b  byte, 0 or 1             n  byte, 0 or 1, stored as a word
///                                 +  byte that isn't stored: 1
///
/// and these are only in the stream:
///
///     .  byte of filling          0 1  word that must have this value, else nothing more is read
struct PayloadForm
{
    u32 mFirstVersion;
    u32 mLastVersion;
    const char *mFields;
    LinkAge mLinkAge = LinkAge::Any;
};

constexpr u32 kNewest = ~0u;
}

struct PayloadKind
{
    u16 mSize = 0;
    u32 mDefault[8] = {};
    PayloadForm mForms[5] = {}; // the first one is written, as its first version

    /// Reads versions that no form describes.
    void (*mReadOther)(Stream &stream, u32 version, u8 *payload) = nullptr;

    // Used for payloads without forms. The reader may replace the message.
    void (*mRead)(Stream &stream, const StoredPayloadInfo &info, u32 version, LinkPayload &payload) = nullptr;
    void (*mWrite)(Stream &stream, const LinkPayload &payload) = nullptr;
    bool mHasAnySize = false;
};

// Payloads with rules of their own

static void SetWord(u8 *payload, u32 index, u32 value)
{
    std::memcpy(payload + 4 * index, &value, 4);
}

static u32 GetWord(const void *payload, u32 index)
{
    u32 value;
    std::memcpy(&value, static_cast<const u8 *>(payload) + 4 * index, 4);
    return value;
}

/// Converts the first version, which has all flags in one word.
static void ReadAnimationPayload(Stream &stream, u32 version, u8 *payload)
{
    if (version != 0)
    {
        return;
    }
    SetWord(payload, 0, ReadStreamU32(stream));
    SetWord(payload, 1, ReadStreamU32(stream));
    const u32 flags = ReadStreamU32(stream);
    const auto bit = [flags](u32 index) { return flags >> index & 1; };
    SetWord(payload, 2, 9 | bit(0) << 16 | bit(2) << 17 | bit(10) << 18);
    SetWord(payload, 3, ReadStreamU32(stream));
    SetWord(payload, 4, bit(30));
    SetWord(payload, 5, ReadStreamU32(stream));
    SetWord(payload, 6, bit(31));
    SetWord(payload, 7, ReadStreamU32(stream));
}

/// Converts an index into a list that has since got new entries at 9 and at 52.
static void ReadRenumberedPayload(Stream &stream, u32 version, u8 *payload)
{
    if (version > 1)
    {
        return;
    }
    u32 number = ReadStreamU32(stream);
    if (version == 0 && number >= 9)
    {
        ++number;
    }
    if (number >= 9)
    {
        number += number < 52 ? 2 : 1;
    }
    SetWord(payload, 0, number);
}

/// Converts a message that was replaced by another one.
static void ReadReplacedPayload(Stream &stream, const StoredPayloadInfo &, u32 version, LinkPayload &payload)
{
    const u32 value = version == 0 ? ReadStreamU32(stream) : 0;
    FreeHeap(payload.mData);
    payload = {};
    if (MakeDefaultPayload(MessageId::RunMenuAction, payload))
    {
        u8 *words = static_cast<u8 *>(payload.mData);
        SetWord(words, 0, value);
        SetWord(words, 1, __builtin_bit_cast(u32, 1.0f));
    }
}

static void WriteReplacedPayload(Stream &stream, const LinkPayload &payload)
{
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, *static_cast<const u8 *>(payload.mData));
}

static bool ResizePayload(Stream &stream, LinkPayload &payload, u32 size)
{
    FreeHeap(payload.mData);
    payload.mData = size != 0 && size <= 0xFFFF ? AllocHeap(size) : nullptr;
    payload.mSize = payload.mData ? static_cast<u16>(size) : 0;
    if (payload.mData)
    {
        std::memset(payload.mData, 0, size);
    }
    else if (size != 0)
    {
        stream.Fail("a message payload is too large");
    }
    return payload.mData != nullptr;
}

static void ReadBytesPayload(Stream &stream, const StoredPayloadInfo &info, u32 version, LinkPayload &payload)
{
    if (version > 1)
    {
        return;
    }
    const u32 versionSize = version == 0 ? 4 : 0; // the length counted it at first
    const u32 size = info.mLength > versionSize ? info.mLength - versionSize : 0;
    if (ResizePayload(stream, payload, CheckStreamCount(stream, size, 1)))
    {
        ReadStreamBytes(stream, size, payload.mData);
    }
}

static void WriteBytesPayload(Stream &stream, const LinkPayload &payload)
{
    WriteStreamU32(stream, 1);
    WriteStreamBytes(stream, payload.mSize, payload.mData);
}

// A count, followed by so many LinkWeight. Their switches are stored last.

static void ReadListPayload(Stream &stream, const StoredPayloadInfo &, u32 version, LinkPayload &payload)
{
    if (version > 1)
    {
        return;
    }
    const u32 count = ReadStreamCount(stream, version == 0 ? 9 : 12);
    if (!ResizePayload(stream, payload, 4 + 12 * count))
    {
        return;
    }
    u8 *words = static_cast<u8 *>(payload.mData);
    SetWord(words, 0, count);
    for (u32 i = 0; i < count; ++i)
    {
        SetWord(words, 3 * i + 1, ReadStreamU32(stream));
        SetWord(words, 3 * i + 3, ReadStreamU32(stream));
        SetWord(words, 3 * i + 2, ReadStreamBool(stream));
        SkipStreamBytes(stream, version == 0 ? 0 : 3);
    }
}

static void WriteListPayload(Stream &stream, const LinkPayload &payload)
{
    const u32 count = payload.mSize / 12;
    WriteStreamU32(stream, 1);
    WriteStreamU32(stream, count);
    for (u32 i = 0; i < count; ++i)
    {
        WriteStreamU32(stream, GetWord(payload.mData, 3 * i + 1));
        WriteStreamU32(stream, GetWord(payload.mData, 3 * i + 3));
        WriteStreamU32(stream, GetWord(payload.mData, 3 * i + 2) != 0);
    }
}

// The start of a wave of enemies: a count of entries, three words, the entries of three words each. The newest version
// has no entries.
static constexpr u32 kMostWaveEntries = 15;
static constexpr u32 kStoredWaveEntries = 20; // room in the first versions

static void ReadWavePayload(Stream &stream, const StoredPayloadInfo &, u32 version, LinkPayload &payload)
{
    u8 *words = static_cast<u8 *>(payload.mData);
    if (version > 2)
    {
        for (u32 i = 1; i < 4; ++i)
        {
            SetWord(words, i, ReadStreamU32(stream));
        }
        return;
    }
    const u32 count = ReadStreamU32(stream);
    if (version > 0)
    {
        SetWord(words, 1, ReadStreamU32(stream));
    }
    const u32 stored = CheckStreamCount(stream, count, 12);
    const u32 kept = stored < kMostWaveEntries ? stored : kMostWaveEntries;
    SetWord(words, 0, kept);
    ReadStreamBytes(stream, 12 * kept, words + 16);
    SkipStreamBytes(stream, 12 * (stored - kept));
    if (version < 2 && stored < kStoredWaveEntries)
    {
        SkipStreamBytes(stream, 12 * (kStoredWaveEntries - stored));
    }
}

static void WriteWavePayload(Stream &stream, const LinkPayload &payload)
{
    const u8 *words = static_cast<const u8 *>(payload.mData);
    const u32 count = GetWord(words, 0);
    if (count == 0 || count > kMostWaveEntries)
    {
        WriteStreamU32(stream, 3);
        WriteStreamBytes(stream, 12, words + 4);
        return;
    }
    WriteStreamU32(stream, 2);
    WriteStreamBytes(stream, 8, words);
    WriteStreamBytes(stream, 12 * count, words + 16);
}

// The kinds. One that a single message has is named after it.

static constexpr u32 kMinusOne = __builtin_bit_cast(u32, -1.0f);
static constexpr u32 kNone = kNoEntity;

static constexpr PayloadKind kNoPayload;
static constexpr PayloadKind kWord = {4, {}, {{0, 0, "w"}}};
static constexpr PayloadKind kWordOfTwoVersions = {4, {}, {{0, 1, "w"}}};
static constexpr PayloadKind kEntity = {4, {kNone}, {{0, 0, "w"}}};
static constexpr PayloadKind kUnstoredByte = {1, {}, {{0, kNewest, ""}}};
static constexpr PayloadKind kTwoWords = {8, {}, {{0, 0, "ww"}}};
static constexpr PayloadKind kWordAndEntity = {8, {0, kNone}, {{0, 0, "ww"}}};
static constexpr PayloadKind kEntityAndWord = {8, {kNone, 0}, {{0, 0, "ww"}}};
static constexpr PayloadKind kWordAndTime = {8, {0, kMinusOne}, {{0, 0, "ww"}}};
static constexpr PayloadKind kWordAndLaterWord = {8, {}, {{0, 0, "ww"}, {1, kNewest, "-w"}}};
static constexpr PayloadKind kTwoEntities = {8, {kNone, kNone}, {{0, kNewest, "ww"}}};
static constexpr PayloadKind kWordAndSwitches = {8, {0, 0x0101}, {{2, 2, "wbb"}, {0, 1, "wbb.."}}};
static constexpr PayloadKind kThreeWords = {12, {}, {{0, 0, "www"}}};

static constexpr PayloadKind kPlayObjectAnimation = {
    32,
    {0, 0, 9, __builtin_bit_cast(u32, 0.2f), 0, 0, 0, __builtin_bit_cast(u32, 1.0f)},
    {{1, 1, "wwwwlwlw"}},
    ReadAnimationPayload};
static constexpr PayloadKind kRunEffectSet = {1, {}, {}, nullptr, ReadReplacedPayload, WriteReplacedPayload};
static constexpr PayloadKind kSetDamageable = {1, {}, {{1, kNewest, "b"}, {0, 0, "b..."}}};
static constexpr PayloadKind kSetThreshold = {8, {0, 1}, {{0, 0, "ww"}, {1, kNewest, "-w"}}};
static constexpr PayloadKind kSetStateMachineNode = {24, {}, {{1, 1, "wbwwww"}, {0, 0, "wbwwww..."}}};
static constexpr PayloadKind kSendLiftToNode = {
    8, {0, kNone}, {{1, 1, "ww", LinkAge::New}, {0, 0, "w", LinkAge::New}, {0, kNewest, "ww", LinkAge::Old}}};
static constexpr PayloadKind kBlendLight = {28, {}, {{0, 0, "wwwwwww"}}};
static constexpr PayloadKind kForwardToClients = {28, {}, {{0, 0, "wwwcccccccccccccccc"}}};
static constexpr PayloadKind kFinishGuidance = {1, {}, {{1001, kNewest, "b"}, {1000, 1000, "b..."}}};
static constexpr PayloadKind kEnterGuidanceNode = {8,
                                                   {kNone, 0},
                                                   {{3, 3, "wbb", LinkAge::New},
                                                    {2, 2, "wbb..", LinkAge::New},
                                                    {1, 1, "wb...", LinkAge::New},
                                                    {1, 1, "wn", LinkAge::Old},
                                                    {0, 0, "w+", LinkAge::Old}}};
static constexpr PayloadKind kEnableLine = {8, {0, 1}, {{1, kNewest, "wb"}, {0, 0, "wb..."}}};
static constexpr PayloadKind kStopDialogue = {1, {}, {{1, 1, "b"}, {0, 0, "b..."}}};
static constexpr PayloadKind kBlastRequest = {28, {0, 0, 0, kNone}, {{1, 1, "wwwwwww"}, {0, 0, "wwwww"}}};
static constexpr PayloadKind kReplaceParts = {32, {}, {{0, 0, "wwwwwwww"}}};
static constexpr PayloadKind kRequestSpawn = {
    20, {0, 0, 0, kNone}, {{6, 6, "wwwwbb"}, {4, 5, "wwwwbb.."}, {3, 3, "wwwwb..."}, {2, 2, "ww"}, {1, 1, "w"}}};
static constexpr PayloadKind kLoadAnimationSet = {12,
                                                  {},
                                                  {{0, 1, "www", LinkAge::New},
                                                   {2, kNewest, "-ww", LinkAge::New},
                                                   {0, 1, "w1ww", LinkAge::Old},
                                                   {2, kNewest, "-1ww", LinkAge::Old}}};
static constexpr PayloadKind kSetAnimationEntryValue = {8,
                                                        {},
                                                        {{0, 1, "ww", LinkAge::New},
                                                         {2, kNewest, "-w", LinkAge::New},
                                                         {0, 1, "w0w", LinkAge::Old},
                                                         {2, kNewest, "-0w", LinkAge::Old}}};
static constexpr PayloadKind kSetMaxInPlay = {8, {0, 1}, {{1, 1, "ww"}, {0, 0, "-w"}}};
static constexpr PayloadKind kSetMaxToSpawn = {8, {}, {{1, 1, "ww"}, {0, 0, "-w"}}};
static constexpr PayloadKind kRaiseAchievementEvent = {8, {}, {{0, 1, "ww"}}};
static constexpr PayloadKind kList = {4, {}, {}, nullptr, ReadListPayload, WriteListPayload, true};
static constexpr PayloadKind kBytes = {1, {}, {}, nullptr, ReadBytesPayload, WriteBytesPayload, true};

static constexpr PayloadKind kEndGame = {16, {1}, {{3, 3, "bwwb"}, {2, 2, "b...wwb..."}, {1, 1, "b...ww"}}};
static constexpr PayloadKind kJoinSquad = {8, {1, kNone}, {{2, 2, "bw"}, {0, 1, "b...w"}}};
static constexpr PayloadKind kAddTarget = {16, {0, 1, kNone}, {{0, 0, "wwww"}}};
static constexpr PayloadKind kRemoveTarget = {12, {0, 1, kNone}, {{0, 0, "www"}}};
static constexpr PayloadKind kSetTargetFilter = {16, {1, 3, 0, kNone}, {{0, 0, "wwww"}}};
static constexpr PayloadKind kSetStance = {8, {0, 1}, {{2, kNewest, "wb"}, {1, 1, "wb..."}, {0, 0, "w+"}}};
static constexpr PayloadKind kForwardToCharacter = {16, {4, 4}, {{1, 1, "wwbbbbb"}, {0, 0, "wwbbbbb..."}}};
static constexpr PayloadKind kBrakeVehicle = {1, {}, {{2, kNewest, "b"}, {1, 1, "b..."}}};
static constexpr PayloadKind kSetSquadValue = {8, {0, 1}, {{0, 0, "ww"}}};
static constexpr PayloadKind kShowPrompt = {16, {54}, {{0, 10, "wccccww"}}};
static constexpr PayloadKind kHidePrompt = {4, {54}, {{2, 2, "w"}}, ReadRenumberedPayload};
static constexpr PayloadKind kSetShootAt = {8, {kNone, 1}, {{2, kNewest, "wb"}, {1, 1, "wb..."}, {0, 0, "w+"}}};
static constexpr PayloadKind kUnnamed32804 = {16, {0, 0, 0, kNone}, {{0, kNewest, "wwww"}}};
static constexpr PayloadKind kSetVehicleSpeed = {
    8, {__builtin_bit_cast(u32, 5.0f), 0}, {{2, kNewest, "wb"}, {1, 1, "wb..."}, {0, 0, "w"}}};
static constexpr PayloadKind kSetActionsDisabled = {16, {3}, {{0, 0, "wwww"}}};
static constexpr PayloadKind kLookAtEntity = {12, {kNone}, {{1, kNewest, "wwb"}, {0, 0, "ww"}}};
static constexpr PayloadKind kUnnamed32811 = {12, {0, ~0u}, {{1, kNewest, "wwb"}, {0, 0, "wwb..."}}};
static constexpr PayloadKind kWaveStarts = {196, {}, {}, nullptr, ReadWavePayload, WriteWavePayload};
static constexpr PayloadKind kSetStatusEffect = {8, {}, {{0, kNewest, "wb"}}};
static constexpr PayloadKind kSetInvulnerable = {2, {}, {{1, 1, "bb"}, {0, kNewest, "b"}}};
static constexpr PayloadKind kUnnamed32826 = {12, {0, ~0u}, {{0, kNewest, "wwb"}}};

static constexpr MessageKind kMessageKinds[] = {
    {MessageId::Destroy, "Destroy", kNoPayload},
    {MessageId::Activate, "Activate", kNoPayload},
    {MessageId::Deactivate, "Deactivate", kNoPayload},
    {MessageId::Trigger, "Trigger", kNoPayload},
    {MessageId::EnableOutput, nullptr, kWord},
    {MessageId::DisableOutput, nullptr, kWord},
    {MessageId::PlayObjectAnimation, nullptr, kPlayObjectAnimation},
    {MessageId::SmashGlass, "Smash Glass", kNoPayload},
    {MessageId::Untrigger, "Untrigger", kNoPayload},
    {MessageId::Lock, "Lock", kNoPayload},
    {MessageId::Unlock, "Unlock", kNoPayload},
    {MessageId::Unnamed13, nullptr, kWord},
    {MessageId::Reset, "Reset", kNoPayload},
    {MessageId::SwitchOn, "Switch On", kNoPayload},
    {MessageId::SwitchOff, "Switch Off", kNoPayload},
    {MessageId::TriggerInput, "Trigger Input", kWord},
    {MessageId::TriggerOutput, "Trigger Output", kWord},
    {MessageId::StartCutsceneAt, nullptr, kWord},
    {MessageId::SetInputOn, "Set Input On", kWord},
    {MessageId::SetInputOff, "Set Input Off", kWord},
    {MessageId::EnableEvent, "Enable Event", kWord},
    {MessageId::DisableEvent, "Disable Event", kWord},
    {MessageId::EnableKey, "Enable", kWord},
    {MessageId::DisableKey, "Disable", kWord},
    {MessageId::SetAnimationClock, nullptr, kThreeWords},
    {MessageId::Hide, "Hide", kNoPayload},
    {MessageId::Unhide, "Unhide", kNoPayload},
    {MessageId::CollisionsOn, "Collisions On", kNoPayload},
    {MessageId::CollisionsOff, "Collisions Off", kNoPayload},
    {MessageId::RunEffectSet, nullptr, kRunEffectSet},
    {MessageId::SetDamageable, nullptr, kSetDamageable},
    {MessageId::RunMenuAction, nullptr, kThreeWords},
    {MessageId::Unnamed40, nullptr, kWordAndTime},
    {MessageId::SetElapsedTime, nullptr, kWord},
    {MessageId::SetPeriod, nullptr, kWord},
    {MessageId::MoveTimelineKey, nullptr, kWordAndLaterWord},
    {MessageId::PauseTimer, "Pause Timer", kNoPayload},
    {MessageId::UnpauseTimer, "Unpause Timer", kNoPayload},
    {MessageId::SetCount, nullptr, kWordAndSwitches},
    {MessageId::EnableThreshold, "Enable", kWord},
    {MessageId::DisableThreshold, "Disable", kWord},
    {MessageId::SetThreshold, nullptr, kSetThreshold},
    {MessageId::ProxyActivate, "Proxy Activate", kNoPayload},
    {MessageId::ProxyDeactivate, "Proxy Deactivate", kNoPayload},
    {MessageId::ProxyAddTarget, "Proxy Add Target", kEntity},
    {MessageId::ProxyRemoveTarget, "Proxy Remove Target", kEntity},
    {MessageId::ProxySetTarget, "Proxy Set Target", kEntity},
    {MessageId::GoToGuidanceNode, nullptr, kEntity},
    {MessageId::SkipGuidanceNodes, nullptr, kWordAndEntity},
    {MessageId::SetStateMachineNode, nullptr, kSetStateMachineNode},
    {MessageId::StartLift, "Start Lift", kNoPayload},
    {MessageId::StopLift, "Stop Lift", kNoPayload},
    {MessageId::ReverseLift, "Reverse Lift", kNoPayload},
    {MessageId::SetLiftOptions, nullptr, kWord},
    {MessageId::SetLiftNodeFlags, nullptr, kWord},
    {MessageId::Unnamed73, nullptr, kWord},
    {MessageId::PlayLine, nullptr, kTwoWords},
    {MessageId::PlayLineOfSender, nullptr, kTwoWords},
    {MessageId::CancelSubtitle, "Cancel dialogue subtitle", kNoPayload},
    {MessageId::SendLiftToNode, nullptr, kSendLiftToNode},
    {MessageId::TeleportEntity, nullptr, kEntity},
    {MessageId::SetCutsceneCamera, nullptr, kWord},
    {MessageId::BlendLight, nullptr, kBlendLight},
    {MessageId::AddToCount, nullptr, kWordAndSwitches},
    {MessageId::AddToRemaining, nullptr, kWord},
    {MessageId::SetConsoleVariable, nullptr, kTwoWords},
    {MessageId::QueueMixerPreset, "Sound Mixer Preset Queue", kWordAndTime},
    {MessageId::UnqueueMixerPreset, "Sound Mixer Preset Unqueue", kWordAndTime},
    {MessageId::SetReverb, "Set Reverb", kNoPayload},
    {MessageId::ForwardToClients, nullptr, kForwardToClients},
    {MessageId::ReadyObjective, "Objective - Ready Objective", kNoPayload},
    {MessageId::CompleteObjective, "Objective - Complete Objective", kNoPayload},
    {MessageId::FailObjective, "Objective - Fail Objective", kNoPayload},
    {MessageId::SkipObjective, "Objective - Skip Objective", kNoPayload},
    {MessageId::FollowGuidanceSpline, nullptr, kEntity},
    {MessageId::LeaveGuidanceNode, "Vexa GS2 - Leave Node", kNoPayload},
    {MessageId::FinishGuidance, nullptr, kFinishGuidance},
    {MessageId::SetLinkWeights, nullptr, kList},
    {MessageId::StartTimedMode, nullptr, kWord},
    {MessageId::RestoreHealth, "Restore Health", kNoPayload},
    {MessageId::EnterGuidanceNode, nullptr, kEnterGuidanceNode},
    {MessageId::ReplaceFirstPart, nullptr, kWord},
    {MessageId::EnableLine, nullptr, kEnableLine},
    {MessageId::StopDialogue, nullptr, kStopDialogue},
    {MessageId::ReplacePart, nullptr, kTwoWords},
    {MessageId::PlayFilm, "FMV Play", kNoPayload},
    {MessageId::StopFilm, "FMV Stop", kNoPayload},
    {MessageId::AddToPeriod, nullptr, kWord},
    {MessageId::FireOutput, nullptr, kWord},
    {MessageId::PlayLineOfController, nullptr, kWord},
    {MessageId::BlastRequest, nullptr, kBlastRequest},
    {MessageId::Impact, nullptr, kEntityAndWord},
    {MessageId::StartCameraShake, "Start Camera Shake", kWordAndEntity},
    {MessageId::StopCameraShake, "Stop Camera Shake", kWordAndEntity},
    {MessageId::ReplaceParts, nullptr, kReplaceParts},
    {MessageId::RequestSpawn, nullptr, kRequestSpawn},
    {MessageId::ReplaceBehaviourTree, nullptr, kTwoWords},
    {MessageId::LoadAnimationSet, nullptr, kLoadAnimationSet},
    {MessageId::RemoveAnimationEntry, nullptr, kWordOfTwoVersions},
    {MessageId::FinishAnimationEntry, nullptr, kWordOfTwoVersions},
    {MessageId::StopAnimationEntry, nullptr, kWordOfTwoVersions},
    {MessageId::StartAnimationEntry, nullptr, kWordOfTwoVersions},
    {MessageId::SetAnimationEntryValue, nullptr, kSetAnimationEntryValue},
    {MessageId::DestroySpawned, "Spawner - Destroy Spawned", kNoPayload},
    {MessageId::FireKeyedLinks, nullptr, kWord},
    {MessageId::PauseFlowGraph, "Pause Flowgraph", kNoPayload},
    {MessageId::MoveTimeline, nullptr, kWord},
    {MessageId::MoveTimelineKeyBy, nullptr, kWordAndLaterWord},
    {MessageId::SetMaxInPlay, "Spawner - Set Max In Play", kSetMaxInPlay},
    {MessageId::SetMaxToSpawn, "Spawner - Set Max To Spawn", kSetMaxToSpawn},
    {MessageId::ResetSpawnCount, "Spawner - Reset Spawn Count", kNoPayload},
    {MessageId::IncrementObjective, "Objective - Increment Counter", kNoPayload},
    {MessageId::BeginObjectiveTimer, "Objective - Begin Timer", kNoPayload},
    {MessageId::RaiseAchievementEvent, nullptr, kRaiseAchievementEvent},
    {MessageId::Freeze, "Freeze", kNoPayload},
    {MessageId::Unfreeze, "Unfreeze", kNoPayload},
    {MessageId::TemplateAddTarget, "Proxy Add Target", kTwoEntities},
    {MessageId::TemplateRemoveTarget, "Proxy Remove Target", kTwoEntities},
    {MessageId::TemplateSetTarget, "Proxy Set Target", kTwoEntities},
    {MessageId::AddToObjectiveTime, nullptr, kWord},
    {MessageId::SetObjectiveRate, nullptr, kWord},
    {MessageId::AddToObjectiveLimit, nullptr, kWord},
    {MessageId::FollowEntity, nullptr, kEntity},
    {MessageId::PropertyRequest, nullptr, kBytes},
    {MessageId::RestartAnimationSet, nullptr, kWordOfTwoVersions},
    {MessageId::RequestCheckpoint, nullptr, kUnstoredByte},
    {MessageId::Unnamed32770, nullptr, kUnstoredByte},
    {MessageId::Unnamed32771, nullptr, kUnstoredByte},
    {MessageId::RequestPause, nullptr, kUnstoredByte},
    {MessageId::RequestResume, nullptr, kUnstoredByte},
    {MessageId::EndGame, nullptr, kEndGame},
    {MessageId::JoinSquad, nullptr, kJoinSquad},
    {MessageId::AddTarget, nullptr, kAddTarget},
    {MessageId::RemoveTarget, nullptr, kRemoveTarget},
    {MessageId::SetTargetFilter, nullptr, kSetTargetFilter},
    {MessageId::SetStance, nullptr, kSetStance},
    {MessageId::ForwardToCharacter, nullptr, kForwardToCharacter},
    {MessageId::ManTurret, nullptr, kEntity},
    {MessageId::LeaveTurret, nullptr, kUnstoredByte},
    {MessageId::ReleaseTurretOperator, nullptr, kUnstoredByte},
    {MessageId::Unnamed32787, nullptr, kUnstoredByte},
    {MessageId::Unnamed32788, nullptr, kUnstoredByte},
    {MessageId::Unnamed32789, nullptr, kEntity},
    {MessageId::ProtectionStarts, nullptr, kUnstoredByte},
    {MessageId::StartDriving, nullptr, kUnstoredByte},
    {MessageId::BrakeVehicle, nullptr, kBrakeVehicle},
    {MessageId::EjectOccupants, nullptr, kWord},
    {MessageId::SetSquadValue, nullptr, kSetSquadValue},
    {MessageId::Unnamed32795, nullptr, kEntity},
    {MessageId::Unnamed32796, nullptr, kUnstoredByte},
    {MessageId::ShowPrompt, nullptr, kShowPrompt},
    {MessageId::HidePrompt, nullptr, kHidePrompt},
    {MessageId::SetShootAt, nullptr, kSetShootAt},
    {MessageId::FireNow, nullptr, kUnstoredByte},
    {MessageId::OpenHatch, nullptr, kUnstoredByte},
    {MessageId::CloseHatch, nullptr, kUnstoredByte},
    {MessageId::DriveToNode, nullptr, kEntity},
    {MessageId::Unnamed32804, nullptr, kUnnamed32804},
    {MessageId::TagObject, nullptr, kUnstoredByte},
    {MessageId::SetVehicleSpeed, nullptr, kSetVehicleSpeed},
    {MessageId::SetActionsDisabled, nullptr, kSetActionsDisabled},
    {MessageId::SetActionsEnabled, nullptr, kSetActionsDisabled},
    {MessageId::LookAtEntity, nullptr, kLookAtEntity},
    {MessageId::Unnamed32810, nullptr, kUnstoredByte},
    {MessageId::Unnamed32811, nullptr, kUnnamed32811},
    {MessageId::WaveStarts, nullptr, kWaveStarts},
    {MessageId::WaveEnds, nullptr, kUnstoredByte},
    {MessageId::ForceNextSpline, nullptr, kEntity},
    {MessageId::EjectWhenDriverDies, nullptr, kUnstoredByte},
    {MessageId::KeepWhenDriverDies, nullptr, kUnstoredByte},
    {MessageId::RestartFromCheckpoint, nullptr, kUnstoredByte},
    {MessageId::SetLinkedEntity, nullptr, kWord},
    {MessageId::ForwardToPlayerCharacter, nullptr, kUnstoredByte},
    {MessageId::ResendAppearances, nullptr, kWord},
    {MessageId::AdvanceDowned, nullptr, kUnstoredByte},
    {MessageId::SetStatusEffect, nullptr, kSetStatusEffect},
    {MessageId::SetInvulnerable, nullptr, kSetInvulnerable},
    {MessageId::Unnamed32824, nullptr, kUnstoredByte},
    {MessageId::Unnamed32825, nullptr, kUnstoredByte},
    {MessageId::Unnamed32826, nullptr, kUnnamed32826},
    {MessageId::KillSpawned, "Spawner - Kill Spawned", kNoPayload},
    {MessageId::MakeDead, "Make dead", kNoPayload},
};
static constexpr u32 kKindCount = sizeof(kMessageKinds) / sizeof(MessageKind);

// Returns the size in memory, or 0 if a letter is unknown.
static constexpr u32 GetFormSize(const char *fields)
{
    u32 size = 0;
    for (; *fields; ++fields)
    {
        switch (*fields)
        {
        case 'w':
        case 'l':
        case '-':
            size = ((size + 3) & ~3u) + 4;
            break;
        case 'c':
        case 'b':
        case 'n':
        case '+':
            ++size;
            break;
        case '.':
        case '0':
        case '1':
            break;
        default:
            return ~0u;
        }
    }
    return size;
}

static constexpr bool IsTableSound()
{
    for (u32 i = 0; i < kKindCount; ++i)
    {
        if (i > 0 && kMessageKinds[i - 1].mId >= kMessageKinds[i].mId)
        {
            return false;
        }
        const PayloadKind &kind = *kMessageKinds[i].mPayload;
        for (const PayloadForm &form : kind.mForms)
        {
            if (form.mFields && GetFormSize(form.mFields) > kind.mSize)
            {
                return false;
            }
        }
    }
    return true;
}
static_assert(IsTableSound(),
              "rows must be in the order of their numbers, and their payloads have room for all fields");

u16 MessageKind::GetPayloadSize() const
{
    return mPayload->mSize;
}

bool MessageKind::TakesPayloadSize(u32 size) const
{
    return mPayload->mHasAnySize || size == mPayload->mSize;
}

Span<const MessageKind> GetMessageKinds()
{
    return kMessageKinds;
}

const MessageKind *FindMessagePayloadKind(MessageId id)
{
    u32 first = 0;
    for (u32 count = kKindCount; count > 0;)
    {
        const u32 half = count / 2;
        if (kMessageKinds[first + half].mId < id)
        {
            first += half + 1;
            count -= half + 1;
        }
        else
        {
            count = half;
        }
    }
    return first < kKindCount && kMessageKinds[first].mId == id ? &kMessageKinds[first] : nullptr;
}

bool MakeDefaultPayload(MessageId id, LinkPayload &outPayload)
{
    outPayload = {};
    const MessageKind *kind = FindMessagePayloadKind(id);
    if (!kind)
    {
        return false;
    }
    const u32 size = kind->GetPayloadSize();
    void *data = size ? AllocHeap(size) : nullptr;
    if (size && !data)
    {
        return false;
    }
    if (size)
    {
        const u32 given = size < sizeof(PayloadKind::mDefault) ? size : sizeof(PayloadKind::mDefault);
        std::memset(data, 0, size);
        std::memcpy(data, kind->mPayload->mDefault, given);
    }
    outPayload = {id, static_cast<u16>(size), data};
    return true;
}

static void ReadFields(Stream &stream, const char *fields, u8 *payload)
{
    u32 place = 0;
    const auto takeWord = [&]
    {
        const u32 index = (place + 3) / 4;
        place = 4 * index + 4;
        return index;
    };
    for (; *fields && !stream.HasFailed(); ++fields)
    {
        switch (*fields)
        {
        case 'w':
            SetWord(payload, takeWord(), ReadStreamU32(stream));
            break;
        case 'l':
            SetWord(payload, takeWord(), ReadStreamU32(stream) & 1);
            break;
        case '-':
            takeWord();
            break;
        case 'c':
            payload[place++] = ReadStreamU8(stream);
            break;
        case 'b':
            payload[place++] = ReadStreamBool(stream);
            break;
        case 'n':
            payload[place++] = ReadStreamU32(stream) != 0;
            break;
        case '+':
            payload[place++] = 1;
            break;
        case '.':
            SkipStreamBytes(stream, 1);
            break;
        default:
            if (ReadStreamU32(stream) != static_cast<u32>(*fields - '0'))
            {
                return;
            }
        }
    }
}

static const PayloadForm *FindForm(const PayloadKind &kind, u32 version, u32 linkVersion)
{
    const LinkAge otherAge = linkVersion < 8 ? LinkAge::New : LinkAge::Old;
    for (const PayloadForm &form : kind.mForms)
    {
        if (form.mFields && version >= form.mFirstVersion && version <= form.mLastVersion && form.mLinkAge != otherAge)
        {
            return &form;
        }
    }
    return nullptr;
}

static void ReadStoredPayload(Stream &stream, const StoredPayloadInfo &info, LinkPayload &payload)
{
    const PayloadKind &kind = *FindMessagePayloadKind(payload.mId)->mPayload;
    u8 *data = static_cast<u8 *>(payload.mData);
    const u32 version = ReadStreamU32(stream);
    if (const PayloadForm *form = FindForm(kind, version, info.mLinkVersion))
    {
        ReadFields(stream, form->mFields, data);
    }
    else if (kind.mReadOther)
    {
        kind.mReadOther(stream, version, data);
    }
    else if (kind.mRead)
    {
        kind.mRead(stream, info, version, payload);
    }
}

LinkPayload ReadMessagePayload(Stream &stream, const StoredPayloadInfo &info)
{
    const u32 start = stream.GetPosition();
    LinkPayload payload;
    if (!MakeDefaultPayload(info.mId, payload))
    {
        payload.mId = info.mLength ? MessageId::None : info.mId;
    }
    else if (payload.mData && info.mStoredSize)
    {
        ReadStoredPayload(stream, info, payload);
    }
    const u32 consumed = stream.GetPosition() - start;
    if (consumed > info.mStoredSize)
    {
        stream.Fail("a message payload is longer than its record");
    }
    else
    {
        SkipStreamBytes(stream, info.mStoredSize - consumed);
    }
    return payload;
}

static void WriteFields(Stream &stream, const char *fields, const u8 *payload)
{
    u32 place = 0;
    for (; *fields; ++fields)
    {
        if (*fields == 'c' || *fields == 'b')
        {
            WriteStreamU8(stream, payload[place++]);
            continue;
        }
        place = (place + 3) & ~3u;
        WriteStreamBytes(stream, 4, payload + place);
        place += 4;
    }
}

void WriteMessagePayload(Stream &stream, const LinkPayload &payload)
{
    const MessageKind *kind = payload.mData ? FindMessagePayloadKind(payload.mId) : nullptr;
    if (!kind || !kind->TakesPayloadSize(payload.mSize))
    {
        return;
    }
    if (kind->mPayload->mWrite)
    {
        kind->mPayload->mWrite(stream, payload);
        return;
    }
    const PayloadForm &form = kind->mPayload->mForms[0];
    WriteStreamU32(stream, form.mFirstVersion);
    WriteFields(stream, form.mFields, static_cast<const u8 *>(payload.mData));
}
}
