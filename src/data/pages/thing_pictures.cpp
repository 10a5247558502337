// Small pictures of everything that players can carry, and of the players, drawn from their models. Items are white and
// seen from the right. People are in colour and seen from the front.

#include "core/maths/scalar.h"
#include "data/data_set.h"
#include "data/fonts/painting.h"
#include "data/pages/hud_look.h"
#include "data/people/people.h"
#include "data/weapons/weapons.h"
#include "resources/chunks/chunk_file_writer.h"
#include "resources/data_names.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>
#include <string>

namespace Kovra
{
static constexpr u32 kSamples = 3; // samples across and down each texel

namespace
{
/// The result of drawing a model: depth and colour of each sample.
struct Sight
{
    Sight(u32 width, u32 height)
        : mWidth(width * kSamples), mHeight(height * kSamples), mDepths(mWidth * mHeight, -1e30f),
          mColours(mWidth * mHeight)
    {
    }

    u32 mWidth, mHeight;
    std::vector<f32> mDepths;                // larger is nearer to the viewer
    std::vector<Vector3> mColours;           // black: nothing there
    const FigureTexture *mTexture = nullptr; // null: white
};

struct Corner
{
    Vector2 mPlace; // in samples
    f32 mDepth;
    f32 mLight;
    Vector2 mUv = {};
};
}

/// Returns the texture's colour as the screen shows it.
static Vector3 GetColour(const FigureTexture &texture, const Vector2 &uv)
{
    const auto toTexel = [&](f32 part)
    { return std::min(static_cast<u32>(ClampToUnit(part) * static_cast<f32>(texture.mSide)), texture.mSide - 1); };
    const Vector4 &colour = texture.mColours[toTexel(uv.y) * texture.mSide + toTexel(uv.x)];
    const auto toScreen = [](f32 part) { return std::pow(ClampValue(part, 0.001f, 1), 1 / 2.2f); };
    return {toScreen(colour.x), toScreen(colour.y), toScreen(colour.z)};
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
                const f32 light = first * a.mLight + second * b.mLight + third * c.mLight;
                const Vector2 uv = a.mUv * first + b.mUv * second + c.mUv * third;
                sight.mColours[y * sight.mWidth + x] =
                    (sight.mTexture ? GetColour(*sight.mTexture, uv) : Vector3{1, 1, 1}) * light;
            }
        }
    }
}

template <class Project>
static void DrawMesh(Sight &sight, const FigureMesh &mesh, const Project &project)
{
    for (const std::vector<u32> &group : mesh.mGroups)
    {
        for (u32 i = 0; i + 2 < group.size(); i += 3)
        {
            DrawTriangle(sight, project(group[i]), project(group[i + 1]), project(group[i + 2]));
        }
    }
}

/// Draws the mesh from the side. isAtRight: its end touches the right edge, otherwise it is centred.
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
    DrawMesh(sight, mesh, project);
    return sight;
}

/// Draws head and shoulders, turned slightly to the side.
static Sight LookAtFace(const FigureMesh &mesh, const FigureTexture &texture, u32 side)
{
    constexpr f32 kHeight = 0.46f, kAbove = 0.03f, kTurn = 0.45f; // metres, radians
    f32 top = 0;
    for (const FigureVertex &vertex : mesh.mVertices)
    {
        top = std::min(top, vertex.mPlace.y);
    }
    Sight sight(side, side);
    sight.mTexture = &texture;
    const f32 scale = static_cast<f32>(sight.mHeight) / kHeight;
    const auto turn = [](const Vector3 &way)
    {
        return Vector3{way.x * std::cos(kTurn) - way.z * std::sin(kTurn),
                       way.y,
                       way.x * std::sin(kTurn) + way.z * std::cos(kTurn)};
    };
    DrawMesh(sight,
             mesh,
             [&](u32 index)
             {
                 const FigureVertex &vertex = mesh.mVertices[index];
                 const Vector3 place = turn(vertex.mPlace), normal = turn(vertex.mNormal);
                 const f32 light = 0.35f * normal.x - 0.45f * normal.y + 0.5f * normal.z;
                 return Corner{{place.x * scale + static_cast<f32>(sight.mWidth) / 2, (place.y - top + kAbove) * scale},
                               place.z,
                               ClampValue(0.95f + 0.5f * light, 0.5f, 1.2f),
                               vertex.mUv};
             });
    return sight;
}

/// Writes the picture with a dark rim, like all signs of the HUD.
static void WriteThing(DataSet &data, const std::string &name, const Sight &sight)
{
    constexpr i32 kRim = 4; // texels
    const i32 width = static_cast<i32>(sight.mWidth / kSamples), height = static_cast<i32>(sight.mHeight / kSamples);
    std::vector<f32> covers(static_cast<u32>(width * height));
    std::vector<Vector3> colours(covers.size());
    for (u32 i = 0; i < sight.mColours.size(); ++i)
    {
        const u32 texel = i / sight.mWidth / kSamples * static_cast<u32>(width) + i % sight.mWidth / kSamples;
        covers[texel] += sight.mColours[i].x > 0 ? 1.0f / (kSamples * kSamples) : 0;
        colours[texel] += sight.mColours[i] * (1.0f / (kSamples * kSamples));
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
            const Vector3 colour = covers[texel] > 0 ? colours[texel] * (1 / covers[texel]) : Vector3();
            painting.Blend(static_cast<u32>(x), static_cast<u32>(y), {0, 0, 0, 0.7f * rim + 0.0001f});
            painting.Blend(static_cast<u32>(x), static_cast<u32>(y), {colour.x, colour.y, colour.z, 1}, covers[texel]);
        }
    }
    const std::string texture = HUDLook::kThings + name + ".dds";
    const auto right = static_cast<f32>(width), bottom = static_cast<f32>(height);
    const TextureTileData tile = {name.c_str(), 0, 0, right, bottom}; // kill feeds find it by name alone
    painting.Write(data.File(Names::kMenuTexturesFile), texture.c_str());
    WriteTextureTileChunk(data.File(Names::kMenuTexturesFile), texture.c_str(), right, bottom, {&tile, 1});
}

/// Writes the faces under the names of their models.
static void WriteFaces(DataSet &data)
{
    Figure soldier = MakeSoldier();
    soldier.Pack(512);
    const FigureTexture texture = soldier.PaintTexture();
    for (u32 variant = 0; variant < kSoldierVariants; ++variant)
    {
        const std::string name = variant ? "soldier_" + std::to_string(variant) : "soldier";
        WriteThing(data, name, LookAtFace(soldier.MakeMesh(1, variant), texture, 64));
    }
}

void AddThingPictures(DataSet &data)
{
    WriteFaces(data);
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
