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

    /// For versions that no form describes.
    void (*mReadOther)(Stream &stream, u32 version, u8 *payload) = nullptr;

    // For payloads without forms. The reader may replace the message.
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

/// A request for an animation had all its flags in one word at first.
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

/// A number out of a list that got new entries at 9 and at 52, at different times.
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

/// An old message that another one has replaced.
static void ReadReplacedPayload(Stream &stream, const StoredPayloadInfo &, u32 version, LinkPayload &payload)
{
    const u32 value = version == 0 ? ReadStreamU32(stream) : 0;
    FreeHeap(payload.mData);
    payload = {};
    if (MakeDefaultPayload(MessageId(39), payload))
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

/// A count and so many entries of two words and a byte, 12 bytes each.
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
        SetWord(words, 3 * i + 2, ReadStreamU32(stream));
        SetWord(words, 3 * i + 3, ReadStreamBool(stream));
        SkipStreamBytes(stream, version == 0 ? 0 : 3);
    }
}

static void WriteListPayload(Stream &stream, const LinkPayload &payload)
{
    WriteStreamU32(stream, 1);
    WriteStreamBytes(stream, payload.mSize, payload.mData);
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

// The kinds. One that a single message has is named after its number.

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

static constexpr PayloadKind k8 = {32,
                                   {0, 0, 9, __builtin_bit_cast(u32, 0.2f), 0, 0, 0, __builtin_bit_cast(u32, 1.0f)},
                                   {{1, 1, "wwwwlwlw"}},
                                   ReadAnimationPayload};
static constexpr PayloadKind k33 = {1, {}, {}, nullptr, ReadReplacedPayload, WriteReplacedPayload};
static constexpr PayloadKind k38 = {1, {}, {{1, kNewest, "b"}, {0, 0, "b..."}}};
static constexpr PayloadKind k51 = {8, {0, 1}, {{0, 0, "ww"}, {1, kNewest, "-w"}}};
static constexpr PayloadKind k67 = {24, {}, {{1, 1, "wbwwww"}, {0, 0, "wbwwww..."}}};
static constexpr PayloadKind k82 = {
    8, {0, kNone}, {{1, 1, "ww", LinkAge::New}, {0, 0, "w", LinkAge::New}, {0, kNewest, "ww", LinkAge::Old}}};
static constexpr PayloadKind k85 = {28, {}, {{0, 0, "wwwwwww"}}};
static constexpr PayloadKind k94 = {28, {}, {{0, 0, "wwwcccccccccccccccc"}}};
static constexpr PayloadKind k101 = {1, {}, {{1001, kNewest, "b"}, {1000, 1000, "b..."}}};
static constexpr PayloadKind k105 = {8,
                                     {kNone, 0},
                                     {{3, 3, "wbb", LinkAge::New},
                                      {2, 2, "wbb..", LinkAge::New},
                                      {1, 1, "wb...", LinkAge::New},
                                      {1, 1, "wn", LinkAge::Old},
                                      {0, 0, "w+", LinkAge::Old}}};
static constexpr PayloadKind k108 = {8, {0, 1}, {{1, kNewest, "wb"}, {0, 0, "wb..."}}};
static constexpr PayloadKind k109 = {1, {}, {{1, 1, "b"}, {0, 0, "b..."}}};
static constexpr PayloadKind k116 = {28, {0, 0, 0, kNone}, {{1, 1, "wwwwwww"}, {0, 0, "wwwww"}}};
static constexpr PayloadKind k120 = {32, {}, {{0, 0, "wwwwwwww"}}};
static constexpr PayloadKind k121 = {
    20, {0, 0, 0, kNone}, {{6, 6, "wwwwbb"}, {4, 5, "wwwwbb.."}, {3, 3, "wwwwb..."}, {2, 2, "ww"}, {1, 1, "w"}}};
static constexpr PayloadKind k123 = {12,
                                     {},
                                     {{0, 1, "www", LinkAge::New},
                                      {2, kNewest, "-ww", LinkAge::New},
                                      {0, 1, "w1ww", LinkAge::Old},
                                      {2, kNewest, "-1ww", LinkAge::Old}}};
static constexpr PayloadKind k128 = {8,
                                     {},
                                     {{0, 1, "ww", LinkAge::New},
                                      {2, kNewest, "-w", LinkAge::New},
                                      {0, 1, "w0w", LinkAge::Old},
                                      {2, kNewest, "-0w", LinkAge::Old}}};
static constexpr PayloadKind k135 = {8, {0, 1}, {{1, 1, "ww"}, {0, 0, "-w"}}};
static constexpr PayloadKind k136 = {8, {}, {{1, 1, "ww"}, {0, 0, "-w"}}};
static constexpr PayloadKind k140 = {8, {}, {{0, 1, "ww"}}};
static constexpr PayloadKind kList = {4, {}, {}, nullptr, ReadListPayload, WriteListPayload, true};
static constexpr PayloadKind kBytes = {1, {}, {}, nullptr, ReadBytesPayload, WriteBytesPayload, true};

static constexpr PayloadKind k32774 = {16, {1}, {{3, 3, "bwwb"}, {2, 2, "b...wwb..."}, {1, 1, "b...ww"}}};
static constexpr PayloadKind k32776 = {8, {1, kNone}, {{2, 2, "bw"}, {0, 1, "b...w"}}};
static constexpr PayloadKind k32777 = {16, {0, 1, kNone}, {{0, 0, "wwww"}}};
static constexpr PayloadKind k32778 = {12, {0, 1, kNone}, {{0, 0, "www"}}};
static constexpr PayloadKind k32779 = {16, {1, 3, 0, kNone}, {{0, 0, "wwww"}}};
static constexpr PayloadKind k32780 = {8, {0, 1}, {{2, kNewest, "wb"}, {1, 1, "wb..."}, {0, 0, "w+"}}};
static constexpr PayloadKind k32781 = {16, {4, 4}, {{1, 1, "wwbbbbb"}, {0, 0, "wwbbbbb..."}}};
static constexpr PayloadKind k32792 = {1, {}, {{2, kNewest, "b"}, {1, 1, "b..."}}};
static constexpr PayloadKind k32794 = {8, {0, 1}, {{0, 0, "ww"}}};
static constexpr PayloadKind k32797 = {16, {54}, {{0, 10, "wccccww"}}};
static constexpr PayloadKind k32798 = {4, {54}, {{2, 2, "w"}}, ReadRenumberedPayload};
static constexpr PayloadKind k32799 = {8, {kNone, 1}, {{2, kNewest, "wb"}, {1, 1, "wb..."}, {0, 0, "w+"}}};
static constexpr PayloadKind k32804 = {16, {0, 0, 0, kNone}, {{0, kNewest, "wwww"}}};
static constexpr PayloadKind k32806 = {
    8, {__builtin_bit_cast(u32, 5.0f), 0}, {{2, kNewest, "wb"}, {1, 1, "wb..."}, {0, 0, "w"}}};
static constexpr PayloadKind k32807 = {16, {3}, {{0, 0, "wwww"}}};
static constexpr PayloadKind k32809 = {12, {kNone}, {{1, kNewest, "wwb"}, {0, 0, "ww"}}};
static constexpr PayloadKind k32811 = {12, {0, ~0u}, {{1, kNewest, "wwb"}, {0, 0, "wwb..."}}};
static constexpr PayloadKind k32812 = {196, {}, {}, nullptr, ReadWavePayload, WriteWavePayload};
static constexpr PayloadKind k32822 = {8, {}, {{0, kNewest, "wb"}}};
static constexpr PayloadKind k32823 = {2, {}, {{1, 1, "bb"}, {0, kNewest, "b"}}};
static constexpr PayloadKind k32826 = {12, {0, ~0u}, {{0, kNewest, "wwb"}}};

static constexpr MessageKind kMessageKinds[] = {
    {2, "Destroy", kNoPayload},
    {3, "Activate", kNoPayload},
    {4, "Deactivate", kNoPayload},
    {5, "Trigger", kNoPayload},
    {6, nullptr, kWord},
    {7, nullptr, kWord},
    {8, nullptr, k8},
    {9, "Smash Glass", kNoPayload},
    {10, "Untrigger", kNoPayload},
    {11, "Lock", kNoPayload},
    {12, "Unlock", kNoPayload},
    {13, nullptr, kWord},
    {14, "Reset", kNoPayload},
    {15, "Switch On", kNoPayload},
    {16, "Switch Off", kNoPayload},
    {17, "Trigger Input", kWord},
    {18, "Trigger Output", kWord},
    {19, nullptr, kWord},
    {20, "Set Input On", kWord},
    {21, "Set Input Off", kWord},
    {22, "Enable Event", kWord},
    {23, "Disable Event", kWord},
    {24, "Enable", kWord},
    {25, "Disable", kWord},
    {26, nullptr, kThreeWords},
    {27, "Hide", kNoPayload},
    {28, "Unhide", kNoPayload},
    {29, "Collisions On", kNoPayload},
    {30, "Collisions Off", kNoPayload},
    {33, nullptr, k33},
    {38, nullptr, k38},
    {39, nullptr, kThreeWords},
    {40, nullptr, kWordAndTime},
    {43, nullptr, kWord},
    {44, nullptr, kWord},
    {45, nullptr, kWordAndLaterWord},
    {46, "Pause Timer", kNoPayload},
    {47, "Unpause Timer", kNoPayload},
    {48, nullptr, kWordAndSwitches},
    {49, "Enable", kWord},
    {50, "Disable", kWord},
    {51, nullptr, k51},
    {52, "Proxy Activate", kNoPayload},
    {53, "Proxy Deactivate", kNoPayload},
    {54, "Proxy Add Target", kEntity},
    {55, "Proxy Remove Target", kEntity},
    {56, "Proxy Set Target", kEntity},
    {58, nullptr, kEntity},
    {66, nullptr, kWordAndEntity},
    {67, nullptr, k67},
    {68, "Start Lift", kNoPayload},
    {69, "Stop Lift", kNoPayload},
    {70, "Reverse Lift", kNoPayload},
    {71, nullptr, kWord},
    {72, nullptr, kWord},
    {73, nullptr, kWord},
    {74, nullptr, kTwoWords},
    {75, nullptr, kTwoWords},
    {80, "Cancel dialogue subtitle", kNoPayload},
    {82, nullptr, k82},
    {83, nullptr, kEntity},
    {84, nullptr, kWord},
    {85, nullptr, k85},
    {86, nullptr, kWordAndSwitches},
    {87, nullptr, kWord},
    {88, nullptr, kTwoWords},
    {90, "Sound Mixer Preset Queue", kWordAndTime},
    {91, "Sound Mixer Preset Unqueue", kWordAndTime},
    {92, "Set Reverb", kNoPayload},
    {94, nullptr, k94},
    {95, "Objective - Ready Objective", kNoPayload},
    {96, "Objective - Complete Objective", kNoPayload},
    {97, "Objective - Fail Objective", kNoPayload},
    {98, "Objective - Skip Objective", kNoPayload},
    {99, nullptr, kEntity},
    {100, "Vexa GS2 - Leave Node", kNoPayload},
    {101, nullptr, k101},
    {102, nullptr, kList},
    {103, nullptr, kWord},
    {104, "Restore Health", kNoPayload},
    {105, nullptr, k105},
    {106, nullptr, kWord},
    {108, nullptr, k108},
    {109, nullptr, k109},
    {110, nullptr, kTwoWords},
    {111, "FMV Play", kNoPayload},
    {112, "FMV Stop", kNoPayload},
    {113, nullptr, kWord},
    {114, nullptr, kWord},
    {115, nullptr, kWord},
    {116, nullptr, k116},
    {117, nullptr, kEntityAndWord},
    {118, "Start Camera Shake", kWordAndEntity},
    {119, "Stop Camera Shake", kWordAndEntity},
    {120, nullptr, k120},
    {121, nullptr, k121},
    {122, nullptr, kTwoWords},
    {123, nullptr, k123},
    {124, nullptr, kWordOfTwoVersions},
    {125, nullptr, kWordOfTwoVersions},
    {126, nullptr, kWordOfTwoVersions},
    {127, nullptr, kWordOfTwoVersions},
    {128, nullptr, k128},
    {129, "Spawner - Destroy Spawned", kNoPayload},
    {130, nullptr, kWord},
    {131, "Pause Flowgraph", kNoPayload},
    {132, nullptr, kWord},
    {133, nullptr, kWordAndLaterWord},
    {135, "Spawner - Set Max In Play", k135},
    {136, "Spawner - Set Max To Spawn", k136},
    {137, "Spawner - Reset Spawn Count", kNoPayload},
    {138, "Objective - Increment Counter", kNoPayload},
    {139, "Objective - Begin Timer", kNoPayload},
    {140, nullptr, k140},
    {141, "Freeze", kNoPayload},
    {142, "Unfreeze", kNoPayload},
    {143, "Proxy Add Target", kTwoEntities},
    {144, "Proxy Remove Target", kTwoEntities},
    {145, "Proxy Set Target", kTwoEntities},
    {146, nullptr, kWord},
    {147, nullptr, kWord},
    {148, nullptr, kWord},
    {149, nullptr, kEntity},
    {150, nullptr, kBytes},
    {151, nullptr, kWordOfTwoVersions},
    {32769, nullptr, kUnstoredByte},
    {32770, nullptr, kUnstoredByte},
    {32771, nullptr, kUnstoredByte},
    {32772, nullptr, kUnstoredByte},
    {32773, nullptr, kUnstoredByte},
    {32774, nullptr, k32774},
    {32776, nullptr, k32776},
    {32777, nullptr, k32777},
    {32778, nullptr, k32778},
    {32779, nullptr, k32779},
    {32780, nullptr, k32780},
    {32781, nullptr, k32781},
    {32784, nullptr, kEntity},
    {32785, nullptr, kUnstoredByte},
    {32786, nullptr, kUnstoredByte},
    {32787, nullptr, kUnstoredByte},
    {32788, nullptr, kUnstoredByte},
    {32789, nullptr, kEntity},
    {32790, nullptr, kUnstoredByte},
    {32791, nullptr, kUnstoredByte},
    {32792, nullptr, k32792},
    {32793, nullptr, kWord},
    {32794, nullptr, k32794},
    {32795, nullptr, kEntity},
    {32796, nullptr, kUnstoredByte},
    {32797, nullptr, k32797},
    {32798, nullptr, k32798},
    {32799, nullptr, k32799},
    {32800, nullptr, kUnstoredByte},
    {32801, nullptr, kUnstoredByte},
    {32802, nullptr, kUnstoredByte},
    {32803, nullptr, kEntity},
    {32804, nullptr, k32804},
    {32805, nullptr, kUnstoredByte},
    {32806, nullptr, k32806},
    {32807, nullptr, k32807},
    {32808, nullptr, k32807},
    {32809, nullptr, k32809},
    {32810, nullptr, kUnstoredByte},
    {32811, nullptr, k32811},
    {32812, nullptr, k32812},
    {32813, nullptr, kUnstoredByte},
    {32814, nullptr, kEntity},
    {32815, nullptr, kUnstoredByte},
    {32816, nullptr, kUnstoredByte},
    {32817, nullptr, kUnstoredByte},
    {32818, nullptr, kWord},
    {32819, nullptr, kUnstoredByte},
    {32820, nullptr, kWord},
    {32821, nullptr, kUnstoredByte},
    {32822, nullptr, k32822},
    {32823, nullptr, k32823},
    {32824, nullptr, kUnstoredByte},
    {32825, nullptr, kUnstoredByte},
    {32826, nullptr, k32826},
    {32827, "Spawner - Kill Spawned", kNoPayload},
    {32828, "Make dead", kNoPayload},
};
static constexpr u32 kKindCount = sizeof(kMessageKinds) / sizeof(MessageKind);

// Size in memory; 0 for a letter that isn't known.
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
static_assert(IsTableSound());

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
