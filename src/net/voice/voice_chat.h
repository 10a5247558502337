#pragma once

// Voice chat between players. Recorded speech is sent to the listeners four times a second; nothing is sent during
// silence. Each talking player is heard through a separate sound voice.
//
// Main thread.

#include "audio/engine/sound_voice.h"
#include "core/time/rate_limit.h"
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

    /// Opens the microphone, if there is one. Call it while the player holds the talk key.
    void StartVoiceChat();
    void StopVoiceChat();
    bool IsRecording() const { return mIsRecording; }

    /// Replaces the users who hear this player.
    void SetListeners(Span<const u64> users);
    /// isMuted: returns true for users whom this player has muted. Null: nobody is muted.
    void SetMuteCheck(bool (*isMuted)(u64 user)) { mIsMuted = isMuted; }

    /// Works for this player too.
    bool IsPlayerTalking(u64 user) const;

    /// Once a frame, after the peers.
    void Update();

    /// Takes recorded samples. Other code may supply them instead of the microphone.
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
    u32 mFrameSize = 0; // samples in mFrame
    u8 mSpeech[1024];   // packets, each preceded by its size
    u32 mSpeechSize = 0;
    u32 mLastSent = 0; // milliseconds

    DynamicArray<Talker *> mTalkers;
    RateLimit mHeard{100, 20}; // speech takes time to decode
};
}
