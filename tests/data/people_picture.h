/*
 * Rasterises skinned meshes on the processor. Draw bends the corners of the things into their
 * poses, fills a depth map as seen from the sun, paints the ground and then the things against a
 * depth buffer, and shrinks the result into its rectangle of mPicture. The working buffers are
 * shared by these steps and start afresh with each Draw, while mPicture keeps what earlier calls
 * drew elsewhere. The first thing's body is the centre of the shadow map, so Draw needs at least
 * one thing. Places are in metres with y downwards and the ground at y = 0.
 */
#pragma once

// Draws characters without the game's renderer, so that their shapes and movements can be checked wherever tests run.
// Light comes from a low sun with shadows and from the sky; the ground has lines every half metre.

#include "core/maths/matrix.h"
#include "core/maths/scalar.h"
#include "data/people/body_pose.h"
#include "data/people/figure.h"
#include "tests/platform/picture.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
// Mesh, texture and plan are borrowed and must outlive the call to Draw; the pose is held by
// value.
struct Shown
{
    const FigureMesh *mMesh = nullptr;
    const FigureTexture *mTexture = nullptr;
    const BodyPlan *mPlan = nullptr; // null: a rigid thing, placed by the first joint
    PosedBody mBody;
};

struct Eye
{
    Vector3 mPlace = {0, -1.1f, 4};
    Vector3 mTarget = {0, -0.95f, 0};
    // Half the picture's height shows 1 / mZoom metres at a distance of one metre: at 4 metres, 4
    // / 2.6 or about 1.54.
    f32 mZoom = 2.6f;
};

class PeoplePicture
{
public:
    // Starts opaque white. Draw writes three bytes of a pixel, so the fourth stays 255.
    PeoplePicture(u32 width, u32 height) : mPicture{width, height, std::vector<u8>(size_t(width) * height * 4, 255)} {}

    /// Draws into a part of the picture.
    void Draw(u32 left, u32 top, u32 width, u32 height, const Eye &eye, const std::vector<Shown> &things)
    {
        // Renders at twice the width and height; the mean of each 2 x 2 block smooths the edges.
        constexpr u32 kFiner = 2;
        mWidth = width * kFiner;
        mHeight = height * kFiner;
        mPixels.assign(size_t(mWidth) * mHeight, {});
        mDepths.assign(mPixels.size(), 1e9f);
        mShadows.assign(size_t(kShadowSide) * kShadowSide, 1e9f);
        mView = MatrixFromDirection(eye.mTarget - eye.mPlace);
        mEye = eye;
        // The way the light travels, with positive y for down; Shade negates it to look towards
        // the sun.
        mSun = MatrixFromDirection({-0.55f, 0.62f, -0.75f});

        std::vector<std::vector<Corner>> corners;
        for (const Shown &thing : things)
        {
            corners.push_back(Bend(thing));
        }
        // The shadow map must be complete before anything is shaded, since ground and things both
        // read it.
        for (size_t i = 0; i < things.size(); ++i)
        {
            CastShadow(things[i], corners[i], things[0].mBody);
        }
        // Overwrites pixels without a depth test, so it has to come before the things.
        DrawGround(things[0].mBody);
        for (size_t i = 0; i < things.size(); ++i)
        {
            DrawThing(things[i], corners[i], things[0].mBody);
        }
        for (u32 y = 0; y < height; ++y)
        {
            for (u32 x = 0; x < width; ++x)
            {
                Vector3 sum;
                for (u32 i = 0; i < kFiner * kFiner; ++i)
                {
                    // For pixel (3, 5), i = 3 reads column 7 of row 11.
                    const Vector3 &pixel = mPixels[(y * kFiner + i / kFiner) * mWidth + x * kFiner + i % kFiner];
                    // Capped before the mean, or one bright highlight would swamp its block: 6
                    // beside three zeros gives 0.3 instead of 1.5.
                    sum += {std::min(pixel.x, 1.2f), std::min(pixel.y, 1.2f), std::min(pixel.z, 1.2f)};
                }
                // Nothing clips here: the rectangle must lie within the picture.
                u8 *out = &mPicture.mBytes[(size_t(top + y) * mPicture.mWidth + left + x) * 4];
                for (u32 channel = 0; channel < 3; ++channel)
                {
                    const f32 value = sum[channel] / (kFiner * kFiner);
                    // Light is summed linearly and encoded only now: 0.5 becomes 186, not 127.
                    out[channel] = static_cast<u8>(255 * std::pow(ClampToUnit(value), 1 / 2.2f));
                }
            }
        }
    }

    Picture mPicture;

private:
    static constexpr u32 kShadowSide = 512;
    static constexpr f32 kShadowMetres = 3.2f;

    struct Corner
    {
        Vector3 mPlace, mNormal, mTangent, mBinormal;
        Vector2 mUv;
    };

    // Blends the bones by weight: a vertex is taken relative to its joint in the plan, turned, and
    // moved to the posed joint. Directions are only turned, and blending can shorten them, so
    // Shade normalises them again.
    static std::vector<Corner> Bend(const Shown &thing)
    {
        std::vector<Corner> corners;
        for (const FigureVertex &vertex : thing.mMesh->mVertices)
        {
            Corner corner = {.mUv = vertex.mUv};
            for (u32 i = 0; i < kMaxBonesOfVertex; ++i)
            {
                const f32 weight = vertex.mSkin.mWeights[i];
                if (weight == 0)
                {
                    continue;
                }
                // A rigid thing ignores its bone numbers and turns about its own origin with joint
                // 0.
                const u32 bone = thing.mPlan ? vertex.mSkin.mBones[i] : 0;
                const Vector3 joint = thing.mPlan ? thing.mPlan->mJoints[bone] : Vector3();
                const auto turn = [&](const Vector3 &v)
                { return RotateVector3ByQuaternion(thing.mBody.mJoints[bone].mTurn, v) * weight; };
                corner.mPlace += turn(vertex.mPlace - joint) + thing.mBody.mJoints[bone].mPlace * weight;
                corner.mNormal += turn(vertex.mNormal);
                corner.mTangent += turn(vertex.mTangent);
                corner.mBinormal += turn(vertex.mBinormal);
            }
            corners.push_back(corner);
        }
        return corners;
    }

    // Blends the four nearest texels and repeats the texture beyond its edges. Colour is returned;
    // gloss and slope are overwritten.
    static Vector4 Sample(const FigureTexture &texture, const Vector2 &uv, f32 &gloss, Vector3 &slope)
    {
        // Wrapping by mask needs a side that is a power of two: with 256, column -1 becomes 255.
        const u32 mask = texture.mSide - 1;
        // Texel centres lie at halves, so uv 0.5 / 256 must give exactly 0.
        const f32 x = uv.x * static_cast<f32>(texture.mSide) - 0.5f;
        const f32 y = uv.y * static_cast<f32>(texture.mSide) - 0.5f;
        const auto column = static_cast<i32>(std::floor(x));
        const auto row = static_cast<i32>(std::floor(y));
        Vector4 colour;
        gloss = 0;
        slope = {};
        for (u32 i = 0; i < 4; ++i)
        {
            const f32 fx = x - static_cast<f32>(column);
            const f32 fy = y - static_cast<f32>(row);
            // Bit 0 of i picks the column, bit 1 the row: fx 0.25 and fy 0.5 give 0.375, 0.125,
            // 0.375, 0.125.
            const f32 weight = (i % 2 ? fx : 1 - fx) * (i / 2 ? fy : 1 - fy);
            const u32 texel =
                ((static_cast<u32>(row) + i / 2) & mask) * texture.mSide + ((static_cast<u32>(column) + i % 2) & mask);
            colour = colour + texture.mColours[texel] * weight;
            gloss += texture.mGloss[texel] * weight;
            slope += texture.mNormals[texel] * weight;
        }
        return colour;
    }

    /// Calls visit(x, y, weights) for each pixel in a triangle. z of the places: depth.
    template <class Visit>
    static void Fill(const Vector3 (&p)[3], u32 width, u32 height, Visit visit)
    {
        const f32 area = (p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y);
        // Seen edge-on, a triangle covers nothing, and the weights below would divide by zero.
        if (std::fabs(area) < 1e-9f)
        {
            return;
        }
        // Clamps before the conversion, since corners far off the screen may not fit an integer.
        const auto bound = [](f32 value, u32 most)
        { return static_cast<i32>(ClampValue(value, 0, static_cast<f32>(most))); };
        const i32 x0 = bound(std::min({p[0].x, p[1].x, p[2].x}), width);
        // The end is exclusive: a right edge at 7.6 gives 8, so column 7 with its centre at 7.5 is
        // still visited.
        const i32 x1 = bound(std::max({p[0].x, p[1].x, p[2].x}) + 1, width);
        const i32 y0 = bound(std::min({p[0].y, p[1].y, p[2].y}), height);
        const i32 y1 = bound(std::max({p[0].y, p[1].y, p[2].y}) + 1, height);
        for (i32 y = y0; y < y1; ++y)
        {
            for (i32 x = x0; x < x1; ++x)
            {
                const f32 px = static_cast<f32>(x) + 0.5f;
                const f32 py = static_cast<f32>(y) + 0.5f;
                f32 w[3];
                for (u32 i = 0; i < 3; ++i)
                {
                    const Vector3 &a = p[(i + 1) % 3];
                    const Vector3 &b = p[(i + 2) % 3];
                    // The weight of corner i comes from the triangle opposite it. Dividing by the
                    // signed area makes weights inside positive for either winding, so Fill itself
                    // culls nothing.
                    w[i] = ((a.x - px) * (b.y - py) - (b.x - px) * (a.y - py)) / area;
                }
                if (w[0] >= 0 && w[1] >= 0 && w[2] >= 0)
                {
                    visit(static_cast<u32>(x), static_cast<u32>(y), w);
                }
            }
        }
    }

    // Parallel projection, centred 0.9 metres above the first thing's joint 0. At 512 / 3.2 = 160
    // texels a metre, a point one metre to the side lands at 256 + 160 = 416; z stays in metres.
    Vector3 ToShadow(const Vector3 &place, const PosedBody &centre) const
    {
        const Vector3 from = ToLocal(mSun, place - centre.mJoints[0].mPlace - Vector3{0, -0.9f, 0});
        constexpr f32 kScale = kShadowSide / kShadowMetres;
        return {from.x * kScale + kShadowSide / 2, from.y * kScale + kShadowSide / 2, from.z};
    }

    void CastShadow(const Shown &thing, const std::vector<Corner> &corners, const PosedBody &centre)
    {
        for (const std::vector<u32> &group : thing.mMesh->mGroups)
        {
            for (size_t i = 0; i < group.size(); i += 3)
            {
                Vector3 p[3];
                for (u32 k = 0; k < 3; ++k)
                {
                    p[k] = ToShadow(corners[group[i + k]].mPlace, centre);
                }
                Fill(p,
                     kShadowSide,
                     kShadowSide,
                     [&](u32 x, u32 y, const f32 *w)
                     {
                         Vector2 uv;
                         for (u32 k = 0; k < 3; ++k)
                         {
                             uv = uv + corners[group[i + k]].mUv * w[k];
                         }
                         f32 gloss;
                         Vector3 slope;
                         // Cut-out parts of the texture let the sun through, as they let the eye
                         // through in Shade.
                         if (Sample(*thing.mTexture, uv, gloss, slope).w > 0.5f)
                         {
                             f32 &depth = mShadows[y * kShadowSide + x];
                             // Keeps what is nearest to the sun. Plain weights suffice for depth
                             // because the projection is parallel.
                             depth = std::min(depth, w[0] * p[0].z + w[1] * p[1].z + w[2] * p[2].z);
                         }
                     });
            }
        }
    }

    // The lit share of 3 x 3 texels, from 0 to 1, which softens shadow edges.
    f32 GetSunlight(const Vector3 &place, const PosedBody &centre) const
    {
        const Vector3 at = ToShadow(place, centre);
        f32 light = 0;
        for (i32 i = 0; i < 9; ++i)
        {
            const auto x = static_cast<i32>(at.x) + i % 3 - 1;
            const auto y = static_cast<i32>(at.y) + i / 3 - 1;
            const bool isInside = x >= 0 && y >= 0 && x < i32(kShadowSide) && y < i32(kShadowSide);
            // Outside the map counts as lit. The 2.5 cm margin keeps a surface from shadowing
            // itself: with 1.00 stored, a point at 1.02 is lit and one at 1.10 is not.
            light += !isInside || mShadows[static_cast<u32>(y) * kShadowSide + static_cast<u32>(x)] > at.z - 0.025f;
        }
        return light / 9;
    }

    Vector3 ToScreen(const Vector3 &place) const
    {
        const Vector3 from = ToLocal(mView, place - mEye.mPlace);
        // The lower limit prevents a division by zero or a flipped sign for places at or behind
        // the eye.
        const f32 scale = mEye.mZoom * static_cast<f32>(mHeight) / 2 / std::max(from.z, 0.05f);
        return {static_cast<f32>(mWidth) / 2 + from.x * scale, static_cast<f32>(mHeight) / 2 + from.y * scale, from.z};
    }

    void DrawGround(const PosedBody &centre)
    {
        for (u32 i = 0; i < mPixels.size(); ++i)
        {
            // Undoes the scale of ToScreen for a distance of one metre.
            const f32 scale = 2 / (mEye.mZoom * static_cast<f32>(mHeight));
            const f32 x = (static_cast<f32>(i % mWidth) + 0.5f - static_cast<f32>(mWidth) / 2) * scale;
            const f32 y = (static_cast<f32>(i / mWidth) + 0.5f - static_cast<f32>(mHeight) / 2) * scale;
            // With z = 1 in view space, a multiple of the ray is a depth like that of ToScreen, so
            // mDepths can compare ground and things.
            const Vector3 ray = ToWorld(mView, {x, y, 1});
            mPixels[i] = {0.16f, 0.17f, 0.24f};
            if (ray.y > 1e-3f)
            {
                // Where the ray meets y = 0: from -1.1 with ray.y 0.275, that is 4.
                const f32 far = -mEye.mPlace.y / ray.y;
                const Vector3 place = mEye.mPlace + ray * far;
                // Distance to the nearest multiple of half a metre: 1.3 gives 0.2.
                const f32 line =
                    std::min(std::fabs(std::remainder(place.x, 0.5f)), std::fabs(std::remainder(place.z, 0.5f)));
                const f32 shade = line < 0.006f ? 0.6f : 1;
                // Fades into the background colour, completely from 14 metres on.
                const f32 fog = ClampToUnit(far / 14);
                mDepths[i] = far;
                mPixels[i] =
                    LerpVector3(Vector3{0.34f, 0.25f, 0.2f} * (shade * (0.45f + 0.55f * GetSunlight(place, centre))),
                                mPixels[i],
                                fog);
            }
        }
    }

    void DrawThing(const Shown &thing, const std::vector<Corner> &corners, const PosedBody &centre)
    {
        for (const std::vector<u32> &group : thing.mMesh->mGroups)
        {
            for (size_t i = 0; i < group.size(); i += 3)
            {
                const Corner *c[3] = {&corners[group[i]], &corners[group[i + 1]], &corners[group[i + 2]]};
                const Vector3 p[3] = {ToScreen(c[0]->mPlace), ToScreen(c[1]->mPlace), ToScreen(c[2]->mPlace)};
                // Counter-clockwise from outside, on a screen whose y runs down.
                if ((p[1].x - p[0].x) * (p[2].y - p[0].y) - (p[2].x - p[0].x) * (p[1].y - p[0].y) > 0 ||
                    std::min({p[0].z, p[1].z, p[2].z}) < 0.1f)
                {
                    // A triangle with a corner too near is dropped whole, not clipped, so the
                    // limit in ToScreen never distorts what is drawn.
                    continue;
                }
                Fill(p, mWidth, mHeight, [&](u32 x, u32 y, const f32 *w) { Shade(thing, c, p, x, y, w, centre); });
            }
        }
    }

    void Shade(const Shown &thing, const Corner *const (&c)[3], const Vector3 (&p)[3], u32 x, u32 y, const f32 *screen,
               const PosedBody &centre)
    {
        f32 w[3];
        f32 sum = 0;
        for (u32 k = 0; k < 3; ++k)
        {
            // Screen weights are not linear in space, so they are divided by depth first. Halfway
            // between depths 2 and 4 the sum is 0.375, the depth 2.67 and the shares 2/3 and 1/3.
            w[k] = screen[k] / p[k].z;
            sum += w[k];
        }
        const f32 depth = 1 / sum;
        f32 &old = mDepths[y * mWidth + x];
        if (depth >= old)
        {
            return;
        }
        Corner at = {};
        for (u32 k = 0; k < 3; ++k)
        {
            const f32 share = w[k] * depth;
            at.mPlace += c[k]->mPlace * share;
            at.mNormal += c[k]->mNormal * share;
            at.mTangent += c[k]->mTangent * share;
            at.mBinormal += c[k]->mBinormal * share;
            at.mUv = at.mUv + c[k]->mUv * share;
        }
        f32 gloss;
        Vector3 slope;
        const Vector4 colour = Sample(*thing.mTexture, at.mUv, gloss, slope);
        if (colour.w < 0.5f)
        {
            return;
        }
        // Written only after the cut-out test, or holes would hide what is drawn behind them
        // later.
        old = depth;
        const Vector3 normal = Normalised(Normalised(at.mTangent) * slope.x + Normalised(at.mBinormal) * slope.y +
                                          Normalised(at.mNormal) * slope.z);
        const Vector3 toSun = -mSun.GetForward();
        const Vector3 toEye = Normalised(mEye.mPlace - at.mPlace);
        // Starts a centimetre off the surface, which also helps against self-shadowing.
        const f32 sunlight = GetSunlight(at.mPlace + normal * 0.01f, centre);
        const f32 facing = std::max(Dot3(normal, toSun), 0.0f) * sunlight;
        const f32 mirrored = std::pow(std::max(Dot3(normal, Normalised(toSun + toEye)), 0.0f), 12 + 50 * gloss);
        // Upwards is negative y: a normal of -1 gets the full bright sky, +1 the dim light from
        // below.
        const Vector3 sky = LerpVector3({0.2f, 0.2f, 0.24f}, {0.75f, 0.82f, 1.1f}, 0.5f - 0.5f * normal.y);
        const Vector3 light = sky + Vector3{3, 2.5f, 1.95f} * facing;
        // Gloss counts squared in the highlight: 0.5 leaves a factor of 0.2. Results may exceed 1
        // until Draw clamps them.
        mPixels[y * mWidth + x] = Vector3{colour.x * light.x, colour.y * light.y, colour.z * light.z} +
                                  Vector3{1, 0.85f, 0.7f} * (mirrored * sunlight * gloss * gloss * 0.8f);
    }

    Eye mEye;
    Matrix3 mView, mSun;
    // Size in the finer pixels, not those of mPicture.
    u32 mWidth = 0, mHeight = 0;
    std::vector<Vector3> mPixels;
    std::vector<f32> mDepths;
    std::vector<f32> mShadows;
};
}
