#pragma once

// Depth maps of a light, up to six in one texture. The static world stays in them until the owner redraws it; moving
// things are drawn into a copy in each frame.
//
//     if (maps.Prepare(size, layers, isCube)) ...        // false: they are as they were
//     maps.DrawWorld(layer, viewProjection, bias);       // WorldInstanceSet::mCascadeMasks and
//                                                        // GetInstanceShadowLayers say what: bit 1 << layer
//     TextureView *view = maps.DrawMovingCasters(models, touches); // each frame
//
// Main thread, within a frame. The caller saves and restores the targets (TargetScope).

#include "core/maths/matrix.h"
#include "platform/graphics/graphics.h"
#include "render/lights/shadow_casters.h"
#include "render/models/model_instance.h"

namespace Kovra
{
class ShadowMaps
{
public:
    static constexpr u32 kMostLayers = 6;

    /// Returns true if the maps are new and empty. If out of memory, GetSize returns 0 afterwards.
    bool Prepare(u32 size, u32 layers, bool isCube);
    u32 GetSize() const { return mWorld.mView ? mSize : 0; }

    /// Compiles the pipelines for drawing into the maps. Changes targets and states.
    void PrepareDraws();
    void DrawWorld(u32 layer, const Matrix4 &viewProjection, const RasterState &raster);

    /// touches(layer, centre, radius): whether something there casts a shadow into the map. Returns the view for
    /// shaders.
    template <class Touches>
    TextureView *DrawMovingCasters(Span<ModelInstance *const> models, Touches &&touches)
    {
        bool hasCopy = false;
        for (u32 layer = 0; layer < mLayers; ++layer)
        {
            bool hasBegun = false;
            for (ModelInstance *model : models)
            {
                const ModelBounds &sphere = model->GetModelBoundingSphere();
                if (!(sphere.mRadius > 0) || !touches(layer, sphere.mCentre, sphere.mRadius))
                {
                    continue;
                }
                hasCopy = hasCopy || CopyWorld();
                if (!hasCopy)
                {
                    return mWorld.mView;
                }
                DrawCaster(layer, *model, !hasBegun);
                hasBegun = true;
            }
        }
        return hasCopy ? mAll.mView : mWorld.mView;
    }

private:
    struct Maps
    {
        Ref<Texture> mTexture;
        Ref<TextureView> mView;
        Ref<TextureView> mDepthViews[kMostLayers];
    };

    void Create(Maps &maps) const;
    void Begin(const Maps &maps, u32 layer) const;
    bool CopyWorld();
    void DrawCaster(u32 layer, ModelInstance &model, bool isFirst) const;

    Maps mWorld;
    Maps mAll; // made when something moves
    u32 mSize = 0;
    u32 mLayers = 0;
    bool mIsCube = false;
    Matrix4 mViewProjections[kMostLayers];
    RasterState mRasters[kMostLayers];
};

/// Binds what pixel shaders need to draw lights: at s9 the sampler that compares with a map, giving 1 where that has
/// nothing nearer; at b5 the softness of edges, by the player's option.
void BindShadowReadState();

// Created and released with the device.
void CreateShadowMapResources();
void ReleaseShadowMapResources();
}
