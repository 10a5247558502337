#include "gui/elements/draw_overrides.h"

#include "gui/core/menu_page.h"
#include "gui/core/virtual_screen.h"
#include "gui/draw2d/fonts.h"
#include "resources/text/text_tables.h"

#include <cmath>

namespace Kovra
{
static constexpr Vector2 kReferencePageSize{1280, 720}; // for what is on no page

static Vector2 GetPageSize(const GUIElement &element)
{
    const MenuPage *page = element.GetRootPage();
    return page ? GetRectSize(page->GetRect()) : kReferencePageSize;
}

static u32 ToByte(f32 value)
{
    return !(value > 0) ? 0 : value < 1 ? static_cast<u32>(std::lround(value * 255)) : 255;
}

u32 PackColourARGB(const Vector4 &colour)
{
    return ToByte(colour.w) << 24 | ToByte(colour.x) << 16 | ToByte(colour.y) << 8 | ToByte(colour.z);
}

static u32 ReplaceRGB(u32 colour, const Vector4 &value)
{
    return (colour & 0xFF000000) | (PackColourARGB(value) & 0x00FFFFFF);
}

static u32 ScaleAlpha(u32 colour, f32 factor)
{
    return (colour & 0x00FFFFFF) | ToByte(static_cast<f32>(colour >> 24) / 255 * factor) << 24;
}

static void MoveRect(Rect &rect, const Vector2 &distance)
{
    rect = GetMovedRect(rect, distance);
}

static void ScaleRect(Rect &rect, f32 x, f32 y)
{
    rect.mMax = rect.mMin + Vector2{(rect.mMax.x - rect.mMin.x) * x, (rect.mMax.y - rect.mMin.y) * y};
}

/// Returns how many numbers a track of this type has.
static u32 GetTrackSize(GUIPropertyType type)
{
    switch (type)
    {
    case GUIPropertyType::Position:
    case GUIPropertyType::PagePosition:
    case GUIPropertyType::Scale:
    case GUIPropertyType::ShadowOffset:
    case GUIPropertyType::ShadowSoftness:
    case GUIPropertyType::GlowSoftness:
        return 2;
    case GUIPropertyType::Colour:
    case GUIPropertyType::TextureRect:
    case GUIPropertyType::ShadowColour:
    case GUIPropertyType::GlowColour:
    case GUIPropertyType::OutlineColour:
        return 4;
    default:
        return 1;
    }
}

/// Calls function(animation, value) for the tracks of the element and then of its parents.
template <class Function>
static void VisitTracks(GUIElement &element, u32 drawMask, Function &&function)
{
    for (GUIObject *object = &element; object; object = object->GetParent())
    {
        for (GUIAnimationRef &ref : object->mAnimationRefs)
        {
            TrackValue value;
            if (IsTrackApplied(ref, drawMask) && EvaluateTrack(ref, GetTrackSize(ref.mAnimation->mType), value))
            {
                function(*ref.mAnimation, value);
            }
        }
    }
}

/// Converts from units of the virtual screen, which the data uses.
static Vector2 ToPixels(const Vector2 &units)
{
    return {units.x * GetScreenScale().x, units.y * GetScreenScale().y};
}

static void ApplyTextProperty(const GUIProperty &property, const Vector2 &pageSize, TextDrawValues &values)
{
    Vector2 distance;
    switch (property.mType)
    {
    case GUIPropertyType::Position:
        distance = ToPixels(property.GetVector2());
        break;
    case GUIPropertyType::PagePosition:
        MoveRect(values.mRect, {property.GetVector2().x * pageSize.x, property.GetVector2().y * pageSize.y});
        break;
    case GUIPropertyType::Colour:
        values.mColour = PackColourARGB(property.GetVector4());
        break;
    case GUIPropertyType::Alpha:
        values.mColour = ScaleAlpha(values.mColour, property.GetFloat());
        break;
    case GUIPropertyType::BlendMode:
        values.mBlendMode = static_cast<u32>(property.GetInt());
        break;
    case GUIPropertyType::Width:
        values.mRect.mMax.x = values.mRect.mMin.x + property.GetFloat() * GetScreenScale().x;
        break;
    case GUIPropertyType::Height:
        values.mRect.mMax.y = values.mRect.mMin.y + property.GetFloat() * GetScreenScale().y;
        break;
    case GUIPropertyType::Text:
        values.mText = property.GetWideText();
        break;
    case GUIPropertyType::TextKey:
        values.mText = FindText(property.mWords[0] ? property.mWords[0] : values.mTextCategory, property.mWords[1]);
        break;
    case GUIPropertyType::OffsetX:
        values.mOffset.x = property.GetFloat();
        break;
    case GUIPropertyType::OffsetY:
        values.mOffset.y = property.GetFloat();
        break;
    case GUIPropertyType::TextFlags:
        values.mTextFlags = static_cast<u32>(property.GetInt());
        break;
    case GUIPropertyType::TextSize:
        values.mSize = property.GetFloat() * values.mSizeScale;
        break;
    case GUIPropertyType::Font:
        values.mFont = FindFontByName(property.mText.GetText());
        break;
    case GUIPropertyType::TickerSpeed:
        values.mTickerSpeed = property.GetFloat();
        break;
    default:
        break;
    }
    MoveRect(values.mRect, distance);
    if (values.mClipRect)
    {
        MoveRect(*values.mClipRect, distance);
    }
}

/// Returns false if text styles don't have this property.
static bool ApplyStyleTrack(GUIPropertyType type, const Vector4 &value, TextStyle &style)
{
    const Vector2 pair{value.x, value.y};
    switch (type)
    {
    case GUIPropertyType::EdgeThreshold:
        style.mEdgeThreshold = value.x;
        return true;
    case GUIPropertyType::ShadowOffset:
        style.mShadowOffset = pair;
        return true;
    case GUIPropertyType::ShadowSoftness:
        style.mShadowSoftness = pair;
        return true;
    case GUIPropertyType::ShadowColour:
        style.mShadowColour = value;
        return true;
    case GUIPropertyType::GlowSoftness:
        style.mGlowSoftness = pair;
        return true;
    case GUIPropertyType::GlowColour:
        style.mGlowColour = value;
        return true;
    case GUIPropertyType::GlowStrength:
        style.mGlowStrength = value.x;
        return true;
    case GUIPropertyType::OutlineWidth:
        style.mOutlineWidth = value.x;
        return true;
    case GUIPropertyType::OutlineColour:
        style.mOutlineColour = value;
        return true;
    default:
        return false;
    }
}

static void ApplyTextTrack(GUIPropertyType type, const Vector4 &value, const Vector2 &pageSize, TextDrawValues &values)
{
    switch (type)
    {
    case GUIPropertyType::Position:
        MoveRect(values.mRect, ToPixels({value.x, value.y}));
        break;
    case GUIPropertyType::PagePosition:
        MoveRect(values.mRect, {value.x * pageSize.x, value.y * pageSize.y});
        break;
    case GUIPropertyType::Colour:
        values.mColour = ReplaceRGB(values.mColour, value);
        break;
    case GUIPropertyType::Alpha:
        values.mColour = ScaleAlpha(values.mColour, value.x);
        break;
    case GUIPropertyType::OffsetX:
        values.mOffset.x = value.x;
        break;
    case GUIPropertyType::OffsetY:
        values.mOffset.y = value.x;
        break;
    case GUIPropertyType::TextSize:
        values.mSize *= value.x;
        break;
    case GUIPropertyType::ScaleX:
        ScaleRect(values.mRect, value.x, 1);
        break;
    case GUIPropertyType::ScaleY:
        ScaleRect(values.mRect, 1, value.x);
        break;
    case GUIPropertyType::Scale:
        ScaleRect(values.mRect, value.x, value.y);
        break;
    case GUIPropertyType::TickerSpeed:
        values.mTickerSpeed = value.x;
        break;
    default:
        break;
    }
}

static void ApplyOverrides(GUIElement &element, u32 drawMask, TextDrawValues &values, bool isStatusText)
{
    const Vector2 pageSize = GetPageSize(element);
    for (const GUIProperty &property : element.mProperties)
    {
        if (DoesPropertyApply(property, drawMask))
        {
            ApplyTextProperty(property, pageSize, values);
        }
    }
    VisitTracks(element,
                drawMask,
                [&](const GUIAnimation &animation, const TrackValue &track)
                {
                    const GUIPropertyType type = animation.mType;
                    const Vector4 value = track.Interpolate();
                    const bool isForTexts = type == GUIPropertyType::TextSize || type == GUIPropertyType::Scale;
                    if (!(values.mStyle && ApplyStyleTrack(type, value, *values.mStyle)) &&
                        !(isStatusText && isForTexts))
                    {
                        ApplyTextTrack(type, value, pageSize, values);
                    }
                });
}

void ApplyTextOverrides(GUIElement &element, u32 drawMask, TextDrawValues &values)
{
    ApplyOverrides(element, drawMask, values, false);
}

void ApplyStatusTextOverrides(GUIElement &element, u32 drawMask, TextDrawValues &values)
{
    ApplyOverrides(element, drawMask, values, true);
}

static void SetImageRGB(ImageDrawValues &values, const Vector4 &colour)
{
    values.mColour = {colour.x, colour.y, colour.z, values.mColour.w};
    for (u32 &corner : values.mCornerColours)
    {
        corner = ReplaceRGB(corner, colour);
    }
}

static void ScaleImageAlpha(ImageDrawValues &values, f32 factor)
{
    values.mColour.w *= factor;
    for (u32 &corner : values.mCornerColours)
    {
        corner = ScaleAlpha(corner, factor);
    }
}

static Rect ToRect(const Vector4 &value)
{
    return {{value.x, value.y}, {value.z, value.w}};
}

static void ApplyImageProperty(const GUIProperty &property, const Vector2 &pageSize, ImageDrawValues &values)
{
    switch (property.mType)
    {
    case GUIPropertyType::Position:
        values.mPosition = values.mPosition + ToPixels(property.GetVector2());
        break;
    case GUIPropertyType::PagePosition:
        values.mPosition =
            values.mPosition + Vector2{property.GetVector2().x * pageSize.x, property.GetVector2().y * pageSize.y};
        break;
    case GUIPropertyType::Colour:
        SetImageRGB(values, property.GetVector4());
        values.mColour.w = property.GetVector4().w;
        break;
    case GUIPropertyType::Alpha:
        ScaleImageAlpha(values, property.GetFloat());
        break;
    case GUIPropertyType::BlendMode:
        values.mBlendMode = static_cast<u32>(property.GetInt());
        break;
    case GUIPropertyType::Width:
        values.mSize.x = property.GetFloat() * GetScreenScale().x;
        break;
    case GUIPropertyType::Height:
        values.mSize.y = property.GetFloat() * GetScreenScale().y;
        break;
    case GUIPropertyType::Texture:
        values.mTexture = property.mKind == GUIProperty::Kind::Texture ? property.mTexture : property.GetInt();
        values.mHasOwnTexture = true;
        break;
    case GUIPropertyType::TextureRect:
        values.mTextureRect = ToRect(property.GetVector4());
        break;
    case GUIPropertyType::Angle:
        values.mAngle = property.GetFloat();
        break;
    default:
        break;
    }
}

static void ApplyImageTrack(const GUIAnimation &animation, const TrackValue &track, const Vector2 &pageSize,
                            ImageDrawValues &values)
{
    const Vector4 value = track.Interpolate();
    switch (animation.mType)
    {
    case GUIPropertyType::Position:
        values.mPosition = values.mPosition + ToPixels({value.x, value.y});
        break;
    case GUIPropertyType::PagePosition:
        values.mPosition = values.mPosition + Vector2{value.x * pageSize.x, value.y * pageSize.y};
        break;
    case GUIPropertyType::Colour:
        SetImageRGB(values, value);
        break;
    case GUIPropertyType::Alpha:
        ScaleImageAlpha(values, value.x);
        break;
    case GUIPropertyType::ScaleX:
        values.mSize.x *= value.x;
        break;
    case GUIPropertyType::ScaleY:
        values.mSize.y *= value.x;
        break;
    case GUIPropertyType::Scale:
        values.mSize = {values.mSize.x * value.x, values.mSize.y * value.y};
        break;
    case GUIPropertyType::Angle:
        values.mAngle = value.x;
        break;
    case GUIPropertyType::TextureRect:
    {
        const bool isPair = animation.mFlags & GUIAnimation::KeyPair;
        values.mTextureRect = ToRect(isPair ? track.mBefore : value);
        values.mSecondTextureRect = ToRect(track.mBehind);
        values.mCrossFade = isPair ? track.mFraction : 0;
        break;
    }
    default:
        break;
    }
}

void ApplyImageOverrides(GUIElement &element, u32 drawMask, ImageDrawValues &values)
{
    const Vector2 pageSize = GetPageSize(element);
    for (const GUIProperty &property : element.mProperties)
    {
        if (DoesPropertyApply(property, drawMask))
        {
            ApplyImageProperty(property, pageSize, values);
        }
    }
    VisitTracks(element,
                drawMask,
                [&](const GUIAnimation &animation, const TrackValue &track)
                { ApplyImageTrack(animation, track, pageSize, values); });
}
}
