#include "gui/elements/image_element.h"

#include "core/streams/maths_io.h"
#include "core/text/name_hash.h"
#include "gui/core/object_records.h"
#include "gui/core/object_types.h"
#include "gui/draw2d/overlay_quad.h"
#include "gui/elements/draw_overrides.h"
#include "resources/textures/tiles.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
ImageElement::ImageElement(GUIType type) : GUIElement(type)
{
    mFlags |= kKeepPivot;
}

void ImageElement::SetImageTexture(const char *path, bool isFullPath)
{
    char name[256];
    const bool hasTexture = path && path[0];
    FormatString(name, sizeof(name), isFullPath ? "%s" : "\\GUI\\%s", hasTexture ? path : "");
    mTexture = hasTexture ? AcquireTextureIndex(name) : kNoTexture;
}

/// Returns a part of the rectangle. part: in fractions of the whole.
static Rect GetPart(const Rect &whole, const Rect &part)
{
    const Vector2 size = whole.mMax - whole.mMin;
    return {{whole.mMin.x + size.x * part.mMin.x, whole.mMin.y + size.y * part.mMin.y},
            {whole.mMin.x + size.x * part.mMax.x, whole.mMin.y + size.y * part.mMax.y}};
}

/// Cuts a picture that isn't turned, along with its texture. False when nothing is left.
static bool ClipPicture(const Rect &clip, ImageDrawValues &values)
{
    const Rect whole{values.mPosition, values.mPosition + values.mSize};
    const Rect seen{{std::max(whole.mMin.x, clip.mMin.x), std::max(whole.mMin.y, clip.mMin.y)},
                    {std::min(whole.mMax.x, clip.mMax.x), std::min(whole.mMax.y, clip.mMax.y)}};
    if (seen.mMin.x >= seen.mMax.x || seen.mMin.y >= seen.mMax.y)
    {
        return false;
    }
    const Rect part = ToRectCoordinates(whole, seen);
    values.mPosition = seen.mMin;
    values.mSize = seen.mMax - seen.mMin;
    values.mTextureRect = GetPart(values.mTextureRect, part);
    values.mSecondTextureRect = GetPart(values.mSecondTextureRect, part);
    return true;
}

/// Cuts half a texel off each side, so that the tile's neighbours don't show through. Does nothing if texels match
/// pixels.
static void InsetAxis(f32 &start, f32 &end, f32 texels, f32 pixels, bool isTurned)
{
    const f32 shown = std::fabs(end - start) * texels;
    if (shown > 1 && (isTurned || std::fabs(shown - pixels) > 1e-4f * pixels))
    {
        const f32 inset = (end > start ? 0.5f : -0.5f) / texels;
        start += inset;
        end -= inset;
    }
}

static void InsetPart(Rect &part, const TextureTile &tile, const ImageDrawValues &values)
{
    const bool isTurned = values.mAngle != 0;
    const f32 width = (tile.mSecondU - tile.mFirstU) * tile.mWidth;
    const f32 height = (tile.mSecondV - tile.mFirstV) * tile.mHeight;
    InsetAxis(part.mMin.x, part.mMax.x, width, values.mSize.x, isTurned);
    InsetAxis(part.mMin.y, part.mMax.y, height, values.mSize.y, isTurned);
}

static void PlaceQuad(OverlayQuad &quad, const ImageDrawValues &values, bool isStretchedAfterwards)
{
    const Vector2 size = values.mSize;
    const Vector2 centre = values.mPosition + size * 0.5f;
    if (values.mAngle == 0)
    {
        return SetOverlayQuadRect(quad, values.mPosition.x, values.mPosition.y, size.x, size.y);
    }
    if (!isStretchedAfterwards)
    {
        return SetOverlayQuadRotated(quad, centre.x, centre.y, size.x, size.y, values.mAngle);
    }
    SetOverlayQuadRotated(quad, 0, 0, 1, 1, values.mAngle);
    for (u32 i = 0; i < 4; ++i)
    {
        quad.mX[i] = quad.mX[i] * size.x + centre.x;
        quad.mY[i] = quad.mY[i] * size.y + centre.y;
    }
}

/// weight: factor of the picture's opacity. Returns false if the quad would be invisible.
static bool ColourQuad(OverlayQuad &quad, const ImageDrawValues &values, f32 weight, bool hasCornerColours)
{
    if (!hasCornerColours)
    {
        quad.mColours[0] =
            PackColourARGB({values.mColour.x, values.mColour.y, values.mColour.z, values.mColour.w * weight});
        const bool needsAlpha = quad.mBlendMode == BlendMode::Alpha || quad.mBlendMode == BlendMode::Additive;
        return !needsAlpha || values.mColour.w * weight > 0;
    }
    u32 corners[4];
    u32 alphas = 0;
    for (u32 i = 0; i < 4; ++i)
    {
        const u32 alpha = static_cast<u32>(static_cast<f32>(values.mCornerColours[i] >> 24) * weight);
        corners[i] = (values.mCornerColours[i] & 0x00FFFFFF) | alpha << 24;
        alphas |= alpha;
    }
    SetOverlayQuadCornerColours(quad, corners[0], corners[1], corners[2], corners[3]);
    return alphas != 0;
}

/// texturePlace: the part of the texture that the picture's coordinates refer to. clip: null draws all of it.
static void SubmitPicture(const ImageDrawValues &values, i32 texture, const Rect &texturePlace, u32 objectFlags,
                          const Rect *clip)
{
    OverlayQuad quad{.mTexture = texture, .mBlendMode = static_cast<BlendMode>(values.mBlendMode)};
    PlaceQuad(quad, values, objectFlags & kRotateUnitSquare);
    if (!IsOverlayQuadOnScreen(quad))
    {
        return;
    }
    const auto submit = [&](const Rect &textureRect, f32 weight)
    {
        const Rect part = GetPart(texturePlace, textureRect);
        const Vector2 size = part.mMax - part.mMin;
        SetOverlayQuadUV(quad, part.mMin.x, part.mMin.y, size.x, size.y);
        if (ColourQuad(quad, values, weight, objectFlags & kCornerColours))
        {
            clip ? SubmitClippedQuad(quad, *clip) : SubmitOverlayQuad(quad);
        }
    };
    submit(values.mTextureRect, 1 - values.mCrossFade);
    if (values.mCrossFade > 0)
    {
        submit(values.mSecondTextureRect, values.mCrossFade);
    }
}

void ImageElement::DrawContent(u32 drawMask, const Rect &rect)
{
    const Vector2 fullSize = GetRectSize(rect);
    ImageDrawValues values{.mPosition = rect.mMin,
                           .mSize = fullSize,
                           .mColour = mColour,
                           .mBlendMode = mBlendMode,
                           .mTexture = mTexture,
                           .mTextureRect = mTextureRect,
                           .mSecondTextureRect = mTextureRect,
                           .mAngle = mAngle};
    std::copy_n(mCornerColours, 4, values.mCornerColours);
    ApplyImageOverrides(*this, drawMask, values);

    const bool isTile = mTile != 0 && !values.mHasOwnTexture;
    const TextureTile *tile = isTile ? FindTextureTile(mTile) : nullptr;
    if (isTile && !tile)
    {
        return;
    }
    Rect texturePlace;
    if (tile)
    {
        texturePlace = {{tile->mFirstU, tile->mFirstV}, {tile->mSecondU, tile->mSecondV}};
        InsetPart(values.mTextureRect, *tile, values);
        InsetPart(values.mSecondTextureRect, *tile, values);
    }
    if (mFlags & kKeepPivot)
    {
        const Vector2 spare = fullSize - values.mSize;
        values.mPosition = values.mPosition + Vector2{spare.x * mPivot.x, spare.y * mPivot.y};
    }
    Rect clip;
    const bool isClipped = mClipToParent && GetClipRect(clip);
    const bool isTurned = values.mAngle != 0;
    if (!isClipped || isTurned || ClipPicture(clip, values))
    {
        SubmitPicture(values,
                      tile ? tile->mTexture : values.mTexture,
                      texturePlace,
                      mFlags,
                      isClipped && isTurned ? &clip : nullptr);
    }
}

/// Ignores what the command prints: commands that fill a picture set its texture directly (row_content.h).
ConsoleSink ImageElement::GetPopulateCallback() const
{
    return [](const char16_t *) { return true; };
}

void ImageElement::CopyFrom(const GUIObject &source)
{
    GUIElement::CopyFrom(source);
    ImageElement::CopyPart(source, Part::Settings);
}

void ImageElement::CopyPart(const GUIObject &source, Part part)
{
    GUIElement::CopyPart(source, part);
    if (part == Part::Settings && source.GetGUIObjectType() == GetGUIObjectType())
    {
        const ImageElement &image = static_cast<const ImageElement &>(source);
        mTexture = image.mTexture;
        mTile = image.mTile;
        mTextureRect = image.mTextureRect;
        mAngle = image.mAngle;
        std::copy_n(image.mCornerColours, 4, mCornerColours);
        mIsRenderTarget = image.mIsRenderTarget;
    }
}

void ImageElement::TransferFields(RecordFields &fields, u32 version) const
{
    GUIElement::TransferFields(fields, version);
    fields(mTextureRect.mMin, mTextureRect.mMax);
    fields.If(version >= 5, mIsRenderTarget);
    const char *name = GetTextureName(mTexture);
    fields.Value(HashNameNoExtension(name));
    fields.Text(name, [&](const char *read) { fields.Edit(*this).SetImageTexture(read, true); });
    fields.If(version >= 1, mTile);
    fields.UnusedTexts(version >= 1 && version <= 4 ? 1 : 0);
    fields.If(version >= 2, mAngle);
    fields.If(version >= 4, mCornerColours);
    TransferChildren(fields, *this);
}

ImageElement *CreateImageElement(GUIObject &parent, const Rect &place, const char *texture, const Vector4 *colour)
{
    ImageElement *element = AsImage(CreateChildObject(parent, GUIType::Image, place, colour));
    if (element)
    {
        element->SetImageTexture(texture);
    }
    return element;
}
}
