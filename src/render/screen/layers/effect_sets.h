#pragma once

// Sets of effect layers, by the hash of their names. They come from data files ("FSX2") and stay as long as a load set
// needs them.
//
// Any thread reads them in; the main thread finds and draws.

#include "core/containers/dynamic_array.h"
#include "core/maths/geometry.h"
#include "render/screen/layers/effect_layer.h"

namespace Kovra
{
class ChunkFileWriter;

struct ScreenEffectSet
{
    ScreenEffectSet() = default;
    ~ScreenEffectSet() { ClearLayers(); }
    ScreenEffectSet(const ScreenEffectSet &) = delete;
    ScreenEffectSet &operator=(const ScreenEffectSet &) = delete;

    void ClearLayers();

    /// Appends a layer with its defaults. The set owns it.
    template <class Layer>
    Layer &AddLayer()
    {
        Layer *layer = new Layer;
        mLayers.GrowAndAppend(layer);
        return *layer;
    }

    u32 mName = 0; // hash
    DynamicArray<ScreenEffectLayer *> mLayers;
    i32 mPriority = 5;                // lower ones are drawn first
    f32 mRectangle[4] = {0, 0, 1, 1}; // x, y, width, height: parts of the picture
    bool mIsExclusive = true;         // ends other exclusive sets when it starts
};

// Start-up and shut-down.
void StartScreenEffectSets();
void ClearScreenEffectSets();

/// Version of the records that are written.
inline constexpr u32 kScreenEffectVersion = 4;
/// Replaces the layers.
void ReadScreenEffectSet(ScreenEffectSet &set, Stream &stream, u32 version);
void WriteScreenEffectSet(Stream &stream, const char *name, const ScreenEffectSet &set);
void WriteScreenEffectSetChunk(ChunkFileWriter &file, const char *name, ScreenEffectSet &set);

/// Returns null if there is none.
ScreenEffectSet *FindScreenEffectSet(u32 name);

/// Replaces some sets by others while a variant is chosen. 0: none.
void SetScreenEffectVariant(u32 variant);

/// Blends rectangle and layers into `into`: `from` at t = 0, `to` at t = 1. Layers are matched by kind.
void BlendScreenEffectSets(const ScreenEffectSet &from, const ScreenEffectSet &to, ScreenEffectSet &into, f32 t);

/// Call it within a frame.
void DrawScreenEffectSet(ScreenEffectSet &set, f32 weight);
}
