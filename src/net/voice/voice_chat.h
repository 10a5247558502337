#pragma once

// Players talk to each other. Four times a second what the microphone has heard goes to those who may hear it, as
// packets of speech; silence sends nothing. Each who talks is heard through a sound voice of his own.
//
// Main thread.

#include "audio/engine/sound_voice.h"
#include "net/peers/peers.h"
#include "net/voice/speech_gate.h"

namespace Kovra
{
class VoiceChat final : PeerListener
{
public:
    explicit VoiceChat(Peers &peers);
    ~VoiceChat();
    VoiceChat(const VoiceChat &) = delete;
    VoiceChat &operator=(const VoiceChat &) = delete;

    /// While the player holds his key. The microphone is open only then; without one he stays silent.
    void StartVoiceChat();
    void StopVoiceChat();
    bool IsRecording() const { return mIsRecording; }

    /// Who hears this player, in place of those before.
    void SetListeners(Span<const u64> users);
    /// Whom he doesn't want to hear. Null: he hears all.
    void SetMuteCheck(bool (*isMuted)(u64 user)) { mIsMuted = isMuted; }

    /// Also this player himself.
    bool IsPlayerTalking(u64 user) const;

    /// Once a frame, after the peers.
    void Update();

    /// What the microphone has heard; others may speak for it.
    void TakeSamples(Span<const i16> samples);

private:
    struct Talker;

    void OnPeerMessage(u64 sender, u16 value, Span<const u8> data) override;
    void OnPeerLost(u64 user) override;
    void Encode();
    void SendSpeech();
    Talker *FindTalker(u64 user) const;
    Talker *AddTalker(u64 user);
    void UpdateTalkers();

    Peers &mPeers;
    bool (*mIsMuted)(u64 user) = nullptr;

    bool mIsRecording = false;
    bool mIsTalking = false;
    SpeechGate mGate;
    SpeechEncoder mEncoder;
    i16 mFrame[kSpeechFrame];
    u32 mFrameSize = 0; // samples that are there
    u8 mSpeech[1024];   // packets, each behind its size
    u32 mSpeechSize = 0;
    u32 mLastSent = 0; // milliseconds

    DynamicArray<Talker *> mTalkers;
};
}
