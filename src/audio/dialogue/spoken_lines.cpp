#include "audio/dialogue/spoken_lines.h"

#include "audio/dialogue/dialogue.h"
#include "audio/dialogue/dialogue_data.h"
#include "audio/dialogue/subtitles.h"
#include "core/time/frame_timer.h"
#include "entity/classes/logic/logic_hooks.h"
#include "entity/messages/entity_message.h"
#include "entity/messages/system_messages.h"

#include <algorithm>

namespace Kovra
{
static constexpr f32 kSilence = 1.5f; // seconds before a line: what it is about is seen or heard first

static DynamicArray<NameHash> sWaiting; // events of dialogue; the first one comes next
static DialogueHandle sSpoken = kNoDialogue;
static f32 sTime; // seconds since its turn came

static u8 GetPriority(NameHash line)
{
    const DialogueEvent *event = FindDialogueEvent(line);
    return event ? event->mPriority : 0;
}

void SpeakLine(NameHash line)
{
    constexpr u32 kMostLines = 4;
    if (sWaiting.GetCount() >= kMostLines || !FindDialogueEvent(line))
    {
        return;
    }
    u32 place = sWaiting.GetCount();
    while (place > 0 && GetPriority(sWaiting[place - 1]) < GetPriority(line))
    {
        --place;
    }
    sTime = place == 0 ? 0 : sTime;
    if (sWaiting.GrowArray())
    {
        sWaiting.InsertArrayElement(place, line);
    }
}

void ForgetLine(NameHash line)
{
    const NameHash *end = std::remove(sWaiting.begin(), sWaiting.end(), line);
    sWaiting.TruncateArray(static_cast<u32>(end - sWaiting.begin()));
}

void UpdateSpokenLines()
{
    if (sSpoken != kNoDialogue && !IsDialoguePlaying(sSpoken))
    {
        StopDialogue(&sSpoken);
        sTime = 0;
    }
    if (sWaiting.IsEmpty() || sSpoken != kNoDialogue || IsInCutscene())
    {
        return;
    }
    sTime += gFrameTimer.mScaledFrameTime;
    if (sTime >= kSilence)
    {
        DialogueEvent *event = FindDialogueEvent(sWaiting[0]);
        sWaiting.RemoveArrayElements(0);
        StartDialogueEvent({.mEvent = event}, &sSpoken);
        sTime = 0;
    }
}

void ResetSpokenLines()
{
    sWaiting.ClearBuffer();
    sTime = 0;
    StopAllDialogue();
    sSpoken = kNoDialogue;
}

/// A line with a sender is spoken by him, at once.
static bool PlayLine(const EntityMessage &message)
{
    const auto *line = message.GetPayload<KeyValuePayload>();
    const bool isOfSender = message.mId == MessageId::PlayLineOfSender;
    if (line && !isOfSender && FindDialogueEvent(line->mKey))
    {
        SpeakLine(line->mKey);
    }
    else if (const DialogueLine *spoken = line ? FindDialogueLine(line->mKey) : nullptr)
    {
        PlayDialogueLine({.mLine = spoken, .mSpeaker = isOfSender ? message.mSecondId : kNoEntity});
    }
    return true;
}

static bool CancelSubtitle(const EntityMessage &)
{
    ResetSubtitle();
    return true;
}

void StartSpokenLines()
{
    ResetSpokenLines();
    SetEngineMessageHandler(MessageId::PlayLine, PlayLine);
    SetEngineMessageHandler(MessageId::PlayLineOfSender, PlayLine);
    SetEngineMessageHandler(MessageId::CancelSubtitle, CancelSubtitle);
}
}
