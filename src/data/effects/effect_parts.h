#pragma once

// Effects are put together from layers: one kind of particle, thrown out in one way. The functions of particle_kinds
// give them; add_effects.cpp has the effects.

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
    Vector3 mOffset;    // the effect looks along +z
    f32 mStartTime = 0; // seconds
};

/// Evenly spread over 0 to 1.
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

/// A brazier that is lit and put out while one plays: its crackling comes and goes with it.
inline constexpr char kBeaconEffect[] = "Beacon";
/// A whole cart of powder.
inline constexpr char kCartBlastEffect[] = "Blast.Cart";
/// Of weapons that fire fast, and of those that hardly anybody hears.
inline constexpr char kBurstMuzzleEffect[] = "MuzzleBurst", kQuietMuzzleEffect[] = "MuzzleQuiet";
inline constexpr char kCannonMuzzleEffect[] = "MuzzleCannon"; // of a tank
inline constexpr char kKegFuseEffect[] = "KegFuse";
/// The way that a thing would take whose thrower aims.
inline constexpr char kThrowArcEffect[] = "ThrowArc";

/// What is raised by the portcullis, by a wall that bursts (it looks where the stones fly) and by a roof that falls.
inline constexpr const char *kGateDustEffect = "GateDust";
inline constexpr const char *kWallBurstEffect = "WallBurst";
inline constexpr const char *kRockfallEffect = "Rockfall";
/// Water that shoots out of a sluice.
inline constexpr const char *kTorrentEffect = "Torrent";
/// Over the tags of the fallen, which lie under them or in the grass.
inline constexpr const char *kTagMarkerEffect = "TagMarker";
/// Earth over somebody who comes out of it.
inline constexpr const char *kGraveEffect = "Grave";

/// Writes the layers as NAME.0, NAME.1 and so on, and the effect with them. The pictures stand before it in the file.
void WriteEffect(ChunkFileWriter &file, const char *name, EffectTemplate effect, std::vector<EffectLayer> layers);

template <class... Layers>
std::vector<EffectLayer> Join(Layers &&...layers)
{
    std::vector<EffectLayer> all;
    (all.push_back(std::move(layers)), ...);
    return all;
}

/// Each particle has one of the four for all of its life.
void SetPictures(EffectLayer &layer, ParticlePicture picture);

/// How a layer is thrown out.
struct Throw
{
    f32 mSpeed = 1;       // metres a second
    f32 mSpeedSpread = 0; // what part of it some lack
    f32 mCone = 0;        // half of its angle in degrees; 90: all of the half space, 180: everywhere
    f32 mGravity = 0;     // metres a second squared; below 0 it rises
    f32 mDrag = 0;        // 30 stops it within a thirtieth of a second
};

/// All at once.
void SetBurst(EffectLayer &layer, u32 count, const Throw &way);
/// So many a second, for as long as the effect runs.
void SetStream(EffectLayer &layer, f32 rate, f32 seconds, const Throw &way);

// Kinds of particles. Sizes are half of a side in metres, at the beginning and at the end.

/// Grows and thins out. Coloured by the light around it.
EffectLayer MakeSmoke(const Vector3 &colour, f32 alpha, f32 lifetime, f32 size, f32 endSize);
/// Shines, and shrinks as it rises.
EffectLayer MakeFire(f32 brightness, f32 lifetime, f32 size);
/// A streak of light.
EffectLayer MakeSparks(f32 brightness, f32 lifetime, f32 width);
/// Solid pieces that tumble.
EffectLayer MakeDebris(ParticlePicture picture, const Vector3 &colour, f32 lifetime, f32 size);
/// A light that is gone at once.
EffectLayer MakeFlash(const Vector3 &colour, f32 lifetime, f32 size);
}
