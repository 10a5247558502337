// Small pictures of all that somebody can carry: the models themselves, seen from their right side.

#include "core/maths/geometry.h"
#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/pages/hud_look.h"
#include "data/weapons/weapons.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace Kovra
{
static constexpr u32 kSamples = 3; // across and down in a texel

namespace
{
/// What is seen at each sample.
struct Sight
{
    Sight(u32 width, u32 height)
        : mWidth(width * kSamples), mHeight(height * kSamples), mDepths(mWidth * mHeight, -1e30f),
          mLights(mWidth * mHeight)
    {
    }

    u32 mWidth, mHeight;
    std::vector<f32> mDepths; // towards the viewer
    std::vector<f32> mLights; // 0: nothing is there
};

struct Corner
{
    Vector2 mPlace; // samples
    f32 mDepth;
    f32 mLight;
};
}

static f32 CrossTurn(const Vector2 &a, const Vector2 &b, const Vector2 &c)
{
    return (b.x - a.x) * (c.y - a.y) - (b.y - a.y) * (c.x - a.x);
}

static void DrawTriangle(Sight &sight, const Corner &a, const Corner &b, const Corner &c)
{
    const f32 area = CrossTurn(a.mPlace, b.mPlace, c.mPlace);
    if (area == 0)
    {
        return;
    }
    const auto [left, right] = std::minmax({a.mPlace.x, b.mPlace.x, c.mPlace.x});
    const auto [top, bottom] = std::minmax({a.mPlace.y, b.mPlace.y, c.mPlace.y});
    const u32 endX = std::min(sight.mWidth, static_cast<u32>(std::max(right + 1, 0.0f)));
    const u32 endY = std::min(sight.mHeight, static_cast<u32>(std::max(bottom + 1, 0.0f)));
    for (u32 y = static_cast<u32>(std::max(top, 0.0f)); y < endY; ++y)
    {
        for (u32 x = static_cast<u32>(std::max(left, 0.0f)); x < endX; ++x)
        {
            const Vector2 place = {static_cast<f32>(x) + 0.5f, static_cast<f32>(y) + 0.5f};
            const f32 first = CrossTurn(b.mPlace, c.mPlace, place) / area;
            const f32 second = CrossTurn(c.mPlace, a.mPlace, place) / area;
            const f32 third = 1 - first - second;
            const f32 depth = first * a.mDepth + second * b.mDepth + third * c.mDepth;
            f32 &nearest = sight.mDepths[y * sight.mWidth + x];
            if (first >= 0 && second >= 0 && third >= 0 && depth > nearest)
            {
                nearest = depth;
                sight.mLights[y * sight.mWidth + x] = first * a.mLight + second * b.mLight + third * c.mLight;
            }
        }
    }
}

/// isAtRight: its end lies at the right edge, else in the middle.
static Sight LookAt(const FigureMesh &mesh, u32 width, u32 height, f32 mostTexelsPerMetre, bool isAtRight)
{
    constexpr f32 kMargin = 5; // texels, for the rim
    Vector2 least = {1e30f, 1e30f}, most = {-1e30f, -1e30f};
    for (const FigureVertex &vertex : mesh.mVertices)
    {
        least = {std::min(least.x, vertex.mPlace.z), std::min(least.y, vertex.mPlace.y)};
        most = {std::max(most.x, vertex.mPlace.z), std::max(most.y, vertex.mPlace.y)};
    }
    const Vector2 room = {static_cast<f32>(width) - 2 * kMargin, static_cast<f32>(height) - 2 * kMargin};
    const f32 scale =
        std::min({room.x / (most.x - least.x), room.y / (most.y - least.y), mostTexelsPerMetre}) * kSamples;
    Vector2 middle = (least + most) * 0.5f;
    if (isAtRight)
    {
        middle.x = most.x - room.x / 2 * kSamples / scale;
    }
    Sight sight(width, height);
    const auto project = [&](u32 index)
    {
        const FigureVertex &vertex = mesh.mVertices[index];
        const f32 light = 0.3f * vertex.mNormal.x - 0.75f * vertex.mNormal.y + 0.2f * vertex.mNormal.z;
        return Corner{{(vertex.mPlace.z - middle.x) * scale + static_cast<f32>(sight.mWidth) / 2,
                       (vertex.mPlace.y - middle.y) * scale + static_cast<f32>(sight.mHeight) / 2},
                      vertex.mPlace.x,
                      ClampValue(0.68f + 0.42f * light, 0.35f, 1)};
    };
    for (const std::vector<u32> &group : mesh.mGroups)
    {
        for (u32 i = 0; i + 2 < group.size(); i += 3)
        {
            DrawTriangle(sight, project(group[i]), project(group[i + 1]), project(group[i + 2]));
        }
    }
    return sight;
}

/// With a dark rim, like all signs of the HUD.
static void WriteThing(DataSet &data, const std::string &name, const Sight &sight)
{
    constexpr i32 kRim = 4; // texels
    const i32 width = static_cast<i32>(sight.mWidth / kSamples), height = static_cast<i32>(sight.mHeight / kSamples);
    std::vector<f32> covers(static_cast<u32>(width * height)), lights(covers.size());
    for (u32 i = 0; i < sight.mLights.size(); ++i)
    {
        const u32 texel = i / sight.mWidth / kSamples * static_cast<u32>(width) + i % sight.mWidth / kSamples;
        covers[texel] += sight.mLights[i] > 0 ? 1.0f / (kSamples * kSamples) : 0;
        lights[texel] += sight.mLights[i] / (kSamples * kSamples);
    }
    Painting painting(static_cast<u32>(width), static_cast<u32>(height));
    for (i32 y = 0; y < height; ++y)
    {
        for (i32 x = 0; x < width; ++x)
        {
            f32 rim = 0;
            for (i32 row = std::max(y - kRim, 0); row <= std::min(y + kRim, height - 1); ++row)
            {
                for (i32 column = std::max(x - kRim, 0); column <= std::min(x + kRim, width - 1); ++column)
                {
                    const f32 distance = std::hypot(static_cast<f32>(row - y), static_cast<f32>(column - x));
                    rim = std::max(rim, covers[static_cast<u32>(row * width + column)] * (1 - distance / kRim));
                }
            }
            const u32 texel = static_cast<u32>(y * width + x);
            const f32 light = covers[texel] > 0 ? lights[texel] / covers[texel] : 0;
            painting.Blend(static_cast<u32>(x), static_cast<u32>(y), {0, 0, 0, 0.7f * rim + 0.0001f});
            painting.Blend(static_cast<u32>(x), static_cast<u32>(y), {light, light, light, 1}, covers[texel]);
        }
    }
    const std::string texture = HUDLook::kThings + name + ".dds";
    const auto right = static_cast<f32>(width), bottom = static_cast<f32>(height);
    const TextureTileData tile = {name.c_str(), 0, 0, right, bottom}; // lists of kills know it by its name alone
    painting.Write(data.File(Names::kMenuTexturesFile), texture.c_str());
    WriteTextureTileChunk(data.File(Names::kMenuTexturesFile), texture.c_str(), right, bottom, {&tile, 1});
}

void AddThingPictures(DataSet &data)
{
    struct Row
    {
        const char *mName; // as the HUD knows it
        Figure mFigure;
    };
    Row weapons[] = {{"rifle", MakeRifle()},
                     {"pistol", MakePistol()},
                     {"submachine_gun", MakeSubmachineGun()},
                     {"shotgun", MakeShotgun()},
                     {"machine_gun", MakeMachineGun()}};
    for (Row &row : weapons)
    {
        row.mFigure.Pack(64);
        WriteThing(data, row.mName, LookAt(row.mFigure.MakeMesh(1), 256, 80, 330, true));
    }
    Row items[] = {{"grenade", MakeGrenade()},
                   {"mine", MakeMine()},
                   {"tripmine", MakeMine()},
                   {"satchel", MakeSatchel()},
                   {"bandage", MakeBandage()}};
    for (Row &row : items)
    {
        row.mFigure.Pack(64);
        WriteThing(data, row.mName, LookAt(row.mFigure.MakeMesh(1), 64, 64, 1000, false));
    }
}
}
