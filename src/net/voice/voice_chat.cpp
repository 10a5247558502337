#include "net/voice/voice_chat.h"

#include "audio/engine/wave_format.h"
#include "audio/mixer/categories.h"
#include "core/cipher/byte_hash.h"
#include "core/text/name_hash.h"
#include "platform/audio/microphone.h"

#include <cstring>
#include <new>

namespace Kovra
{
// Milliseconds
static constexpr u32 kSendInterval = 250;
static constexpr u32 kSilenceLife = 500; // of a talker who sends nothing

static constexpr u32 kLead = kSpeechRate / 20; // samples of silence at the start, to make up for late packets
static constexpr u32 kMostSamples = kLead + 25 * kSpeechFrame;
static constexpr u32 kMostTalkers = 16;

struct SpeechHeader
{
    u16 mSize;
    u16 mChecksum;
};

/// A player whose voice is being played.
struct VoiceChat::Talker
{
    struct Buffer
    {
        Flag mIsPlaying; // cleared by the sound thread
        i16 mSamples[kMostSamples];
    };

    explicit Talker(u64 user) : mUser(user) {}
    ~Talker() { ReleaseVoice(mVoice); }

    u32 CountPlaying() const
    {
        u32 count = 0;
        for (const Buffer &buffer : mBuffers)
        {
            count += buffer.mIsPlaying.IsSet();
        }
        return count;
    }

    SoundVoice *OpenVoice()
    {
        if (SoundVoice *voice = GetSoundVoice(mVoice)) // it is removed at the end of a level
        {
            return voice;
        }
        mVoice = CreateFormatVoice(MakePcmFormat(1, kSpeechRate), false, false, 0);
        SoundVoice *voice = GetSoundVoice(mVoice);
        if (voice)
        {
            voice->SetFollowsTimeScale(false);
            voice->SetBufferEndHook([](void *buffer) { static_cast<Buffer *>(buffer)->mIsPlaying.Set(false); });
        }
        return voice;
    }

    void Hear(Span<const u8> speech);

    const u64 mUser;
    u32 mLastHeard = 0; // milliseconds
    VoiceHandle mVoice = kNoVoice;
    SpeechDecoder mDecoder;
    Buffer mBuffers[6];
};

static f32 GetVoiceChatVolume()
{
    return GetCategoryVolume(FindCategory(HashName(kOptionCategoryNames[kVoiceChatVolume])));
}

void VoiceChat::Talker::Hear(Span<const u8> speech)
{
    SoundVoice *voice = OpenVoice();
    Buffer *buffer = nullptr;
    for (Buffer &free : mBuffers)
    {
        buffer = free.mIsPlaying.IsSet() ? buffer : &free;
    }
    if (!voice || !buffer)
    {
        return;
    }
    u32 count = 0;
    if (CountPlaying() == 0)
    {
        memset(buffer->mSamples, 0, kLead * sizeof(i16));
        count = kLead;
    }
    for (u32 place = 0; place < speech.mCount && count + kSpeechFrame <= kMostSamples;)
    {
        const u32 size = speech[place++];
        i16 samples[kSpeechFrame];
        if (place + size > speech.mCount || !mDecoder.Decode({speech.mData + place, size}, samples))
        {
            break;
        }
        memcpy(buffer->mSamples + count, samples, sizeof samples);
        count += kSpeechFrame;
        place += size;
    }
    buffer->mIsPlaying.Set(true);
    if (!voice->SubmitBuffer(buffer->mSamples, count * u32(sizeof(i16)), buffer))
    {
        buffer->mIsPlaying.Set(false);
        return;
    }
    if (!voice->IsPlaying())
    {
        voice->SetVoiceVolume(GetVoiceChatVolume());
        voice->Play();
    }
}

VoiceChat::VoiceChat(Peers &peers) : mPeers(peers)
{
    peers.AddListener(PeerMessage::Voice, *this);
}

VoiceChat::~VoiceChat()
{
    CloseMicrophone();
    mPeers.RemoveListener(*this);
    for (Talker *talker : mTalkers)
    {
        delete talker;
    }
}

// Talking

void VoiceChat::StartVoiceChat()
{
    if (!mIsRecording)
    {
        StartMicrophone();
        mIsRecording = true;
    }
}

void VoiceChat::StopVoiceChat()
{
    if (mIsRecording)
    {
        StopMicrophone();
        mIsRecording = false;
    }
}

void VoiceChat::SetListeners(Span<const u64> users)
{
    for (P2PPeer &peer : mPeers.GetPeers())
    {
        peer.mHearsUs = false;
    }
    for (const u64 user : users)
    {
        if (P2PPeer *peer = mPeers.FindP2PPeer(user))
        {
            peer->mHearsUs = true;
        }
    }
}

void VoiceChat::Encode()
{
    u8 packet[kLargestSpeechPacket];
    const u32 size = mGate.IsSpeech(mFrame) ? mEncoder.Encode(mFrame, packet) : 0;
    if (size > 0 && mSpeechSize + 1 + size <= sizeof mSpeech)
    {
        mSpeech[mSpeechSize] = u8(size);
        memcpy(mSpeech + mSpeechSize + 1, packet, size);
        mSpeechSize += 1 + size;
    }
}

void VoiceChat::TakeSamples(Span<const i16> samples)
{
    for (const i16 sample : samples)
    {
        mFrame[mFrameSize++] = sample;
        if (mFrameSize == kSpeechFrame)
        {
            Encode();
            mFrameSize = 0;
        }
    }
}

void VoiceChat::SendSpeech()
{
    mIsTalking = mSpeechSize > 0;
    if (!mIsTalking)
    {
        return;
    }
    u8 message[sizeof(SpeechHeader) + sizeof mSpeech];
    const SpeechHeader header = {u16(mSpeechSize), PacketChecksum16(mSpeech, mSpeechSize, false)};
    memcpy(message, &header, sizeof header);
    memcpy(message + sizeof header, mSpeech, mSpeechSize);
    for (u32 i = 0; i < mPeers.GetPeers().mCount; ++i)
    {
        const P2PPeer peer = mPeers.GetPeers()[i];
        if (peer.mHearsUs)
        {
            mPeers.SendP2PMessage(
                peer.mUser, PeerMessage::Voice, 0, {message, u32(sizeof header) + mSpeechSize}, false);
        }
    }
    mSpeechSize = 0;
}

// Listening

VoiceChat::Talker *VoiceChat::FindTalker(u64 user) const
{
    for (Talker *talker : mTalkers)
    {
        if (talker->mUser == user)
        {
            return talker;
        }
    }
    return nullptr;
}

VoiceChat::Talker *VoiceChat::AddTalker(u64 user)
{
    auto *talker = mTalkers.GetCount() < kMostTalkers ? new (std::nothrow) Talker(user) : nullptr;
    if (!talker || !mTalkers.GrowAndAppend(talker))
    {
        delete talker;
        return nullptr;
    }
    return talker;
}

void VoiceChat::OnPeerMessage(u64 sender, u16, Span<const u8> data)
{
    SpeechHeader header;
    if (data.mCount <= sizeof header || (mIsMuted && mIsMuted(sender)) ||
        !mHeard.Take(sender, mPeers.GetNode().GetNow()))
    {
        return;
    }
    memcpy(&header, data.mData, sizeof header);
    const Span<const u8> speech(data.mData + sizeof header, data.mCount - u32(sizeof header));
    if (header.mSize != speech.mCount || header.mChecksum != PacketChecksum16(speech.mData, speech.mCount, false))
    {
        return;
    }
    Talker *talker = FindTalker(sender);
    talker = talker ? talker : AddTalker(sender);
    if (talker)
    {
        talker->mLastHeard = mPeers.GetNode().GetNow();
        talker->Hear(speech);
    }
}

void VoiceChat::OnPeerLost(u64 user)
{
    if (Talker *talker = FindTalker(user))
    {
        talker->mLastHeard = mPeers.GetNode().GetNow() - kSilenceLife; // lets him finish his word
    }
}

bool VoiceChat::IsPlayerTalking(u64 user) const
{
    return user == mPeers.GetNode().GetUser() ? mIsTalking : FindTalker(user) != nullptr;
}

void VoiceChat::UpdateTalkers()
{
    for (u32 i = 0; i < mTalkers.GetCount(); ++i)
    {
        Talker *talker = mTalkers[i];
        if (SoundVoice *voice = GetSoundVoice(talker->mVoice))
        {
            voice->SetVoiceVolume(GetVoiceChatVolume());
        }
        if (talker->CountPlaying() == 0 && mPeers.GetNode().GetNow() - talker->mLastHeard >= kSilenceLife)
        {
            delete talker;
            mTalkers.RemoveArrayElements(i--);
        }
    }
}

void VoiceChat::Update()
{
    i16 samples[kSpeechRate / 2];
    if (const u32 count = mIsRecording ? ReadMicrophone(samples) : 0)
    {
        TakeSamples({samples, count});
    }
    const u32 now = mPeers.GetNode().GetNow();
    if (now - mLastSent >= kSendInterval)
    {
        mLastSent = now;
        SendSpeech();
    }
    UpdateTalkers();
}
}
