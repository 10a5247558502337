#pragma once

// Obstacles between a listener and a sound muffle it. Rays cost time, so the voices take turns: each is tested once in
// a cycle, and a cycle takes as many frames as the budget needs. A new voice is tested at once.

#include "core/maths/vector.h"
#include "core/text/name_hash.h"

namespace Kovra
{
struct RayHit;
struct VoiceSpace;

// The blueprints of surfaces, which materials name as their physical class.
inline constexpr NameHash kSurfaceCategory = 0xAC705D67;
inline constexpr NameHash kSurfaceOcclusionAttribute = 0x5535BB6E; // float, 0 to 1
inline constexpr NameHash kDefaultSurface = HashName("default");   // of materials that name none
inline constexpr NameHash kFleshSurface = HashName("Body");        // of people, whatever they wear

struct OcclusionRules
{
    /// How much of a sound the surface blocks, 0 to 1. If null, nothing blocks sound.
    f32 (*mOfSurface)(const RayHit &hit) = nullptr;

    /// Characters need this test because their bodies have no materials.
    bool (*mIsPerson)(EntityId entity) = nullptr;

    /// Obstacles inside a single room muffle sound less than walls do.
    bool (*mAreInSameRoom)(const Vector3 &a, const Vector3 &b) = nullptr;

    f32 mBudget = 0.001f; // seconds a frame
};

extern OcclusionRules gOcclusionRules;

/// A step of start-up: makes surfaces block as much as the blueprint of their material says.
void StartGameOcclusion();

/// Enclose the voices' update. Without `allowsRays`, voices keep their last result.
void BeginOcclusionFrame(bool allowsRays);
void EndOcclusionFrame();

/// Casts the voice's rays, if it is its turn.
void TestVoiceOcclusion(VoiceSpace &voice);

/// Once a frame: moves the audible occlusion towards the last result, within a second at most.
void BlendVoiceOcclusion(VoiceSpace &voice);
}
