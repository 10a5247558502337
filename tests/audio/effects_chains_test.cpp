#include "audio/effects/effect_chains.h"
#include "core/streams/primitives.h"
#include "core/streams/record_fields.h"
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "tests/support/sound_output.h"

namespace Kovra
{
namespace
{
using Bytes = std::vector<u8>;

template <class... Values>
Bytes Pack(Values... values)
{
    MemoryStream stream;
    (stream.Write(sizeof(values), &values), ...);
    return {stream.GetData().begin(), stream.GetData().end()};
}

Bytes Write(const EffectParameters &block)
{
    MemoryStream stream;
    WriteRecord(stream, block);
    return {stream.GetData().begin(), stream.GetData().end()};
}

/// Reads exactly these bytes into a new block.
EffectParameters Read(EffectType type, const Bytes &bytes)
{
    EffectParameters block;
    EXPECT_TRUE(CreateEffectParameters(type, block));
    MemoryStream stream(bytes.data(), u32(bytes.size()));
    ReadRecord(stream, block);
    EXPECT_FALSE(stream.HasFailed());
    EXPECT_EQ(stream.GetBytesLeft(), 0u);
    return block;
}

EffectChain MakeChain(const char *name, std::initializer_list<EffectParameters> blocks)
{
    EffectChain chain;
    chain.mName.AssignText(name);
    for (const EffectParameters &block : blocks)
    {
        chain.mBlocks.GrowAndAppend(block);
    }
    return chain;
}

EffectParameters MakeGain(f32 gain)
{
    return ParametricEqParameters{.mBandCount = 0, .mOutputGain = gain};
}

class EffectChains : public testing::Test
{
protected:
    void SetUp() override { StartEffectChains(); }
    void TearDown() override { ClearEffectChains(); }

    static void Load(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        EXPECT_TRUE(ReadChunks(stream, "effects"));
    }
};
}

TEST(EffectParameters, AreStoredInTheirOwnOrder)
{
    const ParametricEqParameters eq = {{{1, 2, 3}, {4, 5, 6}}, 2, 7};
    const std::pair<EffectParameters, Bytes> cases[] = {
        {ThreeBandEqParameters{1, 2, 3, 4, 5, 6}, Pack(3, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f)},
        {NoiseModulatorParameters{NoiseKind::Brown, 3, 4}, Pack(1, 2, 3.f, 4.f)},
        {FlangerParameters{1, 2, 3, 4}, Pack(2, 1.f, 2.f, 3.f, 4.f)},
        {ChorusParameters{1, 2, 3, 4, 5}, Pack(1, 1.f, 2.f, 3.f, 4.f, 5.f)},
        {CompressorParameters{1, 2, 3, 4, 5, 6}, Pack(2, u8(1), 2.f, 3.f, 4.f, 5.f, 6.f)},
        {MonoReverbParameters{1, 2, 3, 4}, Pack(1, 2.f, 1.f, 3.f, 4.f)},
        {eq, Pack(0, eq)},
        {LimiterParameters{5, 2, 3, 4}, Pack(0, 5.f, 4.f, 2.f, 3.f)}};
    for (const auto &[block, bytes] : cases)
    {
        EXPECT_EQ(Write(block), bytes);
        EXPECT_EQ(Write(Read(block.TypeId(), bytes)), bytes);
    }
}

TEST(EffectParameters, OtherVersionsKeepDefaultsForWhatTheyLack)
{
    const std::pair<Bytes, EffectParameters> cases[] = {
        {Pack(1, 9.0, 9.0, 9, u8(9), 2, 9, 9), ThreeBandEqParameters{400}},
        {Pack(2, 1.f, 2.f, 3.f, 4.f, 5.f, 9.f), ThreeBandEqParameters{1, 2, 3, 4, 5}},
        {Pack(4, 1.f, 2.f, 3.f, 4.f, 5.f, 6.f), ThreeBandEqParameters{1, 2, 3, 4, 5, 6}},
        {Pack(0, 3.f), NoiseModulatorParameters{.mDepth = 3}},
        {Pack(2), NoiseModulatorParameters()},
        {Pack(0, 9.f, 2.f, 3.f), FlangerParameters{5, 2, 3}},
        {Pack(1, 9.f, 2.f, 3.f), FlangerParameters{9, 2, 3}},
        {Pack(0, 1.f, 2.f, 3.f, 4.f), ChorusParameters{1, 2, 3, 4}},
        {Pack(1, u8(1), 2.f, 3.f, 4.f, 5.f, 9.f), CompressorParameters{1, 2, 3, 4, 5}},
        {Pack(3), CompressorParameters()},
        {Pack(1), LimiterParameters()}};
    for (const auto &[bytes, expected] : cases)
    {
        EXPECT_EQ(Write(Read(expected.TypeId(), bytes)), Write(expected));
    }
}

TEST_F(EffectChains, LoadedChainIsHeardOnAVoice)
{
    const EffectChain chains[] = {MakeChain("Cave", {MakeGain(8), LimiterParameters{.mOutputGain = 0.25f}}),
                                  MakeChain("Quiet", {MakeGain(0.25f)}),
                                  MakeChain("quiet", {MakeGain(0)}), // the first of a name stays
                                  MakeChain("Empty", {})};
    ChunkFileWriter file;
    WriteEffectChainChunk(file, chains);
    Load(file);
    ASSERT_NE(FindEffectChain(HashName("Cave")), nullptr);
    EXPECT_STREQ(FindEffectChain(HashName("Cave"))->mName.GetText(), "Cave");

    MemorySoundOutput output;
    AudioVoice *voice = output.LoopConstant(0.5f);
    const std::pair<const char *, f64> steps[] = {
        {"Quiet", 0.125}, {"Unknown", 0.125}, {"", 0.5}, {"Cave", 0.25 * 4 / 4.3}, {"Empty", 0.5}};
    for (const auto &[name, level] : steps)
    {
        ApplyEffectChain(HashName(name), voice);
        EXPECT_NEAR(output.Render().back(), level, 1e-5) << name;
    }

    ApplyEffectChain(HashName("Quiet"), voice);
    ClearEffectChains();
    EXPECT_EQ(FindEffectChain(HashName("Quiet")), nullptr);
    EXPECT_TRUE(SamplesStayAt(output.Render(), 0.125));
}

TEST_F(EffectChains, OverlongChainIsCutToWhatAVoiceTakes)
{
    EffectChain chain = MakeChain("Long", {MakeGain(0.5f)});
    while (chain.mBlocks.GetCount() < kMostAudioEffects)
    {
        chain.mBlocks.GrowAndAppend(MakeGain(1));
    }
    chain.mBlocks.GrowAndAppend(MakeGain(0));
    ASSERT_TRUE(StoreEffectChain(HashName("Long"), chain));

    MemorySoundOutput output;
    ApplyEffectChain(HashName("Long"), output.LoopConstant(0.5f));
    EXPECT_TRUE(SamplesStayAt(output.Render(), 0.25));
}

TEST_F(EffectChains, UnknownTypeEndsTheChunk)
{
    ChunkFileWriter file;
    BeginChunk(file, ChunkCode("ADSP"), 1, 0);
    WriteStreamU32(file, 3);
    for (const auto &[name, type] : {std::pair("Before", 7u), {"Broken", 8}, {"After", 7}})
    {
        WriteStreamString(file, name);
        WriteStreamU32(file, 1);
        WriteStreamU32(file, type);
        WriteRecord(file, EffectParameters(LimiterParameters()));
    }
    EndChunk(file);
    Load(file);
    EXPECT_NE(FindEffectChain(HashName("Before")), nullptr);
    EXPECT_EQ(FindEffectChain(HashName("Broken")), nullptr);
    EXPECT_EQ(FindEffectChain(HashName("After")), nullptr);
}
}
