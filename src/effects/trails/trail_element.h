#pragma once

#include "core/containers/dynamic_array.h"
#include "effects/particles/element_instance.h"

namespace Kovra
{
struct TrailTemplate;
struct ParticleVertex;

struct RibbonPoint
{
    Vector3 mPosition;
    Vector3 mSide; // across the ribbon; zero where that follows from the camera
};

/// The path of a source, the oldest point first. The newest one is always where the source is now.
struct TrailRibbon
{
    DynamicArray<RibbonPoint> mPoints;
    f32 mAge = 0;     // 0 to 1
    f32 mSpacing = 0; // the fraction of the next step that is done
    u32 mSteps = 1;   // between points, over which its curves run
    u32 mFirstVertex = 0;
    u32 mVertexCount = 0; // of each view
    u32 mFrame = ~0u;     // frame that the vertices belong to
};

/// Draws ribbons: behind the effect as it moves, behind each particle of an emitter, or along a line that is laid once.
class TrailElement final : public ElementInstance, public ParticleFollower
{
public:
    static constexpr u32 kMostPoints = 256;
    static constexpr u32 kMostRibbons = 1024;

    TrailElement(EffectInstance &owner, const Vector3 &position, const Matrix3 &orientation, NameHash trail);
    ~TrailElement() override;

    void Update(bool isVisible) override;
    void Draw() override;
    void Stop(bool immediate) override;
    void Reset() override;
    void GrowBounds(Bounds &box, f32 seconds) const override;
    bool IsAlive() const override { return mActive != 0; }
    void Place(const Vector3 &position, const Matrix3 *orientation, bool carry) override;
    void SetElapsed(f32) override {}
    void Prewarm(f32) override {}
    void AddLights(DynamicArray<RenderLight *> &, u32 &) override {}
    bool PickSourcePosition(RandomState &random, f32 seconds, Vector3 &outPosition) override;
    u64 GetSortKey(u32 index) const override;
    f32 GetLongestLife() const override;
    bool IsLit() const override;
    f32 GetExtent() const override;
    ParticleFollower *FollowParticles() override;

    /// Lays the trail along these points from now on, wherever its source goes. Keeps the newest points if there are
    /// too many.
    void SetPoints(Span<const Vector3> points);
    void SetOpacity(f32 opacity) { mOpacity = opacity; }

    void OnParticleBorn(const Particle &particle) override;
    void OnParticleGone(u32 index) override;
    void OnParticlesMoved(Span<const Particle> particles) override;
    void OnParticlesCleared() override { mActive = 0; }

    u32 GetRibbonCount() const { return mActive; }
    const TrailRibbon &GetRibbon(u32 index) const { return *mRibbons[index]; }

private:
    TrailRibbon *StartRibbon();
    void RemoveRibbon(u32 index);
    void AddPoint(TrailRibbon &ribbon, const RibbonPoint &point) const;
    void LayLine(TrailRibbon &ribbon) const;
    Vector3 GetSide() const;
    u32 GetCapacity() const;
    // trail_strip.cpp
    f32 GetCurveLength(const TrailRibbon &ribbon) const;
    f32 GetPart(const TrailRibbon &ribbon, u32 point) const;
    Vector3 GetSeenPlace(const TrailRibbon &ribbon, u32 point) const;
    Vector3 GetDisplaced(const Vector3 &position, f32 part) const;
    void BuildStrip(TrailRibbon &ribbon) const;
    void WriteStrip(ParticleVertex *vertices, const TrailRibbon &ribbon, const struct EffectView &view) const;

    const TrailTemplate *mTrail;
    DynamicArray<TrailRibbon *> mRibbons; // the active ones first
    u32 mActive = 0;
    bool mFollowsParticles = false;
    bool mIsLaid = false;
    bool mIsGiven = false; // by SetPoints
    f32 mOpacity = 1;
    bool mHasBegun = false; // until then its first point moves with the source
};
}
