#include "net/game/lasting_messages.h"

#include "audio/music/music.h"
#include "core/containers/dynamic_array.h"
#include "entity/messages/message_router.h"

#include <cstddef>
#include <cstring>

namespace Kovra
{
namespace
{
constexpr u32 kNoKey = ~0u;

struct LastingRow
{
    MessageId mId;
    u32 mKey;                  // offset of the key in the payload; kNoKey: only the latest message counts
    MessageId mEndedBy = {};   // a message whose payload begins with the same key
    bool mIsForPlayer = false; // else for the services of his machine
};

constexpr LastingRow kRows[] = {
    {MessageId::QueueMixerPreset, offsetof(MixerPresetPayload, mPreset), MessageId::UnqueueMixerPreset},
    {MessageId::SetMusicState, kNoKey},
    {MessageId::QueueMusicCue, offsetof(MusicCuePayload, mCue)},
    {MessageId::SetTextureAnimation, offsetof(TextureAnimationPayload, mAnimation)},
    {MessageId::ShowPrompt, offsetof(PromptPayload, mSlot), MessageId::HidePrompt, true},
};

struct Lasting
{
    const LastingRow *mRow;
    u32 mKey;
    EntityMessage *mMessage;
};
DynamicArray<Lasting> sLasting; // in the order in which they were sent
DynamicArray<Lasting> sKept;    // their state at the last checkpoint
}

/// Keys of music cues: the last cue that chose a track, and the last one since then that faded its layers.
static constexpr u32 kTrackKey = 0, kLayersKey = 1;

static u32 ReadKey(const EntityMessage &message, u32 offset)
{
    if (const auto *cue = message.GetPayload<MusicCuePayload>(); cue && message.mId == MessageId::QueueMusicCue)
    {
        return IsMusicCueForTrack(cue->mCue) ? kTrackKey : kLayersKey;
    }
    u32 key = 0;
    if (offset != kNoKey && message.mPayloadSize >= offset + sizeof(key))
    {
        memcpy(&key, static_cast<const u8 *>(message.mPayload) + offset, sizeof(key));
    }
    return key;
}

static void Forget(const LastingRow &row, u32 key)
{
    for (u32 i = sLasting.GetCount(); i-- != 0;)
    {
        if (sLasting[i].mRow == &row && sLasting[i].mKey == key)
        {
            ReleaseEntityMessage(sLasting[i].mMessage);
            sLasting.RemoveArrayElements(i);
        }
    }
}

void NoteLastingMessage(const EntityMessage &message)
{
    for (const LastingRow &row : kRows)
    {
        if (message.mId == row.mEndedBy)
        {
            Forget(row, ReadKey(message, 0));
        }
        else if (message.mId == row.mId)
        {
            const u32 key = ReadKey(message, row.mKey);
            Forget(row, key);
            if (message.mId == MessageId::QueueMusicCue && key == kTrackKey)
            {
                Forget(row, kLayersKey);
            }
            EntityMessage *copy = CloneEntityMessage(message);
            if (copy && !sLasting.GrowAndAppend({&row, key, copy}))
            {
                ReleaseEntityMessage(copy);
            }
        }
    }
}

void TellLastingMessages(EntityId player)
{
    for (const Lasting &lasting : sLasting)
    {
        RepostEntityMessage(
            *lasting.mMessage, lasting.mRow->mIsForPlayer ? ToPlayer : ToMachineOfPlayer, player, Reliability::Yes);
    }
}

static void Copy(const DynamicArray<Lasting> &from, DynamicArray<Lasting> &to)
{
    for (const Lasting &old : to)
    {
        ReleaseEntityMessage(old.mMessage);
    }
    to.ClearBuffer();
    for (const Lasting &lasting : from)
    {
        EntityMessage *copy = CloneEntityMessage(*lasting.mMessage);
        if (copy && !to.GrowAndAppend({lasting.mRow, lasting.mKey, copy}))
        {
            ReleaseEntityMessage(copy);
        }
    }
}

void ForgetLastingMessages()
{
    Copy(DynamicArray<Lasting>(), sLasting);
}

void KeepLastingMessages()
{
    Copy(sLasting, sKept);
}

void BringBackLastingMessages()
{
    Copy(sKept, sLasting);
}
}
