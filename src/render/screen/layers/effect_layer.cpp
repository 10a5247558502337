/*
 * Creates effect layers from their type numbers and reads, writes and blends them without knowing
 * their fields. All three jobs call a layer's VisitFields with a different visitor: StoredFields
 * hands each field to a stream, BlendedFields collects pointers to those that can be blended. A
 * reader takes the type from the stream first, then calls Load on the layer that
 * CreateScreenEffectLayer returns, or SkipLayerRecord if it returns null. The order of the visits
 * is the order in the file, so changing it in a kind changes the format.
 */
#include "render/screen/layers/effect_layer.h"

#include "core/maths/scalar.h"
#include "core/streams/record_fields.h"
#include "render/screen/layers/colour_layers.h"
#include "render/screen/layers/distortion_layers.h"
#include "render/screen/layers/focus_layers.h"
#include "render/screen/layers/motion_blur.h"
#include "resources/textures/texture_names.h"

namespace Kovra
{
namespace
{
class StoredFields final : public LayerFields
{
public:
    StoredFields(Stream &stream, u32 version, bool isReading) : LayerFields(version), mFields(stream, isReading) {}

private:
    void VisitBlended(f32 &value) override { mFields(value); }
    void Visit(f32 &value) override { mFields(value); }
    void Visit(u32 &value) override { mFields(value); }
    void Visit(bool &value) override { mFields(value); }
    void Visit(LayerText &text) override { mFields(text.mText); }

    RecordFields mFields;
};

// Holds pointers into one layer, so it must not outlive that layer. The empty visits leave out
// kept fields such as names and flags, which is why blending doesn't touch them.
class BlendedFields final : public LayerFields
{
public:
    // Visits as the last version, so that fields added by later versions are listed too and the
    // lists of two layers of one kind match index by index.
    explicit BlendedFields(ScreenEffectLayer &layer) : LayerFields(layer.GetFormatVersions().mLast)
    {
        layer.VisitFields(*this);
    }

    static constexpr u32 kMost = 16;
    f32 *mFields[kMost];
    u32 mCount = 0;

private:
    void VisitBlended(f32 &value) override
    {
        // Further fields are left out of the list, and a blended layer keeps its own values for
        // them.
        if (mCount < kMost)
        {
            mFields[mCount++] = &value;
        }
    }
    void Visit(f32 &) override {}
    void Visit(u32 &) override {}
    void Visit(bool &) override {}
    void Visit(LayerText &) override {}
};

struct LayerKind
{
    EffectLayerType mType;
    ScreenEffectLayer *(*mCreate)();
};
}

template <class Layer>
static ScreenEffectLayer *Create()
{
    return new (std::nothrow) Layer;
}

// A type without a row here counts as unknown, and its records are skipped on reading.
static constexpr LayerKind kKinds[] = {
    {EffectLayerType::Null, Create<NullLayer>},
    {EffectLayerType::BrightnessContrast, Create<BrightnessContrastLayer>},
    {EffectLayerType::Noise, Create<NoiseLayer>},
    {EffectLayerType::RadialBlur, Create<RadialBlurLayer>},
    {EffectLayerType::Gamma, Create<GammaLayer>},
    {EffectLayerType::GammaRgb, Create<GammaRgbLayer>},
    {EffectLayerType::DesaturateTint, Create<DesaturateTintLayer>},
    {EffectLayerType::AdvancedBloom, Create<AdvancedBloomLayer>},
    {EffectLayerType::ColourMap, Create<ColourMapLayer>},
    {EffectLayerType::DepthOfField, Create<DepthOfFieldLayer>},
    {EffectLayerType::FishEye, Create<FishEyeLayer>},
    {EffectLayerType::DoubleVision, Create<DoubleVisionLayer>},
    {EffectLayerType::MotionBlur, Create<MotionBlurLayer>},
    {EffectLayerType::TextureBlend, Create<TextureBlendLayer>},
    {EffectLayerType::ColourLut, Create<ColourLutLayer>},
    {EffectLayerType::BokehDepthOfField, Create<BokehDepthOfFieldLayer>},
    {EffectLayerType::TextureMarker, Create<TextureMarkerLayer>},
    {EffectLayerType::FlagsMarker, Create<FlagsMarkerLayer>},
};

// The result is also null when memory runs out. The caller owns the layer.
ScreenEffectLayer *CreateScreenEffectLayer(u32 type)
{
    for (const LayerKind &kind : kKinds)
    {
        if (kind.mType == static_cast<EffectLayerType>(type))
        {
            return kind.mCreate();
        }
    }
    return nullptr;
}

i32 AcquireLayerTexture(const LayerText &name)
{
    return name.mText.IsEmpty() ? kNoTexture : AcquireTextureIndex(name.mText.GetText());
}

void LayerMask::VisitFields(LayerFields &fields, u32 firstVersion)
{
    // With firstVersion 3, for example, a record of version 2 has no mask, version 3 has the name,
    // offset and scale, and version 4 adds the shape flag.
    if (fields.mVersion >= firstVersion)
    {
        fields.Kept(mName);
        fields.Blended(mOffset.x, mOffset.y, mScale.x, mScale.y);
    }
    if (fields.mVersion > firstVersion)
    {
        fields.Kept(mKeepsShape);
    }
}

void LayerMask::FindTexture()
{
    mTexture = AcquireLayerTexture(mName);
}

void SkipLayerRecord(Stream &stream)
{
    ReadStreamU32(stream); // version
    const u32 size = ReadStreamU32(stream);
    ReadStreamU32(stream); // mask
    // The size counts only the fields that follow the mask, so the mask has to be read before this
    // skip.
    SkipStreamBytes(stream, size);
}

void ScreenEffectLayer::Load(Stream &stream)
{
    const u32 version = ReadStreamU32(stream);
    const u32 size = ReadStreamU32(stream);
    mMask = ReadStreamU32(stream);
    const LayerVersions known = GetFormatVersions();
    if (version < known.mFirst || version > known.mLast)
    {
        SkipStreamBytes(stream, size);
        return;
    }
    // For a known version the visited fields alone decide how much is read; the size serves only
    // to skip.
    StoredFields fields(stream, version, true);
    VisitFields(fields);
    FinishLoad(version);
}

void ScreenEffectLayer::Write(Stream &stream)
{
    const u32 version = GetFormatVersions().mLast;
    WriteStreamU32(stream, static_cast<u32>(GetTypeId()));
    WriteStreamU32(stream, version);
    // The size is known only after the fields are written, so a zero holds its place. In a record
    // that starts at position 0, the type is at 0, the version at 4, the size at 8, the mask at 12
    // and the fields from 16.
    const u32 sizePlace = stream.GetPosition();
    WriteStreamU32(stream, 0);
    WriteStreamU32(stream, mMask);
    const u32 start = stream.GetPosition();
    StoredFields fields(stream, version, false);
    VisitFields(fields);
    const u32 size = stream.GetPosition() - start;
    stream.WriteAt(sizeof(size), &size, sizePlace);
}

void ScreenEffectLayer::Blend(ScreenEffectLayer &from, ScreenEffectLayer &to, f32 t)
{
    const BlendedFields fields(*this);
    const BlendedFields start(from);
    const BlendedFields end(to);
    // One count serves all three lists, so both sources must be of this layer's kind.
    for (u32 index = 0; index < fields.mCount; ++index)
    {
        *fields.mFields[index] = BlendValue(*start.mFields[index], *end.mFields[index], t);
    }
}
}
