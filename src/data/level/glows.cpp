#include "data/level/glows.h"

#include "core/text/name_hash.h"
#include "data/level/plan.h"
#include "data/textures/computed_texture.h"
#include "data/textures/noise.h"
#include "entity/classes/effects/light_shaft.h"
#include "entity/core/entity_record.h"
#include "physics/collision/static_world.h"
#include "render/lights/light_definition.h"
#include "world/object_templates.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace Kovra
{
static constexpr char kCoronaPicture[] = "\\Environments\\corona.dds";
static constexpr char kDustPicture[] = "\\Environments\\dust.dds";
static constexpr f32 kCoronaOffset = 0.35f; // times the size, to clear the iron of lanterns

/// A bright centre in a wide halo that fades out at the edge.
static Vector4 PaintCorona(const Vector2 &uv)
{
    const f32 radius = 2 * std::hypot(uv.x - 0.5f, uv.y - 0.5f);
    const f32 halo = SmoothStep(1, 0, radius);
    const f32 light = 0.34f * halo * halo + 0.8f * std::exp(-60 * radius * radius);
    return {light, light, light, 1};
}

/// Streaks along v, like dust that hangs in the light.
static Vector4 PaintDust(const Vector2 &uv)
{
    const f32 light = ClampToUnit(0.62f + 0.5f * TilingNoise(uv, 5, 2, 4, 300));
    return {light, light, light, 1};
}

static void WritePicture(Stream &file, const char *name, u32 side, Vector4 (*paint)(const Vector2 &uv))
{
    std::vector<Vector4> texels;
    for (u32 i = 0; i < side * side; ++i)
    {
        texels.push_back(
            paint(Vector2{static_cast<f32>(i % side) + 0.5f, static_cast<f32>(i / side) + 0.5f} * (1.0f / f32(side))));
    }
    WriteTexels(file, name, std::move(texels), false, TexelStorage::Colours);
}

void WriteGlowPictures(Stream &file)
{
    WritePicture(file, kCoronaPicture, 128, PaintCorona);
    WritePicture(file, kDustPicture, 64, PaintDust);
}

void AddCorona(LightDefinition &light, f32 size)
{
    light.mFlags |= LightDefinition::HasCorona;
    light.mCorona = {size, HashNameNoExtension(kCoronaPicture), kCoronaOffset};
}

LightDefinition MakeBeaconLight(const Beacon &beacon)
{
    LightDefinition light;
    light.mPosition = beacon.mPlace;
    light.mColour = {1, 0.62f, 0.28f};
    light.mIntensity = beacon.mIntensity;
    light.mShape.mRadius = beacon.mRadius;
    AddCorona(light, beacon.mCorona);
    light.mFlags |= LightDefinition::FarCorona;
    return light;
}

void FillCorona(CoronaTemplate &corona, const Vector3 &colour, f32 size)
{
    corona.mTexture = HashNameNoExtension(kCoronaPicture);
    corona.mSize = size;
    corona.mOffset = kCoronaOffset;
    corona.mColour = {colour.x, colour.y, colour.z, 1};
    corona.mFlags = CoronaTemplate::SwitchesWithObject;
}

namespace
{
/// A window or a doorway.
struct Opening
{
    Vector3 mCentre; // of its inner side
    Vector3 mAcross;
    f32 mHalfWidth;
    f32 mHalfHeight;
};

/// Sunlight that falls through an opening.
struct Sunbeam
{
    Vector3 mStart;
    f32 mShare = 0; // fraction of the opening that it reaches
    f32 mLength = 0;
};
}

/// Returns false if the sun doesn't shine in, or only along the wall.
static bool FindOpening(const Piece &piece, const Vector3 &sunlight, Opening &outOpening)
{
    constexpr f32 kLeastCosine = 0.15f;
    const PlanBox &box = piece.mBox;
    Vector3 inwards = GetDirection(piece.mHeading) * (piece.mShape == Shape::Window ? -1.0f : 1.0f);
    if (piece.mShape == Shape::Arch && Dot3(inwards, sunlight) < 0)
    {
        inwards = -inwards;
    }
    if ((piece.mShape != Shape::Window && piece.mShape != Shape::Arch) || Dot3(inwards, sunlight) < kLeastCosine)
    {
        return false;
    }
    const Vector3 half = {(box.mEast - box.mWest) / 2, 0, (box.mNorth - box.mSouth) / 2};
    const Vector3 middle = At((box.mWest + box.mEast) / 2, (box.mSouth + box.mNorth) / 2, (box.mBottom + box.mTop) / 2);
    outOpening.mAcross = Cross3(kWorldUp, inwards);
    outOpening.mCentre = middle + inwards * std::fabs(Dot3(inwards, half));
    outOpening.mHalfWidth = std::fabs(Dot3(outOpening.mAcross, half));
    outOpening.mHalfHeight = (box.mTop - box.mBottom) / 2;
    return true;
}

static f32 GetFreeLength(const Vector3 &start, const Vector3 &way, f32 length)
{
    RayHit hit(length);
    RayTestStaticQuads({.mStart = start, .mDirection = way, .mLength = length, .mHitsBackFaces = true}, hit);
    return hit.mDistance;
}

static Sunbeam FindSunbeam(const Opening &opening, const Vector3 &sunlight)
{
    constexpr i32 kSide = 5; // number of samples across and down
    constexpr f32 kFar = 300;
    constexpr f32 kLongest = 16;
    Sunbeam beam;
    for (i32 i = 0; i < kSide * kSide; ++i)
    {
        const auto getPart = [](i32 step) { return 0.9f * (2 * static_cast<f32>(step) / (kSide - 1) - 1); };
        const Vector3 place = opening.mCentre + opening.mAcross * (getPart(i % kSide) * opening.mHalfWidth) +
                              kWorldUp * (getPart(i / kSide) * opening.mHalfHeight);
        if (GetFreeLength(place, -sunlight, kFar) >= kFar)
        {
            beam.mStart += place;
            beam.mLength += GetFreeLength(place, sunlight, kLongest);
            beam.mShare += 1;
        }
    }
    const f32 count = std::max(beam.mShare, 1.0f);
    return {beam.mStart * (1 / count), beam.mShare / (kSide * kSide), beam.mLength / count};
}

void WriteSunShafts(Stream &file, Span<const Piece> pieces, EntityId firstId, const Vector3 &sunlight)
{
    constexpr f32 kLeastShare = 0.2f;
    constexpr f32 kLeastLength = 1; // metres
    constexpr f32 kSpread = 0.02f;  // widening per metre, because haze scatters light
    for (const Piece &piece : pieces)
    {
        Opening opening;
        const bool isOpen = FindOpening(piece, sunlight, opening);
        const Sunbeam beam = isOpen ? FindSunbeam(opening, sunlight) : Sunbeam();
        if (beam.mShare < kLeastShare || beam.mLength < kLeastLength)
        {
            continue;
        }
        const f32 radius = std::sqrt(beam.mShare * opening.mHalfWidth * opening.mHalfHeight);
        LightShaft shaft(firstId++);
        LightShaftSettings &settings = shaft.mShaft;
        settings.mPosition = beam.mStart;
        settings.mOrientation = MatrixFromDirection(sunlight);
        settings.mEnds[0] = {radius, -0.3f, {0.9f, 0.42f, 0.17f, 0.5f}};
        settings.mEnds[1] = {radius + kSpread * beam.mLength, beam.mLength + 0.5f, {0.5f, 0.22f, 0.09f, 0.35f}};
        settings.mPictures[0] = {HashNameNoExtension(kDustPicture), 2, 0.006f};
        settings.mPictures[1] = {HashNameNoExtension(kDustPicture), 1, 0.011f};
        settings.mFarFadeStart = 40;
        settings.mFarFadeLength = 20;
        WriteEntityChunk(shaft, 0, file);
    }
}
}
