/*
 * Tests how waves get from files into memory: reading RIFF parts, decoding ADPCM, refusing formats
 * without a decoder, and keeping samples as long as something needs them. The first tests need no
 * engine and build small files as strings with MakePart, which IsRead wraps and hands to the
 * reader. The later ones go through the store, where load sets, load references and playing voices
 * decide together when samples are freed.
 */
#include "core/console/lines.h"
#include "core/memory/aligned.h"
#include "core/streams/primitives.h"
#include "core/time/clock.h"
#include "resources/loading/load_sets.h"
#include "tests/audio/audio_fixture.h"

#include <cstring>

namespace Kovra
{
namespace
{
using Waves = AudioFixture;

std::string MakePart(const char *id, const std::string &body)
{
    const u32 size = u32(body.size());
    // A part is a four-letter id, the size of the body in four bytes and the body itself, with no
    // padding after an odd size.
    return id + std::string(reinterpret_cast<const char *>(&size), 4) + body;
}

std::string MakeFormatPart(const WaveFormat &format, u32 size)
{
    // Copies the structure byte for byte, so its layout has to be that of the file. The size then
    // cuts it short or fills it up with zeros.
    std::string body(reinterpret_cast<const char *>(&format), sizeof(format));
    body.resize(size);
    return MakePart("fmt ", body);
}

WaveFormat MakeExtensible(u16 channels, u16 mask, u16 subFormat = 1)
{
    WaveFormat format = MakePcmFormat(channels, 48000);
    format.mTag = WaveTag::Extensible;
    // The tests vary the speaker mask and the sub format. The other entries stay as they are.
    const u16 extra[] = {16, mask, 0, subFormat, 0, 0, 0x10, 0x80, 0xAA00, 0x3800, 0x719B};
    std::memcpy(format.mExtra, extra, sizeof(extra));
    return format;
}

bool IsRead(const std::string &parts, bool withData = true, const char *form = "WAVE")
{
    // The form tag belongs to the body, so it is counted in the outer size.
    const std::string file = MakePart("RIFF", form + parts);
    MemoryStream stream(file.data(), u32(file.size()));
    RiffWave wave;
    void *data = nullptr;
    // A null pointer asks for the format alone, as a stream would, and leaves the samples unread.
    const bool isRead = ReadRiffWave(stream, wave, withData ? &data : nullptr);
    // The samples that were read belong to the caller.
    FreeHeap(data);
    return isRead;
}
}

TEST(WaveFiles, OnlyKnownFormatsAreRead)
{
    // mSize is the size written for the format part. It has to suit the tag as well: 52 is fine
    // for PCM and Xma2 and refused for ADPCM. Known means that the header is understood, which
    // doesn't promise a decoder.
    const struct
    {
        WaveFormat mFormat;
        u32 mSize;
        bool mIsKnown;
    } kCases[] = {
        {MakePcmFormat(2, 44100), 16, true},
        {MakePcmFormat(2, 44100), 52, true},
        {MakePcmFormat(2, 44100), 53, false},
        {{WaveTag::Pcm, 1, 8000, 8000, 1, 8}, 16, false},
        {{WaveTag{3}, 1, 8000, 32000, 4, 16}, 16, false},
        {MakeAdpcmFormat(1, 22050), 50, true},
        {MakeAdpcmFormat(1, 22050), 52, false},
        {{WaveTag::Wma2}, 18, true},
        {{WaveTag::Xma2}, 52, true},
        {{WaveTag::Xma2}, 34, false},
        {MakeExtensible(6, 0x3F), 40, true},
        {MakeExtensible(1, 0x4), 40, false},
        {MakeExtensible(2, 0x3, 3), 40, false},
    };
    for (const auto &row : kCases)
    {
        EXPECT_EQ(IsRead(MakeFormatPart(row.mFormat, row.mSize) + MakePart("data", "abcd")), row.mIsKnown)
            << "case " << &row - kCases;
    }
}

TEST(WaveFiles, PartsAreWalkedUntilFormatAndSamplesAreThere)
{
    const std::string format = MakeFormatPart(MakePcmFormat(1, 8000), 16), data = MakePart("data", "abcd");
    // The reader has to go on right after the three bytes, without rounding the size up to an even
    // number.
    EXPECT_TRUE(IsRead(MakePart("LIST", "odd") + format + data));
    // Once format and samples are both found, the rest of the file is left alone.
    EXPECT_TRUE(IsRead(format + data + "what follows is not looked at", true, "XWMA"));
    // Samples may come first if they are loaded whole, as the format is then still found behind
    // them.
    EXPECT_TRUE(IsRead(data + format));
    EXPECT_FALSE(IsRead(data + format, false)) << "a stream would not know what it plays";
    EXPECT_FALSE(IsRead(format + data, true, "AVI "));
    // This part alone makes the reader refuse the file, even with a good format and samples after
    // it.
    EXPECT_FALSE(IsRead(MakePart("XMA2", "") + format + data));
    EXPECT_FALSE(IsRead(format));
    // The data part takes 12 bytes, so the last sample byte is missing. That is noticed even when
    // the samples aren't asked for.
    EXPECT_FALSE(IsRead(format + data.substr(0, 11), false));
}

TEST(WaveFiles, AdpcmIsDecodedAsOtherProgramsDoIt)
{
    // The mono block gives two samples from its 7-byte header and two from each of the other 5
    // bytes, 12 in all. The stereo one has 14 header bytes and 12 more, which makes 2 + 12 = 14
    // frames. The samples at 32767 and -32768 show that the decoder clamps instead of wrapping.
    const struct
    {
        u32 mChannels;
        std::vector<u8> mBlock;
        std::vector<i16> mSamples;
    } kCases[] = {
        {1,
         {0x05, 0x64, 0x00, 0x18, 0xFC, 0x44, 0xFD, 0x17, 0x9F, 0x80, 0x3C, 0x72},
         {-700, -1000, -1129, -594, -1642, -2978, -7681, -11383, -10512, -14073, -7451, 4415}},
        {2,
         {0x03, 0x06, 0x14, 0x00, 0x84, 0x03, 0xF4, 0x01, 0x30, 0x75, 0x90, 0x01, 0x60,
          0x6D, 0x17, 0x97, 0x88, 0x0D, 0x41, 0xF0, 0x21, 0xEF, 0x10, 0x0F, 0xB2, 0x51},
         {400, 28000, 500, 30000, 495, 26862, 377, 29050, 86,  -21261, 158, -32768, 568, -16961,
          337, 3724,  624, 32331, 346, 32767, 507, 20874, 466, -5895,  111, -13278, 779, -8402}},
    };
    for (const auto &row : kCases)
    {
        // As a whole block, and as the short last one of a file.
        for (const u32 blockAlign : {u32(row.mBlock.size()), 256u})
        {
            // With 256 the data ends long before the block does, and the frame count has to follow
            // the data.
            const WaveFormat format = MakeAdpcmFormat(row.mChannels, 22050, blockAlign);
            std::vector<i16> samples(CountWaveFrames(format, u32(row.mBlock.size())) * row.mChannels);
            DecodeWave(format, row.mBlock, samples.data());
            EXPECT_EQ(samples, row.mSamples);
        }
    }
}

TEST_F(Waves, AdpcmKeepsAToneAndItsLength)
{
    for (const u32 channels : {1, 2})
    {
        const Samples tone = MakeSine(440, 5000, 0.8f, channels);
        const WaveSample *wave =
            FindWaveSample(AddWave(channels == 1 ? "mono" : "stereo", tone, false, MakeAdpcmFormat(channels, 48000)));
        // Blocks hold a fixed number of frames, yet the padding of the last one must not lengthen
        // the wave.
        ASSERT_EQ(wave->mSamples.mCount, tone.size());
        for (u32 index = 0; index < tone.size(); ++index)
        {
            // ADPCM is lossy, so the samples may be off by 200, which is under one percent of the
            // tone's peak.
            ASSERT_NEAR(wave->mSamples[index], tone[index], 200) << index;
        }
    }
}

TEST_F(Waves, WhatCannotBeDecodedIsNamedOnceAndRefused)
{
    // The listener is a plain function pointer and can't capture, so the lines are kept in a
    // static, which is cleared in case the test is repeated.
    static std::vector<std::u16string> sLines;
    sLines.clear();
    SetConsoleListener([](const char16_t *line) { sLines.push_back(line); });
    const Samples samples = MakeConstant(0.5f, 100);
    // The second round is refused like the first but must not add another line.
    for (u32 round = 0; round < 2; ++round)
    {
        const NameHash wave = AddWave("shot", samples, false, {WaveTag::Xma2, 1, 48000, 0, 0, 16, 34});
        EXPECT_EQ(CreateBufferedVoice(wave, false, false, 0), kNoVoice);
    }
    const NameHash music = AddStream("theme", samples, true, {WaveTag::Wma3, 2, 48000, 0, 0, 16});
    for (u32 round = 0; round < 2; ++round)
    {
        // A stream does get a voice. That the format can't be decoded shows only when it is
        // played, and it then ends without a sound.
        SoundVoice *voice = GetSoundVoice(CreateStreamedVoice(music, false, true, 0, 0));
        voice->Play();
        EXPECT_EQ(GetPeak(RunFrames(2)), 0);
        EXPECT_FALSE(voice->IsNotLive() || voice->IsPlaying());
    }
    SetConsoleListener(nullptr);
    EXPECT_EQ(sLines,
              (std::vector<std::u16string>{u"Sound shot can't be played: there is no decoder for XMA2",
                                           u"Sound theme in theme.ssm can't be played: there is no decoder for xWMA"}));
}

TEST_F(Waves, FirstWaveOfANameStaysUntilItsLastLoadSetGoes)
{
    InitLoadSets();
    const LoadContext before = GetLoadContext();
    for (const char *set : {"First", "Second"})
    {
        LoadContext context;
        ASSERT_TRUE(OpenLoadSet(set, 1, context));
        SetLoadContext(context);
        // The length of the name sets the length of the wave, 5 samples for the first set and 6
        // for the second, so the count below tells whose wave is stored.
        AddWave("shared", MakeConstant(0.5f, u32(std::strlen(set))), false);
    }
    // Waves added from here on must not belong to the sets that are about to go.
    SetLoadContext(before);
    UnloadLoadSet("First");
    ASSERT_NE(FindWaveSample(HashName("shared")), nullptr);
    // Still the first wave, although the set that brought it is gone: the second set holds it as
    // well.
    EXPECT_EQ(FindWaveSample(HashName("shared"))->mSamples.mCount, 5u);
    UnloadLoadSet("Second");
    EXPECT_EQ(FindWaveSample(HashName("shared")), nullptr);
}

TEST_F(Waves, WaveOfAFileIsInMemoryWhileItIsReferencedOrPlayed)
{
    StreamedSource file;
    const NameHash name = AddStream("line", MakeConstant(0.5f, 100), true);
    ASSERT_TRUE(FindStreamedSource(name, file));
    // Registers the wave without its samples, so no voice can be made from it until a reference
    // has loaded them.
    WaveSample &wave = *AddWaveOfFile(name, file);
    const auto finishLoading = [&]
    {
        // The flag is cleared by another thread, so it is polled. A frame is then run for the main
        // thread's share of the work.
        while (wave.mIsLoading.IsSet())
        {
            SleepMicroseconds(100);
        }
        RunFrames();
    };
    EXPECT_EQ(CreateBufferedVoice(name, false, false, 0), kNoVoice);

    EXPECT_TRUE(wave.AddLoadReference() && wave.AddLoadReference());
    finishLoading();
    const VoiceHandle voice = CreateBufferedVoice(name, false, false, 0);
    GetSoundVoice(voice)->Play();
    // Returns how many references are left. Two were taken, so the wave stays loaded after this
    // one.
    EXPECT_EQ(wave.ReleaseLoadReference(), 1u);
    EXPECT_EQ(wave.ReleaseLoadReference(), 0u);
    // No new voice can use the wave now, but the one that plays keeps the samples until it is
    // released.
    EXPECT_FALSE(wave.IsReady());
    EXPECT_EQ(HearLevels()[0], 0.5f);
    ReleaseVoice(voice);
    EXPECT_TRUE(wave.mSamples.IsEmpty());

    EXPECT_TRUE(wave.AddLoadReference());
    // Given back while the load may still be running. The load has to finish and then drop what it
    // read.
    wave.ReleaseLoadReference();
    finishLoading();
    EXPECT_TRUE(wave.mSamples.IsEmpty());
    // This reference is left open on purpose, so that the fixture shuts down with a load under
    // way.
    EXPECT_TRUE(wave.AddLoadReference()) << "audio shuts down in the middle of this load";

    WaveSample &resident = *FindWaveSample(AddWave("click", MakeConstant(0.5f, 100), false));
    // A wave that came with its samples isn't counted. Taking and giving back references must
    // leave it ready.
    EXPECT_FALSE(resident.AddLoadReference());
    EXPECT_EQ(resident.ReleaseLoadReference(), 0u);
    EXPECT_TRUE(resident.IsReady());
}

TEST_F(Waves, ListsOfStreamsOfAllVersionsSayWhereTheWaveIs)
{
    const struct
    {
        u32 mVersion;
        bool mIsBeside;
        const char *mPath;
        u32 mOffset;
    } kCases[] = {{0, false, "list.ssm", 37}, {1, false, "list.ssm", 77}, {2, true, "list.asr", 77}};
    for (const auto &row : kCases)
    {
        ChunkFileWriter file;
        BeginChunk(file, ChunkCode("ASTS"), row.mVersion, 0);
        WriteStreamU32(file, 1);
        if (row.mVersion == 2)
        {
            WriteStreamBool(file, row.mIsBeside);
        }
        WriteStreamString(file, "sea");
        WriteStreamBool(file, true);
        // The length in bytes of the text that stands in for the wave.
        WriteStreamU32(file, 8);
        if (row.mVersion > 0)
        {
            WriteStreamU32(file, row.mOffset);
        }
        // A wave that lies beside the list leaves no bytes in it.
        WriteStreamBytes(file, row.mIsBeside ? 0 : 8, "the wave");
        EndChunk(file);
        MemoryStream stream(file.Finish());
        // The path given here becomes the source's path, or has its ending changed for samples
        // that lie beside. All rounds use the same name, so a later list has to replace the entry
        // of an earlier one.
        ReadChunks(stream, "list.ssm");

        StreamedSource source;
        ASSERT_TRUE(FindStreamedSource(HashName("sea"), source));
        EXPECT_STREQ(source.mPath, row.mPath);
        EXPECT_EQ(source.mOffset, row.mOffset);
        EXPECT_TRUE(source.mLoops);
    }
}
}
