#include "core/maths/scalar.h"
#include "effects/data/particle_template.h"
#include "effects/particles/draw_buckets.h"
#include "effects/particles/particle_emitter.h"
#include "effects/runtime/effect_frame.h"
#include "effects/runtime/effect_instance.h"
#include "render/particles/particle_drawing.h"

#include <algorithm>
#include <cmath>
#include <cstring>

namespace Kovra
{
namespace
{
/// The sides of a quad.
struct QuadAxes
{
    Vector3 mRight, mDown;
};

struct QuadCorners
{
    Vector3 mPoints[4]; // from the upper left one clockwise
};
}

static u32 GetSeedBits(f32 seed)
{
    u32 bits;
    std::memcpy(&bits, &seed, sizeof(bits));
    return bits;
}

/// Fades between two distances. Either of them may be the nearer one.
static f32 GetFade(f32 distance, f32 whole, f32 gone)
{
    return whole == gone ? 0 : std::clamp((distance - gone) / (whole - gone), 0.0f, 1.0f);
}

static f32 GetDistanceFade(const ParticleTemplate &look, f32 distance)
{
    f32 fade = 1;
    if ((look.mFlags & ParticleTemplate::FadesNear) && distance < look.mNearFadeEnd)
    {
        fade = GetFade(distance, look.mNearFadeEnd, look.mNearFadeStart);
    }
    if ((look.mFlags & ParticleTemplate::FadesFar) && distance > look.mFarFadeStart)
    {
        fade *= GetFade(distance, look.mFarFadeStart, look.mFarFadeEnd);
    }
    return fade;
}

static f32 GetAngle(const ParticleTemplate &look, const Particle &particle)
{
    if (look.mFlags & ParticleTemplate::FixedAngle)
    {
        const f32 count = f32(look.mAngleCount);
        const f32 step = look.mAngleCount >= 2 ? 2 * kPi * std::floor(particle.mSeed * count) / count : 0;
        return look.mAngle * kDegree + step;
    }
    const f32 turns = EvaluateSampledCurve(look.mTurnCurve, particle.mAge) + particle.mSeed;
    const bool isReversed = (look.mFlags & ParticleTemplate::SpinsBothWays) && (GetSeedBits(particle.mSeed) & 1);
    return 2 * kPi * (isReversed ? -turns : turns);
}

static QuadAxes GetQuadAxes(u32 flags, const Matrix3 &effect, const EffectView &view, f32 angle)
{
    if (flags & ParticleTemplate::Tumbles)
    {
        const Matrix3 turn = MatrixFromEulerAngles({angle, angle, 0});
        return {turn.GetRight(), turn.GetDown()};
    }
    return flags & ParticleTemplate::AcrossX    ? QuadAxes{effect.GetDown(), effect.GetForward()}
           : flags & ParticleTemplate::AcrossY  ? QuadAxes{effect.GetRight(), effect.GetForward()}
           : flags & ParticleTemplate::AcrossZ  ? QuadAxes{effect.GetRight(), effect.GetDown()}
           : flags & ParticleTemplate::UprightZ ? QuadAxes{view.mRight, effect.GetForward()}
           : flags & ParticleTemplate::UprightY ? QuadAxes{view.mRight, effect.GetDown()}
                                                : QuadAxes{view.mRight, view.mDown};
}

static QuadCorners GetRotatedQuad(const Vector3 &centre, const QuadAxes &axes, Vector2 size, f32 angle)
{
    const f32 sine = std::sin(angle), cosine = std::cos(angle);
    const Vector3 across = (axes.mRight * cosine + axes.mDown * sine) * size.x;
    const Vector3 down = (axes.mDown * cosine - axes.mRight * sine) * size.y;
    return {{centre - across - down, centre + across - down, centre + across + down, centre - across + down}};
}

/// Stretches the particle from its previous position to `end`. way: the path between them.
static QuadCorners GetStretchedQuad(const Vector3 &end, const Vector3 &way, const EffectView &view, Vector2 size)
{
    const f32 length = Length3(way);
    if (!(length > 0))
    {
        return {{end, end, end, end}};
    }
    const Vector3 forward = way / length * size.x;
    const Vector3 side = Normalised(Cross3(view.mForward, way)) * size.y;
    return {{end - way - forward + side, end + forward + side, end + forward - side, end - way - forward - side}};
}

/// Returns which of the eight rows of the picture shows the particle from the camera's side.
static f32 GetViewRow(const Particle &particle, const Vector3 &fromCamera)
{
    const Vector3 &way = particle.mVelocity;
    if ((way.x == 0 && way.z == 0) || (fromCamera.x == 0 && fromCamera.z == 0))
    {
        return 0;
    }
    f32 turns = (std::atan2(way.x, way.z) - std::atan2(fromCamera.x, fromCamera.z)) / (2 * kPi) + 1.0f / 16;
    turns -= std::floor(turns);
    return std::min(std::floor(turns * 8), 7.0f);
}

static void AdaptFrame(TextureFrame &frame, u32 flags, f32 seed, f32 row)
{
    const f32 offset = row * (frame.mBottom - frame.mTop);
    frame.mTop += offset;
    frame.mBottom += offset;
    if ((flags & ParticleTemplate::FlipsAcross) && seed > 0.5f)
    {
        std::swap(frame.mLeft, frame.mRight);
    }
    if ((flags & ParticleTemplate::FlipsDown) && seed > 0.25f && seed <= 0.75f)
    {
        std::swap(frame.mTop, frame.mBottom);
    }
}

static ParticleFog GetFog(const ParticleTemplate &look, EffectBucket bucket)
{
    const BlendMode blend = look.mTexture.mBlendMode;
    return bucket == EffectBucket::Overlay                           ? ParticleFog::None
           : blend == BlendMode::Additive || blend == BlendMode::Add ? ParticleFog::Dims
                                                                     : ParticleFog::Colours;
}

static void WriteQuad(ParticleVertex *vertices, const QuadCorners &corners, const FrameChoice &frames,
                      const ParticleVertex &common)
{
    static constexpr u8 kOrder[] = {0, 1, 2, 0, 2, 3};
    const auto getPlace = [](const TextureFrame &frame, u32 corner) {
        return Vector2{corner == 1 || corner == 2 ? frame.mRight : frame.mLeft,
                       corner >= 2 ? frame.mBottom : frame.mTop};
    };
    for (const u32 corner : kOrder)
    {
        *vertices = common;
        vertices->mPosition = corners.mPoints[corner];
        vertices->mTexture = getPlace(frames.mCurrent, corner);
        vertices->mNextTexture = getPlace(frames.mNext, corner);
        ++vertices;
    }
}

/// centre: the particle's position in the world.
static void WriteParticle(ParticleVertex *vertices, const Particle &particle, const Vector3 &centre,
                          const ParticleTemplate &look, const EffectInstance &effect, const EffectView &view)
{
    const Vector3 fromCamera = centre - view.mPosition;
    const Vector4 colour = EvaluateSampledCurve(look.mColourTrack, particle.mAge);
    const Vector3 tint = look.mFlags & ParticleTemplate::Lit ? effect.mProbeColour : Vector3{1, 1, 1};
    const f32 alpha = colour.w * GetDistanceFade(look, Length3(fromCamera));
    const f32 scale = look.mFlags & ParticleTemplate::ScalesWithEffect ? effect.mScales.mSize : 1;
    const f32 size = alpha > 0 ? EvaluateSampledCurve(look.mSizeCurve, particle.mAge) * scale *
                                     (1 - particle.mSeed * EvaluateSampledCurve(look.mSizeSpreadCurve, particle.mAge))
                               : 0;

    const f32 lifetime = look.GetLifetime(particle.mSeed);
    FrameChoice frames = ChooseTextureFrames(look.mTexture, particle.mAge, lifetime, GetSeedBits(particle.mSeed));
    Vector2 half = {size, size};
    const f32 height = frames.mCurrent.mBottom - frames.mCurrent.mTop;
    if ((look.mFlags & ParticleTemplate::KeepsPictureShape) && height != 0)
    {
        half.x *= (frames.mCurrent.mRight - frames.mCurrent.mLeft) / height;
    }
    const f32 row = look.mFlags & ParticleTemplate::OneOfEightViews ? GetViewRow(particle, fromCamera) : 0;
    AdaptFrame(frames.mCurrent, look.mFlags, particle.mSeed, row);
    AdaptFrame(frames.mNext, look.mFlags, particle.mSeed, row);

    QuadCorners corners;
    if (look.mFlags & ParticleTemplate::Stretched)
    {
        const f32 seconds = std::min(look.mStretchTime, particle.mAge * lifetime);
        corners = GetStretchedQuad(centre, particle.mVelocity * seconds, view, half);
    }
    else
    {
        const f32 angle = GetAngle(look, particle);
        corners = GetRotatedQuad(centre, GetQuadAxes(look.mFlags, effect.mOrientation, view, angle), half, angle);
    }
    const ParticleVertex common = {.mFrameWeight = look.mTexture.mCrossfades ? frames.mWeight : 1,
                                   .mColour = {colour.x * tint.x, colour.y * tint.y, colour.z * tint.z, alpha},
                                   .mSoftRange = look.mSoftness * size * 2,
                                   .mFog = f32(GetFog(look, effect.mBucket))};
    WriteQuad(vertices, corners, frames, common);
}

void ParticleEmitter::BuildParticleVertices()
{
    const u32 count = mParticles.GetCount() * 6;
    const u32 viewCount = u32(__builtin_popcount(mOwner.mVisibleViews));
    ParticleVertex *vertices = ReserveParticleVertices(count * viewCount, mFirstVertex);
    if (!vertices)
    {
        return;
    }
    mVertexCount = count;
    for (u32 i = 0; i < gEffectFrame.mViewCount; ++i)
    {
        if (!(mOwner.mVisibleViews & 1u << i))
        {
            continue;
        }
        const EffectView &view = gEffectFrame.mViews[i];
        const Vector3 origin = mOwner.mBucket == EffectBucket::Far ? view.mPosition : Vector3{};
        for (const Particle &particle : mParticles)
        {
            WriteParticle(vertices, particle, particle.mPosition + origin, *mParticle, mOwner, view);
            vertices += 6;
        }
    }
}
}
