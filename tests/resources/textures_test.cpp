/*
 * Tests textures on three levels: the table that gives names an index, the reading and writing of
 * DDS files, and pictures on a graphics device. TextureNames starts the table alone, which is
 * enough for names, load sets, groups and tiles. TexturePictures adds a device and sends its
 * images through a chunk file, so that reading, creating and finding them are tested together.
 * Both fixtures stop the table after each test, so no index outlives its test. MakeDds builds the
 * files that the Dds tests damage or read back.
 */
#include "core/text/name_hash.h"
#include "resources/chunks/chunk_file.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/loading/load_sets.h"
#include "resources/stores/resource_chunks.h"
#include "resources/textures/dds.h"
#include "resources/textures/streaming.h"
#include "resources/textures/texture_files.h"
#include "resources/textures/texture_formats.h"
#include "resources/textures/texture_loading.h"
#include "resources/textures/texture_table.h"
#include "resources/textures/texture_views.h"
#include "resources/textures/textures.h"
#include "resources/textures/tiles.h"
#include "tests/platform/graphics_fixture.h"

#include <cstring>
#include <string>

namespace Kovra
{
namespace
{
/// The table alone, without a graphics device.
class TextureNames : public testing::Test
{
protected:
    void SetUp() override
    {
        SetLoadContext({});
        ASSERT_TRUE(StartTextureTable());
    }
    void TearDown() override { StopTextureTable(); }

    static void Load(const char *name, u32 group)
    {
        // The number serves as load set and as group, so a test can release the texture by either.
        LoadContextScope scope({.mSet = static_cast<i32>(group), .mGroup = group});
        // Beginning the load already ties the texture to its set and group. No picture follows, as
        // there is no device.
        static_cast<void>(BeginTextureLoad(AcquireTextureIndex(name)));
    }
};

using Bytes = std::vector<u8>;

// Writes the image as a DDS file and returns its bytes. The pixels of the given image are ignored:
// a filler of 4 MiB takes their place, which is more than the images here need, and the writer
// takes only the part that belongs to the image.
Bytes MakeDds(const DdsImage &image)
{
    const Bytes pixels(4 << 20, 0x40);
    DdsImage whole = image;
    whole.mPixels = pixels;
    MemoryStream stream;
    WriteDds(stream, whole);
    EXPECT_FALSE(stream.HasFailed());
    return {stream.GetData().begin(), stream.GetData().end()};
}

bool IsReadable(const Bytes &bytes)
{
    DdsImage image;
    return ReadDds(bytes, image);
}
}

TEST_F(TextureNames, NamesThatDifferInCaseSeparatorOrExtensionAreOneTexture)
{
    bool isNew = false;
    const i32 texture = AcquireTextureIndex("\\GUI\\Logo.dds", &isNew);
    EXPECT_TRUE(isNew);
    for (const char *name : {"\\GUI\\Logo.dds", "/gui/logo.tga", "\\gui/LOGO"})
    {
        EXPECT_EQ(AcquireTextureIndex(name, &isNew), texture) << name;
        EXPECT_FALSE(isNew) << name;
    }
    // An extension that was never acquired still leads to the same hash.
    EXPECT_EQ(GetTextureIndex(HashNameNoExtension("/gui/logo.bmp")), texture);
    // The table keeps the spelling it met first.
    EXPECT_STREQ(GetTextureName(texture), "\\GUI\\Logo.dds");
    EXPECT_EQ(AcquireTextureIndex(nullptr), kNoTexture);
    EXPECT_EQ(AcquireTextureIndex(""), kNoTexture);
}

TEST_F(TextureNames, LastReleasedIndexIsTheNextOneTaken)
{
    // Fills the table. Unused indices are given out in order from 0.
    for (u32 i = 0; i < kMaxTextures; ++i)
    {
        ASSERT_EQ(AcquireTextureIndex(("t" + std::to_string(i)).c_str()), static_cast<i32>(i));
    }
    EXPECT_EQ(AcquireTextureIndex("one too many"), kNoTexture);
    // A full table still finds the names it has.
    EXPECT_EQ(AcquireTextureIndex("t7"), 7);
    ReleaseTextureIndex(5);
    ReleaseTextureIndex(9);
    // Releasing an index twice must free its place once. Otherwise "second" below would get place
    // 9 again instead of 5.
    ReleaseTextureIndex(9);
    const i32 first = AcquireTextureIndex("first");
    // A reused place comes with a new index, so the place has to be asked for: first sits in place
    // 9 but isn't equal to 9.
    EXPECT_EQ(GetTexturePlace(first), 9);
    EXPECT_EQ(GetTexturePlace(AcquireTextureIndex("second")), 5);
    // Two places were freed and both are taken again.
    EXPECT_EQ(AcquireTextureIndex("third"), kNoTexture);
    EXPECT_STREQ(GetTextureName(first), "first");
    EXPECT_EQ(GetTextureName(9), nullptr) << "who kept the old index doesn't see the new texture";
}

TEST_F(TextureNames, TexturesGoWithTheLastOfTheirLoadSets)
{
    const auto load = []
    {
        Load("common", 1);
        Load("level", 3);
        Load("screen", 5);
        // The last two belong to no load set: one is never loaded, and the other ends its load
        // without a picture.
        AcquireTextureIndex("named only");
        const i32 failed = AcquireTextureIndex("failed");
        EndTextureLoad(failed, nullptr);
    };
    // Names the textures that are still in the table, each with a space behind it.
    const auto list = []
    {
        std::string names;
        for (const char *name : {"common", "level", "screen", "named only", "failed"})
        {
            names += GetTextureIndex(HashName(name)) != kNoTexture ? std::string(name) + " " : "";
        }
        return names;
    };
    load();
    // The level texture now belongs to sets 3 and 4.
    Load("level", 4);
    ReleaseTexturesOfLoadSet(3);
    EXPECT_EQ(list(), "common level screen named only failed ") << "the other set still needs it";
    ReleaseTexturesOfLoadSet(4);
    EXPECT_EQ(list(), "common screen named only failed ");
    // Group 1 stays. The screen goes, and so do the two names without a picture.
    ReleaseLevelTextures();
    EXPECT_EQ(list(), "common ");

    MemoryStream report;
    WriteTextureReport(1, report);
    // Nothing of group 3 is left by now, which the report states as "None".
    WriteTextureReport(3, report);
    EXPECT_EQ(std::string(reinterpret_cast<const char *>(report.GetData().mData), report.GetData().mCount),
              "Texture:\t\t\tcommon\nTexture:\t\t\tNone\n");
}

TEST_F(TextureNames, LevelDataNamesTexturesByTheirPlaceInTheList)
{
    ChunkFileWriter file;
    // With its backslash the name has 251 characters, of which the table keeps 199.
    const std::string longName = "\\" + std::string(250, 'x');
    const char *names[] = {"a", longName.c_str(), "c"};
    WriteTextureListChunk(file, names);
    const u32 flags[] = {0x04000001, 0, 0, 8}; // one more than there are textures
    WriteTextureFlagsChunk(file, flags);
    MemoryStream stream(file.Finish());
    ReadChunks(stream, "level");
    EXPECT_EQ(GetLevelTexture(2), GetTextureIndex(HashName("c")));
    EXPECT_EQ(std::string(GetTextureName(GetLevelTexture(1))), longName.substr(0, 199));
    EXPECT_EQ(GetLevelTexture(3), kNoTexture);
    EXPECT_EQ(GetTextureFlags(GetLevelTexture(0)), 0x04000001u);
    // The chunks were read outside a load set, so their textures are listed under kNoLoadSet.
    ReleaseTexturesOfLoadSet(static_cast<u32>(kNoLoadSet));
    // The place in the level list must not lead to the released texture.
    EXPECT_EQ(GetLevelTexture(2), kNoTexture);
}

TEST_F(TextureNames, TilesGoWithTheirGroupAndTheirOwnTextureOnly)
{
    Load("common", 1);
    Load("level", 3);
    const auto add = [](const char *name, const char *texture, u32 group)
    { return AddTextureTile(HashName(name), {.mTexture = AcquireTextureIndex(texture), .mGroup = group}); };
    EXPECT_TRUE(add("a", "level", 3));
    EXPECT_TRUE(add("b", "common", 3));
    EXPECT_TRUE(add("c", "level", 1));
    EXPECT_FALSE(add("a", "common", 1)) << "the first one stays";
    // This takes tiles a and b, while c is in group 1, below the range.
    ReleaseTilesInGroupRange(2, ~0u);
    EXPECT_FALSE(FindTextureTile(HashName("a")));
    EXPECT_TRUE(FindTextureTile(HashName("c")));
    EXPECT_NE(GetTextureIndex(HashName("level")), kNoTexture) << "another tile uses it";
    EXPECT_NE(GetTextureIndex(HashName("common")), kNoTexture) << "of another group";
    ReleaseTilesInGroupRange(0, ~0u);
    // With c the last tile on this texture is gone, and the texture goes too.
    EXPECT_EQ(GetTextureIndex(HashName("level")), kNoTexture);
}

TEST_F(TextureNames, TilesOfOneTextureAreListed)
{
    const auto dump = []
    {
        MemoryStream stream;
        // Acquiring puts the name into the table if it isn't there yet, so this also works before
        // the first tile.
        DumpTextureTiles(AcquireTextureIndex("signs"), stream);
        return std::string(stream.GetData().begin(), stream.GetData().end());
    };
    // TearDown releases no tiles itself, so the list is emptied before and after.
    ReleaseTilesInGroupRange(0, ~0u);
    EXPECT_EQ(dump(), "TextureTile:\t\t\tNone\n");
    AddTextureTile(0xab, {.mTextureName = DynamicString("signs"), .mTexture = AcquireTextureIndex("signs")});
    AddTextureTile(0xcd, {.mTextureName = DynamicString("other"), .mTexture = AcquireTextureIndex("other")});
    // Only the tile on "signs" is listed, with its key as eight hex digits.
    EXPECT_EQ(dump(), "TiledTexture:\t(0x000000ab)\tsigns\n");
    ReleaseTilesInGroupRange(0, ~0u);
}

TEST_F(TextureNames, OldTilesAreMovedByHalfATexel)
{
    AcquireTextureIndex("t");
    for (u32 version = 1; version <= 3; ++version)
    {
        ChunkFileWriter file;
        BeginChunk(file, ChunkCode("TTXT"), version, 0);
        // Writes the bytes of the value as they are; for a string literal that includes its
        // closing zero.
        const auto write = [&](const auto &value) { file.Write(sizeof(value), &value); };
        // Two corners, then the size of the texture. Half a texel is 0.5 / 256 = 1/512 across and
        // 0.5 / 128 = 1/256 down, so before version 3 the corners read as 0.5 - 1/512 and 1 -
        // 1/256.
        const f32 corners[] = {0.5f, 0.5f, 1, 1, 256, 128};
        write(1);
        write("t\0\0"); // with its zero a whole word
        // From version 2 on a hash follows each name. Without it the tile is still found by name
        // but has no texture, as checked below.
        if (version >= 2)
        {
            write(HashName("t"));
        }
        write(corners);
        write("a\0\0");
        if (version >= 2)
        {
            write(HashName("a"));
        }
        EndChunk(file);
        MemoryStream stream(file.Finish());
        ReadChunks(stream, "tiles");
        const TextureTile *tile = FindTextureTile(HashName("a"));
        ASSERT_TRUE(tile) << version;
        EXPECT_EQ(tile->mFirstU, version < 3 ? 0.5f - 1 / 512.0f : 0.5f) << version;
        EXPECT_EQ(tile->mSecondV, version < 3 ? 1 - 1 / 256.0f : 1) << version;
        EXPECT_EQ(tile->mTexture, version < 2 ? kNoTexture : GetTextureIndex(HashName("t"))) << version;
        ReleaseTilesInGroupRange(0, ~0u);
        // The tile may have taken the texture with it, so the next version needs the name again.
        AcquireTextureIndex("t");
    }
}

TEST(Dds, RefusesWhatItCantShow)
{
    const DdsImage plain = {.mWidth = 16, .mHeight = 16, .mMips = 2};
    // BC7 can only be told by the extended header, whose words follow the plain one from word 32
    // on.
    const DdsImage extended = {.mWidth = 16, .mHeight = 16, .mFormat = PixelFormat::BC7};
    const struct
    {
        const char *mWhat;
        const DdsImage &mImage;
        // Word n starts at byte 4 * n. Word 3 is the height, word 4 the width and word 7 the
        // number of mip levels.
        u32 mWord; // of the file
        // The side that runs over is chosen with care: 0x80000010 * 4 bytes is 64 in 32 bits, just
        // like a row of 16 texels, so a size counted in 32 bits would let it pass.
        u32 mValue;
        bool mIsReadable;
    } kCases[] = {
        {"another magic", plain, 0, 0, false},
        {"one pixel more than there are", plain, 4, 17, false},
        {"a side that runs over", plain, 4, 0x80000010, false},
        {"no height", plain, 3, 0, false},
        {"no mip level counts as one", plain, 7, 0, true},
        {"16 mip levels", plain, 7, 16, false},
        {"24 bits", plain, 22, 24, false},
        {"DXT2", plain, 20, 4, false},
        {"volume", plain, 2, 0x800000, false},
        {"a cube needs six times the pixels", plain, 28, 0xFE00, false},
        {"extended as it is", extended, 33, 3, true},
        {"extended volume", extended, 33, 4, false},
        {"extended without pictures", extended, 35, 0, false},
        {"2049 pictures", extended, 35, 2049, false},
        {"more pictures than there are", extended, 35, 2, false},
        {"a format that nobody has", extended, 32, 120, false},
    };
    for (const auto &row : kCases)
    {
        Bytes bytes = MakeDds(row.mImage);
        // The file must be readable before the change, so that a refusal is due to the changed
        // word.
        ASSERT_TRUE(IsReadable(bytes)) << row.mWhat;
        std::memcpy(&bytes[row.mWord * 4], &row.mValue, 4);
        EXPECT_EQ(IsReadable(bytes), row.mIsReadable) << row.mWhat;
    }
    Bytes bytes = MakeDds(plain);
    // The file ends with its last pixel, so one byte less is already too short.
    bytes.pop_back();
    EXPECT_FALSE(IsReadable(bytes)) << "shortened";
    EXPECT_FALSE(IsReadable(Bytes(100))) << "too short for a header";
}

TEST(Dds, EveryFormatComesBackAsItWasWritten)
{
    using F = PixelFormat;
    // The reader has to tell these formats apart by the header alone.
    for (const F format :
         {F::BGRA8Unorm, F::RGBA8Unorm,  F::RGB10A2Unorm, F::RG16Unorm,   F::R32Float, F::B5G6R5Unorm, F::B5G5R5A1Unorm,
          F::R8Unorm,    F::R16Unorm,    F::RG8Unorm,     F::A8Unorm,     F::BC1,      F::BC2,         F::BC3,
          kPairsRGBG,    kPairsGRGB,     F::RGBA16Unorm,  F::RGBA16Snorm, F::R16Float, F::RG16Float,   F::RGBA16Float,
          F::RG32Float,  F::RGBA32Float, F::BC7,          F::BC5,         F::RGBA8Srgb})
    {
        // The sides are no multiples of 4, so block formats have to round up. The three levels are
        // 10 x 6, 5 x 3 and 2 x 1.
        const Bytes bytes = MakeDds({.mWidth = 10, .mHeight = 6, .mMips = 3, .mFormat = format});
        DdsImage image;
        ASSERT_TRUE(ReadDds(bytes, image)) << static_cast<u32>(format);
        EXPECT_EQ(image.mFormat, format);
        EXPECT_EQ(image.mMips, 3u);
        EXPECT_EQ(image.mWidth, 10u);
    }
}

namespace
{
/// With a graphics device.
class TexturePictures : public GraphicsTest
{
protected:
    void SetUp() override
    {
        // The device starts first and stops last, because the textures in the table live on it.
        GraphicsTest::SetUp();
        InitLoadSets();
        ASSERT_TRUE(StartTextureTable());
    }

    void TearDown() override
    {
        // The detail is global and would otherwise carry over into the next test.
        SetTextureDetail(2);
        UnloadAllLoadSets();
        StopTextureTable();
        GraphicsTest::TearDown();
    }

    // Sends the image through a chunk file and the reader, in the current load context. A refused
    // picture isn't reported here, so tests have to look at the table afterwards.
    static void Load(const char *name, const DdsImage &image, u32 options = 0, u32 flags = 0)
    {
        const Bytes pixels(4 << 20, 0x40);
        DdsImage whole = image;
        whole.mPixels = pixels;
        ChunkFileWriter file;
        WriteTextureResource(file, name, whole, options, flags);
        MemoryStream stream(file.Finish());
        ReadChunks(stream, name);
    }

    // Describes the whole texture, not the view. The name must be in the table, since an unknown
    // one gives a null view.
    static const TextureDesc &GetDesc(const char *name)
    {
        return GetTexture(GetTextureIndex(HashNameNoExtension(name)))->GetTexture()->GetDesc();
    }
};
}

TEST_F(TexturePictures, DetailLimitsSceneryAndNothingElse)
{
    // 2048 is 2 to the power of 11, so 12 levels lead down to a single texel.
    const DdsImage large = {.mWidth = 2048, .mHeight = 16, .mMips = 12, .mFormat = PixelFormat::BC1};
    // Detail drops the largest levels of scenery: 0 allows a width of 256, and 1 allows 512. At
    // least one level is left, so a texture with two levels only shrinks to 1024 and one with a
    // single level keeps its size. The folder decides, not the file name: objects.dds in GUI stays
    // whole.
    const struct
    {
        const char *mName;
        u32 mDetail;
        u32 mMips;
        u32 mExpectedWidth;
    } kCases[] = {
        {"\\Characters\\soldier.dds", 0, 12, 256},
        {"\\envs/OBJECTS/crate.dds", 1, 12, 512},
        {"\\environments\\wall.dds", 3, 12, 2048},
        {"\\environments\\one_level.dds", 0, 1, 2048},
        {"\\environments\\two_levels.dds", 0, 2, 1024},
        {"\\GUI\\map.dds", 0, 12, 2048},
        {"\\GUI\\objects.dds", 0, 12, 2048},
    };
    for (const auto &row : kCases)
    {
        SetTextureDetail(row.mDetail);
        DdsImage image = large;
        image.mMips = row.mMips;
        Load(row.mName, image);
        EXPECT_EQ(GetDesc(row.mName).mWidth, row.mExpectedWidth) << row.mName;
        // Each halving costs one level: 2048 / 256 = 8 is three halvings, which leaves 12 - 3 = 9.
        EXPECT_EQ(GetDesc(row.mName).mMips,
                  row.mMips - (row.mExpectedWidth < 2048 ? __builtin_ctz(2048 / row.mExpectedWidth) : 0))
            << row.mName;
    }
}

TEST_F(TexturePictures, CubesAndColoursForTheEye)
{
    Load("\\cube.dds", {.mWidth = 8, .mHeight = 8, .mLayers = 6, .mIsCube = true});
    EXPECT_TRUE(GetDesc("\\cube.dds").mCube);
    EXPECT_EQ(GetDesc("\\cube.dds").mLayers, 6u);
    Load("\\cube7.dds", {.mWidth = 8, .mHeight = 8, .mLayers = 6, .mIsCube = true, .mFormat = PixelFormat::BC7});
    EXPECT_TRUE(GetDesc("\\cube7.dds").mCube) << "with an extended header";
    Load("\\colour.dds", {.mWidth = 8, .mHeight = 8, .mFormat = PixelFormat::BC3}, kTextureIsSrgb);
    EXPECT_EQ(GetDesc("\\colour.dds").mFormat, PixelFormat::BC3Srgb);
    // This format has no sRGB form, so the flag changes nothing.
    Load("\\height.dds", {.mWidth = 8, .mHeight = 8, .mFormat = PixelFormat::R16Float}, kTextureIsSrgb);
    EXPECT_EQ(GetDesc("\\height.dds").mFormat, PixelFormat::R16Float);
    Load("\\array.dds", {.mWidth = 8, .mHeight = 8, .mLayers = 3});
    // HashName keeps an extension, so the name is given without one. The file has three layers,
    // but the view covers one.
    EXPECT_EQ(GetTexture(GetTextureIndex(HashName("\\array")))->GetDesc().mLayers, 1u) << "shaders see the first";
}

TEST_F(TexturePictures, PairsOfTexelsAreUnpacked)
{
    // Two rows of three texels: the second pair of a row has one texel too many.
    static constexpr u8 kRGBG[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16};
    // The same pairs with green first: 2, 1, 4, 3 stands for 1, 2, 3, 4 above.
    static constexpr u8 kGRGB[] = {2, 1, 4, 3, 6, 5, 8, 7, 10, 9, 12, 11, 14, 13, 16, 15};
    // Two texels share red and blue: 1, 2, 3, 4 becomes (1, 2, 3) and (1, 4, 3), with alpha 255.
    // The third texel of the row comes from 5, 6, 7, 8, and the green 8 is dropped.
    static constexpr u8 kExpected[] = {1, 2,  3,  255, 1, 4,  3,  255, 5,  6,  7,  255,
                                       9, 10, 11, 255, 9, 12, 11, 255, 13, 14, 15, 255};
    for (const bool isGreenFirst : {false, true})
    {
        const Ref<TextureView> view =
            CreateTextureFromDds({.mWidth = 3,
                                  .mHeight = 2,
                                  .mFormat = isGreenFirst ? kPairsGRGB : kPairsRGBG,
                                  .mPixels = isGreenFirst ? Span<const u8>(kGRGB) : Span<const u8>(kRGBG)},
                                 false,
                                 0);
        ASSERT_TRUE(view);
        u8 pixels[sizeof(kExpected)];
        ASSERT_TRUE(gContext->ReadTexture(view->GetTexture(), pixels, sizeof(pixels)));
        EXPECT_TRUE(std::equal(pixels, pixels + sizeof(pixels), kExpected)) << isGreenFirst;
    }
}

TEST_F(TexturePictures, MissingAndDamagedOnesShowWhiteUntilOneCanBeLoaded)
{
    // A name without a picture gets the white texture, which is 4 x 4.
    TextureView *white = GetTexture(AcquireTextureIndex("\\a.dds"));
    ASSERT_TRUE(white);
    EXPECT_EQ(white->GetTexture()->GetDesc().mWidth, 4u);
    EXPECT_FALSE(GetTexture(kNoTexture));
    EXPECT_FALSE(GetTexture(kNoTexture));

    const i32 texture = GetTextureIndex(HashName("\\a"));
    // No device has textures of this format.
    Load("\\a.dds", {.mWidth = 8, .mHeight = 8, .mFormat = static_cast<PixelFormat>(5)}, 0, 1);
    EXPECT_EQ(GetTexture(texture), white);
    EXPECT_EQ(GetTextureGroup(texture), kGroupFailed);
    // A failed texture can be loaded again, and its view then changes from white to the picture.
    Load("\\a.dds", {.mWidth = 8, .mHeight = 8}, 0, 2);
    EXPECT_EQ(GetDesc("\\a.dds").mWidth, 8u);
    Load("\\a.dds", {.mWidth = 16, .mHeight = 16}, 0, 4);
    EXPECT_EQ(GetDesc("\\a.dds").mWidth, 8u) << "it has a picture already";
    // The flags 1, 2 and 4 of all three loads are gathered, even where the picture wasn't taken.
    EXPECT_EQ(GetTextureFlags(texture), 7u);

    // A rendered picture goes before the loaded one, which comes back once the rendered one is
    // taken away.
    SetTextureTableView(texture, TexturePicture::Rendered, white);
    EXPECT_EQ(GetTexture(texture), white);
    SetTextureTableView(texture, TexturePicture::Rendered, nullptr);
    EXPECT_EQ(GetDesc("\\a.dds").mWidth, 8u);
}

TEST_F(TexturePictures, UnloadingASetReleasesItsTextures)
{
    LoadContext context;
    ASSERT_TRUE(OpenLoadSet("Common", 1, context));
    {
        LoadContextScope scope(context);
        Load("\\common.dds", {.mWidth = 8, .mHeight = 8});
    }
    ASSERT_TRUE(OpenLoadSet("InGame", 3, context));
    {
        LoadContextScope scope(context);
        Load("\\level.dds", {.mWidth = 8, .mHeight = 8});
        // Now both sets use this texture, so it must outlive InGame.
        Load("\\common.dds", {.mWidth = 8, .mHeight = 8});
    }
    const u32 before = GraphicsDevice::GetLiveObjectCount();
    UnloadLoadSet("InGame");
    // Fewer live objects show that the texture itself was freed and not just its entry in the
    // table.
    EXPECT_LT(GraphicsDevice::GetLiveObjectCount(), before);
    EXPECT_EQ(GetTextureIndex(HashName("\\level")), kNoTexture);
    EXPECT_EQ(GetDesc("\\common.dds").mWidth, 8u);
}

TEST(TextureFormats, ByteSizes)
{
    // In format 71 a block of 4 x 4 texels takes 8 bytes: 512 texels are 128 blocks, so a row has
    // 1024 bytes and 128 rows make 131072. Sides are rounded up: 5 x 5 in format 98 is 2 x 2
    // blocks of 16 bytes. Format 68 stores pairs, so 3 texels take two pairs or 8 bytes, and
    // format 66 stores bits, so 9 texels take 2 bytes. No width, or a format without a known size,
    // gives 0.
    const struct
    {
        u32 mWidth;
        u32 mHeight;
        u32 mFormat;
        u64 mBytes;
        u32 mRowBytes;
    } kCases[] = {
        {512, 512, 71, 131072, 1024},
        {1, 1, 71, 8, 8},
        {5, 5, 98, 64, 32},
        {3, 2, 68, 16, 8},
        {9, 2, 66, 4, 2},
        {0, 4, 71, 0, 0},
        {3, 3, 2, 144, 48},
        {3, 3, 6, 108, 36},
        {3, 3, 10, 72, 24},
        {3, 3, 28, 36, 12},
        {3, 3, 85, 18, 6},
        {3, 3, 65, 9, 3},
        {3, 3, 87, 36, 12},
        {3, 3, 0, 0, 0},
        {3, 3, 100, 0, 0},
    };
    for (const auto &row : kCases)
    {
        const DdsSurfaceInfo size = GetDdsSurfaceInfo(row.mWidth, row.mHeight, static_cast<PixelFormat>(row.mFormat));
        EXPECT_EQ(size.mBytes, row.mBytes) << row.mFormat;
        EXPECT_EQ(size.mRowBytes, row.mRowBytes) << row.mFormat;
    }
}
}
