#pragma once

// Full-screen effects that data describes: each layer changes the finished picture in one way, as strongly as its
// weight says. Sets of layers (effect_sets.h) are what is switched on and off. The kinds stand in colour_layers.h,
// distortion_layers.h, focus_layers.h and motion_blur.h.
//
// A layer names its fields once, in VisitFields. Reading, writing and blending all go through it:
//
//     void VisitFields(LayerFields &fields) override { fields.Blended(mBrightness, mContrast); }
//
// Made and read by any thread, drawn by the main thread.

#include "core/containers/dynamic_string.h"
#include "core/maths/vector.h"

#include <new>

namespace Kovra
{
class Stream;

/// Data files hold these numbers.
enum class EffectLayerType : u32
{
    Null = 0,
    BrightnessContrast = 1,
    Noise = 2,
    RadialBlur = 4,
    Gamma = 7,
    GammaRgb = 8,
    DesaturateTint = 9,
    AdvancedBloom = 10,
    ColourMap = 11,
    DepthOfField = 12,
    FishEye = 13,
    DoubleVision = 14,
    MotionBlur = 15,
    TextureBlend = 16,
    ColourLut = 17,
    BokehDepthOfField = 18,
    TextureMarker = 1000,
    FlagsMarker = 1001,
};

/// A name that is copied with its layer.
struct LayerText
{
    LayerText() = default;
    LayerText(const LayerText &other) : mText(other.mText.GetText()) {}
    LayerText &operator=(const LayerText &other)
    {
        mText.AssignText(other.mText.GetText());
        return *this;
    }

    DynamicString mText;
};

/// Sees the fields of a layer in the order in which they are stored.
class LayerFields
{
public:
    explicit LayerFields(u32 version) : mVersion(version) {}

    /// Between two layers of a kind these may have any value.
    template <class... Fields>
    void Blended(Fields &...fields)
    {
        (VisitBlended(fields), ...);
    }

    /// These stay what they are.
    template <class... Fields>
    void Kept(Fields &...fields)
    {
        (Visit(fields), ...);
    }

    const u32 mVersion; // of the record; old ones lack fields

protected:
    ~LayerFields() = default;
    virtual void VisitBlended(f32 &value) = 0;
    virtual void Visit(f32 &value) = 0;
    virtual void Visit(u32 &value) = 0;
    virtual void Visit(bool &value) = 0;
    virtual void Visit(LayerText &text) = 0;
};

/// A texture over the picture: where it is dark, an effect leaves that as it is.
struct LayerMask
{
    /// firstVersion: of the records that have one.
    void VisitFields(LayerFields &fields, u32 firstVersion);
    void FindTexture();

    LayerText mName;
    i32 mTexture = -1;
    Vector2 mOffset;
    Vector2 mScale = {1, 1};
    bool mKeepsShape = false; // its pixels stay squares
};

/// The versions of its record that a kind reads. It writes the last one.
struct LayerVersions
{
    u32 mFirst;
    u32 mLast;
};

class ScreenEffectLayer
{
public:
    static constexpr i32 kHasNoTexture = -2;

    virtual ~ScreenEffectLayer() = default;

    /// Null without memory.
    virtual ScreenEffectLayer *Clone() const = 0;
    virtual EffectLayerType GetTypeId() const = 0;
    virtual LayerVersions GetFormatVersions() const = 0;
    virtual void VisitFields(LayerFields &fields) = 0;

    /// Over the picture. Within a frame.
    virtual void Draw(f32 weight) = 0;

    virtual i32 GetTextureId() const { return kHasNoTexture; }
    virtual const char *GetTextureName() const { return nullptr; }

    /// After the type. A version that isn't known leaves the layer as it is.
    void Load(Stream &stream);
    void Write(Stream &stream);

    /// All three are of one kind. At 0 it becomes as the first, at 1 as the second.
    void Blend(ScreenEffectLayer &from, ScreenEffectLayer &to, f32 t);

    bool IsDrawn() const { return mMask & 1; }
    u32 mMask = 127;

protected:
    ScreenEffectLayer() = default;
    ScreenEffectLayer(const ScreenEffectLayer &) = default;
    ScreenEffectLayer &operator=(const ScreenEffectLayer &) = delete;

private:
    /// After the fields of a record were read.
    virtual void FinishLoad(u32) {}
};

/// What the kinds have in common.
template <class Layer, EffectLayerType kType, u32 kFirstVersion, u32 kLastVersion = kFirstVersion>
class LayerOfKind : public ScreenEffectLayer
{
public:
    ScreenEffectLayer *Clone() const override { return new (std::nothrow) Layer(static_cast<const Layer &>(*this)); }
    EffectLayerType GetTypeId() const override { return kType; }
    LayerVersions GetFormatVersions() const override { return {kFirstVersion, kLastVersion}; }
};

/// The index of a texture that a layer names, -1 without a name.
i32 AcquireLayerTexture(const LayerText &name);

/// With its defaults. Null for a type that no class has.
ScreenEffectLayer *CreateScreenEffectLayer(u32 type);

/// Skips a record of such a type, behind the type.
void SkipLayerRecord(Stream &stream);
}
