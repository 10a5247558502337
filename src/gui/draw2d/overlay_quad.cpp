/*
 * Builds the GUI's quads and queues them for the 2D batch. The setters fill the corners in one
 * shared order, and the functions for rectangles and tiles use them before they submit.
 * SubmitClippedQuad turns a quad into an outline of corners, cuts it at the four sides of the clip
 * rectangle and submits the rest as new quads, with texture coordinates and colours mixed along
 * the cut edges. FillScreen also flushes the batch, whereas the other drawing functions leave that
 * to the caller.
 */
#include "gui/draw2d/overlay_quad.h"

#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
namespace
{
// Colours are kept as floats from 0 to 255, lowest byte first, so that they can be mixed without
// losing fractions.
struct Corner
{
    f32 mPlace[2]; // pixels
    f32 mU;
    f32 mV;
    f32 mColour[4];
};

/// The visible part of a quad. Each side of the rectangle adds at most one corner.
struct Outline
{
    // Four corners of the quad plus one for each of the four cuts.
    Corner mCorners[8];
    u32 mCount = 0;
};
}

// Corners go round the quad: top left, top right, bottom right, bottom left. Positions, texture
// coordinates and colours must keep to this same order.
void SetOverlayQuadRect(OverlayQuad &quad, f32 x, f32 y, f32 width, f32 height)
{
    quad.mX[0] = quad.mX[3] = x;
    quad.mX[1] = quad.mX[2] = x + width;
    quad.mY[0] = quad.mY[1] = y;
    quad.mY[2] = quad.mY[3] = y + height;
}

void SetOverlayQuadRotated(OverlayQuad &quad, f32 centreX, f32 centreY, f32 width, f32 height, f32 angle)
{
    const f32 sine = std::sin(angle);
    const f32 cosine = std::cos(angle);
    // Built around the origin first, because the rotation below turns about (0, 0); the centre is
    // added afterwards.
    SetOverlayQuadRect(quad, -width / 2, -height / 2, width, height);
    for (u32 corner = 0; corner < 4; ++corner)
    {
        // Both old coordinates are needed for both new ones, so they are copied before mX is
        // overwritten. At a quarter turn (10, 0) becomes (0, 10), which is clockwise because y
        // points down.
        const f32 x = quad.mX[corner];
        const f32 y = quad.mY[corner];
        quad.mX[corner] = x * cosine - y * sine + centreX;
        quad.mY[corner] = y * cosine + x * sine + centreY;
    }
}

void SetOverlayQuadUV(OverlayQuad &quad, f32 u, f32 v, f32 width, f32 height)
{
    quad.mU[0] = quad.mU[3] = u;
    quad.mU[1] = quad.mU[2] = u + width;
    quad.mV[0] = quad.mV[1] = v;
    quad.mV[2] = quad.mV[3] = v + height;
}

void SetOverlayQuadCornerColours(OverlayQuad &quad, u32 topLeft, u32 topRight, u32 bottomLeft, u32 bottomRight)
{
    quad.mColours[0] = topLeft;
    quad.mColours[1] = topRight;
    // The arguments come row by row, but the corners go round the quad, so the bottom two change
    // places.
    quad.mColours[2] = bottomRight;
    quad.mColours[3] = bottomLeft;
    quad.mHasCornerColours = true;
}

// Tests the bounds of each axis separately. A rotated quad close to a corner of the picture can
// therefore pass although none of it is visible; touching the edge passes too.
bool IsOverlayQuadOnScreen(const OverlayQuad &quad)
{
    const auto isWithin = [](const f32(&places)[4], f32 size)
    {
        const auto [lowest, highest] = std::minmax_element(places, places + 4);
        return *highest >= 0 && *lowest <= size;
    };
    const PictureSize size = GetPictureSize();
    return isWithin(quad.mX, size.mWidth) && isWithin(quad.mY, size.mHeight);
}

static Corner MixCorners(const Corner &from, const Corner &to, f32 part)
{
    const auto mix = [part](f32 a, f32 b) { return a + (b - a) * part; };
    Corner mixed{{mix(from.mPlace[0], to.mPlace[0]), mix(from.mPlace[1], to.mPlace[1])},
                 mix(from.mU, to.mU),
                 mix(from.mV, to.mV),
                 {}};
    for (u32 i = 0; i < 4; ++i)
    {
        mixed.mColour[i] = mix(from.mColour[i], to.mColour[i]);
    }
    return mixed;
}

/// Keeps what lies on one side of a line across the axis: above it when side is 1, below when it is -1.
static Outline CutOutline(const Outline &outline, u32 axis, f32 line, f32 side)
{
    Outline cut;
    for (u32 i = 0; i < outline.mCount; ++i)
    {
        const Corner &corner = outline.mCorners[i];
        const Corner &next = outline.mCorners[i + 1 == outline.mCount ? 0 : i + 1];
        // Positive on the side that is kept, negative beyond the line, 0 on it.
        const f32 depth = (corner.mPlace[axis] - line) * side;
        const f32 nextDepth = (next.mPlace[axis] - line) * side;
        if (depth >= 0 && cut.mCount < 8)
        {
            cut.mCorners[cut.mCount++] = corner;
        }
        // The signs must be strictly opposite: a corner right on the line is already kept above
        // and would otherwise appear twice. This also keeps the divisor below from being 0.
        if ((depth > 0 && nextDepth < 0) || (depth < 0 && nextDepth > 0))
        {
            if (cut.mCount < 8)
            {
                // The depths give the place of the cut: 30 and -10 give 30 / 40 = 0.75 of the way
                // to the next corner.
                cut.mCorners[cut.mCount++] = MixCorners(corner, next, depth / (depth - nextDepth));
            }
        }
    }
    return cut;
}

static Outline GetOutline(const OverlayQuad &quad)
{
    Outline outline;
    for (u32 i = 0; i < 4; ++i)
    {
        Corner &corner = outline.mCorners[outline.mCount++];
        corner = {{quad.mX[i], quad.mY[i]}, quad.mU[i], quad.mV[i], {}};
        for (u32 channel = 0; channel < 4; ++channel)
        {
            // Channel 0 is the lowest byte: 0x80FF4020 gives 32, 64, 255 and 128.
            corner.mColour[channel] = static_cast<f32>(quad.mColours[i] >> 8 * channel & 255);
        }
    }
    return outline;
}

static void SetQuadCorner(OverlayQuad &quad, u32 index, const Corner &corner)
{
    quad.mX[index] = corner.mPlace[0];
    quad.mY[index] = corner.mPlace[1];
    quad.mU[index] = corner.mU;
    quad.mV[index] = corner.mV;
    // A quad without corner colours keeps mColours as the caller set it; the mixed values are
    // dropped.
    if (quad.mHasCornerColours)
    {
        quad.mColours[index] = 0;
        for (u32 channel = 0; channel < 4; ++channel)
        {
            // Adding 0.5 rounds to the nearest value. Mixing two bytes stays within 0 to 255, so
            // no channel spills into the next.
            quad.mColours[index] |= static_cast<u32>(corner.mColour[channel] + 0.5f) << 8 * channel;
        }
    }
}

// Each cut works on what the previous one left. If nothing is left, the loop submits nothing.
void SubmitClippedQuad(const OverlayQuad &quad, const Rect &clip)
{
    Outline outline = GetOutline(quad);
    outline = CutOutline(outline, 0, clip.mMin.x, 1);
    outline = CutOutline(outline, 0, clip.mMax.x, -1);
    outline = CutOutline(outline, 1, clip.mMin.y, 1);
    outline = CutOutline(outline, 1, clip.mMax.y, -1);
    // A fan of quads around the first corner. The last may be a triangle.
    for (u32 i = 1; i + 1 < outline.mCount; i += 2)
    {
        // The copy carries over texture, blend mode and the other settings; only the corners are
        // replaced.
        OverlayQuad piece = quad;
        SetQuadCorner(piece, 0, outline.mCorners[0]);
        SetQuadCorner(piece, 1, outline.mCorners[i]);
        SetQuadCorner(piece, 2, outline.mCorners[i + 1]);
        // Five corners give the pieces 0, 1, 2, 3 and 0, 3, 4, 4: the limit repeats the last
        // corner, which makes a triangle.
        SetQuadCorner(piece, 3, outline.mCorners[std::min(i + 2, outline.mCount - 1)]);
        SubmitOverlayQuad(piece);
    }
}

void FillRect(const Rect &rect, u32 colour, BlendMode blendMode)
{
    OverlayQuad quad{.mColours = {colour}, .mBlendMode = blendMode};
    SetOverlayQuadRect(quad, rect.mMin.x, rect.mMin.y, rect.mMax.x - rect.mMin.x, rect.mMax.y - rect.mMin.y);
    SubmitOverlayQuad(quad);
}

void FillScreen(u32 colour)
{
    const PictureSize size = GetPictureSize();
    // Blending is off so that the colour replaces what was there, alpha included. With blending, 0
    // would leave the old picture.
    FillRect({{0, 0}, {size.mWidth, size.mHeight}}, colour, BlendMode::Off);
    FlushOverlayDrawing();
}

bool DrawTileRegion(NameHash tile, const Rect &part, const Vector2 &position, const Vector2 &size, u32 colour,
                    BlendMode blendMode)
{
    const TextureTile *found = FindTextureTile(tile);
    if (!found)
    {
        return false;
    }
    const f32 width = found->mSecondU - found->mFirstU;
    const f32 height = found->mSecondV - found->mFirstV;
    OverlayQuad quad{.mColours = {colour}, .mTexture = found->mTexture, .mBlendMode = blendMode};
    SetOverlayQuadRect(quad, position.x, position.y, size.x, size.y);
    // Turns fractions of the tile into fractions of the texture. For a tile with U from 0.5 to
    // 0.75, the right half starts at 0.5 + 0.25 * 0.5 = 0.625 and is 0.125 wide.
    SetOverlayQuadUV(quad,
                     found->mFirstU + width * part.mMin.x,
                     found->mFirstV + height * part.mMin.y,
                     width * (part.mMax.x - part.mMin.x),
                     height * (part.mMax.y - part.mMin.y));
    SubmitOverlayQuad(quad);
    return true;
}

bool DrawTileInRect(NameHash tile, const Rect &rect, u32 colour, BlendMode blendMode)
{
    return DrawTileRegion(tile, {}, rect.mMin, rect.mMax - rect.mMin, colour, blendMode);
}

bool DrawTileAt(NameHash tile, const Vector2 &position, u32 colour, BlendMode blendMode)
{
    // An unknown tile needs no check here: its size is 0, and DrawTileRegion returns false for it.
    return DrawTileRegion(tile, {}, position, GetTileSize(tile), colour, blendMode);
}

Vector2 GetTileSize(NameHash tile)
{
    const TextureTile *found = FindTextureTile(tile);
    // The tile's share of the texture times the texture's size: 0.125 of 1024 pixels is 128.
    return found ? Vector2{(found->mSecondU - found->mFirstU) * found->mWidth,
                           (found->mSecondV - found->mFirstV) * found->mHeight}
                 : Vector2{};
}
}
