#include "data/column/column_plan.h"
#include "data/fort/fort_plan.h"

#include <algorithm>
#include <cmath>

namespace Kovra
{
/// A pickup in the middle of something wide is visible but out of reach.
TEST(Pickups, LieInReachOfWhoStandsBesideWhatBearsThem)
{
    constexpr f32 kReach = 1.1f, kBody = 0.35f; // metres
    const auto expectReach = [](Span<const PlanPickup> pickups, Span<const Piece> pieces)
    {
        for (const PlanPickup &pickup : pickups)
        {
            const Vector3 &place = pickup.mPlace;
            for (const Piece &piece : pieces)
            {
                const PlanBox &box = piece.mBox;
                const f32 inside =
                    std::min({place.x - box.mWest, box.mEast - place.x, place.z - box.mSouth, box.mNorth - place.z});
                const bool isOnIt = inside > 0 && std::fabs(-place.y - box.mTop) < 0.1f;
                const bool isWalkedOn = std::max(box.mEast - box.mWest, box.mNorth - box.mSouth) > 4;
                EXPECT_TRUE(!isOnIt || isWalkedOn || inside + kBody < kReach)
                    << pickup.mName << " at " << place.x << ' ' << place.z;
            }
        }
    };
    const std::vector<Piece> column = GetColumnPieces();
    expectReach(GetColumnPickups(), column);
    expectReach(GetFortPickups(), GetFortPieces());
}
}
