#include "data/column/valley.h"

#include "data/level/shapes.h"

#include <algorithm>
#include <cmath>
#include <unordered_map>
#include <vector>

// The ground consists of squares: small where people walk, larger farther away. Neighbours differ by a factor of two at
// most; the larger one becomes a fan around its centre, so that there are no gaps.

namespace Kovra
{
namespace
{
constexpr f32 kLargest = 128, kSmallest = 1; // metres
constexpr f32 kGrowth = 0.14f;               // size per metre of distance
constexpr f32 kFar = 12;                     // metres; nobody walks on squares this large
constexpr f32 kHalfWidth = 1536;

/// An area in which squares have at most this size. Around it they grow.
struct Walked
{
    f32 mWest, mEast, mSouth, mNorth;
    f32 mSquare;
};

struct Square
{
    f32 x, z; // its south-western corner
    f32 mSize;
};

class Ground
{
public:
    explicit Ground(WorldMesh &mesh);

    void Add(const Square &square);

private:
    bool IsSplit(const Square &square) const;
    const WorldCorner &GetCorner(f32 x, f32 z, f32 size);
    void AddSquare(const Square &square);
    void AddFace(const WorldCorner &a, const WorldCorner &b, const WorldCorner &c, const WorldCorner &d, f32 size);

    WorldMesh &mMesh;
    const LandShape mShape = GetValleyLand();
    std::vector<Walked> mWalked;
    std::unordered_map<u64, WorldCorner> mCorners;
};
}

Ground::Ground(WorldMesh &mesh) : mMesh(mesh)
{
    constexpr f32 kPart = 10, kBeside = 5;
    for (f32 z = kRoadStart - 20; z < kRoadEnd + 40; z += kPart)
    {
        const f32 middle = FindRoadMiddle(z + kPart / 2);
        mWalked.push_back({middle - kBeside, middle + kBeside, z, z + kPart, kSmallest});
    }
    // The rock at the valley's edges must be steep.
    constexpr f32 kRim = 68, kRimWidth = 26, kRimSquare = 4;
    for (f32 z = -80; z < 1300; z += kPart)
    {
        const f32 middle = FindRoadMiddle(z + kPart / 2);
        mWalked.push_back({middle - kRim - kRimWidth, middle - kRim, z, z + kPart, kRimSquare});
        mWalked.push_back({middle + kRim, middle + kRim + kRimWidth, z, z + kPart, kRimSquare});
    }
    constexpr Walked kPlaces[] = {{0, 50, 372, 420, 1},     // the ford and its mill
                                  {-46, -28, 630, 654, 1},  // the sawmill
                                  {16, 66, 836, 876, 1},    // the quarry
                                  {-70, 40, 1248, 1350, 4}, // the fort
                                  {-110, 70, -80, -50, 4}}; // the valley's southern end
    mWalked.insert(mWalked.end(), std::begin(kPlaces), std::end(kPlaces));
}

/// Also accepts squares that don't exist. If a square is split, so is its parent.
bool Ground::IsSplit(const Square &square) const
{
    if (square.mSize <= kSmallest)
    {
        return false;
    }
    const f32 east = square.x + square.mSize, north = square.z + square.mSize;
    return std::any_of(mWalked.begin(),
                       mWalked.end(),
                       [&](const Walked &place)
                       {
                           const f32 away = std::hypot(std::max({place.mWest - east, square.x - place.mEast, 0.0f}),
                                                       std::max({place.mSouth - north, square.z - place.mNorth, 0.0f}));
                           return square.mSize > std::max(place.mSquare, kGrowth * away);
                       });
}

const WorldCorner &Ground::GetCorner(f32 x, f32 z, f32 size)
{
    const auto getKey = [](f32 value) { return static_cast<u64>(std::lround(value * 2 + 16384)); };
    const auto [corner, isNew] = mCorners.try_emplace(getKey(x) << 32 | getKey(z));
    if (isNew)
    {
        corner->second = MakeGroundCorner(mShape, x, z, std::max(0.5f * size, 0.5f));
    }
    return corner->second;
}

void Ground::AddFace(const WorldCorner &a, const WorldCorner &b, const WorldCorner &c, const WorldCorner &d, f32 size)
{
    WorldMesh::Face face = {{a, b, c, d}};
    constexpr f32 kCliffs = 64; // metres beside the road: seen as a whole, where a small texture would repeat
    const bool isFar = size >= kFar || std::fabs(a.mPlace.x - FindRoadMiddle(a.mPlace.z)) > kCliffs;
    AddGroundFace(mMesh, mShape, face, isFar);
    const auto isWet = [](const WorldCorner &corner)
    { return std::fabs(corner.mPlace.z - kFordNorth) < 60 && -corner.mPlace.y < GetWaterHeight(); };
    if (std::ranges::all_of(face.mCorners, isWet))
    {
        // These faces count as water when touched, so they splash.
        for (WorldCorner &corner : face.mCorners)
        {
            corner.mPlace += kWorldUp * 0.02f;
        }
        face.mSurface = GetSurface(Stuff::Water);
        face.mSurface.mIsSeen = false;
        mMesh.AddFace(face);
    }
}

void Ground::AddSquare(const Square &square)
{
    const auto [x, z, size] = square;
    const f32 half = size / 2;
    // Both ends of each side, from the south-western corner on, and whether the neighbour there is finer.
    const struct
    {
        f32 x, z, mNextX, mNextZ;
        bool mIsFiner;
    } sides[] = {{x, z, x + size, z, IsSplit({x, z - size, size})},
                 {x + size, z, x + size, z + size, IsSplit({x + size, z, size})},
                 {x + size, z + size, x, z + size, IsSplit({x, z + size, size})},
                 {x, z + size, x, z, IsSplit({x - size, z, size})}};
    if (std::none_of(std::begin(sides), std::end(sides), [](const auto &side) { return side.mIsFiner; }))
    {
        AddFace(GetCorner(x, z, size),
                GetCorner(x + size, z, size),
                GetCorner(x + size, z + size, size),
                GetCorner(x, z + size, size),
                size);
        return;
    }
    const WorldCorner middle = GetCorner(x + half, z + half, half);
    for (const auto &side : sides)
    {
        const WorldCorner start = GetCorner(side.x, side.z, size), end = GetCorner(side.mNextX, side.mNextZ, size);
        if (side.mIsFiner)
        {
            const WorldCorner between = GetCorner((side.x + side.mNextX) / 2, (side.z + side.mNextZ) / 2, half);
            AddFace(middle, start, between, between, size);
            AddFace(middle, between, end, end, size);
        }
        else
        {
            AddFace(middle, start, end, end, size);
        }
    }
}

void Ground::Add(const Square &square)
{
    const f32 half = square.mSize / 2;
    if (IsSplit(square))
    {
        for (const f32 x : {square.x, square.x + half})
        {
            Add({x, square.z, half});
            Add({x, square.z + half, half});
        }
        return;
    }
    // The fort has its own floors.
    constexpr f32 kFort = 17.5f;
    const bool isInFort = square.x >= kFortInValley.x - kFort && square.x + square.mSize <= kFortInValley.x + kFort &&
                          square.z >= kFortInValley.z + 2 - kFort &&
                          square.z + square.mSize <= kFortInValley.z + 2 + kFort;
    if (!isInFort)
    {
        AddSquare(square);
    }
}

/// Only the surface is drawn. What falls in lands on the bed.
static void AddWater(WorldMesh &mesh)
{
    constexpr f32 kStep = 6, kReach = 9, kFarthest = 180; // metres
    const f32 ford = FindRoadMiddle(kFordNorth);
    WorldSurface water = GetSurface(Stuff::OpenWater);
    water.mCellSize = 60;
    const auto getCorner = [&](f32 east, f32 beside) -> WorldCorner
    {
        const f32 north = FindBrook(east) + beside;
        // Along the current, the texture's v increases.
        return {At(east, north, GetWaterHeight()), kWorldUp, Vector2{north, east} * (1 / water.mTextureSize)};
    };
    for (f32 x = ford - kFarthest; x < ford + kFarthest; x += kStep)
    {
        mesh.AddFace(
            {{getCorner(x, -kReach), getCorner(x + kStep, -kReach), getCorner(x + kStep, kReach), getCorner(x, kReach)},
             water});
    }
}

void AddValley(WorldMesh &mesh)
{
    Ground ground(mesh);
    const Vector3 centre = GetValleyLand().mCentre;
    const f32 west = std::floor(centre.x / kLargest) * kLargest - kHalfWidth;
    const f32 south = std::floor(centre.z / kLargest) * kLargest - kHalfWidth;
    for (f32 x = west; x < west + 2 * kHalfWidth; x += kLargest)
    {
        for (f32 z = south; z < south + 2 * kHalfWidth; z += kLargest)
        {
            ground.Add({x, z, kLargest});
        }
    }
    AddWater(mesh);
    AddClouds(mesh, GetValleyLand());
}
}
