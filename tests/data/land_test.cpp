/*
 * Builds land round a square clearing in a flat valley and checks the finished mesh corner by
 * corner, so that neither ground nor mist reaches into the square.
 */
#include "data/level/land.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
static f32 GetValley(f32, f32)
{
    return -12;
}

static f32 GetNoPath(f32, f32)
{
    return 0;
}

/// In a valley with mist, as large as it may be.
TEST(Land, KeepsOutOfWhatIsBuilt)
{
    constexpr f32 kHalfWidth = 40;
    constexpr Vector3 kMiddle = At(100, -50, 0);
    constexpr MistLayer kMist[] = {{-5, 1, 300}};
    WorldMesh mesh;
    std::vector<Tuft> tufts;
    GroundCover cover;
    AddLand(mesh,
            {.mCentre = kMiddle,
             .mHalfWidth = kHalfWidth,
             .mGetHeight = GetValley,
             .mGetPath = GetNoPath,
             .mMists = kMist,
             .mClearing = kMiddle},
            tufts,
            cover);
    u32 mists = 0;
    for (const WorldMesh::Face &face : mesh.GetFaces())
    {
        const bool isMist = face.mSurface.mMaterial == GetSurface(Stuff::Mist).mMaterial;
        mists += isMist;
        for (const WorldCorner &corner : face.mCorners)
        {
            const Vector3 way = corner.mPlace - kMiddle;
            // y runs downwards: less than the middle's -50 is overhead and may cross the clearing.
            const bool isCloud = corner.mPlace.y < -50;
            // The larger distance measures a square: (30, 20) counts as 30 and fails, (39.95, 0)
            // passes.
            ASSERT_TRUE(isCloud || std::max(std::fabs(way.x), std::fabs(way.z)) > kHalfWidth - 0.1f)
                << way.x << ' ' << way.z << (isMist ? " mist" : "");
        }
    }
    // Without mist faces, the loop would prove nothing about mist.
    EXPECT_GT(mists, 100u);
}
}
