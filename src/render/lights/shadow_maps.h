#pragma once

// Depth as a light sees it, in up to six maps of one texture. The static world stays drawn in them until its owner
// draws it anew; what moves comes into a copy in each frame.
//
//     if (maps.Prepare(size, layers, isCube)) ...        // false: they are as they were
//     maps.DrawWorld(layer, viewProjection, bias);       // WorldInstanceSet::mCascadeMasks and
//                                                        // GetInstanceShadowLayers say what: bit 1 << layer
//     TextureView *view = maps.DrawMovingCasters(models, touches); // each frame
//
// Main thread, within a frame. The caller keeps the targets (TargetScope).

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

    /// True when they are new, and empty. Without memory GetSize is 0 afterwards.
    bool Prepare(u32 size, u32 layers, bool isCube);
    u32 GetSize() const { return mWorld.mView ? mSize : 0; }

    /// Has the driver compile what drawing into the maps needs. Targets and states are others afterwards.
    void PrepareDraws();
    void DrawWorld(u32 layer, const Matrix4 &viewProjection, const RasterState &raster);

    /// touches(layer, centre, radius): whether something there throws a shadow into the map. Returns what shaders read.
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

/// For pixel shaders while lights are drawn: at s9 what compares with a map, 1 where that has nothing nearer; at b5 how
/// soft edges are, by the player's option.
void BindShadowReadState();

// With the device.
void CreateShadowMapResources();
void ReleaseShadowMapResources();
}
