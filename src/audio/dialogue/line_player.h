#pragma once

#include "audio/engine/sound_voice.h"
#include "audio/sounds/play_sound.h"
#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
class RecordFields;
struct DialogueLine;
struct DialogueTypeSettings;

/// Plays one line for one speaker: the intro sound of its type, the voice, and the outro sound. The subtitle appears
/// when the voice begins.
class DialogueLinePlayer
{
public:
    /// How the line ended, as reported to its owner. Values are stored and sent.
    enum class Result : u32
    {
        Finished,    // also when it was stopped
        Interrupted, // by another line of the same speaker
        Refused,     // the speaker is saying something more important
        Impossible,  // there is no such line, or too many are playing
    };

    DialogueLinePlayer() = default;
    ~DialogueLinePlayer() { BreakOff(); }
    DialogueLinePlayer(const DialogueLinePlayer &) = delete;
    DialogueLinePlayer &operator=(const DialogueLinePlayer &) = delete;

    void StartLinePlayer(NameHash line, EntityId speaker, NameHash type);
    /// Once a frame.
    void UpdateLinePlayer();
    /// Stops at once and removes the subtitle.
    void BreakOff();
    /// Pauses the voice.
    void SuspendLinePlayer();
    void SetLinePlayerPosition(const Vector3 &position);

    bool IsLinePlayerActive() const { return mTextTimeLeft > 0 || mState != State::Idle; }
    NameHash GetLine() const { return mLine; }
    EntityId GetSpeaker() const { return mSpeaker; }

    /// For saved states. A restored line restarts.
    void TransferFields(RecordFields &fields) const;

    // Kept for the owner.
    EntityId mOwner = kNoEntity; // gets the result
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
    NameHash mPushedState = 0; // mixer state to pop at the end
    u32 mFaceClip = 0;         // facial animation that is playing; 0: none
    Vector3 mPosition;
};
}
