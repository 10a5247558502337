#include "core/streams/primitives.h"
#include "core/text/name_hash.h"
#include "core/time/frame_timer.h"
#include "entity/messages/system_messages.h"
#include "render/core/options.h"
#include "render/materials/material_file.h"
#include "render/materials/material_remaps.h"
#include "render/materials/material_shaders.h"
#include "render/materials/material_table.h"
#include "render/materials/materials.h"
#include "render/materials/texture_animation.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_sets.h"
#include "resources/stores/resource_chunks.h"
#include "tests/render/render_fixture.h"

namespace Kovra
{
namespace
{
/// Without a graphics device, because servers have materials, too.
class Materials : public testing::Test
{
protected:
    void SetUp() override
    {
        StartResourceChunks();
        InitMaterials();
        sFaults = 0;
        SetChunkFaultObserver([](const ChunkFault &) { ++sFaults; });
    }

    void TearDown() override
    {
        SetChunkFaultObserver(nullptr);
        ShutdownMaterials();
    }

    static void Load(ChunkFileWriter &file)
    {
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "materials");
    }

    static void Load(Span<const MaterialRecord> materials)
    {
        ChunkFileWriter file;
        WriteMaterialChunk(file, materials);
        Load(file);
    }

    static MaterialRecord Make(NameHash hash)
    {
        MaterialRecord material;
        material.mHash = hash;
        return material;
    }

    static u32 sFaults;
};
u32 Materials::sFaults;

/// Sizes of records without their hash, from version 8 on.
constexpr u32 kRecordSizes[] = {240, 252, 216, 217, 219, 223, 224, 232, 256, 260, 264,
                                268, 272, 308, 312, 312, 288, 284, 288, 284, 292, 292};
}

TEST_F(Materials, AreReadInEveryVersion)
{
    for (u32 version = 7; version <= 30; ++version)
    {
        InitMaterials();
        ChunkFileWriter file;
        BeginChunk(file, ChunkCode("MARE"), version, 0);
        WriteStreamU32(file, 2);
        const bool isKnown = version >= 8 && version <= 29;
        for (const NameHash hash : {1, 2})
        {
            WriteStreamU32(file, hash);
            for (u32 byte = 0; isKnown && byte < kRecordSizes[version - 8]; ++byte)
            {
                WriteStreamU8(file, 0);
            }
        }
        EndChunk(file);
        sFaults = 0;
        Load(file);
        EXPECT_EQ(sFaults, isKnown ? 0u : 1u) << version;
        const MaterialRecord *second = FindMaterial(2);
        ASSERT_EQ(second != nullptr, isKnown) << version;
        if (second)
        {
            EXPECT_EQ(second->mHash, 2u);
            EXPECT_EQ(second->mShaderKey >> 32, version >= 19 && version < 22 ? 0x80000000u : 0u) << version;
            EXPECT_EQ(second->mPrelightStrength, version < 26 ? 1.0f : 0.0f) << version;
        }
    }
}

TEST_F(Materials, ComeBackAsTheyWereWritten)
{
    MaterialRecord material = Make(77);
    material.mTextureKeys[9] = 5;
    material.mGlowColour = {1, 2, 3, 4};
    material.mIsWater = true;
    material.mWater.mWavesZ = {7, 8, 9};
    material.mPhysicalClass = 12;
    material.mNormalDetailScale = 0.7f;
    material.mClass = 3;
    material.mFlags = kMaterialRefracts;
    material.mVisibility = MaterialVisibility::Hidden;
    material.mShaderKey = 0x123456789ABCDEF0;
    material.mRefractivity = 0.3f;
    material.mAlbedoModifier = {0.1f, 0.2f, 0.3f};
    material.mPrelightStrength = 0.9f;
    Load({&material, 1});
    const MaterialRecord *read = FindMaterial(77);
    ASSERT_NE(read, nullptr);
    EXPECT_EQ(read->mTextureKeys[9], 5u);
    EXPECT_EQ(read->mGlowColour.w, 4);
    EXPECT_TRUE(read->mIsWater);
    EXPECT_EQ(read->mWater.mWavesZ.z, 9);
    EXPECT_EQ(read->mPhysicalClass, 12u);
    EXPECT_EQ(read->mNormalDetailScale, 0.7f);
    EXPECT_EQ(read->mClass, 3u);
    EXPECT_EQ(read->mFlags, material.mFlags);
    EXPECT_EQ(read->mShaderKey, material.mShaderKey);
    EXPECT_EQ(read->mRefractivity, 0.3f);
    EXPECT_EQ(read->mAlbedoModifier.z, 0.3f);
    EXPECT_EQ(read->mPrelightStrength, 0.9f);
    EXPECT_EQ(GetMaterialFlags(77), 2) << "rays that look pass what is hidden";
}

TEST_F(Materials, TakeLookupRowsInTheOrderOfTheirFile)
{
    const auto write = [](ChunkFileWriter &file, std::initializer_list<std::pair<NameHash, NameHash>> materials)
    {
        BeginChunk(file, ChunkCode("MARE"), 29, 0);
        WriteStreamU32(file, static_cast<u32>(materials.size()));
        for (const auto &[hash, reference] : materials)
        {
            WriteStreamU32(file, hash);
            WriteStreamU32(file, reference);
            for (u32 byte = 4; byte < kRecordSizes[21]; ++byte)
            {
                WriteStreamU8(file, 0);
            }
        }
        EndChunk(file);
    };
    const auto row = [](NameHash hash) { return FindMaterial(hash)->mLookupRow; };
    ChunkFileWriter first;
    write(first, {{1, 0}, {2, 3}, {3, 0}, {4, 0}});
    const std::vector<LookupRow> rows(3);
    WriteMaterialLookupRows(first, {rows.data(), 3});
    Load(first);
    EXPECT_EQ(row(1), 0);
    EXPECT_EQ(row(2), 1) << "that of the third";
    EXPECT_EQ(row(3), 1);
    EXPECT_EQ(row(4), 2);

    // The earlier materials stay, but their rows are also in the new file.
    ChunkFileWriter second;
    write(second, {{1, 0}, {2, 3}, {5, 0}});
    Load(second);
    EXPECT_EQ(row(1), 0);
    EXPECT_EQ(row(5), 4);
    EXPECT_EQ(sFaults, 0u);
}

TEST_F(Materials, StandInForMissingOnes)
{
    EXPECT_EQ(FindMaterial(0), nullptr);
    const MaterialRecord materials[] = {Make(kDefaultMaterial), Make(1), Make(2), Make(3)};
    Load(materials);
    const auto find = [](NameHash material, bool useRemap = true) { return FindMaterial(material, useRemap)->mHash; };
    EXPECT_EQ(find(0), kDefaultMaterial);
    EXPECT_EQ(find(99), kDefaultMaterial);
    EXPECT_EQ(find(2), 2u);

    ChunkFileWriter file;
    const MaterialRemap remaps[] = {{1, 2}, {1, 3}, {4, 3}};
    WriteMaterialRemapChunk(file, 50, remaps);
    WriteMaterialRemapChunk(file, 50, {remaps, 0});
    Load(file);
    EXPECT_FALSE(SelectMaterialRemapSet(51));
    EXPECT_EQ(find(1), 1u);
    EXPECT_TRUE(SelectMaterialRemapSet(50));
    EXPECT_EQ(find(1), 2u) << "the first replacement stays";
    EXPECT_EQ(find(4), 3u);
    EXPECT_EQ(find(1, false), 1u);
    EXPECT_EQ(find(2), 2u);
    ASSERT_TRUE(CreateMaterialRemapSet(52, 3));
    SelectMaterialRemapSet(52);
    EXPECT_EQ(find(0), 3u);
    EXPECT_EQ(find(1), 3u);
    EXPECT_EQ(sFaults, 0u);
}

TEST_F(Materials, OfStartupOutliveLevels)
{
    MaterialRecord materials[] = {Make(kDefaultMaterial), Make(1)};
    materials[1].mVisibility = MaterialVisibility::Hidden;
    Load(materials);
    TakeLookupRows(2);
    EndStartupMaterials();
    const MaterialRecord later[] = {Make(2), Make(1)};
    Load(later);
    TakeLookupRows(2);
    SelectMaterialRemapSet(1);
    ClearMaterials(false);
    EXPECT_EQ(FindMaterial(1)->mHash, 1u);
    EXPECT_EQ(GetMaterialFlags(1), 2);
    EXPECT_EQ(FindMaterial(2)->mHash, kDefaultMaterial);
    EXPECT_EQ(GetNextLookupRow(), 2u);
    ClearMaterials(true);
    EXPECT_EQ(FindMaterial(1), nullptr);
}

TEST_F(Materials, MoveTheirTexturesByTheClock)
{
    using Track = TextureAnimationTrack;
    constexpr TextureAnimationKey kKeys[] = {{{0, 0}, 0, 0, 0}, {{1, 2}, 0.5f, 0, 0}};
    const Track tracks[] = {{2, Track::Loops | Track::Interpolates, kKeys},
                            {2, Track::Interpolates, kKeys},
                            {2, Track::ThereAndBack | Track::Interpolates, kKeys},
                            {2, Track::Loops, kKeys}};
    ChunkFileWriter file;
    WriteTextureAnimationChunk(file, "water", tracks);
    WriteTextureAnimationChunk(file, "water", {tracks, 1});
    Load(file);
    EXPECT_EQ(sFaults, 0u);

    static constexpr struct
    {
        u32 mTrack;
        f32 mTime;
        f32 mU;
    } kCases[] = {{0, 0.5f, 0.5f},
                  {0, 5.0f, 1}, // 1 s into the third round
                  {0, 4.25f, 0.25f},
                  {0, -1.75f, 0.25f},
                  {1, 4.25f, 1}, // stays at its end
                  {1, -1, 0},
                  {2, 3.5f, 0.5f}, // on its way back
                  {3, 0.9f, 0},
                  {3, 1.1f, 1}};
    for (const auto &[track, time, u] : kCases)
    {
        const AnimationClock clock = {.mTime = time, .mTrack = track};
        EXPECT_NEAR(GetTextureAnimationOffset(HashName("water"), &clock).x, u, 1e-5f) << track << " at " << time;
    }
    TextureAnimationState state;
    const AnimationClock wrong = {.mTrack = 4};
    EXPECT_FALSE(GetTextureAnimationState(HashName("water"), &wrong, state));
    EXPECT_FALSE(GetTextureAnimationState(HashName("fire"), nullptr, state));

    // The animation has its own clock.
    gFrameTimer.mScaledFrameTime = 0.125f;
    ASSERT_TRUE(SetTextureAnimationState(HashName("water"), 200, 0));
    AdvanceTextureAnimationClocks();
    EXPECT_NEAR(GetTextureAnimationOffset(HashName("water")).y, 0.5f, 1e-5f);
    TextureAnimationPayload change = {HashName("water"), 200, 1};
    HandleEngineSystemMessage({.mId = MessageId::SetTextureAnimation, .mPayloadSize = 8, .mPayload = &change});
    EXPECT_EQ(GetTextureAnimationOffset(HashName("water")).y, 0);
}

TEST_F(Materials, ChangeForCollisionWithTheirAnimation)
{
    constexpr TextureAnimationKey kKeys[] = {{{}, 0, 0, 0},
                                             {{}, 0.25f, kAnimationHides, 0},
                                             {{}, 0.5f, kAnimationLetsBodiesPass, 0},
                                             {{}, 0.75f, kAnimationLetsRaysPass, 0}};
    const TextureAnimationTrack track = {4, TextureAnimationTrack::Loops, kKeys};
    ChunkFileWriter file;
    WriteTextureAnimationChunk(file, "barrier", {&track, 1});
    MaterialRecord material = Make(1);
    material.mTextureAnimation = HashName("barrier");
    WriteMaterialChunk(file, {&material, 1});
    Load(file);
    gFrameTimer.mScaledFrameTime = 1.01f;
    for (const u16 flags : {0, 2, 4, 0x28, 0})
    {
        EXPECT_EQ(GetMaterialFlags(1), flags);
        AdvanceTextureAnimationClocks();
        UpdateMaterialFlags();
    }
}

TEST_F(Materials, KeysNameTheirShaders)
{
    MaterialRecord first = Make(1);
    first.mShaderKey = 0x12300004005;
    MaterialRecord second = Make(2);
    second.mShaderKey = 0x7700F00001;
    EXPECT_EQ(ComputeShaderKey(&first, &second, true), 0x12300004005u | 2u | kShaderKeyModel);
    EXPECT_EQ(ComputeShaderKey(nullptr, nullptr, false), 0u);

    InitLoadSets();
    const KeyedShader shaders[] = {{5, "Plain"}, {3, "General"}, {4, "bytes of another program"}, {5, "General"}};
    for (const char *set : {"one", "two"})
    {
        LoadContext context;
        ASSERT_TRUE(OpenLoadSet(set, 3, context));
        const LoadContextScope scope(context);
        ChunkFileWriter file;
        WriteMaterialShaders(file, shaders);
        Load(file);
    }
    EXPECT_TRUE(HasMaterialShader(3) && HasMaterialShader(5));
    EXPECT_FALSE(HasMaterialShader(4));
    UnloadLoadSet("one");
    EXPECT_TRUE(HasMaterialShader(5));
    UnloadLoadSet("two");
    EXPECT_FALSE(HasMaterialShader(5));
    UnloadAllLoadSets();

    // Keys used to have 32 bits, and followed a list that is no longer read.
    ChunkFileWriter file;
    const u32 body = BeginResource(file, {.mKind = ResourceKind::World, .mType = 14, .mVersion = 1});
    for (const u32 word : {1u, 9u, 2u})
    {
        WriteStreamU32(file, word);
    }
    WriteStreamU16(file, 0);
    for (const u32 word : {1u, 8u, 5u})
    {
        WriteStreamU32(file, word);
    }
    WriteStreamBytes(file, 5, "Plain");
    EndResource(file, body);
    Load(file);
    EXPECT_TRUE(HasMaterialShader(0x8000000000000008));
    EXPECT_EQ(sFaults, 0u);
}

namespace
{
using MaterialsOnScreen = RenderTest;
}

TEST_F(MaterialsOnScreen, GetTheCheapestShaderThatIsEnough)
{
    const auto choose = [](u64 key, const MaterialRecord &first, const MaterialRecord *second = nullptr)
    { return GetMaterialShader(key, GetMaterialFeatures(key, &first, second)); };
    MaterialRecord plain;
    plain.mHash = 1;
    plain.mTextures[0] = 4;
    MaterialRecord relief = plain;
    relief.mHash = 2;
    relief.mTextures[1] = 5;
    MaterialRecord high = relief;
    high.mTextures[7] = 6;
    MaterialRecord glass = plain;
    glass.mBlend = MaterialBlend::Alpha;
    MaterialRecord standIn = relief;
    standIn.mHash = kDefaultMaterial;
    EXPECT_NE(choose(0, plain), nullptr);
    EXPECT_NE(choose(0, plain), choose(0, relief));
    EXPECT_EQ(choose(0, plain), choose(1, relief)) << "the key leaves the relief out";
    EXPECT_EQ(choose(0, plain), choose(0, plain, &standIn));
    EXPECT_NE(choose(0, plain), choose(0, plain, &relief));
    EXPECT_NE(choose(0, plain), choose(0, glass));
    EXPECT_NE(choose(0, relief), choose(0, high));
    gGraphicsOptions.mUseParallaxMapping = false;
    EXPECT_EQ(choose(0, relief), choose(0, high));
    gGraphicsOptions.mUseParallaxMapping = true;
}

TEST_F(MaterialsOnScreen, LookupRowsReachTheirTexture)
{
    StartResourceChunks();
    InitMaterials();
    std::vector<LookupRow> rows(1023);
    rows[1].mTexels[255][2] = 1;
    rows[1].mTexels[255][3] = 2.5f;
    rows[1].mTexels[0][0] = -1;
    rows[1022].mTexels[7][1] = 0.5f;
    for (const u32 count : {1u, 1023u, 1u}) // the last one has no room
    {
        ChunkFileWriter file;
        WriteMaterialLookupRows(file, {rows.data(), count});
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "rows");
    }
    EXPECT_EQ(GetNextLookupRow(), 1024u);
    std::vector<u16> texels(1024 * kLookupRowTexels * 4);
    {
        const RenderLockScope lock;
        ASSERT_TRUE(
            gContext->ReadTexture(GetMaterialLookupTexture(), texels.data(), static_cast<u32>(texels.size() * 2)));
    }
    const u16 *second = &texels[2 * kLookupRowTexels * 4];
    EXPECT_EQ(second[0], 0);
    EXPECT_EQ(second[255 * 4 + 2], 32767);
    EXPECT_EQ(second[255 * 4 + 3], 65535);
    EXPECT_EQ(texels[(1023 * kLookupRowTexels + 7) * 4 + 1], 16383);
    ShutdownMaterials();
}
}
