#pragma once

// States that many passes share, prepared once. Buffers, textures, shaders and states of your own come from
// GraphicsDevice.
//
// Within a frame, or holding the render lock.

#include "platform/graphics/graphics.h"

namespace Kovra
{
/// Data files hold these numbers. The comments give the factors of source and destination.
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

/// Samplers s0 to s7 of every shader. They stay bound: restore them if you change them.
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

/// Recreates and binds them. Call it after the anisotropy option has changed. Takes the render lock.
void CreateSamplerStates();

inline constexpr DepthState kNoDepth = {.mTest = false, .mWrite = false};

/// Front faces of models, world and decals run counter-clockwise on the screen, all others clockwise.
inline constexpr RasterState kNoCulling = {.mCull = CullMode::None};
inline constexpr RasterState kNoCullingInScissor = {.mCull = CullMode::None, .mScissor = true};

/// Resets the scissor rectangle to the whole render size.
void ResetScissorRect();
void SetWholeViewport();

/// Binds three vertices that cover the target and need no buffer. Then set your pixel shader and call
/// gContext->Draw(3).
void BindFullScreenTriangle(bool bindVertexShader = true);

/// Binds and draws this triangle, without depth. Keeps the current blending.
void DrawFullScreenTriangle(Shader *pixelShader);

/// Fills a rectangle of the target with the whole source, filtered. Targets and viewport stay as they were.
void CopyTextureToTarget(TextureView *source, TextureView *target, i32 width, i32 height, i32 x = 0, i32 y = 0);

/// Limits drawing to the far end of the depth range during its lifetime: for the sky and what moves with it.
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
