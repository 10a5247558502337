#pragma once

// Friends in the fort, for plays that show what they do together and what each of them sees of it.
//
//     TEST_F(Together, GuestsShootTheDead)
//     {
//         Begin(2);
//         Put(1, kYard, kNorth);
//         Click(1);
//         ExpectSameWorld("after the shot");
//         ExpectSilence();
//     }

#include "entity/classes/logic/logic_hooks.h"
#include "game/cameras/rig/third_person_camera.h"
#include "game/characters/players.h"
#include "tests/program/fort_people.h"
#include "tests/together/party.h"

namespace Kovra
{
inline constexpr Vector3 kNorth = {0, 0, 1}, kSouth = {0, 0, -1}, kEast = {1, 0, 0};
inline constexpr Vector3 kYard = {0, 0, -9};

/// What one machine knows of a character.
struct Sight
{
    bool mIsThere = false;
    Vector3 mPlace;
    f32 mHealth = 0;
    Posture mPosture = Posture::None;
    i32 mMove = 0;
    EntityId mTurret = kNoEntity;
};

/// As far away as friends in the same country, over a radio network.
inline constexpr WireOptions kUsualLine = {.mDelay = 0.05f, .mLoss = 0.02f};

/// Nothing gets through for so long.
void CutLine(Party &party, f32 seconds);

/// The fort without its dead, and friends who play there.
class Together : public testing::Test
{
protected:
    void Begin(u32 count, const WireOptions &wire = kUsualLine);

    Program &Get(u32 index) { return (*mParty)[index]; }
    Program &Host() { return Get(0); }
    Program &Guest() { return Get(1); }

    Sight See(u32 viewer, u32 whom);
    /// Everybody has him where his own machine has him.
    void ExpectSameSight(u32 whom, const char *when, f32 tolerance = 0.1f);
    /// The living and the dead, things, doors, pickups, objectives and the clock are the same on all machines.
    void ExpectSameWorld(const char *when);
    /// The same for each guest, a line for each thing.
    std::vector<std::string> FindDifferences(bool isFight);
    /// Once a frame of a fight, in which guests are a moment behind: what still differs two seconds later is a fault.
    /// Pieces that have just come to rest are told of once a second.
    void WatchDifferences(f32 time);
    /// What those have read who aren't in the level any more. Empty: all are there.
    std::string FindWhoIsGone();
    /// Nobody was refused anything, and nothing else is wrong.
    void ExpectSilence();

    /// The host puts him there, and he turns that way.
    void Put(u32 whom, const Vector3 &place, const Vector3 &direction);
    /// When he looks that way. His feet would slide else.
    bool IsSeenToStep(u32 viewer, u32 whom, const Vector3 &direction);
    void Hold(u32 who, u32 key, f32 seconds);
    /// With the mouse; 0: he shoots.
    void Click(u32 who, u32 button = 0, f32 seconds = 0.05f);
    /// What everybody sees now: build/pictures/together_NAME_0.png for the host, 1 for the first guest. Only when
    /// PICTURES is set: they take long.
    void TakePictures(const char *name);

    std::unique_ptr<Party> mParty;
    std::vector<EntityId> mCharacters;

private:
    std::vector<std::string> mDifferences; // by guest, a second ago
    f32 mComparedTime = 0;
};
}
