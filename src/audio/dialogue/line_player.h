#pragma once

#include "audio/engine/sound_voice.h"
#include "audio/sounds/play_sound.h"
#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
struct DialogueLine;
struct DialogueTypeSettings;

/// Says one line for one speaker: the sound that its type has before it, the voice, and the sound after it. The text is
/// shown when the voice begins.
class DialogueLinePlayer
{
public:
    /// What becomes of it, for whoever asked for the line. Stored and sent.
    enum class Result : u32
    {
        Finished,    // also when it was stopped
        Interrupted, // by something else that its speaker says
        Refused,     // he says something more important
        Impossible,  // there is no such line, or too many speak
    };

    DialogueLinePlayer() = default;
    ~DialogueLinePlayer() { BreakOff(); }
    DialogueLinePlayer(const DialogueLinePlayer &) = delete;
    DialogueLinePlayer &operator=(const DialogueLinePlayer &) = delete;

    void StartLinePlayer(NameHash line, EntityId speaker, NameHash type);
    /// Once a frame.
    void UpdateLinePlayer();
    /// Silence at once, and its text goes too.
    void BreakOff();
    /// Holds the voice where it is.
    void SuspendLinePlayer();
    void SetLinePlayerPosition(const Vector3 &position);

    bool IsLinePlayerActive() const { return mTextTimeLeft > 0 || mState != State::Idle; }
    NameHash GetLine() const { return mLine; }
    EntityId GetSpeaker() const { return mSpeaker; }

    // In saved states. It begins anew.
    void Save(Stream &stream) const;
    bool Restore(Stream &stream);

    // Kept for the owner.
    EntityId mOwner = kNoEntity; // who is told how it ended
    u32 mToken = 0;
    u8 mPriority = 0;
    i32 mHandle = 0;
    bool mFreesItself = false; // nobody holds its handle

private:
    enum class State : u8
    {
        Idle,
        Intro,
        Voice,
        Outro,
        Restart,
    };

    bool FindPosition(Vector3 &outPosition) const;
    void PlayTypeSound(NameHash sound);
    void StartVoice();
    void ApplyVolume(SoundVoice &voice, const DialogueTypeSettings &type) const;
    void BeginLine();
    void Release();
    void PopState();
    void CalmFace();

    NameHash mLine = 0, mType = 0;
    EntityId mSpeaker = kNoEntity;
    State mState = State::Idle;
    VoiceHandle mVoice = kNoVoice;
    SoundHandle mSound = kNoSound;
    f32 mTextTimeLeft = 0; // seconds
    f32 mIntroTime = 0;    // seconds
    bool mIsVoiceNew = false;
    bool mHasPosition = false;
    bool mIsSuspended = false;
    NameHash mPushedState = 0; // of the mixer
    u32 mFaceClip = 0;         // that moves the speaker's face; 0: none
    Vector3 mPosition;
};
}
