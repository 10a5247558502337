#pragma once

// Draws model instances: picks the level of detail, uploads the bones and binds the materials.
//
// Main thread, within a frame.

#include "render/models/draw_list.h"
#include "render/models/model_instance.h"

namespace Kovra
{
/// Constants at b5 of the vertex shaders in shaders/render/models.hlsl, for each view and shadow map.
struct SkinConstants
{
    Matrix4 mWorld; // of the root bone
    Matrix4 mWorldViewProjection;
    Vector4 mShadowFrustum; // of shadow draws
    Vector4 mLightPosition;
};
static_assert(sizeof(SkinConstants) == 160);

/// Constants at b9, shared by all views and shadow maps: the first three columns of each bone's matrix. The last number
/// of the diagonal isn't stored: it is 1 here, and shaders compute it from the others.
struct SkinBones
{
    Vector4 mBones[kMaxBones][3];
};

/// While the draw list is open, only adds the instance to it.
void DrawModelItem(ModelInstance &instance, u32 viewMask, u32 drawFlags);

/// Returns the level of detail for this distance in metres. Null: the model is too far away.
const ModelResource *SelectModelLod(const ModelResource &model, f32 distance);

/// Matrices from the bind pose to the root bone's space.
struct SkinningPalette
{
    const Matrix4 *mMatrices = nullptr; // mOwn, or the instance's
    u32 mCount = 0;
    Matrix4 mOwn[kMaxBones];
};
void BuildSkinningPalette(SkinningPalette &palette, ModelInstance &instance);

/// Binds the constants for a view or a shadow map. The bones are uploaded once a frame for all of them. Returns false
/// if out of memory.
bool BindSkinConstants(GraphicsBuffer *constants, ModelInstance &instance, const Matrix4 &viewProjection);
/// Call it after changes of the pose within a frame.
void DropShaderBones(const ModelInstance &instance);

// For the draw list and other code that draws models: between the two, layout and vertex shader are those of models.
void BeginModelBatch();
void EndModelBatch();
/// Draws items with the same key.
void DrawItemRun(Span<const DrawItem> items);

VertexLayout *GetSkinnedLayout();
Shader *GetSkinnedVertexShader();

/// Compiles the pipelines that the loaded models need. Call it with the render lock, outside a frame. Changes targets
/// and states.
void PrepareModelDraws();

// Created and released with the device.
void InitModelRenderer();
void ReleaseModelRenderer();
}
