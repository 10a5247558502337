#include "platform/audio/speech_codec.h"

#include <opus/opus.h>

namespace Kovra
{
static constexpr i32 kBitsPerSecond = 16000; // a recogniser gets as many words right as in the original at 11 kHz

SpeechEncoder::SpeechEncoder()
{
    int error;
    mCoder = opus_encoder_create(i32(kSpeechRate), 1, OPUS_APPLICATION_VOIP, &error);
    if (mCoder)
    {
        opus_encoder_ctl(mCoder, OPUS_SET_BITRATE(kBitsPerSecond));
    }
}

SpeechEncoder::~SpeechEncoder()
{
    if (mCoder)
    {
        opus_encoder_destroy(mCoder);
    }
}

u32 SpeechEncoder::Encode(const i16 (&samples)[kSpeechFrame], u8 (&outPacket)[kLargestSpeechPacket])
{
    const i32 size = mCoder ? opus_encode(mCoder, samples, i32(kSpeechFrame), outPacket, i32(kLargestSpeechPacket)) : 0;
    return size > 0 ? u32(size) : 0;
}

SpeechDecoder::SpeechDecoder()
{
    int error;
    mCoder = opus_decoder_create(i32(kSpeechRate), 1, &error);
}

SpeechDecoder::~SpeechDecoder()
{
    if (mCoder)
    {
        opus_decoder_destroy(mCoder);
    }
}

bool SpeechDecoder::Decode(Span<const u8> packet, i16 (&outSamples)[kSpeechFrame])
{
    return mCoder && !packet.IsEmpty() &&
           opus_decode(mCoder, packet.mData, i32(packet.mCount), outSamples, i32(kSpeechFrame), 0) == i32(kSpeechFrame);
}
}
