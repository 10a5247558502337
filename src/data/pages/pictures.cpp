// The small pictures of the menus, and the console's background.

#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "data/pages/look.h"
#include "data/textures/noise.h"
#include "frontend/match/page_names.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

namespace Kovra
{
/// A watch tower in a ring, with one window.
static constexpr char kTower[] = "W34 E500 500 470 470 0 360 "
                                 "F372 190 392 610 470 610 470 190 F530 190 530 610 608 610 628 190 "
                                 "F460 560 540 560 540 610 460 610 F460 290 540 290 540 440 460 440 "
                                 "F392 600 346 660 346 720 654 720 654 660 608 600 "
                                 "F346 700 346 790 418 790 418 700 F464 700 464 790 536 790 536 700 "
                                 "F582 700 582 790 654 790 654 700 F280 166 280 200 720 200 720 166";

static constexpr char kLock[] = "W84 E500 560 170 230 0 180 F230 140 230 570 770 570 770 140";

// Signs beside players' names, 1000 wide.
static constexpr char kSpeaker[] = "F110 370 110 630 290 630 500 820 500 180 290 370";
static constexpr char kSoundWaves[] = "W90 E510 500 160 190 -55 55 E510 500 340 370 -55 55";
static constexpr char kCross[] = "W100 M620 350 L900 650 M620 650 L900 350";
static constexpr char kCrown[] = "F150 220 850 220 930 700 690 500 500 820 310 500 70 700";

template <class Alpha>
static void WriteWhite(Stream &file, const char *name, u32 width, u32 height, Alpha &&alpha)
{
    Painting painting(width, height);
    // Never fully transparent: such texels would turn black and darken their neighbours.
    painting.Cover([&](f32 u, f32 v) { return Vector4{1, 1, 1, ClampValue(alpha(u, v), 0.0001f, 1)}; });
    painting.Write(file, name);
}

static void WriteDrawing(Stream &file, const char *name, u32 size, const char *strokes)
{
    PenDrawing drawing;
    DrawWithPen(drawing, {86, 86, 0}, strokes);
    Painting painting(size, size);
    painting.Cover([](f32, f32) { return Vector4{1, 1, 1, 0.0001f}; });
    painting.Draw(drawing, Look::kWhite, 0, 0, size);
    painting.Write(file, name);
}

/// Signs for a player's state, each in its own colour.
static void WritePlayerSigns(Stream &file)
{
    constexpr u32 kSize = 64;
    constexpr char kSigns[] = "\\GUI\\player_signs.dds";
    constexpr Vector4 kRed = MakePaint(0xE0664C);
    const std::pair<Vector4, std::string> signs[] = {{kRed, std::string(kSpeaker) + " " + kCross},
                                                     {Look::kAccent, std::string(kSpeaker) + " " + kSoundWaves},
                                                     {Look::kMuted, kCrown}};
    Painting painting(kSize * 3, kSize);
    painting.Cover(
        [&](f32 u, f32)
        {
            const Vector4 &colour = signs[std::min(static_cast<u32>(u * 3), 2u)].first;
            return Vector4{colour.x, colour.y, colour.z, 0.0001f}; // a transparent black would darken the edges
        });
    for (u32 i = 0; i < 3; ++i)
    {
        PenDrawing drawing;
        DrawWithPen(drawing, {86, 86, 0}, signs[i].second.c_str());
        painting.Draw(drawing, signs[i].first, i * kSize, 0, kSize);
    }
    painting.Write(file, kSigns);
    const TextureTileData tiles[] = {{MatchNames::kMutedTile, 0, 0, kSize, kSize},
                                     {MatchNames::kSpeaksTile, kSize, 0, 2 * kSize, kSize},
                                     {MatchNames::kHostTile, 2 * kSize, 0, 3 * kSize, kSize}};
    WriteTextureTileChunk(file, kSigns, 3 * kSize, kSize, tiles);
}

static f32 GetGlow(f32 u, f32 v)
{
    const f32 nearness = ClampToUnit(1 - 2 * std::hypot(u - 0.5f, v - 0.5f));
    return nearness * nearness * SmoothStep(0, 0.3f, nearness);
}

static f32 GetLine(f32 u, f32 v)
{
    return SmoothStep(0.2f, 0.06f, std::fabs(v - 0.5f)) * SmoothStep(0.5f, 0.05f, std::fabs(u - 0.5f));
}

/// A rounded frame around a faint face, 75 x 30.
static f32 GetKey(f32 u, f32 v)
{
    const f32 x = std::fmax(std::fabs(u - 0.5f) * 75 - 31, 0.0f);
    const f32 y = std::fmax(std::fabs(v - 0.5f) * 30 - 8.5f, 0.0f);
    const f32 outside = std::hypot(x, y) - 5;
    return SmoothStep(0.9f, 0.4f, std::fabs(outside)) + (outside < 0 ? 0.14f : 0);
}

static f32 GetMist(f32 u, f32 v)
{
    return SmoothStep(-0.55f, 0.85f, TilingNoise({u, v}, 9, 4, 4, 1)) * SmoothStep(0.5f, 0.05f, std::fabs(v - 0.5f));
}

/// The console draws it at an eighth of its brightness.
static Vector4 GetConsoleColour(f32 u, f32 v)
{
    const f32 light = 0.62f + 0.3f * v + 0.07f * TilingNoise({u, v}, 8, 10, 4, 2);
    return v > 0.992f ? Look::kAccent : Vector4{0.42f * light, 0.55f * light, light, 1};
}

void AddMenuPictures(DataSet &data)
{
    Stream &file = data.File(Names::kMenuTexturesFile);
    WriteWhite(file, Look::kGlowTexture, 256, 256, GetGlow);
    WriteWhite(file, Look::kLineTexture, 256, 16, GetLine);
    WriteWhite(file, Look::kKeyTexture, 240, 96, GetKey);
    WriteWhite(file, Look::kMistTexture, 512, 128, GetMist);
    WriteDrawing(file, Look::kDiamondTexture, 64, "F500 60 940 500 500 940 60 500");
    WriteDrawing(file, Look::kTowerTexture, 384, kTower);
    WriteDrawing(file, Look::kLockTexture, 32, kLock);
    WritePlayerSigns(file);

    Painting console(256, 256);
    console.Cover(GetConsoleColour);
    console.Write(file, Names::kConsoleTexture);
}
}
