// "make pictures": takes the picture for each mission's card and loading page from the game itself.

#include "data/textures/block_compression.h"
#include "gui/gui.h"
#include "resources/textures/dds.h"
#include "tests/program/look.h"

#include <fstream>

namespace Kovra
{
namespace
{
struct MissionView
{
    const char *mLevel;
    const char *mFile;
    Vector3 mEye;
    Vector3 mTarget;
};
}

static constexpr MissionView kViews[] = {
    {Names::kFortLevel, "Fort_LVL01", At(15, -43, 5), At(-3, -10, 6)},
    {"Column/Column_LVL02", "Column_LVL02", At(24.1f, 51.1f, 6.5f), At(14, 41, 6.2f)},
    {"Sluice/Sluice_LVL01", "Sluice_LVL01", At(-3.6f, -12.4f, 4.4f), At(0.6f, 6, 0.2f)},
};

static Picture Halve(const Picture &picture)
{
    Picture half = {picture.mWidth / 2, picture.mHeight / 2, {}};
    half.mBytes.resize(half.mWidth * half.mHeight * 4);
    for (u32 i = 0; i < half.mBytes.size(); ++i)
    {
        const u32 pixel = i / 4;
        const u32 rowSize = picture.mWidth * 4;
        const u8 *from = &picture.mBytes[pixel / half.mWidth * 2 * rowSize + pixel % half.mWidth * 8 + i % 4];
        half.mBytes[i] = static_cast<u8>((from[0] + from[4] + from[rowSize] + from[rowSize + 4] + 2) / 4);
    }
    return half;
}

/// picture: its sides are multiples of 4.
static void AppendBlocks(std::vector<u8> &blocks, const Picture &picture)
{
    for (u32 y = 0; y < picture.mHeight; y += 4)
    {
        for (u32 x = 0; x < picture.mWidth; x += 4)
        {
            u8 texels[64];
            for (u32 i = 0; i < 16; ++i)
            {
                const u8 *pixel = &picture.mBytes[((y + i / 4) * picture.mWidth + x + i % 4) * 4];
                const u8 texel[] = {pixel[2], pixel[1], pixel[0], 255};
                std::copy(texel, texel + 4, &texels[i * 4]);
            }
            CompressColours(texels, 4, blocks);
        }
    }
}

TEST(MissionPictures, DISABLED_Take)
{
    const char *folder = std::getenv("MISSION_PICTURES");
    ASSERT_TRUE(folder) << "the folder that the data is built from";
    const char *chosen = std::getenv("MISSION"); // none: all
    for (const MissionView &view : kViews)
    {
        if (chosen && std::string(chosen) != view.mFile)
        {
            continue;
        }
        GameDriver game(
            {.mWidth = 1536, .mHeight = 864, .mShadowDetail = 4, .mHasEffects = true, .mDrawsWorld = false});
        ASSERT_TRUE(game.StartFlight(view.mLevel));
        LookAt(view.mEye, view.mTarget);
        game.Wait(2);
        CloseAllMenuPages(true); // the HUD
        Picture picture = Halve(Look(game, view.mFile));
        DdsImage image = {
            .mWidth = picture.mWidth, .mHeight = picture.mHeight, .mMips = 0, .mFormat = PixelFormat::BC1};
        std::vector<u8> blocks;
        for (; image.mMips < 3; ++image.mMips, picture = Halve(picture))
        {
            AppendBlocks(blocks, picture);
        }
        image.mPixels = blocks;
        MemoryStream file;
        WriteDds(file, image);
        std::ofstream output(std::string(folder) + "/" + view.mFile + ".dds", std::ios::binary);
        output.write(reinterpret_cast<const char *>(file.GetData().mData), file.GetData().mCount);
        EXPECT_TRUE(output.good() && !file.HasFailed());
    }
}
}
