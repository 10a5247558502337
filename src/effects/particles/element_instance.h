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

/// A running part of an effect: an emitter or a trail. Only the thread that updates the effect calls it.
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

    /// Updates it for one frame.
    virtual void Update(bool isVisible) = 0;
    /// Main thread, within a pass.
    virtual void Draw() = 0;
    /// immediate: also removes everything that is visible now.
    virtual void Stop(bool immediate) = 0;
    /// Restarts its pass.
    virtual void Reset() = 0;
    /// Includes everything that it can reach within so many seconds.
    virtual void GrowBounds(Bounds &box, f32 seconds) const = 0;
    virtual bool IsAlive() const = 0;
    virtual void Place(const Vector3 &position, const Matrix3 *orientation, bool carry) = 0;
    virtual void SetElapsed(f32 seconds) = 0;
    /// Puts it into the state that it would have after running for so long.
    virtual void Prewarm(f32 seconds) = 0;
    /// Main thread. Sets a light for each particle, from lights[ioCount] on.
    virtual void AddLights(DynamicArray<RenderLight *> &lights, u32 &ioCount) = 0;
    /// Gets a place where a particle of another element is born. Returns false if there is none now.
    virtual bool PickSourcePosition(RandomState &random, f32 seconds, Vector3 &outPosition) = 0;
    /// Elements with greater keys are drawn first.
    virtual u64 GetSortKey(u32 index) const = 0;
    /// Seconds; 0 if its data are missing, so that it will never be visible.
    virtual f32 GetLongestLife() const = 0;
    virtual bool IsLit() const { return false; }
    /// Seconds for which particles continue the motion that the effect had when they were born.
    virtual f32 GetInheritedReach() const { return 0; }
    /// Size of what is drawn around a particle, in metres.
    virtual f32 GetExtent() const { return 0; }
    /// Makes its first particles as old as it is itself.
    virtual void Freeze() {}
    /// Makes it follow an emitter's particles from now on. Returns null if it can't.
    virtual ParticleFollower *FollowParticles() { return nullptr; }

protected:
    EffectInstance &mOwner;
    Vector3 mPosition;
    Matrix3 mOrientation;
};

/// Is notified of an emitter's particles: trails that are drawn behind each of them.
class ParticleFollower
{
public:
    virtual void OnParticleBorn(const Particle &particle) = 0;
    /// The indices of later particles go down by one.
    virtual void OnParticleGone(u32 index) = 0;
    virtual void OnParticlesMoved(Span<const Particle> particles) = 0;
    virtual void OnParticlesCleared() = 0;

protected:
    ~ParticleFollower() = default;
};

}
