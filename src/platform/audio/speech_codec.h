#pragma once

// Speech in small packets: encodes 20 ms of 16-bit mono samples to about 40 bytes, and decodes them.
//
// Any thread, but only one at a time for each encoder or decoder.

#include "core/types.h"

struct OpusEncoder;
struct OpusDecoder;

namespace Kovra
{
inline constexpr u32 kSpeechRate = 12000; // samples per second
inline constexpr u32 kSpeechFrame = 240;  // samples, 20 ms
inline constexpr u32 kLargestSpeechPacket = 120;

class SpeechEncoder
{
public:
    SpeechEncoder();
    ~SpeechEncoder();
    SpeechEncoder(const SpeechEncoder &) = delete;
    SpeechEncoder &operator=(const SpeechEncoder &) = delete;

    /// Returns the packet's size, or 0 on failure.
    u32 Encode(const i16 (&samples)[kSpeechFrame], u8 (&outPacket)[kLargestSpeechPacket]);

private:
    OpusEncoder *mCoder;
};

/// Use one for each speaker: decoding depends on the previous packets.
class SpeechDecoder
{
public:
    SpeechDecoder();
    ~SpeechDecoder();
    SpeechDecoder(const SpeechDecoder &) = delete;
    SpeechDecoder &operator=(const SpeechDecoder &) = delete;

    /// Returns false if the packet is invalid.
    bool Decode(Span<const u8> packet, i16 (&outSamples)[kSpeechFrame]);

private:
    OpusDecoder *mCoder;
};
}
