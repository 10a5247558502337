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

/// Visits the fields of a layer in the order in which they are stored.
class LayerFields
{
public:
    explicit LayerFields(u32 version) : mVersion(version) {}

    /// Visits fields that can be blended between two layers of a kind.
    template <class... Fields>
    void Blended(Fields &...fields)
    {
        (VisitBlended(fields), ...);
    }

    /// Visits fields that are never blended.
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

/// A mask over the picture: where the texture is dark, an effect leaves the picture unchanged.
struct LayerMask
{
    /// firstVersion: the first version of the record that has a mask.
    void VisitFields(LayerFields &fields, u32 firstVersion);
    void FindTexture();

    LayerText mName;
    i32 mTexture = -1;
    Vector2 mOffset;
    Vector2 mScale = {1, 1};
    bool mKeepsShape = false; // its pixels stay squares
};

/// The versions of the record that a kind reads. It writes the last one.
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

    /// Returns null if out of memory.
    virtual ScreenEffectLayer *Clone() const = 0;
    virtual EffectLayerType GetTypeId() const = 0;
    virtual LayerVersions GetFormatVersions() const = 0;
    virtual void VisitFields(LayerFields &fields) = 0;

    /// Draws over the picture. Within a frame.
    virtual void Draw(f32 weight) = 0;

    virtual i32 GetTextureId() const { return kHasNoTexture; }
    virtual const char *GetTextureName() const { return nullptr; }

    /// Reads the record after its type. An unknown version leaves the layer unchanged.
    void Load(Stream &stream);
    void Write(Stream &stream);

    /// Becomes a blend of two layers of its kind: the first at t = 0, the second at 1.
    void Blend(ScreenEffectLayer &from, ScreenEffectLayer &to, f32 t);

    bool IsDrawn() const { return mMask & 1; }
    u32 mMask = 127;

protected:
    ScreenEffectLayer() = default;
    ScreenEffectLayer(const ScreenEffectLayer &) = default;
    ScreenEffectLayer &operator=(const ScreenEffectLayer &) = delete;

private:
    /// Called after the fields of a record were read.
    virtual void FinishLoad(u32) {}
};

/// Common base of the kinds.
template <class Layer, EffectLayerType kType, u32 kFirstVersion, u32 kLastVersion = kFirstVersion>
class LayerOfKind : public ScreenEffectLayer
{
public:
    ScreenEffectLayer *Clone() const override { return new (std::nothrow) Layer(static_cast<const Layer &>(*this)); }
    EffectLayerType GetTypeId() const override { return kType; }
    LayerVersions GetFormatVersions() const override { return {kFirstVersion, kLastVersion}; }
};

/// Returns the index of a texture that a layer names, or -1 without a name.
i32 AcquireLayerTexture(const LayerText &name);

/// Creates a layer with its defaults. Returns null for an unknown type.
ScreenEffectLayer *CreateScreenEffectLayer(u32 type);

/// Skips a record of an unknown type, after the type was read.
void SkipLayerRecord(Stream &stream);
}
