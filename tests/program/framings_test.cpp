// The camera's position in twelve situations, as a sheet of small pictures that shows only shapes: the player, the
// level (lighter when nearer) and the sky. Changes of light, clothes and clips have little effect on it.

#include "game/moves/player/player_object.h"
#include "physics/collision/ray_cast.h"
#include "render/core/view.h"
#include "tests/program/soldier.h"
#include "tests/support/stored_picture.h"

#include <algorithm>

namespace Kovra
{
namespace
{
constexpr u32 kWidth = 64, kHeight = 36; // of a picture
constexpr u32 kColumns = 4, kRows = 3;
constexpr u8 kPerson = 255;

class Sheet
{
public:
    /// isInside: the view through a scope, where the player doesn't see himself.
    void Draw(u32 index, EntityId person, bool isInside)
    {
        const RenderView &view = GetCurrentView();
        for (u32 y = 0; y < kHeight; ++y)
        {
            for (u32 x = 0; x < kWidth; ++x)
            {
                const f32 right = (2 * (static_cast<f32>(x) + 0.5f) / kWidth - 1) * view.mHorizontal.mTangent;
                const f32 down = (2 * (static_cast<f32>(y) + 0.5f) / kHeight - 1) * view.mVertical.mTangent;
                RayQuery query;
                query.mStart = view.mPosition;
                query.mDirection = Normalised(ToWorld(view.mOrientation, {right, down, 1}));
                query.mLength = 200;
                query.mIgnoredEntity = isInside ? person : kNoEntity;
                RayHit hit;
                CastRay(query, hit);
                const u8 shade = !hit.HitSomething()     ? 0
                                 : hit.mEntity == person ? kPerson
                                                         : static_cast<u8>(40 + 140 / (1 + hit.mDistance / 4));
                const u32 column = index % kColumns * kWidth + x, row = index / kColumns * kHeight + y;
                u8 *pixel = &mPicture.mBytes[(row * mPicture.mWidth + column) * 4];
                std::fill(pixel, pixel + 3, shade);
                pixel[3] = 255;
            }
        }
    }

    const Picture &Get() const { return mPicture; }

private:
    Picture mPicture = {kWidth * kColumns, kHeight *kRows, std::vector<u8>(kWidth *kColumns *kHeight *kRows * 4)};
};

/// Returns the part of a picture that is much lighter or darker, 0 to 1.
f32 CompareShades(const Picture &a, const Picture &b, u32 index)
{
    constexpr i32 kMuch = 40;
    u32 differing = 0;
    for (u32 i = 0; i < kWidth * kHeight; ++i)
    {
        const u32 column = index % kColumns * kWidth + i % kWidth, row = index / kColumns * kHeight + i / kWidth;
        const size_t byte = (row * a.mWidth + column) * 4;
        differing += std::abs(a.mBytes[byte] - b.mBytes[byte]) > kMuch;
    }
    return static_cast<f32>(differing) / (kWidth * kHeight);
}

/// Returns the overlap of the player in both pictures, 0 to 1, or 1 if he is in neither.
f32 ComparePerson(const Picture &a, const Picture &b, u32 index)
{
    u32 both = 0, any = 0;
    for (u32 i = 0; i < kWidth * kHeight; ++i)
    {
        const u32 column = index % kColumns * kWidth + i % kWidth, row = index / kColumns * kHeight + i / kWidth;
        const size_t byte = (row * a.mWidth + column) * 4;
        const bool isInA = a.mBytes[byte] == kPerson, isInB = b.mBytes[byte] == kPerson;
        both += isInA && isInB;
        any += isInA || isInB;
    }
    return any > 10 ? static_cast<f32>(both) / static_cast<f32>(any) : 1;
}
}

TEST(Framings, AreAsTheyWereJudged)
{
    constexpr Vector3 kMeadow = {0, 0, -46}, kSouth = {0, 0, -1}, kNorth = {0, 0, 1};
    constexpr Vector3 kBehindRuin = {-5.5f, 0, -1.6f};
    Soldier soldier(30);
    const EntityId person = soldier.Get().GetId();
    Sheet sheet;
    u32 next = 0;
    const auto draw = [&](bool isInside = false) { sheet.Draw(next++, person, isInside); };
    const auto aim = [&](bool isOn)
    {
        FeedMouseButton(1, isOn);
        soldier.Hold({}, 6);
    };

    soldier.Put(kMeadow, kSouth);
    draw();
    soldier.Tap('C');
    soldier.Hold({}, 9);
    draw();
    soldier.Tap('X');
    soldier.Hold({}, 12);
    draw();
    soldier.Tap('X');
    soldier.Hold({}, 12);

    soldier.Put(kBehindRuin, kNorth);
    soldier.Tap('Q');
    soldier.Hold({'A'}, 14);
    draw();
    soldier.Hold({'D'}, 24);
    draw();
    soldier.Hold({'S'}, 8);

    soldier.Put(kMeadow, kSouth);
    aim(true);
    draw();
    soldier.Tap('V');
    soldier.Hold({}, 6);
    draw();
    soldier.Tap('V');
    aim(false);

    soldier.mGame.Click(2);
    soldier.Hold({}, 6);
    draw(true);
    soldier.mGame.Click(2);
    soldier.Put({-20, 0, -15.7f}, {1, 0, 0});
    soldier.Hold({'W'}, 9); // as far as the wall
    soldier.mGame.Click(2);
    soldier.Hold({}, 6);
    draw(true);
    soldier.mGame.Click(2);
    soldier.Hold({}, 6);

    soldier.Put(kMeadow, kSouth);
    FeedKey('W', true);
    FeedKey(kKeyLeftShift, true);
    soldier.Hold({}, 9);
    draw();
    FeedKey('W', false);
    FeedKey(kKeyLeftShift, false);

    soldier.Put(kFortGunner + GetDirection(Heading::North) * 0.8f, GetDirection(Heading::South));
    soldier.Hold({'E'}, 3);
    soldier.Hold({}, 12);
    draw();
    soldier.Hold({'E'}, 3);
    soldier.Hold({}, 12);

    soldier.Put(kMeadow, kSouth);
    soldier.Get().SetHealth(1);
    SendDamageEvent(MakeDamageEvent(0, person, 500));
    soldier.mGame.Wait(1.5f, 1.0f / 30);
    draw();
    ASSERT_EQ(next, kColumns * kRows);

    ShowPicture(sheet.Get(), "framings");
    const std::filesystem::path folder = std::filesystem::read_symlink("/proc/self/exe").parent_path();
    const Picture stored =
        ReadPictureFile(folder / "stored_pictures/framings.png", sheet.Get().mWidth, sheet.Get().mHeight);
    ASSERT_EQ(stored.mBytes.size(), sheet.Get().mBytes.size());
    for (u32 i = 0; i < next; ++i)
    {
        const bool hasFallen = i + 1 == next; // how he lies then is chance
        EXPECT_TRUE(hasFallen || ComparePerson(sheet.Get(), stored, i) > 0.6f) << i;
        EXPECT_LT(CompareShades(sheet.Get(), stored, i), 0.2f) << i;
    }
}
}
