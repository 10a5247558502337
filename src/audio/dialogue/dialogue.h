#pragma once

// Plays dialogue. Game code, levels and animations start a dialogue event (dialogue_data.h), which chooses a line or
// plays a whole conversation.
//
//     StartDialogueEvent({.mEvent = FindDialogueEvent(HashName("Guard.Alarm")), .mSpeaker = GetId()}); // and forget it
//
//     StartDialogueEvent({.mEvent = event, .mSpeaker = GetId()}, &mDialogue);
//     StopDialogue(&mDialogue); // or ReleaseDialogueHandle: a kept handle occupies its slot even after the end
//
// A speaker says one thing at a time: a request of at least the same priority interrupts it, others are refused. Up to
// four events and six single lines play at a time.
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
    EntityId mSpeaker = kNoEntity;   // says lines whose speaker isn't in mSpeakers
    Span<const DialogueSettings::Speaker> mSpeakers = {};
    const Vector3 *mPosition = nullptr; // overrides the speaker's
    EntityId mReportTo = kNoEntity;     // gets MessageId::DialogueResult after a refusal
};
/// `outHandle` gets kNoDialogue if the request is refused. If it is null, the player frees itself at the end.
void StartDialogueEvent(const DialogueRequest &request, DialogueHandle *outHandle = nullptr);

struct DialogueLineRequest
{
    const DialogueLine *mLine = nullptr;
    EntityId mSpeaker = kNoEntity;
    u8 mPriority = 100;
    NameHash mType = 0;          // 0: the default one
    EntityId mOwner = kNoEntity; // is told how it ended
    u32 mToken = 0;
};
/// Plays a single line, without an event.
void PlayDialogueLine(const DialogueLineRequest &request, DialogueHandle *outHandle = nullptr);

bool IsDialoguePlaying(DialogueHandle handle);
/// Stops the dialogue and releases the handle.
void StopDialogue(DialogueHandle *handle);
/// Releases the handle; the dialogue plays to its end.
void ReleaseDialogueHandle(DialogueHandle *handle);
void SetDialoguePosition(DialogueHandle handle, const Vector3 &position);

bool IsSpeakerTalking(EntityId speaker);
void StopSpeakerDialogue(EntityId speaker);
/// Stops a line that plays without an event.
void StopDialogueLine(NameHash line);
/// Also drops the result messages that wait to be sent.
void StopAllDialogue();

/// Called by the start-up of audio and by RegisterAudioReaders.
void StartDialogue();
void RegisterDialogueStates();
/// Once a frame.
void UpdateDialogue();

// Saved states ("DLIG") hold the players whose handle nobody keeps. Their lines restart.
void SaveDialoguePlayers(Stream &stream);
bool RestoreDialoguePlayers(const ChunkHeader &header, Stream &stream);
}
