#pragma once

// Who says what. Game code, levels and animations ask for an event of dialogue (dialogue_data.h); it chooses a line, or
// goes through a whole talk.
//
//     StartDialogueEvent({.mEvent = FindDialogueEvent(HashName("Guard.Alarm")), .mSpeaker = GetId()}); // and forget it
//
//     StartDialogueEvent({.mEvent = event, .mSpeaker = GetId()}, &mDialogue);
//     StopDialogue(&mDialogue); // or ReleaseDialogueHandle: a kept handle holds its place, also after the end
//
// Nobody says two things at once: what is at least as important breaks off what he says, all else is refused. Up to
// four events and six single lines are spoken at a time.
//
// Main thread.

#include "audio/dialogue/line_player.h"
#include "entity/classes/logic/flow_graph_dialogue.h"

namespace Kovra
{
struct ChunkHeader;
struct DialogueEvent;

using DialogueHandle = i32;
inline constexpr DialogueHandle kNoDialogue = -1;

struct DialogueRequest
{
    DialogueEvent *mEvent = nullptr; // null: refused
    EntityId mSpeaker = kNoEntity;   // of lines whose speaker isn't among the next
    Span<const DialogueSettings::Speaker> mSpeakers = {};
    const Vector3 *mPosition = nullptr; // in place of the speaker's
    EntityId mReportTo = kNoEntity;     // hears of a refusal by MessageId::DialogueResult
};
/// `outHandle`: gets kNoDialogue for a refusal. Null: it frees itself.
void StartDialogueEvent(const DialogueRequest &request, DialogueHandle *outHandle = nullptr);

struct DialogueLineRequest
{
    const DialogueLine *mLine = nullptr;
    EntityId mSpeaker = kNoEntity;
    u8 mPriority = 100;
    NameHash mType = 0;          // 0: the default one
    EntityId mOwner = kNoEntity; // hears how it ended
    u32 mToken = 0;
};
/// One line, without an event.
void PlayDialogueLine(const DialogueLineRequest &request, DialogueHandle *outHandle = nullptr);

bool IsDialoguePlaying(DialogueHandle handle);
/// Gives the handle up.
void StopDialogue(DialogueHandle *handle);
/// Gives the handle up. It is spoken to its end.
void ReleaseDialogueHandle(DialogueHandle *handle);
void SetDialoguePosition(DialogueHandle handle, const Vector3 &position);

bool IsSpeakerTalking(EntityId speaker);
void StopSpeakerDialogue(EntityId speaker);
/// Of single lines.
void StopDialogueLine(NameHash line);
/// `discardQueued`: nobody hears any more how his lines ended.
void StopAllDialogue(bool discardQueued);

/// Part of the audio's start-up, and of its readers.
void StartDialogue();
void RegisterDialogueStates();
/// Once a frame.
void UpdateDialogue();

// In saved states ("DLIG"), without those whose handle is held. Lines begin anew.
void SaveDialoguePlayers(Stream &stream);
bool RestoreDialoguePlayers(const ChunkHeader &header, Stream &stream);
}
