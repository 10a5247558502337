#pragma once

#include "core/maths/bounds.h"
#include "core/maths/random.h"
#include "effects/effect_types.h"

namespace Kovra
{
class EffectInstance;
class ParticleFollower;
struct EffectElement;
struct Particle;
template <class T>
class DynamicArray;
struct RenderLight;

/// A running part of an effect: an emitter or a trail. Whichever thread updates the effect calls it, and no other.
class ElementInstance
{
public:
    ElementInstance(EffectInstance &owner, const Vector3 &position, const Matrix3 &orientation)
        : mOwner(owner), mPosition(position), mOrientation(orientation)
    {
    }
    virtual ~ElementInstance() = default;
    ElementInstance(const ElementInstance &) = delete;
    ElementInstance &operator=(const ElementInstance &) = delete;

    /// One frame.
    virtual void Update(bool isVisible) = 0;
    /// Main thread, within a pass.
    virtual void Draw() = 0;
    /// immediate: without what is seen of it now.
    virtual void Stop(bool immediate) = 0;
    /// Back to the start of its pass.
    virtual void Reset() = 0;
    /// Takes in all that it can reach in so many seconds.
    virtual void GrowBounds(Bounds &box, f32 seconds) const = 0;
    virtual bool IsAlive() const = 0;
    virtual void Place(const Vector3 &position, const Matrix3 *orientation, bool carry) = 0;
    virtual void SetElapsed(f32 seconds) = 0;
    /// As if it had run for so long.
    virtual void Prewarm(f32 seconds) = 0;
    /// Main thread. A light for each particle, from lights[ioCount] on.
    virtual void AddLights(DynamicArray<RenderLight *> &lights, u32 &ioCount) = 0;
    /// Where somebody else's particle begins. False when there is no such place now.
    virtual bool PickSourcePosition(RandomState &random, f32 seconds, Vector3 &outPosition) = 0;
    /// Elements with greater keys are drawn first.
    virtual u64 GetSortKey(u32 index) const = 0;
    /// Seconds; 0 when its data are missing, and nothing will ever be seen of it.
    virtual f32 GetLongestLife() const = 0;
    virtual bool IsLit() const { return false; }
    /// Seconds for which particles go on as the effect moved when they were born.
    virtual f32 GetInheritedReach() const { return 0; }
    /// Metres around a particle.
    virtual f32 GetExtent() const { return 0; }
    /// Its first particles are as old as it is itself.
    virtual void Freeze() {}
    /// Goes behind an emitter's particles from now on. Null: it can't.
    virtual ParticleFollower *FollowParticles() { return nullptr; }

protected:
    EffectInstance &mOwner;
    Vector3 mPosition;
    Matrix3 mOrientation;
};

/// Told about the particles of an emitter: trails that are drawn behind each of them.
class ParticleFollower
{
public:
    virtual void OnParticleBorn(const Particle &particle) = 0;
    /// The later ones move down by one.
    virtual void OnParticleGone(u32 index) = 0;
    virtual void OnParticlesMoved(Span<const Particle> particles) = 0;
    virtual void OnParticlesCleared() = 0;

protected:
    ~ParticleFollower() = default;
};

}
