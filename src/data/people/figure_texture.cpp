/*
 * Lays out a figure's parts in one square texture and paints them. Pack finds the highest density
 * at which TryPack can place every rectangle, in steps of 2 %. PaintTexture then builds a
 * LightGrid from the solid parts, lets PaintPart fill colours, gloss and heights in parallel, and
 * finally derives the normals from the heights. Pack has to run after the last part is added and
 * before painting, which uses its rectangles, texture side and density.
 */
#include "data/people/figure.h"

#include "core/maths/scalar.h"
#include "core/threads/parallel_for.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
constexpr u32 kBorder = 2; // texels around a part, painted like its rim

/// The figure as a grid of small cubes, fine enough to tell how much light reaches a place.
class LightGrid
{
public:
    explicit LightGrid(const FigureMesh &mesh);

    /// Returns 0 to 1.
    f32 GetOpenness(const Vector3 &place, const Vector3 &normal) const;

private:
    static constexpr f32 kCell = 0.02f; // metres
    // The grid covers 1.92 m by 2.56 m by 1.28 m. As y points down, it reaches from 2.4 m above
    // the origin to 0.16 m below it.
    static constexpr i32 kSize[3] = {96, 128, 64};
    static constexpr Vector3 kCorner = {-0.96f, -2.4f, -0.64f};

    i32 FindCell(const Vector3 &place) const
    {
        i32 cell = 0;
        for (u32 axis = 0; axis < 3; ++axis)
        {
            const auto index = static_cast<i32>((place[axis] - kCorner[axis]) / kCell);
            if (index < 0 || index >= kSize[axis])
            {
                return -1;
            }
            // The z index varies fastest: the indices 1, 2, 3 give (1 * 128 + 2) * 64 + 3 = 8323.
            // Callers must check for -1, which means outside the grid.
            cell = cell * kSize[axis] + index;
        }
        return cell;
    }

    std::vector<u8> mCells;
};

LightGrid::LightGrid(const FigureMesh &mesh) : mCells(kSize[0] * kSize[1] * kSize[2])
{
    for (const std::vector<u32> &group : mesh.mGroups)
    {
        for (size_t i = 0; i < group.size(); i += 3)
        {
            const Vector3 &a = mesh.mVertices[group[i]].mPlace;
            const Vector3 ab = mesh.mVertices[group[i + 1]].mPlace - a;
            const Vector3 ac = mesh.mVertices[group[i + 2]].mPlace - a;
            // Samples along the edges lie less than 0.7 of a cell apart, so that a triangle leaves
            // no holes for rays to slip through. A longest edge of 0.1 m gives 0.1 / 0.014 = 7,
            // plus 1, so 8 steps.
            const auto steps =
                static_cast<i32>(std::max({Length3(ab), Length3(ac), Length3(ab - ac)}) / (0.7f * kCell)) + 1;
            for (i32 j = 0; j <= steps; ++j)
            {
                for (i32 k = 0; j + k <= steps; ++k)
                {
                    const f32 share = 1 / static_cast<f32>(steps);
                    const i32 cell =
                        FindCell(a + ab * (static_cast<f32>(j) * share) + ac * (static_cast<f32>(k) * share));
                    if (cell >= 0)
                    {
                        mCells[static_cast<u32>(cell)] = 1;
                    }
                }
            }
        }
    }
}

f32 LightGrid::GetOpenness(const Vector3 &place, const Vector3 &normal) const
{
    constexpr u32 kRays = 56;
    constexpr f32 kGoldenAngle = 2.399963f;
    constexpr f32 kReach = 0.4f;
    f32 sum = 0;
    f32 open = 0;
    for (u32 ray = 0; ray < kRays; ++ray)
    {
        // The rays form a spiral from top to bottom that spreads them evenly over the sphere. It
        // is the same for each call, so results can be repeated.
        const f32 height = 1 - (2 * static_cast<f32>(ray) + 1) / kRays;
        const f32 radius = std::sqrt(1 - height * height);
        const f32 angle = static_cast<f32>(ray) * kGoldenAngle;
        const Vector3 way = {radius * std::cos(angle), -height, radius * std::sin(angle)};
        const f32 cosine = Dot3(way, normal);
        if (cosine < 0.25f)
        {
            continue;
        }
        const f32 weight = cosine * (1.4f + height); // most light comes from the sky
        sum += weight;
        // A slanting ray needs a longer way to rise clear of its own surface: it starts at 0.034 m
        // when it follows the normal, but at 0.1 m when the cosine is 0.25.
        f32 at = 0.012f + 0.022f / cosine; // start beyond the cells of the surface itself
        while (at < kReach)
        {
            const i32 cell = FindCell(place + normal * 0.008f + way * at);
            if (cell >= 0 && mCells[static_cast<u32>(cell)])
            {
                break;
            }
            at += kCell;
        }
        // A ray stopped halfway, at 0.2 m, counts as half open. Places outside the grid block
        // nothing. The limit of 1 is needed because the last step can pass kReach.
        open += weight * std::min(at / kReach, 1.0f);
    }
    // With no usable ray, as for a normal of length 0, the place counts as fully open.
    return sum > 0 ? open / sum : 1;
}

bool Figure::TryPack(f32 texelsPerMetre)
{
    std::vector<u32> order;
    for (u32 i = 0; i < mParts.size(); ++i)
    {
        const FigurePart &part = mParts[i];
        const f32 scale = texelsPerMetre * part.mTexelScale;
        mRects[i].mWidth = std::max(4u, static_cast<u32>(part.mSurface.GetGirth() * scale));
        mRects[i].mHeight = std::max(4u, static_cast<u32>(part.mSurface.GetLength() * scale));
        order.push_back(i);
    }
    // Tall parts go first, as they are the hardest to place. Equal heights are ordered by index,
    // so the layout is the same on each run.
    std::sort(order.begin(),
              order.end(),
              [&](u32 a, u32 b)
              { return mRects[a].mHeight != mRects[b].mHeight ? mRects[a].mHeight > mRects[b].mHeight : a < b; });
    std::vector<u32> skyline(mTextureSide); // the lowest free row of each column
    for (const u32 index : order)
    {
        TextureRect &rect = mRects[index];
        const u32 width = rect.mWidth + 2 * kBorder;
        const u32 height = rect.mHeight + 2 * kBorder;
        // The lowest place wins, and the leftmost among equals. If the part is wider than the
        // texture, bestY stays at the texture side and the check below fails.
        u32 bestX = 0;
        u32 bestY = mTextureSide;
        for (u32 x = 0; x + width <= mTextureSide; x += 4)
        {
            const u32 y = *std::max_element(skyline.begin() + x, skyline.begin() + x + width);
            if (y < bestY)
            {
                bestX = x;
                bestY = y;
            }
        }
        if (bestY + height > mTextureSide)
        {
            return false;
        }
        // The whole width rises to the new top, so gaps under the part are lost. On failure the
        // rectangles are left half placed, and the next attempt overwrites them.
        std::fill_n(skyline.begin() + bestX, width, bestY + height);
        rect.mX = bestX + kBorder;
        rect.mY = bestY + kBorder;
    }
    return true;
}

// Starts at one metre per texture side. The loop ends only on success, so the texture must have
// room for all parts at their least size, 8 by 8 texels with borders.
void Figure::Pack(u32 textureSide)
{
    mTextureSide = textureSide;
    mRects.resize(mParts.size());
    mTexelsPerMetre = static_cast<f32>(textureSide);
    while (!TryPack(mTexelsPerMetre))
    {
        mTexelsPerMetre *= 0.98f;
    }
}

// Writes to the part's own rectangle and border only. As these don't overlap, many parts can be
// painted at once without locks.
void Figure::PaintPart(FigureTexture &texture, std::vector<f32> &heights, const FigurePart &part,
                       const TextureRect &rect, const LightGrid &light) const
{
    // Positions and light are calculated at a few points and interpolated between them.
    const u32 columns = std::max(part.mSegments, 8u);
    const std::vector<f32> rows = part.mSurface.FindRows(std::max(part.mRows, 6u));
    struct Knot
    {
        Vector3 mPlace, mNormal;
        f32 mOpenness;
    };
    std::vector<Knot> knots;
    for (u32 i = 0; i < (columns + 1) * rows.size(); ++i)
    {
        const SurfacePoint point = part.mSurface.Find(static_cast<f32>(i % (columns + 1)) / static_cast<f32>(columns),
                                                      rows[i / (columns + 1)]);
        knots.push_back({point.mPlace, point.mNormal, light.GetOpenness(point.mPlace, point.mNormal)});
    }
    const f32 girth = part.mSurface.GetGirth();
    const f32 length = part.mSurface.GetLength();
    u32 row = 0;
    for (u32 y = 0; y < rect.mHeight + 2 * kBorder; ++y)
    {
        // Samples at the middle of the texel. With a height of 100, row 2 gives 0.005, while rows
        // 0 and 1 are clamped to 0 and so repeat the rim.
        const f32 v = ClampToUnit((static_cast<f32>(y) - kBorder + 0.5f) / static_cast<f32>(rect.mHeight));
        // v grows with y, so the search goes on from the last row. The first condition keeps row +
        // 1 valid at the end.
        while (row + 2 < rows.size() && rows[row + 1] < v)
        {
            ++row;
        }
        const f32 along = (v - rows[row]) / (rows[row + 1] - rows[row]);
        for (u32 x = 0; x < rect.mWidth + 2 * kBorder; ++x)
        {
            const f32 u = ClampToUnit((static_cast<f32>(x) - kBorder + 0.5f) / static_cast<f32>(rect.mWidth));
            const u32 column = std::min(static_cast<u32>(u * static_cast<f32>(columns)), columns - 1);
            const f32 across = u * static_cast<f32>(columns) - static_cast<f32>(column);
            const Knot *corner = &knots[row * (columns + 1) + column];
            const Knot *below = corner + columns + 1;
            const auto mix = [&](auto member)
            {
                return (corner[0].*member * (1 - across) + corner[1].*member * across) * (1 - along) +
                       (below[0].*member * (1 - across) + below[1].*member * across) * along;
            };
            const Vector3 place = mix(&Knot::mPlace);
            const Paint paint = part.mPaint({place,
                                             Normalised(mix(&Knot::mNormal)),
                                             u,
                                             v,
                                             u * girth,
                                             v * length,
                                             girth,
                                             length,
                                             mix(&Knot::mOpenness),
                                             mCarriedAt - place.y});
            const f32 open = mix(&Knot::mOpenness);
            const u32 texel = (rect.mY - kBorder + y) * texture.mSide + rect.mX - kBorder + x;
            // Bakes the shade into colour and gloss. At an openness of 0.5 the colour is scaled by
            // 0.2 + 0.8 * 0.42 = 0.54 and the gloss by 0.7.
            const Vector3 colour = paint.mColour * (0.2f + 0.8f * std::pow(open, 1.25f));
            texture.mColours[texel] = {colour.x, colour.y, colour.z, paint.mAlpha};
            texture.mGloss[texel] = paint.mGloss * (0.4f + 0.6f * open);
            heights[texel] = paint.mHeight * 0.001f;
        }
    }
}

FigureTexture Figure::PaintTexture() const
{
    FigureTexture texture = {.mSide = mTextureSide};
    const u32 texels = mTextureSide * mTextureSide;
    texture.mColours.resize(texels, {0.1f, 0.09f, 0.08f, 1});
    texture.mNormals.resize(texels, {0, 0, 1});
    texture.mGloss.resize(texels);
    std::vector<f32> heights(texels);

    Figure solid(mPlan);
    for (const FigurePart &part : mParts)
    {
        // Thin parts cast no shade, nor do parts that some variants lack, as their shadow would
        // remain where the part is missing.
        if (!part.mIsThin && part.mVariants == ~0u)
        {
            solid.Add(part);
        }
    }
    // solid is never packed, but MakeMesh needs one rectangle per part and a texture side to
    // divide by. The grid ignores the resulting texture coordinates.
    solid.mTextureSide = mTextureSide;
    solid.mRects.resize(solid.mParts.size());
    const LightGrid light(solid.MakeMesh(0.6f));
    ParallelFor(
        static_cast<u32>(mParts.size()), 1, [&](u32 i) { PaintPart(texture, heights, mParts[i], mRects[i], light); });

    const auto slope = [&](u32 before, u32 after)
    {
        constexpr f32 kSteepest = 1.5f;
        // Height difference over two texels, as metres per metre: 1 mm at 500 texels per metre
        // gives 0.001 * 0.5 * 500 = 0.25.
        return ClampValue((heights[before] - heights[after]) * 0.5f * mTexelsPerMetre, -kSteepest, kSteepest);
    };
    // Wraps neighbours around the edges of the texture, which works only if its side is a power of
    // two.
    const u32 mask = mTextureSide - 1;
    const auto turn = [&](u32 texel)
    {
        const u32 x = texel & mask;
        const u32 y = texel / mTextureSide;
        const u32 row = y * mTextureSide;
        texture.mNormals[texel] =
            Normalised({slope(row + ((x - 1) & mask), row + ((x + 1) & mask)),
                        slope(((y - 1) & mask) * mTextureSide + x, ((y + 1) & mask) * mTextureSide + x),
                        1});
    };
    ParallelFor(texels, 4096, turn);
    return texture;
}
}
