// The picture behind the menus: the fort on its hill at sunset. It is painted from back to front, in page units. The
// left stays dark and calm, because texts stand there.

#include "core/maths/random.h"
#include "core/maths/scalar.h"
#include "core/threads/parallel_for.h"
#include "data/data_set.h"
#include "data/pages/look.h"
#include "data/textures/noise.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"

#include <algorithm>
#include <cmath>
#include <initializer_list>

namespace Kovra
{
static constexpr Rect kWhole = Look::kWholeScreen;
static constexpr f32 kTexelsPerUnit = 4.0f / 3;
static constexpr Vector2 kSun = {930, 500}; // below the horizon
static constexpr f32 kFortBase = 480;

static Vector4 Mix(const Vector4 &a, const Vector4 &b, f32 t)
{
    return a * (1 - t) + b * t;
}

/// Returns about 0 to 1. The bumps are 1 wide.
static f32 GetCloudNoise(f32 x, f32 y, u32 octaves)
{
    constexpr i32 kWaves = 128;
    constexpr u32 kSeed = 3;
    return 0.5f + 0.35f * TilingNoise(Vector2{x, y} * (1.0f / kWaves), kWaves, kWaves, octaves, kSeed);
}

namespace
{
/// A painting with page coordinates. Paint functions are called on several threads at once.
class Canvas
{
public:
    /// Blends paint(x, y) over an area.
    template <class Paint>
    void Cover(const Rect &area, Paint &&paint)
    {
        const Texels texels = FindTexels(area);
        const auto paintRow = [&](u32 y)
        {
            for (u32 x = texels.mLeft; x < texels.mRight; ++x)
            {
                mPainting.Blend(x, y, paint(ToUnits(x, kWhole.mMin.x), ToUnits(y, kWhole.mMin.y)));
            }
        };
        ForEachRow(texels, paintRow);
    }

    /// Fills everything below the line y = outline(x) with paint(x, y, depth below the line).
    template <class Outline, class Paint>
    void FillBelow(Outline &&outline, Paint &&paint)
    {
        std::vector<f32> line(mPainting.GetWidth());
        for (u32 x = 0; x < line.size(); ++x)
        {
            line[x] = outline(ToUnits(x, kWhole.mMin.x));
        }
        const Texels texels = FindTexels({{0, *std::min_element(line.begin(), line.end()) - 1}, kWhole.mMax});
        const auto paintRow = [&](u32 y)
        {
            const f32 height = ToUnits(y, kWhole.mMin.y);
            for (u32 x = 0; x < line.size(); ++x)
            {
                const f32 depth = height - line[x];
                if (depth > -1)
                {
                    mPainting.Blend(x, y, paint(ToUnits(x, kWhole.mMin.x), height, depth), GetCoverage(depth));
                }
            }
        };
        ForEachRow(texels, paintRow);
    }

    /// Fills a convex shape with paint(x, y). corners: clockwise.
    template <class Paint>
    void Fill(std::initializer_list<Vector2> corners, Paint &&paint)
    {
        Rect area = {*corners.begin(), *corners.begin()};
        for (const Vector2 &corner : corners)
        {
            area.mMin = {std::min(area.mMin.x, corner.x - 1), std::min(area.mMin.y, corner.y - 1)};
            area.mMax = {std::max(area.mMax.x, corner.x + 1), std::max(area.mMax.y, corner.y + 1)};
        }
        Cover(area,
              [&](f32 x, f32 y)
              {
                  Vector4 colour = paint(x, y);
                  colour.w *= GetCoverage(GetDepthInside(corners, {x, y}));
                  return colour;
              });
    }

    template <class Paint>
    void FillBox(f32 left, f32 top, f32 right, f32 bottom, Paint &&paint)
    {
        Fill({{left, top}, {right, top}, {right, bottom}, {left, bottom}}, paint);
    }

    /// Adds a glow that is strongest in the middle.
    void Glow(const Vector2 &middle, f32 radius, const Vector4 &colour)
    {
        Cover({middle - Vector2{radius, radius}, middle + Vector2{radius, radius}},
              [&](f32 x, f32 y)
              {
                  const f32 nearness = ClampToUnit(1 - std::hypot(x - middle.x, y - middle.y) / radius);
                  return Vector4{colour.x, colour.y, colour.z, colour.w * nearness * nearness};
              });
    }

    Painting mPainting{ToTexel(kWhole.mMax.x, kWhole.mMin.x), ToTexel(kWhole.mMax.y, kWhole.mMin.y)};

private:
    struct Texels
    {
        u32 mLeft;
        u32 mTop;
        u32 mRight;
        u32 mBottom;
    };

    template <class PaintRow>
    static void ForEachRow(const Texels &texels, PaintRow &paintRow)
    {
        constexpr u32 kRowsInBatch = 32;
        const u32 rows = texels.mBottom - std::min(texels.mTop, texels.mBottom);
        ParallelFor(rows, kRowsInBatch, [&](u32 row) { paintRow(texels.mTop + row); });
    }

    static u32 ToTexel(f32 units, f32 origin)
    {
        return static_cast<u32>(std::fmax(units - origin, 0.0f) * kTexelsPerUnit + 0.5f);
    }
    static f32 ToUnits(u32 texel, f32 origin) { return origin + (static_cast<f32>(texel) + 0.5f) / kTexelsPerUnit; }
    static f32 GetCoverage(f32 depth) { return ClampToUnit(depth * kTexelsPerUnit + 0.5f); }

    static f32 GetDepthInside(std::initializer_list<Vector2> corners, const Vector2 &point)
    {
        f32 depth = 1;
        Vector2 before = *(corners.end() - 1);
        for (const Vector2 &corner : corners)
        {
            const Vector2 edge = corner - before;
            const Vector2 way = point - before;
            depth = std::min(depth, (edge.x * way.y - edge.y * way.x) / std::hypot(edge.x, edge.y));
            before = corner;
        }
        return depth;
    }

    Texels FindTexels(const Rect &area) const
    {
        return {ToTexel(area.mMin.x, kWhole.mMin.x),
                ToTexel(area.mMin.y, kWhole.mMin.y),
                std::min(ToTexel(area.mMax.x, kWhole.mMin.x), mPainting.GetWidth()),
                std::min(ToTexel(area.mMax.y, kWhole.mMin.y), mPainting.GetHeight())};
    }
};
}

/// Returns 1 where the sun has set, falling to 0 far away.
static f32 GetSunlight(f32 x, f32 y, f32 width, f32 height)
{
    const f32 across = (x - kSun.x) / width;
    const f32 up = (y - kSun.y) / height;
    const f32 root = 1 / (1 + (across * across + up * up) / 2);
    return root * root * root;
}

static Vector4 GetSkyColour(f32 x, f32 y)
{
    Vector4 colour = Mix(MakePaint(0x070B1E), MakePaint(0x222C54), SmoothStep(-200, 520, y));
    colour = Mix(colour, MakePaint(0x7A5478), 0.8f * GetSunlight(x, y, 620, 300));
    colour = Mix(colour, MakePaint(0xE8824E), GetSunlight(x, y, 480, 165));
    return Mix(colour, MakePaint(0xFFD48C), GetSunlight(x, y, 300, 95));
}

/// Long banks of clouds, flatter towards the horizon and lit from below.
static Vector4 GetCloudColour(f32 x, f32 y)
{
    const f32 distance = 900 / (640 - y);
    const f32 u = (x - 640) * distance / 620 + 20;
    const f32 density = GetCloudNoise(u, distance * 4.2f + x / 900, 5);
    const f32 lit = ClampToUnit(GetSunlight(x, y, 620, 330) * (1.7f - 1.6f * SmoothStep(0.5f, 0.72f, density)));
    Vector4 colour = Mix(MakePaint(0x1A1F3E), MakePaint(0xF29A68), lit * lit);
    colour.w = 0.8f * SmoothStep(0.5f, 0.72f, density) * SmoothStep(-60, 200, y) * SmoothStep(470, 400, y) *
               (0.3f + 0.7f * SmoothStep(300, 800, x));
    return colour;
}

static void PaintSky(Canvas &canvas, RandomState &random)
{
    canvas.Cover({kWhole.mMin, {kWhole.mMax.x, 560}}, GetSkyColour);
    for (u32 star = 0; star < 420; ++star)
    {
        const Vector2 place = {RandomFloatInRange(random, kWhole.mMin.x, kWhole.mMax.x),
                               RandomFloatInRange(random, kWhole.mMin.y, 260)};
        const f32 size = std::pow(RandomUnitFloat(random), 3.0f);
        canvas.Glow(place, 1.5f + 1.3f * size, MakePaint(0xE4EAFF, (0.3f + 0.7f * size) * SmoothStep(260, 0, place.y)));
    }
    constexpr Vector2 kMoon = {760, 112};
    canvas.Glow(kMoon, 90, MakePaint(0xB8C4F0, 0.12f));
    canvas.Cover({kMoon - Vector2{20, 20}, kMoon + Vector2{20, 20}},
                 [&](f32 x, f32 y)
                 {
                     const f32 disc = SmoothStep(17.5f, 16.5f, std::hypot(x - kMoon.x, y - kMoon.y));
                     const f32 lit = SmoothStep(16, 18, std::hypot(x - kMoon.x + 4.5f, y - kMoon.y + 4.5f));
                     return MakePaint(0xFBF1DC, disc * (0.03f + 0.95f * lit));
                 });
    canvas.Cover({{kWhole.mMin.x, -60}, {kWhole.mMax.x, 470}}, GetCloudColour);
}

/// Far mountains, paler with distance and with haze at their feet.
static void PaintRanges(Canvas &canvas)
{
    static constexpr struct
    {
        f32 mFoot;
        f32 mHeight;
        f32 mWidth; // of a mountain
        u32 mColour;
        u32 mLitColour;
    } kRanges[] = {
        {530, 130, 260, 0x1C2446, 0x9A6468}, {570, 130, 330, 0x151C39, 0x54405C}, {620, 130, 420, 0x0F152C, 0x2B2945}};
    for (const auto &range : kRanges)
    {
        canvas.FillBelow(
            [&](f32 x)
            { return range.mFoot - range.mHeight * GetCloudNoise(x / range.mWidth + 40, range.mFoot / 10, 6); },
            [&](f32 x, f32 y, f32 depth)
            {
                const f32 light = GetSunlight(x, y, 520, 400);
                const Vector4 rock = Mix(MakePaint(range.mColour), MakePaint(range.mLitColour), light);
                return Mix(
                    rock, Mix(MakePaint(0x232C50), MakePaint(0x7A6484), light), 0.6f * SmoothStep(0, 110, depth));
            });
    }
}

/// Masonry against the light. `shade`: 0 for the nearest.
static auto MakeStone(f32 shade)
{
    return [shade](f32 x, f32 y)
    {
        const i32 row = static_cast<i32>(y / 5);
        const f32 block = Scatter(static_cast<i32>(x / 9 + (row % 2 ? 0.5f : 0)), row);
        const Vector4 stone = Mix(MakePaint(0x111225), MakePaint(0x2A2340), shade);
        return Mix(stone, MakePaint(0x3A3450), 0.13f * block);
    };
}

static void PaintWall(Canvas &canvas, f32 left, f32 right, f32 top, f32 shade)
{
    constexpr f32 kMerlon = 7;
    const auto stone = MakeStone(shade);
    canvas.FillBox(left, top, right, top + 9, stone);
    const f32 gaps = std::round((right - left - kMerlon) / 12);
    for (f32 merlon = 0; merlon <= gaps; ++merlon)
    {
        const f32 x = left + (right - left - kMerlon) * merlon / gaps;
        canvas.FillBox(x, top - 7, x + kMerlon, top + 1, stone);
    }
    // The wall is thinner below the battlements and widens again towards the ground.
    canvas.Fill({{left, top + 8}, {right, top + 8}, {right - 4, top + 16}, {left + 4, top + 16}}, stone);
    canvas.Fill({{left + 4, top + 8}, {right - 4, top + 8}, {right, kFortBase + 30}, {left, kFortBase + 30}}, stone);
}

/// A house or a tower. `hip`: distance from the ridge's ends to the eaves' ends.
static void PaintHouse(Canvas &canvas, f32 left, f32 right, f32 eaves, f32 top, f32 hip, f32 shade)
{
    const auto stone = MakeStone(shade);
    canvas.FillBox(left + 5, eaves - 1, right - 5, kFortBase + 30, stone);
    canvas.Fill({{left, eaves}, {left + hip - 0.2f, top}, {right - hip + 0.2f, top}, {right, eaves}}, stone);
}

static void PaintWindow(Canvas &canvas, const Vector2 &middle, f32 width, f32 height)
{
    const f32 left = middle.x - width / 2;
    const f32 right = middle.x + width / 2;
    const f32 top = middle.y - height / 2;
    const f32 bottom = middle.y + height / 2;
    canvas.Glow(middle, 1.7f * height, MakePaint(0xF08A3C, 0.4f));
    canvas.Fill({{left, bottom},
                 {left, top + width * 0.6f},
                 {left + width * 0.2f, top + width * 0.22f},
                 {middle.x, top},
                 {right - width * 0.2f, top + width * 0.22f},
                 {right, top + width * 0.6f},
                 {right, bottom}},
                [&](f32, f32 y) { return Mix(MakePaint(0xE58838), MakePaint(0xFFDC96), SmoothStep(top, bottom, y)); });
}

static void PaintFort(Canvas &canvas)
{
    // The keep with its banner, and the hall.
    const auto stone = MakeStone(0.6f);
    canvas.FillBox(1046.3f, 150, 1047.8f, 200, stone);
    canvas.Fill({{1047, 152}, {1063, 154}, {1063, 164}, {1047, 165}}, stone);
    canvas.Fill({{1062, 154}, {1086, 162}, {1062, 164}}, stone);
    PaintHouse(canvas, 1008, 1086, 240, 192, 39, 0.6f);
    PaintHouse(canvas, 900, 1030, 366, 326, 26, 0.75f);
    canvas.FillBox(944, 312, 953, 330, MakeStone(0.75f));
    for (const Vector2 &window : {Vector2{936, 383}, {958, 383}, {980, 383}, {1036, 322}, Look::kFortLamps[2]})
    {
        PaintWindow(canvas, window, 6, 14);
    }

    // The ring wall, its corner towers and the gate.
    PaintWall(canvas, 770, 1190, 414, 0.3f);
    PaintHouse(canvas, 738, 794, 388, 336, 28, 0.1f);
    PaintHouse(canvas, 1156, 1218, 380, 322, 31, 0.1f);
    PaintWall(canvas, 836, 900, 396, 0.15f);
    PaintHouse(canvas, 808, 854, 372, 318, 23, 0);
    PaintHouse(canvas, 882, 928, 372, 318, 23, 0);
    for (const Vector2 &slit : {Vector2{766, 412}, {831, 398}, {1187, 404}})
    {
        PaintWindow(canvas, slit, 3, 11);
    }
    PaintWindow(canvas, {868, 459}, 22, 38);
    for (f32 bar = 860.5f; bar < 878; bar += 5)
    {
        canvas.FillBox(bar - 0.6f, 438, bar + 0.6f, 458, MakeStone(0));
    }
    canvas.FillBox(856, 452, 880, 453.2f, MakeStone(0));
    for (const Vector2 &lamp : {Look::kFortLamps[0], Look::kFortLamps[1]})
    {
        canvas.Glow(lamp, 4, MakePaint(0xFFF0C0));
    }
}

static void PaintFir(Canvas &canvas, f32 x, f32 foot, f32 height, const Vector4 &colour, RandomState &random)
{
    const auto paint = [&colour](f32, f32) { return colour; };
    const f32 top = foot - height;
    canvas.Fill({{x, top}, {x + height * 0.025f, foot + 4}, {x - height * 0.025f, foot + 4}}, paint);
    const f32 tiers = 5 + std::floor(height / 9);
    for (f32 tier = 1; tier <= tiers; ++tier)
    {
        const f32 y = top + height * 0.92f * tier / tiers;
        const f32 reach = height * 0.21f * tier / tiers;
        const f32 drop = height / tiers;
        const auto vary = [&random] { return RandomFloatInRange(random, 0.7f, 1.15f); };
        const f32 tip = std::fmax(y - 2.4f * drop, top);
        canvas.Fill({{x - 0.4f, tip}, {x + reach * vary(), y + drop * (vary() - 1)}, {x - 0.4f, y - drop / 2}}, paint);
        canvas.Fill({{x + 0.4f, tip}, {x + 0.4f, y - drop / 2}, {x - reach * vary(), y + drop * (vary() - 1)}}, paint);
    }
}

static f32 GetHillLine(f32 x)
{
    const f32 fall = 190 * SmoothStep(770, 400, x) + 34 * SmoothStep(745, 690, x) + 170 * SmoothStep(1190, 1640, x);
    return kFortBase - 2 + fall + (GetCloudNoise(x / 46, 3, 5) - 0.5f) * (5 + 34 * SmoothStep(0, 60, fall));
}

static f32 GetNearLine(f32 x)
{
    return 610 + 90 * SmoothStep(-200, 700, x) - 50 * SmoothStep(900, 1500, x) + 30 * GetCloudNoise(x / 150, 9, 6);
}

static void PaintLand(Canvas &canvas, RandomState &random)
{
    const Vector4 hill = MakePaint(0x0E1021);
    canvas.FillBelow(GetHillLine,
                     [&](f32 x, f32 y, f32 depth)
                     {
                         const f32 crags = GetCloudNoise(x / 34 + y / 70, y / 22, 4) * SmoothStep(0, 30, depth);
                         const Vector4 rock = Mix(hill, MakePaint(0x23233E), 0.55f * SmoothStep(0.45f, 0.8f, crags));
                         return Mix(rock, MakePaint(0x2B3054), 0.75f * SmoothStep(520, 720, y));
                     });
    canvas.Glow({868, 482}, 36, MakePaint(0xF08A3C, 0.22f));
    for (u32 tree = 0; tree < 46; ++tree)
    {
        const f32 x = tree % 3 == 0 ? RandomFloatInRange(random, 560, 712) : RandomFloatInRange(random, 1236, 1600);
        const f32 foot = GetHillLine(x) + 3;
        const Vector4 colour = Mix(hill, MakePaint(0x2B3054), 0.75f * SmoothStep(520, 720, foot));
        PaintFir(canvas, x, foot, RandomFloatInRange(random, 20, 46), colour, random);
    }

    const Vector4 near = MakePaint(0x06080F);
    canvas.FillBelow(GetNearLine, [&](f32, f32, f32) { return near; });
    for (u32 tree = 0; tree < 30; ++tree)
    {
        const f32 x = tree % 3 == 0 ? RandomFloatInRange(random, -320, -20) : RandomFloatInRange(random, 1090, 1600);
        const f32 size = 0.45f + 0.55f * SmoothStep(450, 800, std::fabs(x - 640));
        PaintFir(canvas, x, GetNearLine(x) + 6, size * RandomFloatInRange(random, 90, 220), near, random);
    }
}

static void Finish(Canvas &canvas)
{
    // Shade behind the texts, and black at the far ends for very wide screens.
    canvas.Cover(kWhole, [](f32 x, f32) { return MakePaint(0x080B1C, 0.5f * SmoothStep(760, 200, x)); });
    canvas.Cover(kWhole, [](f32 x, f32) { return MakePaint(0, SmoothStep(850, 960, std::fabs(x - 640))); });
    // A little grain hides colour banding in the sky.
    canvas.Cover(kWhole, [](f32 x, f32 y) { return MakePaint(0xFFFFFF, 0.006f * Scatter(i32(4 * x), i32(4 * y))); });
}

/// Cuts out the launcher's picture, with the fort on the left and room for buttons beside it.
static void AddLauncherPicture(DataSet &data, const Canvas &canvas)
{
    constexpr f32 kTexelsPerPixel = 2.33f;
    const Vector2 corner = (Vector2{722, 42} - kWhole.mMin) * kTexelsPerUnit;
    const std::vector<u8> picture = canvas.mPainting.MakePlainPicture(corner, kTexelsPerPixel, 499, 312);
    data.SetPlainFile("Launcher.ppm", picture);
}

void AddBackdrop(DataSet &data)
{
    RandomState random = {0x5EED1234, 0x9E3779B9};
    Canvas canvas;
    PaintSky(canvas, random);
    PaintRanges(canvas);
    PaintFort(canvas);
    PaintLand(canvas, random);
    AddLauncherPicture(data, canvas);
    Finish(canvas);
    // In its own file: the picture is large, and only the front end shows it.
    canvas.mPainting.Write(data.File(Names::kFrontEndPagesFile), Look::kFortTexture);
}
}
