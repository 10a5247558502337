#pragma once

// Draws model instances: picks the level of detail, brings the bones to the vertex shader and binds the materials.
//
// Main thread, within a frame.

#include "render/models/draw_list.h"
#include "render/models/model_instance.h"

namespace Kovra
{
/// What the vertex shaders of shaders/render/models.hlsl read at b5, for each view and shadow map.
struct SkinConstants
{
    Matrix4 mWorld; // of the root bone
    Matrix4 mWorldViewProjection;
    Vector4 mShadowFrustum; // of shadow draws
    Vector4 mLightPosition;
};
static_assert(sizeof(SkinConstants) == 160);

/// And at b9, the same for all of them: the first three columns of each bone's matrix. The last number of the diagonal
/// isn't its own but 1 - the bone's value; shaders work it out from the others.
struct SkinBones
{
    Vector4 mBones[kMaxBones][3];
};

/// While the draw list is open the instance is only entered there.
void DrawModelItem(ModelInstance &instance, u32 viewMask, u32 drawFlags);

/// The level that is drawn at this distance, in metres. Null: the model is too far away.
const ModelResource *SelectModelLod(const ModelResource &model, f32 distance);

/// From the bind pose to the root bone's space.
struct SkinningPalette
{
    const Matrix4 *mMatrices = nullptr; // its own, or the instance's
    u32 mCount = 0;
    Matrix4 mOwn[kMaxBones];
};
void BuildSkinningPalette(SkinningPalette &palette, ModelInstance &instance);

/// For a view, or a shadow map. The bones go to the graphics card once a frame for all of them. False: there is no
/// memory.
bool BindSkinConstants(GraphicsBuffer *constants, ModelInstance &instance, const Matrix4 &viewProjection);
/// After changes within a frame.
void DropShaderBones(const ModelInstance &instance);

// For the draw list, and for others who draw models: between the two, layout and vertex shader are those of models.
void BeginModelBatch();
void EndModelBatch();
/// Items with the same key.
void DrawItemRun(Span<const DrawItem> items);

VertexLayout *GetSkinnedLayout();
Shader *GetSkinnedVertexShader();

/// Has the driver compile what the loaded models need. Holding the render lock, outside a frame; leaves targets and
/// states changed.
void PrepareModelDraws();

// With the device.
void InitModelRenderer();
void ReleaseModelRenderer();
}
