#pragma once

#include "audio/dialogue/dialogue.h"

#include <memory>

namespace Kovra
{
/// Goes through an event: the line that was chosen, or all of them with their pauses.
class DialogueEventPlayer
{
public:
    DialogueEventPlayer() = default;
    ~DialogueEventPlayer();
    DialogueEventPlayer(const DialogueEventPlayer &) = delete;
    DialogueEventPlayer &operator=(const DialogueEventPlayer &) = delete;

    /// False: it says nothing.
    bool StartEventPlayer(const DialogueRequest &request);
    void UpdateEventPlayer();
    bool IsFinished() const { return mState == State::Finished; }
    void SetEventPlayerPosition(const Vector3 &position);

    /// Null when it was unloaded.
    DialogueEvent *GetEvent() const;
    /// Whether one of those who speak it is among the others.
    bool SharesSpeakers(EntityId speaker, Span<const DialogueSettings::Speaker> speakers) const;
    /// At this moment.
    bool IsSaidBy(EntityId speaker) const;

    void Save(Stream &stream) const;
    bool Restore(Stream &stream);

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
    i32 mLine = -1; // its place in the event
    std::unique_ptr<DialogueLinePlayer> mLinePlayer;
    f32 mDelayLeft = 0; // real seconds
    EntityId mSpeaker = kNoEntity;
    DynamicArray<DialogueSettings::Speaker> mSpeakers;
    Vector3 mPosition;
    bool mHasPosition = false;
    State mState = State::Finished;
};
}
