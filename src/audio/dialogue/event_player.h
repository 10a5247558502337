#pragma once

#include "audio/dialogue/dialogue.h"

#include <memory>

namespace Kovra
{
/// Plays an event: the chosen line, or all lines with their pauses.
class DialogueEventPlayer
{
public:
    DialogueEventPlayer() = default;
    ~DialogueEventPlayer();
    DialogueEventPlayer(const DialogueEventPlayer &) = delete;
    DialogueEventPlayer &operator=(const DialogueEventPlayer &) = delete;

    /// Returns false if there is nothing to say.
    bool StartEventPlayer(const DialogueRequest &request);
    void UpdateEventPlayer();
    bool IsFinished() const { return mState == State::Finished; }
    void SetEventPlayerPosition(const Vector3 &position);

    /// Returns null if the event has been unloaded.
    DialogueEvent *GetEvent() const;
    /// Returns true if any of its speakers is also one of the given ones. `speaker` counts if `speakers` is empty.
    bool SharesSpeakers(EntityId speaker, Span<const DialogueSettings::Speaker> speakers) const;
    /// Returns true if `speaker` is saying a line of the event right now.
    bool IsSaidBy(EntityId speaker) const;

    void TransferFields(RecordFields &fields) const;

    DialogueHandle mHandle = kNoDialogue;
    bool mFreesItself = false; // nobody holds its handle

private:
    /// Stored numbers.
    enum class State : u32
    {
        Speaks = 0,
        Waits = 1,
        Finished = 2,
    };

    void StartNextLine();
    EntityId FindSpeakerOf(NameHash line) const;

    NameHash mEvent = 0;
    i32 mLine = -1; // index in the event
    std::unique_ptr<DialogueLinePlayer> mLinePlayer;
    f32 mDelayLeft = 0; // real seconds
    EntityId mSpeaker = kNoEntity;
    DynamicArray<DialogueSettings::Speaker> mSpeakers;
    Vector3 mPosition;
    bool mHasPosition = false;
    State mState = State::Finished;
};
}
