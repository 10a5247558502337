#pragma once

#include "core/containers/dynamic_array.h"
#include "effects/data/spawn_shape.h"
#include "effects/particles/element_instance.h"

namespace Kovra
{
struct EmitterTemplate;
struct ParticleTemplate;
struct ParticleVertex;

struct Particle
{
    Vector3 mPosition;
    Vector3 mVelocity;
    f32 mAge = 0;  // 0 to 1 of its life
    f32 mSeed = 0; // 0 to 1, its own
};
static_assert(sizeof(Particle) == 32);

inline constexpr u32 kMaxParticles = 16384; // of all effects in a picture

/// Emits particles, moves them, and writes the vertices that are drawn.
class ParticleEmitter final : public ElementInstance
{
public:
    ParticleEmitter(EffectInstance &owner, const Vector3 &position, const Matrix3 &orientation, NameHash emitter,
                    const SpawnShape &shape, u32 seed);

    void Update(bool isVisible) override;
    void Draw() override;
    void Stop(bool immediate) override;
    void Reset() override;
    void GrowBounds(Bounds &box, f32 seconds) const override;
    bool IsAlive() const override { return !mParticles.IsEmpty(); }
    void Place(const Vector3 &position, const Matrix3 *orientation, bool carry) override;
    void SetElapsed(f32 seconds) override;
    void Prewarm(f32 seconds) override;
    void AddLights(DynamicArray<RenderLight *> &lights, u32 &ioCount) override;
    bool PickSourcePosition(RandomState &random, f32 seconds, Vector3 &outPosition) override;
    u64 GetSortKey(u32 index) const override;
    f32 GetLongestLife() const override;
    bool IsLit() const override;
    f32 GetInheritedReach() const override;
    f32 GetExtent() const override;
    void Freeze() override { mFreeze = FreezeState::Requested; }

    Span<const Particle> GetParticles() const { return mParticles; }
    void SetFollower(ParticleFollower *follower) { mFollower = follower; }

private:
    enum class FreezeState : u8
    {
        None,
        Requested,
        Frozen,
    };

    f32 GetShapeMeasure() const;
    void UpdateActivation(f32 seconds);
    void AgeParticles(f32 seconds);
    void FreezeParticles();
    // particle_bounds.cpp
    Bounds GetBirthBounds(f32 seconds) const;
    Bounds GetFlightBounds(f32 part) const;
    // Births: particle_birth.cpp
    void EmitParticles(f32 seconds);
    void PrewarmSpan(f32 span, f32 offset);
    void SpawnParticle(f32 age, f32 frameSeconds, bool hasSound);
    Vector3 ComputeLaunchVelocity(f32 emitterAge, f32 age);
    // Motion: particle_motion.cpp
    void MoveParticles(u32 count, f32 seconds);
    void MoveAlongPath(u32 count);
    void PushParticle(Particle &particle, f32 seconds) const;
    void BounceParticle(Particle &particle, f32 seconds) const;
    // particle_vertices.cpp
    void BuildParticleVertices();

    const EmitterTemplate *mEmitter;
    const ParticleTemplate *mParticle;
    ParticleFollower *mFollower = nullptr;
    SpawnShape mShape;
    DynamicArray<Particle> mParticles; // the oldest first
    RandomState mRandom;
    f32 mOwed = 0; // the fraction of a particle that is due
    f32 mAge = 0;  // 0 to 1 of its pass
    f32 mActivationTimer = 0;
    u32 mFirstVertex = 0;
    u32 mVertexCount = 0; // of each view
    bool mIsEmitting = false;
    bool mIsBurstDone = false;
    mutable bool mIsAskedForBounds = false;
    FreezeState mFreeze = FreezeState::None;
};

/// Returns the fraction of a velocity that is left.
f32 DragFactor(f32 drag, f32 seconds);
}
