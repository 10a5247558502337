#pragma once

// States that many passes share, prepared once. Buffers, textures, shaders and states of your own come from
// GraphicsDevice.
//
// Within a frame, or holding the render lock.

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Data files hold these numbers. Sources are multiplied by the first factor, what is there by the second.
enum class BlendMode : u32
{
    Off = 0,
    Alpha = 1,              // source alpha, 1 - source alpha
    MultiplyInverse = 2,    // 0, 1 - source
    Multiply = 3,           // destination, 0
    MultiplyTwice = 4,      // destination, source
    Additive = 5,           // source alpha, 1
    InverseDestination = 6, // 1 - destination, 0
    Keep = 7,               // 0, 1
    DestinationAlpha = 8,   // destination alpha, 0
    MultiplyAndAdd = 9,     // destination, 1
    AsItIs = 10,            // the caller sets a blend state itself; 11 is off
    Minimum = 12,
    Add = 13,                // 1, 1
    AddAndFade = 14,         // 1, source alpha
    PremultipliedAlpha = 15, // 1, 1 - source alpha
    Count,
};

/// Unknown modes count as Off.
void SetBlendMode(BlendMode mode);

/// What samplers s0 to s7 are in every shader. They stay bound: who changes them puts them back.
enum class SharedSampler : u32
{
    PointWrap,
    PointClamp,
    TrilinearWrap,
    TrilinearClamp,
    FilteredWrap, // anisotropic, as the player's options say
    FilteredClamp,
    MagPointWrap, // enlarged texels keep their edges
    MagPointClamp,
    Count,
};

/// Makes them again and binds them, after the anisotropy option has changed. Takes the render lock.
void CreateSamplerStates();

inline constexpr DepthState kNoDepth = {.mTest = false, .mWrite = false};

/// Models, world and decals: corners run counter-clockwise on the screen. All else runs clockwise.
inline constexpr RasterState kNoCulling = {.mCull = CullMode::None};
inline constexpr RasterState kNoCullingInScissor = {.mCull = CullMode::None, .mScissor = true};

/// The whole of what is drawn in.
void ResetScissorRect();
void SetWholeViewport();

/// Three vertices without a buffer cover the target: bind, set your pixel shader, gContext->Draw(3).
void BindFullScreenTriangle(bool bindVertexShader = true);

/// The same in one call, without depth. Blending stays as it is set.
void DrawFullScreenTriangle(Shader *pixelShader);

/// Fills a rectangle of the target with the whole source, filtered. Targets and viewport stay as they were.
void CopyTextureToTarget(TextureView *source, TextureView *target, i32 width, i32 height, i32 x = 0, i32 y = 0);

/// The far end of the depth range while it lives: for the sky and what moves with it.
class FarDepthScope
{
public:
    FarDepthScope();
    ~FarDepthScope();
    FarDepthScope(const FarDepthScope &) = delete;
    FarDepthScope &operator=(const FarDepthScope &) = delete;

private:
    Viewport mSaved;
};
}
