#pragma once

// Binds materials for a draw of a mesh, a model or a part of the world. Vertex shader, layout, buffers and the lookup
// texture are the caller's; what a pixel shader finds where stands in shaders/shared.hlsli and render/material.hlsli.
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
/// What a model adds to its materials. The static world adds nothing.
struct MaterialUser
{
    const AnimationClock *mClock = nullptr;
    Vector2 mOffset; // of the first material's textures
};

/// All that a material needs. `first` is never null.
void BindMaterialPair(u64 key, const MaterialRecord *first, const MaterialRecord *second,
                      const MaterialUser &user = {});
/// For draws that have a pixel shader of their own.
void BindMaterialPairNoShader(u64 key, const MaterialRecord *first, const MaterialRecord *second,
                              const MaterialUser &user = {});
/// The constants that change with the user and the lights.
void UpdatePrimitiveConstants(const MaterialRecord *first, const MaterialRecord *second, const MaterialUser &user = {});

/// Depth and blending. Null: opaque.
void ApplyDrawBlendState(const MaterialRecord *material);

/// Those that it is drawn into: the G-buffer, or the lit scene for a translucent one.
void BindMaterialTargets(const MaterialRecord &material);

/// At pixel slots 2 and 3 for materials that refract: the scene as it is now, and its surfaces.
void BindScreenCopies();
/// The surfaces alone, for soft materials.
void BindSceneSurfaces();
void UnbindScreenCopies();

/// Hidden by its record or by its texture animation. Any thread.
bool IsMaterialHidden(const MaterialRecord &material);
bool MaterialExcludedFromShadows(const MaterialRecord &material);

/// Fills the material's constants. Any thread.
void CreateMaterialConstants(MaterialRecord &material);

/// Light from all sides: red, green and blue are (x, y, z, constant), the light on a surface with normal n is
/// x n.x + y n.y + z n.z + constant.
struct AmbientLight
{
    Vector4 mRed;
    Vector4 mGreen;
    Vector4 mBlue;

    friend AmbientLight operator+(const AmbientLight &a, const AmbientLight &b);
};

/// What falls on the thing that is drawn. Whoever draws it fills this before UpdatePrimitiveConstants.
struct ObjectLighting
{
    AmbientLight mAmbient;
    AmbientLight mLamps; // for translucent materials, which no lamp lights later
};
extern ObjectLighting gObjectLighting;

/// Adds up the lamps that reach a place. Entered by the owner of the lights; null: none.
extern AmbientLight (*gGetLampsAt)(const Vector3 &position);

/// Called after the binding of every material, with the classes of the two (-1: none), to draw certain ones in another
/// way. Whoever installs it takes it out again. stencil_marks.h has one.
extern void (*gMaterialDrawHook)(i32 firstClass, i32 secondClass);
void CallMaterialDrawHook(const MaterialRecord *first, const MaterialRecord *second);
}
