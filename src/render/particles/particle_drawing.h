#pragma once

// Draws the quads of particles. The particle simulation writes the corners directly into the frame's vertex buffer:
//
//   MapParticleStream          main thread, before the workers begin
//   ReserveParticleVertices    any worker
//   BeginParticleDraw, DrawParticleRange ..., EndParticleDraw    within a pass, when all workers are done

#include "core/maths/vector.h"

namespace Kovra
{
struct TextureRef;

/// How fog changes a particle.
enum class ParticleFog : u8
{
    None,
    Colours,
    Dims, // for additive particles
};

struct ParticleVertex
{
    Vector3 mPosition;
    f32 mFrameWeight = 1; // of the first texture coordinates; the second ones have the rest
    f32 mColour[4] = {};
    Vector2 mTexture;
    Vector2 mNextTexture;
    f32 mSoftRange = 0; // metres in front of a surface over which it fades out; 0: it doesn't
    f32 mFog = 0;       // ParticleFog
};
static_assert(sizeof(ParticleVertex) == 56);

inline constexpr u32 kMaxParticleVertices = 98304; // in a frame, six for each particle

// Created and released with the device.
void CreateParticleResources();
void ReleaseParticleResources();

/// Returns false without a device: then nothing can be reserved.
bool MapParticleStream();
/// Returns null if there is no room for that many; a smaller count may still fit.
ParticleVertex *ReserveParticleVertices(u32 count, u32 &outFirst);

/// isFar: draws behind everything that isn't far. refracts: the particles distort the current scene.
void BeginParticleDraw(bool isFar, bool refracts);
void EndParticleDraw();
/// `count` vertices for each active view of the mask, one block after the other.
void DrawParticleRange(const TextureRef &texture, u32 views, u32 first, u32 count);
}
