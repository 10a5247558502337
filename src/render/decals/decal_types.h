#pragma once

#include "core/containers/dynamic_array.h"
#include "core/maths/vector.h"

namespace Kovra
{
class Stream;

/// How decals of a kind are drawn and how long they stay. Times are in seconds.
struct DecalType
{
    NameHash mName = 0;
    NameHash mMaterial = 0;
    f32 mFadeIn = 0.2f;
    f32 mFadeOut = 5;
    f32 mLife = 30; // before it fades out; below 0: until the level ends
    // Its picture sways: how fast, in radians a second, and how far, in fractions of the texture.
    Vector2 mSwaySpeed, mSwayAmount;
};

/// Returns the offset of its texture at this time.
Vector2 GetSway(const DecalType &type, f32 now);

/// One picture of a group: a part of the material's textures.
struct DecalPicture
{
    f32 mLeft = 0, mTop = 0, mRight = 1, mBottom = 1; // mirrored: left and right, or top and bottom, are exchanged
    f32 mHalfHeight = 0.25f;                          // metres
    f32 mHalfWidth = 0.25f;
};

struct Decal
{
    DecalType mType;
    DecalPicture mPicture;
};

/// Picks one of the group's pictures at random. Returns false if there is no such group.
bool PickDecal(NameHash group, Decal &outDecal);

struct DecalGroupDesc
{
    const char *mName;
    const char *mType;
    Span<const DecalPicture> mPictures;
};

struct DecalTypeDesc
{
    const char *mName;
    DecalType mType; // its name is filled in
};

void WriteDecalChunk(Stream &file, Span<const DecalTypeDesc> types, Span<const DecalGroupDesc> groups);

/// Start-up: registers the reader.
void StartDecalTypes();
void ClearDecalTypes();
}
