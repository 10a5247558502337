#pragma once

// Effects consist of layers: one kind of particle, emitted in one way. The functions below create layers;
// add_effects.cpp defines the effects.

#include "data/effects/particle_pictures.h"
#include "effects/data/effect_template.h"
#include "effects/data/emitter_template.h"
#include "effects/data/particle_template.h"

#include <initializer_list>
#include <utility>
#include <vector>

namespace Kovra
{
class ChunkFileWriter;

struct EffectLayer
{
    ParticlePicture mPicture = ParticlePicture::Puff;
    ParticleTemplate mLook;
    EmitterTemplate mEmitter;
    SpawnShape mShape;
    Vector3 mOffset;    // effects face +z
    f32 mStartTime = 0; // seconds
};

/// Sets samples evenly spaced from 0 to 1.
template <class Value>
void SetSamples(Curve<Value> &curve, std::initializer_list<Value> samples)
{
    curve.mSamples.ClearBuffer();
    if (curve.mSamples.ReserveArray(u32(samples.size())))
    {
        for (const Value &sample : samples)
        {
            curve.mSamples.AppendToArray(sample);
        }
    }
}

/// A brazier's fire. Its crackling starts and stops with this effect.
inline constexpr char kBeaconEffect[] = "Beacon";
/// Explosion of a whole powder cart.
inline constexpr char kCartBlastEffect[] = "Blast.Cart";
/// Muzzle flashes of rapid-fire weapons and of silent ones.
inline constexpr char kBurstMuzzleEffect[] = "MuzzleBurst", kQuietMuzzleEffect[] = "MuzzleQuiet";
inline constexpr char kCannonMuzzleEffect[] = "MuzzleCannon"; // of a tank
inline constexpr char kKegFuseEffect[] = "KegFuse";
/// The path that a thrown item would take, shown while aiming.
inline constexpr char kThrowArcEffect[] = "ThrowArc";

/// Dust of the portcullis, of a bursting wall (facing the way the stones fly) and of a falling roof.
inline constexpr const char *kGateDustEffect = "GateDust";
inline constexpr const char *kWallBurstEffect = "WallBurst";
inline constexpr const char *kRockfallEffect = "Rockfall";
/// Water shooting out of a sluice.
inline constexpr const char *kTorrentEffect = "Torrent";
/// Marker above the tags of killed players, which may lie under them or in the grass.
inline constexpr const char *kTagMarkerEffect = "TagMarker";
/// Earth thrown up by somebody who comes out of it.
inline constexpr const char *kGraveEffect = "Grave";

/// Writes the layers as NAME.0, NAME.1 and so on, followed by the effect. The pictures must come before it in the file.
void WriteEffect(ChunkFileWriter &file, const char *name, EffectTemplate effect, std::vector<EffectLayer> layers);

template <class... Layers>
std::vector<EffectLayer> Join(Layers &&...layers)
{
    std::vector<EffectLayer> all;
    (all.push_back(std::move(layers)), ...);
    return all;
}

/// Each particle shows one of the picture's four variants for its whole life.
void SetPictures(EffectLayer &layer, ParticlePicture picture);

/// How a layer's particles are emitted.
struct Throw
{
    f32 mSpeed = 1;       // metres a second
    f32 mSpeedSpread = 0; // the slowest are slower by this fraction
    f32 mCone = 0;        // half of its angle in degrees; 90: half space, 180: all directions
    f32 mGravity = 0;     // metres a second squared; negative: rises
    f32 mDrag = 0;        // 30 stops it within a thirtieth of a second
};

/// Emits all particles at once.
void SetBurst(EffectLayer &layer, u32 count, const Throw &way);
/// rate: particles a second, for as long as the effect runs.
void SetStream(EffectLayer &layer, f32 rate, f32 seconds, const Throw &way);

// Kinds of particles. Sizes are half of a side in metres, at the beginning and at the end.

/// Grows and fades. Lit by the surroundings.
EffectLayer MakeSmoke(const Vector3 &colour, f32 alpha, f32 lifetime, f32 size, f32 endSize);
/// Glows, and shrinks as it rises.
EffectLayer MakeFire(f32 brightness, f32 lifetime, f32 size);
/// A bright streak.
EffectLayer MakeSparks(f32 brightness, f32 lifetime, f32 width);
/// Solid, tumbling pieces.
EffectLayer MakeDebris(ParticlePicture picture, const Vector3 &colour, f32 lifetime, f32 size);
/// A brief flash.
EffectLayer MakeFlash(const Vector3 &colour, f32 lifetime, f32 size);
}
