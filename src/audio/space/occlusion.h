#pragma once

// What stands between a listener and a sound dulls it. Rays cost time, so the voices take turns: each is tested once in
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
    /// How much of a sound a surface keeps back, 0 to 1. Without it nothing does.
    f32 (*mOfSurface)(const RayHit &hit) = nullptr;

    /// Their bodies have no materials.
    bool (*mIsPerson)(EntityId entity) = nullptr;

    /// Sound finds its way around what stands inside one room.
    bool (*mAreInSameRoom)(const Vector3 &a, const Vector3 &b) = nullptr;

    f32 mBudget = 0.001f; // seconds a frame
};

extern OcclusionRules gOcclusionRules;

/// A step of the game's start: surfaces keep back what the blueprint of their material says.
void StartGameOcclusion();

/// Around the voices' update. Without `allowsRays` they stay as they are.
void BeginOcclusionFrame(bool allowsRays);
void EndOcclusionFrame();

/// Casts the voice's rays, if it is its turn.
void TestVoiceOcclusion(VoiceSpace &voice);

/// Once a frame: what is heard follows the last test, within a second at most.
void BlendVoiceOcclusion(VoiceSpace &voice);
}
