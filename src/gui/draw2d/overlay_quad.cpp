#include "gui/draw2d/overlay_quad.h"

#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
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
    SetOverlayQuadRect(quad, -width / 2, -height / 2, width, height);
    for (u32 corner = 0; corner < 4; ++corner)
    {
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
    quad.mColours[2] = bottomRight;
    quad.mColours[3] = bottomLeft;
    quad.mHasCornerColours = true;
}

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

void FillRect(const Rect &rect, u32 colour, BlendMode blendMode)
{
    OverlayQuad quad{.mColours = {colour}, .mBlendMode = blendMode};
    SetOverlayQuadRect(quad, rect.mMin.x, rect.mMin.y, rect.mMax.x - rect.mMin.x, rect.mMax.y - rect.mMin.y);
    SubmitOverlayQuad(quad);
}

void FillScreen(u32 colour)
{
    const PictureSize size = GetPictureSize();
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
    return DrawTileRegion(tile, {}, position, GetTileSize(tile), colour, blendMode);
}

Vector2 GetTileSize(NameHash tile)
{
    const TextureTile *found = FindTextureTile(tile);
    return found ? Vector2{(found->mSecondU - found->mFirstU) * found->mWidth,
                           (found->mSecondV - found->mFirstV) * found->mHeight}
                 : Vector2{};
}
}
