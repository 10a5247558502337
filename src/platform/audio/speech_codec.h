#pragma once

// Speech in small packets: 16-bit mono samples to about 40 bytes for each 20 ms, and back.
//
// Any thread; each coder belongs to one at a time.

#include "core/types.h"

struct OpusEncoder;
struct OpusDecoder;

namespace Kovra
{
inline constexpr u32 kSpeechRate = 12000; // samples a second
inline constexpr u32 kSpeechFrame = 240;  // samples, 20 ms
inline constexpr u32 kLargestSpeechPacket = 120;

class SpeechEncoder
{
public:
    SpeechEncoder();
    ~SpeechEncoder();
    SpeechEncoder(const SpeechEncoder &) = delete;
    SpeechEncoder &operator=(const SpeechEncoder &) = delete;

    /// The packet's size, 0 when it can't be done.
    u32 Encode(const i16 (&samples)[kSpeechFrame], u8 (&outPacket)[kLargestSpeechPacket]);

private:
    OpusEncoder *mCoder;
};

/// One for each who speaks: what he said before helps to understand him.
class SpeechDecoder
{
public:
    SpeechDecoder();
    ~SpeechDecoder();
    SpeechDecoder(const SpeechDecoder &) = delete;
    SpeechDecoder &operator=(const SpeechDecoder &) = delete;

    /// False for what is no packet.
    bool Decode(Span<const u8> packet, i16 (&outSamples)[kSpeechFrame]);

private:
    OpusDecoder *mCoder;
};
}
