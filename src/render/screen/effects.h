#pragma once

// Tools of full-screen effects: shaders, their constants, and intermediate targets. scene_copy.h has the steps
// themselves.
//
//     const GammaConstants constants = {...};
//     BindEffectConstants(2, constants);
//     BindEffect(EffectShader::GammaCurve);
//     BeginScreenEffectStep();
//     DrawScreenEffectTriangle();
//
// Lengths in pixels are those of a picture of kEffectLines lines: effects look the same at every size.
//
// Within a frame.

#include "core/maths/matrix.h"
#include "render/core/targets.h"

#include <cstddef>

namespace Kovra
{
/// Pixel shaders. All read the picture at t0 and their constants at slot 2, unless said otherwise.
enum class EffectShader : u32
{
    BrightnessContrast,
    DesaturateTint,
    GammaCurve,
    ColourMap,    // t1 colours from dark to bright
    ColourLut,    // t1 a 3D texture; reads colours as they are displayed
    Noise,        // t1; blended by MultiplyAndAdd
    TextureBlend, // t1; mask vertices
    DoubleVision,
    RadialBlur, // vertices of its own
    FishEye0,   // t1 mask; mask vertices
    FishEye1,
    FishEye2,
    FishEye3,
    BloomThreshold,
    BloomBlur,
    BloomOutput,
    FocusDownSample, // t1 G-buffer 1
    FocusBlur,
    FocusComposite,  // t1 G-buffer 1, t2 mask; mask vertices
    BokehCircle,     // t1 G-buffer 1; constants at slot 1, here and below
    BokehScene,      // t1 circles
    BokehFirstBlur,  // two targets
    BokehSecondBlur, // t0, t1 both of them; slots 1 and 2
    BokehCombine,    // t1 circles
    MotionVelocity,  // t1 G-buffer 1, t3 noise
    MotionPrepare,   // t2 velocity
    MotionBlur,      // t2 velocity, t4 the step before; slots 2 and 3
    MotionComposite, // t4 the last step
    Occlusion,       // t1 G-buffer 1; constants at slot 1
    OcclusionSmooth, // t2 what Occlusion made
    Edges,           // t1 G-buffer 1; constants at slot 4, as all of edges
    MixEdges,        // t3 edges, t4 weights, here and below
    ShowEdges,
    ShowEdgeWeights,
    SceneBright,          // of the HDR scene, t3 adapted luminance; constants at slot 1, here and below
    SceneBloomDownSample, // t2
    SceneBloomBlur,       // t1; slot 2 has the number of the step
    EyePair,              // t1 depth; two targets
    Count,
};

/// Compute shaders. They read t0, write u0, and have constants at slot 1.
enum class EffectCompute : u32
{
    EdgeWeights, // t3 edges
    BlurAcross,
    BlurDown,
    CirclesAcross,
    CirclesDown,
    Count,
};

/// Sets the pixel shader. Its vertices come with DrawScreenEffectTriangle.
void BindEffect(EffectShader effect);

/// Draws three vertices for shaders that place a mask or a texture by TextureMaskVSConstants at slot 3.
void DrawMaskTriangle();

/// Draws three vertices for RadialBlur.
void DrawRadialBlurTriangle();

/// Binds constants for both stages. Each draw uses what was bound last before it.
void BindEffectConstants(u32 slot, const void *constants, u32 size);

template <class Constants>
void BindEffectConstants(u32 slot, const Constants &constants)
{
    BindEffectConstants(slot, &constants, sizeof(constants));
}

/// Draws all of one picture into another one, which stays the target. A bound target can't be read, so bind further
/// textures after SetTarget(nullptr).
void DrawBetween(EffectShader effect, const TextureViews &target, TextureView *source, u32 slot = 0);

/// Call it after a step that read more than the picture.
void UnbindEffectTextures();

/// Returns true if the player's option is on and the machine has compute shaders.
bool UsesComputeEffects();

/// Computes one picture from another one. Each thread group does groupWidth x groupHeight pixels.
void ComputeBetween(EffectCompute effect, const TextureViews &target, TextureView *source, u32 groupWidth,
                    u32 groupHeight, u32 slot = 0);

/// Gaussian blur by compute shaders. reach: standard deviation in texels. `between`: for the intermediate result.
void ComputeBlur(const TextureViews &picture, const TextureViews &between, f32 reach);

/// Height of the picture, in lines, to which the effects' lengths in pixels refer.
inline constexpr f32 kEffectLines = 720;

/// Intermediate targets. They are created on first use and start out as zeros, also after a change of size. If out of
/// memory, they have no texture.
enum class EffectTarget : u32
{
    Bloom, // keeps what shines on from frame to frame
    BloomBlur1,
    BloomBlur2,
    Focus1,
    Focus2,
    BokehCircles,
    BokehCircles2,
    BokehScene,
    BokehBlur1,
    BokehBlur2,
    BokehResult,
    MotionVelocity,
    MotionBlur1,
    MotionBlur2,
    Occlusion,
    Edges,
    EdgeWeights,
    SceneQuarter,
    SceneBloom1,
    SceneBloom2,
    Count,
};
const TextureViews &GetEffectTarget(EffectTarget target);

/// 64 x 64 random numbers in the alpha channel.
TextureView *GetMotionNoise();

// Constants, in the layout of the shaders. Sizes of pictures are {width, height, 1 / width, 1 / height}.

Vector4 MakeSizeConstants(const Texture *picture);

struct BlurConstants // of EffectCompute
{
    Vector4 mSize;
    f32 mReach = 1;
};

struct BrightnessAndContrastConstants
{
    f32 mAdd = 0;
    f32 mMultiply = 1;
};

struct DesaturateAndTintConstants
{
    Vector3 mTint = {1, 1, 1};
    f32 mStrength = 0;
};

struct GammaConstants
{
    Vector4 mCoefficients[4]; // of 1, x, x^2 and x^3 for each channel
};

struct ColourMapConstants // also of ColourLut
{
    f32 mIntensity = 1;
};

struct NoiseConstants
{
    Vector2 mFrom;
    Vector2 mRepeats = {1, 1};
    f32 mIntensity = 1;
};

/// Slot 3. The place in the texture is u * row 0 + v * row 1 + row 2.
struct TextureMaskVSConstants
{
    Vector4 mRows[3] = {{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 0}};
};

struct TextureBlendConstants
{
    f32 mIntensity = 1;
    f32 mAmount = 1;
    f32 mColourMode = 0; // 0: for blending by alpha, 1: Multiply, 2: MultiplyInverse
    f32 mClamp = 0;
};

struct DoubleVisionConstants
{
    Vector2 mOffset1;
    Vector2 mOffset2;
    Vector2 mAdd;
    Vector2 mMultiply;
};

struct RadialBlurConstants
{
    Matrix4 mTransforms[4]; // from clip space to the picture
    Vector4 mWeights = {1, 0, 0, 0};
};

struct FishEyeConstants
{
    Vector4 mScale = {1, 1, 1, 1}; // x, y, and their reciprocals
    f32 mHalfFov = 0;
    f32 mStrength = 1;
    f32 mInverseTanHalfFov = 0;
    f32 mSinQuarterFov = 0;
    f32 mTanQuarterFov = 0;
};

struct AdvancedBloomConstants
{
    Vector4 mBlurSize;
    Vector4 mPictureSize;
    Vector4 mUvOffset;
    Vector4 mThreshold;
    Vector4 mOutputColour = {1, 1, 1, 1};
    f32 mSaturation = 1;
    f32 mInputScale = 1;
    f32 mFade = 1;
};
static_assert(offsetof(AdvancedBloomConstants, mFade) == 88);

struct DepthOfFieldConstants
{
    Vector4 mBlurSize;
    Vector4 mPictureSize;
    Vector4 mFocalDistances = {0, 10, 50, 60};
    Vector4 mUvOffset;
    f32 mStrength = 1;
    f32 mBleedScale = 1.25f;
    f32 mSaturation = 1;
    f32 mUnused = 0;
    u32 mDesaturate = 0;
};
static_assert(offsetof(DepthOfFieldConstants, mDesaturate) == 80);

struct CocConstants
{
    Vector4 mFocalDistances;
};

struct BokehSceneConstants // of BokehScene; at slot 2 only the power counts, for BokehSecondBlur
{
    Vector2 mPixelSize;
    f32 mPower = 1;
};

struct BokehBlurConstants
{
    Vector2 mDirections[2]; // texels from sample to sample, of 8
    Vector2 mPixelSize;
};

struct BokehCombineConstants
{
    Vector2 mPixelSize;
    f32 mWeight = 1;
};

struct MotionBlurConstants
{
    Vector4 mPictureSize;
    Vector4 mHalfSize;
    Matrix4 mInverseView; // used as mul(v, M), like all others
    Matrix4 mViewProjection;
    Matrix4 mPreviousViewProjection;
    Vector4 mScreenToWorld;
    Vector4 mDepthCutoff;
    Vector4 mVelocityPacking;
    Vector4 mOther;
};
static_assert(sizeof(MotionBlurConstants) == 288);

struct MotionBlurIterationConstants // slot 3
{
    f32 mStep = 0;
    f32 mDistance = 1;
};

struct StereovisionConstants
{
    Vector2 mPixelSize;
    f32 mScreenDistance;
    f32 mMostShift;
};

static_assert(sizeof(RadialBlurConstants) <= sizeof(MotionBlurConstants)); // the largest

// Created and released with the resources of scene_copy.h.
void CreateEffects();
void ReleaseEffects();
}
