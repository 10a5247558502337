#include "gui/draw2d/glyph_batch.h"

#include "gui/elements/text_style.h"
#include "resources/fonts/fonts.h"

#include <algorithm>
#include <utility>

namespace Kovra
{
static BlendMode sBlendMode = BlendMode::Alpha;
static DistanceFieldStyle sStyle;

BlendMode SetBlendMode2D(BlendMode mode)
{
    return std::exchange(sBlendMode, mode);
}

static void StoreColour(f32 (&out)[4], const Vector4 &colour)
{
    out[0] = colour.x;
    out[1] = colour.y;
    out[2] = colour.z;
    out[3] = colour.w;
}

TextStyleScope::TextStyleScope(const TextStyle &style) : mBefore(sStyle)
{
    StoreColour(sStyle.mOutlineColour, style.mOutlineColour);
    StoreColour(sStyle.mGlowColour, style.mGlowColour);
    sStyle.mGlowMin = style.mGlowSoftness.x;
    sStyle.mGlowMax = style.mGlowSoftness.y;
    sStyle.mOutlineHalfThickness = style.mOutlineWidth;
    sStyle.mAntiAliasDistance = style.mEdgeSoftness;
    sStyle.mInnerAlpha = style.mGlowStrength;
    sStyle.mTolerance = style.mEdgeThreshold;
    sStyle.mHasOutline = style.mOutline;
    sStyle.mHasAntiAlias = style.mFill;
    sStyle.mHasGlow = style.mGlow;
}

TextStyleScope::~TextStyleScope()
{
    sStyle = mBefore;
}

GlyphPen::GlyphPen(const Font &font, f32 size, const Rect &clip, TextShadow shadow)
    : mFont(font), mSize(size), mHeight(font.mLineHeight * size), mClip(clip), mShadow(shadow)
{
    const PictureSize picture = GetPictureSize();
    mScaleX = 2 / picture.mWidth;
    mScaleY = 2 / picture.mHeight;
}

void GlyphPen::SelectPage(const FontPage &page)
{
    mPage = &page;
    mState = {page.mTexture, sBlendMode, mFont.mHasDistanceField};
    if (mFont.mHasDistanceField)
    {
        DistanceFieldStyle style = sStyle;
        style.mTextureSize[0] = static_cast<f32>(page.mWidth);
        style.mTextureSize[1] = static_cast<f32>(page.mHeight);
        SetDistanceFieldStyle(style);
    }
}

void GlyphPen::AddGlyphQuad(const Rect &place, const Rect &texture, u32 colour)
{
    const f32 left = place.mMin.x * mScaleX - 1;
    const f32 right = place.mMax.x * mScaleX - 1;
    const f32 top = 1 - place.mMin.y * mScaleY;
    const f32 bottom = 1 - place.mMax.y * mScaleY;
    Vertex2D *vertices = Add2DQuads(mState, 1);
    vertices[0] = {left, top, texture.mMin.x, texture.mMin.y, colour};
    vertices[1] = {right, top, texture.mMax.x, texture.mMin.y, colour};
    vertices[2] = {right, bottom, texture.mMax.x, texture.mMax.y, colour};
    vertices[3] = {right, bottom, texture.mMax.x, texture.mMax.y, colour};
    vertices[4] = {left, bottom, texture.mMin.x, texture.mMax.y, colour};
    vertices[5] = {left, top, texture.mMin.x, texture.mMin.y, colour};
}

/// Cuts one side of a quad along with its texture. False when nothing is left.
static bool ClipSpan(f32 &start, f32 &end, f32 &textureStart, f32 &textureEnd, f32 clipStart, f32 clipEnd)
{
    if (start >= clipEnd || end <= clipStart)
    {
        return false;
    }
    const f32 scale = (textureEnd - textureStart) / (end - start);
    if (start < clipStart)
    {
        textureStart += (clipStart - start) * scale;
        start = clipStart;
    }
    if (end > clipEnd)
    {
        textureEnd -= (end - clipEnd) * scale;
        end = clipEnd;
    }
    return true;
}

bool GlyphPen::DrawGlyphQuad(const FoundGlyph &found, f32 x, f32 y, u32 colour)
{
    if (!found.mGlyph || found.mPage->mWidth == 0 || found.mPage->mHeight == 0)
    {
        return false;
    }
    if (found.mPage != mPage)
    {
        SelectPage(*found.mPage);
    }
    const FontGlyph &glyph = *found.mGlyph;
    const f32 pageWidth = static_cast<f32>(mPage->mWidth);
    Rect clip = mClip;
    f32 u = glyph.mU;
    f32 width = glyph.mWidth;
    if (mFont.mHasDistanceField)
    {
        // The distances around a letter reach beyond its place, also at the left edge of what may be drawn.
        const f32 shifted = x - ((glyph.mU - glyph.mPaddedU) * pageWidth + 1) * mSize;
        clip.mMin.x = clip.mMin.x > shifted && clip.mMin.x <= x ? shifted : clip.mMin.x;
        x = shifted;
        u = glyph.mPaddedU;
        width = glyph.mPaddedWidth;
    }
    Rect place = {{x, y}, {x + width * mSize, y + mHeight}};
    Rect texture = {{u, glyph.mV},
                    {u + width / pageWidth, glyph.mV + mFont.mLineHeight / static_cast<f32>(mPage->mHeight)}};
    if (!ClipSpan(place.mMin.x, place.mMax.x, texture.mMin.x, texture.mMax.x, clip.mMin.x, clip.mMax.x) ||
        !ClipSpan(place.mMin.y, place.mMax.y, texture.mMin.y, texture.mMax.y, clip.mMin.y, clip.mMax.y))
    {
        return false;
    }
    if (mShadow != TextShadow::None)
    {
        const u32 strength = mShadow == TextShadow::Dark ? 160 : 64;
        const u32 alpha = ((colour >> 24) * strength + 127) / 255;
        const f32 offset = std::max(mHeight / 24, 1.0f);
        AddGlyphQuad({{place.mMin.x + offset, place.mMin.y + offset}, {place.mMax.x + offset, place.mMax.y + offset}},
                     texture,
                     alpha << 24);
    }
    AddGlyphQuad(place, texture, colour);
    return true;
}
}
