#include "render/decals/decals.h"

#include "render/decals/decal_clip.h"
#include "render/decals/decal_list.h"

#include <cmath>

namespace Kovra
{
DecalBox MakeDecalBox(const DecalPlacement &place, const Vector3 &centre, const Vector3 &normal, f32 halfDepth)
{
    const Matrix3 flat = MatrixFromDirection(normal * -1.0f);
    const f32 sine = std::sin(place.mTurn), cosine = std::cos(place.mTurn);
    const Vector3 right = flat.GetRight(), down = flat.GetDown();
    const DecalPicture &picture = place.mDecal.mPicture;
    return {centre,
            MatrixFromAxes(right * cosine + down * sine, down * cosine - right * sine, flat.GetForward()),
            {picture.mHalfWidth * place.mScale, picture.mHalfHeight * place.mScale, halfDepth}};
}

void StartDecals()
{
    ClearDecals();
    StartDecalTypes();
}

void ShutdownDecals()
{
    ClearWorldDecals(true);
    ClearModelDecals(true);
    ClearDecalTypes();
}

void ClearDecals()
{
    ClearWorldDecals(false);
    ClearModelDecals(false);
}

void UpdateDecals()
{
    UpdateWorldDecals();
    UpdateModelDecals();
}

void DecalsPass()
{
    DrawWorldDecals();
    DrawModelDecals();
}
}
