#pragma once

#include "core/maths/geometry.h"
#include "gui/core/conditions.h"

namespace Kovra
{
/// Values that a property or an animation track changes while its object is drawn. Elements ignore those that they
/// don't have. Positions and sizes are in units of the screen, whatever size the page was designed for.
enum class GUIPropertyType : u32
{
    Position = 1,
    Colour = 2,
    BlendMode = 3,
    Width = 4,
    Height = 5,
    Text = 6,
    OffsetX = 7,
    OffsetY = 8,
    TextFlags = 9,
    TextKey = 10,
    TextSize = 11,
    Font = 12,
    Texture = 13,
    TextureRect = 14,
    Alpha = 15,
    ScaleX = 16,
    ScaleY = 17,
    TickerSpeed = 18,
    Angle = 19,
    PagePosition = 20, // in sizes of the page
    Scale = 21,
    SoundMask = 23, // widgets: GUISoundMask
    EdgeThreshold = 24,
    ShadowOffset = 25,
    ShadowSoftness = 26,
    ShadowColour = 27,
    GlowSoftness = 28,
    GlowColour = 29,
    GlowStrength = 30,
    OutlineWidth = 31,
    OutlineColour = 32
};

/// A setting that an object has in some states and while some conditions hold.
struct GUIProperty
{
    /// How the value is stored.
    enum class Kind : u32
    {
        None = 0,
        Unsigned = 1,
        Integer = 2,
        Float = 3,
        Vector4 = 4,
        Vector2 = 5,
        WideText = 6,
        Text = 7,
        Rect = 8,
        Texture = 9, // by name
        TextKey = 10 // category and key
    };

    GUIConditionList mConditions;
    u32 mStateMask = 2;
    GUIPropertyType mType{};
    Kind mKind = Kind::None;
    union
    {
        u32 mWords[4] = {};
        f32 mFloats[4];
    };
    DynamicArray<char16_t> mWideText; // with its terminator
    DynamicString mText;
    i32 mTexture = -1; // index in the texture table

    // Components that the value doesn't have read as 0.
    i32 GetInt() const { return static_cast<i32>(mWords[0]); }
    f32 GetFloat() const { return mFloats[0]; }
    Vector2 GetVector2() const { return {mFloats[0], mFloats[1]}; }
    Vector4 GetVector4() const { return {mFloats[0], mFloats[1], mFloats[2], mFloats[3]}; }
    const char16_t *GetWideText() const { return mWideText.GetData(); }

    void SetInt(i32 value);
    void SetFloat(f32 value);
    void SetVector2(const Vector2 &value);
    void SetVector4(const Vector4 &value);
    void SetRect(const Rect &rect);
    /// Null changes nothing.
    void SetText(const char *text);
    void SetWideText(const char16_t *text);
    /// Sets the texture by name, as files store it. Null and "" mean no texture.
    void SetTexture(const char *name);
    /// Category 0 is the element's own.
    void SetTextKey(NameHash category, NameHash key);
};

/// Returns whether the draw mask has one of its states and its conditions hold.
bool DoesPropertyApply(const GUIProperty &property, u32 drawMask);

void CopyGUIProperty(GUIProperty &property, const GUIProperty &source);
void TransferFields(RecordFields &fields, const GUIProperty &property);
}
