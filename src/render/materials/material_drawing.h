#pragma once

// Binds materials for a draw of a mesh, a model or a part of the world. The caller binds vertex shader, layout, buffers
// and the lookup texture. For the slots of pixel shaders see shaders/shared.hlsli and render/material.hlsli.
//
//     BindMaterialLookupTexture();                      // once for many draws
//     ApplyDrawBlendState(material);
//     BindMaterialPair(ComputeShaderKey(material, second, false), material, second);
//     CallMaterialDrawHook(material, second);
//     gContext->DrawIndexed(...);
//
// Within a frame, on the main thread.

#include "render/materials/material_shaders.h"
#include "render/materials/texture_animation.h"

namespace Kovra
{
class ModelInstance;

/// Per-model inputs of materials. The static world has none.
struct MaterialUser
{
    const AnimationClock *mClock = nullptr;
    Vector2 mOffset; // of the first material's textures
    const ModelInstance *mModel = nullptr;
};

/// Binds everything that the materials need. `first` is never null.
void BindMaterialPair(u64 key, const MaterialRecord *first, const MaterialRecord *second,
                      const MaterialUser &user = {});
/// Binds the same for draws with their own pixel shader.
void BindMaterialPairNoShader(u64 key, const MaterialRecord *first, const MaterialRecord *second,
                              const MaterialUser &user = {});
/// Updates the constants that depend on the user and the lights.
void UpdatePrimitiveConstants(const MaterialRecord *first, const MaterialRecord *second, const MaterialUser &user = {});

/// Sets depth and blending. Null: opaque.
void ApplyDrawBlendState(const MaterialRecord *material);

/// Binds the targets for the material: the G-buffer, or the lit scene for a translucent one.
void BindMaterialTargets(const MaterialRecord &material);

/// Binds the current scene and its surfaces at pixel slots 2 and 3, for materials that refract.
void BindScreenCopies();
/// Binds only the surfaces, for soft materials.
void BindSceneSurfaces();
void UnbindScreenCopies();

/// Returns true if its record or its texture animation hides it. Any thread.
bool IsMaterialHidden(const MaterialRecord &material);
bool MaterialExcludedFromShadows(const MaterialRecord &material);

/// Fills the material's constants. Any thread.
void CreateMaterialConstants(MaterialRecord &material);

/// Ambient light: red, green and blue are (x, y, z, constant), the light on a surface with normal n is x n.x + y n.y +
/// z n.z + constant.
struct AmbientLight
{
    Vector4 mRed;
    Vector4 mGreen;
    Vector4 mBlue;

    friend AmbientLight operator+(const AmbientLight &a, const AmbientLight &b);
};

/// The light on the object that is drawn. Fill it before UpdatePrimitiveConstants.
struct ObjectLighting
{
    AmbientLight mAmbient;
    AmbientLight mLamps; // for translucent materials, which no lamp lights later
};
extern ObjectLighting gObjectLighting;

/// Sums up the lamps that reach a position. Set by the owner of the lights; null: none.
extern AmbientLight (*gGetLampsAt)(const Vector3 &position);

/// May change the albedo of a draw. materialClass: of the first material. The game flow sets it while a level runs.
extern void (*gAlbedoHook)(const ModelInstance *model, u32 materialClass, Vector3 &albedo);

/// Called after every material is bound, with the classes of the two (-1: none), to draw certain ones differently.
/// Reset it after use. See stencil_marks.h.
extern void (*gMaterialDrawHook)(i32 firstClass, i32 secondClass);
void CallMaterialDrawHook(const MaterialRecord *first, const MaterialRecord *second);
}
